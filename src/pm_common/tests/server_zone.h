#pragma once

#include <cstdlib>
#include <ctime>

// Puts the server into another time zone while this object exists.
class ServerZone {
public:
    explicit ServerZone(const char* rule) {
        ::setenv("TZ", rule, 1);
        ::tzset();
    }
    ~ServerZone() {
        ::unsetenv("TZ");
        ::tzset();
    }
};

inline constexpr const char* kIndia = "IST-5:30";
inline constexpr const char* kBerlin = "CET-1CEST,M3.5.0,M10.5.0/3";
