#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <compare>
#include <cstdint>
#include <ctime>
#include <limits>
#include <string>

namespace refl {

// A point in time in milliseconds, or "not set". The flag `utc` only determines how calendar fields are read or
// written: in UTC, or in the server's local time. It is not part of the value.
class ZARVO_API CDateTime {
public:
    CDateTime() : CDateTime(Now()) {}
    CDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int ms = 0, bool utc = false);
    // An impossible date or time of day becomes null. If an hour occurs twice at the end of daylight saving time,
    // tm_isdst selects one. A local time that is skipped at its beginning is interpreted as if the clock had not been
    // changed yet.
    CDateTime(const std::tm& fields, bool utc);
    CDateTime(std::int64_t seconds, std::int64_t milliseconds); // since 1970 UTC; out of range: null
    static CDateTime Now();
    static CDateTime Null() { return CDateTime(kNull); }

    bool isValid() const { return m_ms != kNull; }
    std::int64_t secs() const;                                                // since 1970 UTC; 0 when null
    std::int64_t msecs() const { return isValid() ? m_ms : 0; }               // the same in milliseconds
    std::tm As_tm(bool utc = false) const;                                    // with tm_isdst; all fields 0 when null
    std::string AsString(const char* strftimeFormat, bool utc = false) const; // "" when null

    CDateTime& operator+=(std::chrono::milliseconds); // null stays null; a result outside the calendar becomes null
    CDateTime& operator-=(std::chrono::milliseconds time) { return *this += -time; }
    CDateTime& AddMin(int minutes) { return *this += std::chrono::minutes(minutes); }
    friend CDateTime operator+(CDateTime time, std::chrono::milliseconds by) { return time += by; }
    friend CDateTime operator-(CDateTime time, std::chrono::milliseconds by) { return time -= by; }
    friend std::chrono::milliseconds operator-(CDateTime a, CDateTime b) {
        return std::chrono::milliseconds(a.msecs() - b.msecs());
    }
    friend std::strong_ordering operator<=>(const CDateTime&, const CDateTime&) = default; // null comes first
    friend bool operator==(const CDateTime&, const CDateTime&) = default;

private:
    static constexpr std::int64_t kNull = std::numeric_limits<std::int64_t>::min();
    explicit CDateTime(std::int64_t ms) : m_ms(ms) {}

    std::int64_t m_ms;
};

} // namespace refl
