#pragma once

#include "common/schedule.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"
#include <list>
#include <string>

namespace CDBConfigReaderInterface {
u32 getSchedulePolicyByID(u32 policyId, stSchedulePolicyInfo&); // bypasses the cache
}

// Parses "08:30,12:00"; "00:00" as the end means 23:59. Numbers that cannot be parsed are left unchanged.
void parseTimeSegement(const std::string& segment, u32& beginHour, u32& beginMinute, u32& endHour, u32& endMinute);

// For outside callers. Adds the begin and end of each segment, on the day of `reference`, to the lists. A begin that is
// not a full hour is rounded up to the next multiple of the granularity (minutes).
ZARVO_API u32 getVarTimeListFromStrList(const std::list<std::string>& segments, std::list<refl::CDateTime>& begins,
                                        std::list<refl::CDateTime>& ends, int granularity,
                                        const refl::CDateTime& reference);
