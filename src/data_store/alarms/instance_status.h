#pragma once

#include "common/result_codes.h"
#include "data_store/alarms/alarm_records.h"

inline constexpr int NO_OPEN_ALARM = 8;

// The alarm status of monitoring instances: the lowest open level, NO_OPEN_ALARM when all are cleared, 0 before the
// first. An alarm that fails keeps no other back; the result is that of the last one.
namespace CDBTCATableInterface {

Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised);
Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared);
u32 getAlarmStatusForInstance(int& status, const std::string& instanceTable, u32 instanceId, dao::CSqlSession&); // idle
std::string getSVMonInstTableName(u32 resTypeId);

} // namespace CDBTCATableInterface
