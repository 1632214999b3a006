#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/types.h"
#include <list>

namespace CDBTCATableInterface {

// Clears what is open for these monitoring instances: at the fault service, in the alarm table, in their status.
Result ClearTCAAlarmByInstIDLst(const std::list<u32>& instanceIds);

} // namespace CDBTCATableInterface
