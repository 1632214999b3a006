#pragma once

#include "common/schedule.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"
#include <list>
#include <string>

namespace CDBConfigReaderInterface {
u32 getSchedulePolicyByID(u32 policyId, stSchedulePolicyInfo&); // past the cache
}

// "08:30,12:00"; an end of "00:00" is 23:59. What cannot be read leaves the numbers alone.
void parseTimeSegement(const std::string& segment, u32& beginHour, u32& beginMinute, u32& endHour, u32& endMinute);

// For outside callers: begin and end of each segment on the day of `reference`, added to the lists. A begin between two
// full hours moves up to the next multiple of the granularity (minutes).
ZARVO_API u32 getVarTimeListFromStrList(const std::list<std::string>& segments, std::list<refl::CDateTime>& begins,
                                        std::list<refl::CDateTime>& ends, int granularity,
                                        const refl::CDateTime& reference);
