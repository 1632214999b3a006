#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/types.h"
#include <list>

namespace CDBTCATableInterface {

// Clears all open alarms of these monitoring instances: in the fault service, in the alarm table and in their status.
Result ClearTCAAlarmByInstIDLst(const std::list<u32>& instanceIds);

} // namespace CDBTCATableInterface
