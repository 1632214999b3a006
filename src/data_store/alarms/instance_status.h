#pragma once

#include "data_store/alarms/alarm_records.h"

// The alarm status of monitoring instances: the lowest open level, 8 without one.
namespace CDBTCATableInterface {

u32 updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised);
u32 clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared);
std::string getSVMonInstTableName(u32 resTypeId);

} // namespace CDBTCATableInterface
