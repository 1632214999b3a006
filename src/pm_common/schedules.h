#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <string>

struct stSchedulePolicyInfo;

struct StartAndEndTime {
    refl::CDateTime begin, end;
};

// Weekdays are 1 Monday to 7 Sunday. The grid of a period starts at local midnight.
namespace ZARVO_API CPMSCommonFunctions {
// Returns "08:00,18:00" for each segment in use, the earliest first. If one segment is malformed, the list is empty.
void GetTimeSegmentList(std::list<std::string>& out, const stSchedulePolicyInfo&);
// Returns the segments as times of today; an end of "00:00" is treated as 23:59.
void GetVarTimeListFromStringList(const std::list<std::string>&, std::list<StartAndEndTime>& out);
void getVarTimeListFromStringList(const std::list<std::string>&, std::list<refl::CDateTime>& begins,
                                  std::list<refl::CDateTime>& ends);

int makeWeekdayNormally(int cWeekdayPlus1); // converts from 1 Sunday to 7 Saturday into 1 Monday to 7 Sunday
int GetWeekDay(const refl::CDateTime&);     // weekday in local time
bool IsTodayCollectDay(const stSchedulePolicyInfo&, int weekday, int dayOfMonth);

// Moves the candidate to the next grid time, and returns whether it is still at or before the end. It isn't moved for
// period 0 and periods of 1440 or more.
bool GetTimeOnTheHour(refl::CDateTime& candidate, const refl::CDateTime& segmentEnd, uint32_t period);

// Returns the first grid time after `now`, and not before `start`, that is in a segment. If there is none today,
// returns the first begin and sets spanDay. This always happens for periods of 1440 or more. utc: the grid starts at
// midnight in UTC.
refl::CDateTime getNextCollectTime(const refl::CDateTime& now, const refl::CDateTime& start, uint32_t period,
                                   const std::list<refl::CDateTime>& begins, const std::list<refl::CDateTime>& ends,
                                   bool& spanDay, bool utc = false);
} // namespace CPMSCommonFunctions
