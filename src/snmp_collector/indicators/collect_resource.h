#pragma once

#include "snmp_collector/collect_task.h"

// The resource of a collect task: objects for the operands of its plan, and how missed periods are read again.

// For a new task, whose resource has its plan, group and device. Persistent: a resource without indicators is kept.
u32 makeCollectResourceObject(StCollectTask&, bool persistent);

// For a task in use whose indicators have changed: a new resource takes the old one's place whole. A round that is
// still out finishes on the old one.
u32 modifyCollectResourceObject(ScheduledTask&, PlanPtr);

// The same resource for another MIB index, which stands in the collection record: new OIDs and no samples.
std::shared_ptr<StCollectRes> withMibIndex(const StCollectRes&);
