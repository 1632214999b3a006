#pragma once

#include "common/result_codes.h"
#include "snmp_collector/collect_task.h"

// The resource of a collect task: objects for the operands of its plan, and how missed periods are read again.

// The indicators of the collection's templates that its device delivers. Partial: a template has more.
u32 planOfCollection(const _stPMCollectionInfo&, const StDeviceInfo&, PlanPtr&, bool& partial);

// Has the collector core read all that the plan of this collection is made of.
void readIndicators(const _stPMCollectionInfo&);

// Traffic (group 7301) is polled every 5 minutes and reported in the period that was asked for. Its MIB index takes the
// values of its formula's placeholders.
void applyHaapPeriod(StCollectTask&);

// For a new task, whose resource has its plan, group and device. Persistent: a resource without indicators is kept.
u32 makeCollectResourceObject(StCollectTask&, bool persistent);

// For a task in use whose indicators have changed: a new resource takes the old one's place whole. A round that is
// still out finishes on the old one.
Result modifyCollectResourceObject(const ScheduledTask&, PlanPtr);

// The same resource for another MIB index, which stands in the collection record: new OIDs and no samples.
std::shared_ptr<StCollectRes> withMibIndex(const StCollectRes&);
