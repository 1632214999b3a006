#pragma once

#include "common/result_codes.h"
#include "data_store/alarms/alarm_records.h"

inline constexpr int NO_OPEN_ALARM = 8;

// The alarm status of monitoring instances: the lowest open level, NO_OPEN_ALARM if all are cleared, or 0 before the
// first one. If an alarm fails, the others are still processed; the result is that of the last alarm.
namespace CDBTCATableInterface {

Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised);
Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared);
std::string getSVMonInstTableName(u32 resTypeId);
// Not used here.
u32 getAlarmStatusForInstance(int& status, const std::string& instanceTable, u32 instanceId, dao::CSqlSession&);

} // namespace CDBTCATableInterface
