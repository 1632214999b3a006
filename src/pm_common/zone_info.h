#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <string>

struct _ZARVOSDateTime {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0; // month 1 to 12
    bool operator==(const _ZARVOSDateTime&) const = default;
};

// When daylight saving time begins or ends, in the local time before the change. Type 0: on a day of the month, 1: on
// the n-th weekday (week 5: the last, day 0: Sunday). Month 0: never.
struct StZoneRule {
    int month = 0, day = 0, hour = 0, minute = 0, second = 0, weekOfMonth = 0, dayOfWeek = 0, type = 0;
};

class ZARVO_API CZoneInfo {
public:
    CZoneInfo() = default; // the server's own zone
    // "CET-1CEST,M3.5.0,M10.5.0/3"; if invalid, the server's zone is used.
    explicit CZoneInfo(const std::string& posixRule);
    // Offsets in minutes east of UTC, without and with daylight saving time: 60 and 120 in central Europe.
    CZoneInfo(int offsetMinutes, int daylightMinutes, const StZoneRule& start, const StZoneRule& end);

    // False: the date is invalid.
    bool StandardTimeToLocalTime(const _ZARVOSDateTime& utc, _ZARVOSDateTime& local) const;
    bool LocalTimeToStandardTime(const _ZARVOSDateTime& local, _ZARVOSDateTime& utc) const;

private:
    std::chrono::seconds offsetAt(std::chrono::sys_seconds utc) const;

    bool m_isServers = true;
    std::chrono::seconds m_offset{0}, m_daylightOffset{0};
    StZoneRule m_start, m_end;
};
