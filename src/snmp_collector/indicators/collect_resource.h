#pragma once

#include "snmp_collector/collect_task.h"

// Makes the resource of a collect task: its plan, its objects, its device.
u32 makeCollectResourceObject(StCollectTask&, bool persistent);

// The same for a task in use: the new resource takes the old one's place whole.
u32 modifyCollectResourceObject(StCollectTask&);

// The same plan with the OIDs of another MIB index, and no samples.
std::shared_ptr<StCollectRes> withMibIndex(const StCollectRes&, const std::string& mibIndex);
