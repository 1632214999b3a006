#pragma once

#include "zarvo_sdk/export.h"

#include <string>

struct _ZARVOSDateTime {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0; // month 1 to 12
};

// When daylight saving begins or ends: type 0 on a day of the month, 1 on the n-th weekday (week 5: the last, day 0:
// Sunday).
struct StZoneRule {
    int month = 0, day = 0, hour = 0, minute = 0, second = 0, weekOfMonth = 0, dayOfWeek = 0, type = 0;
};

class ZARVO_API CZoneInfo {
public:
    CZoneInfo();                                      // the server's own zone
    explicit CZoneInfo(const std::string& posixRule); // "CET-1CEST,M3.5.0,M10.5.0/3"
    CZoneInfo(int offsetMinutes, int daylightMinutes, const StZoneRule& start, const StZoneRule& end, std::string name);

    // False: no such date.
    bool StandardTimeToLocalTime(const _ZARVOSDateTime& utc, _ZARVOSDateTime& local) const;
    bool LocalTimeToStandardTime(const _ZARVOSDateTime& local, _ZARVOSDateTime& utc) const;
};
