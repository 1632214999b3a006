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
// "08:00,18:00" per used segment; one malformed segment empties the whole list.
void GetTimeSegmentList(std::list<std::string>& out, const stSchedulePolicyInfo&);
// The segments as times of today; an end of "00:00" reads as 23:59.
void GetVarTimeListFromStringList(const std::list<std::string>&, std::list<StartAndEndTime>& out);
void getVarTimeListFromStringList(const std::list<std::string>&, std::list<refl::CDateTime>& begins,
                                  std::list<refl::CDateTime>& ends);

int makeWeekdayNormally(int cWeekdayPlus1); // 1 Sunday to 7 Saturday in, 1 Monday to 7 Sunday out
int GetWeekDay(const refl::CDateTime&);     // of the local day
bool IsTodayCollectDay(const stSchedulePolicyInfo&, int weekday, int dayOfMonth);

// Moves the candidate up to the grid and tells whether it is still at or before the end. Periods 0 and from 1440 on
// leave it where it is.
bool GetTimeOnTheHour(refl::CDateTime& candidate, const refl::CDateTime& segmentEnd, uint32_t period);

// The first grid time after `now` and not before `start` that lies in a segment; if today has none, the first begin,
// with spanDay true. Periods from 1440 on always give that. utc: the grid starts at midnight in UTC.
refl::CDateTime getNextCollectTime(const refl::CDateTime& now, const refl::CDateTime& start, uint32_t period,
                                   const std::list<refl::CDateTime>& begins, const std::list<refl::CDateTime>& ends,
                                   bool& spanDay, bool utc = false);
} // namespace CPMSCommonFunctions
