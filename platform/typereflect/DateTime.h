#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <compare>
#include <cstdint>
#include <ctime>
#include <limits>
#include <string>

namespace refl {

// An instant, in milliseconds, or "not set". The flag `utc` only says how calendar fields are read or written: true
// UTC, false the server's local time; it is no part of the value.
class ZARVO_API CDateTime {
public:
    CDateTime() : CDateTime(Now()) {}
    CDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int ms = 0, bool utc = false);
    // An impossible date or time of day gives null. tm_isdst chooses between the two readings of an hour that the end
    // of daylight saving repeats; a local time that its begin leaves out is read as if the clock had not moved yet.
    CDateTime(const std::tm& fields, bool utc);
    CDateTime(std::int64_t seconds, std::int64_t milliseconds); // since 1970 UTC; out of range: null
    static CDateTime Now();
    static CDateTime Null() { return CDateTime(kNull); }

    bool isValid() const { return m_ms != kNull; }
    std::int64_t secs() const;                                                // since 1970 UTC; 0 when null
    std::int64_t msecs() const { return isValid() ? m_ms : 0; }               // likewise, in milliseconds
    std::tm As_tm(bool utc = false) const;                                    // with tm_isdst; all fields 0 when null
    std::string AsString(const char* strftimeFormat, bool utc = false) const; // "" when null

    CDateTime&
    operator+=(std::chrono::milliseconds); // a null stays null; a value that leaves the calendar becomes null
    CDateTime& operator-=(std::chrono::milliseconds time) { return *this += -time; }
    CDateTime& AddMin(int minutes) { return *this += std::chrono::minutes(minutes); }
    friend CDateTime operator+(CDateTime time, std::chrono::milliseconds by) { return time += by; }
    friend CDateTime operator-(CDateTime time, std::chrono::milliseconds by) { return time -= by; }
    friend std::chrono::milliseconds operator-(CDateTime a, CDateTime b) {
        return std::chrono::milliseconds(a.msecs() - b.msecs());
    }
    friend std::strong_ordering operator<=>(const CDateTime&, const CDateTime&) = default; // null before everything
    friend bool operator==(const CDateTime&, const CDateTime&) = default;

private:
    static constexpr std::int64_t kNull = std::numeric_limits<std::int64_t>::min();
    explicit CDateTime(std::int64_t ms) : m_ms(ms) {}

    std::int64_t m_ms;
};

} // namespace refl
