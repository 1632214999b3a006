#pragma once

#include "common/result_codes.h"
#include "snmp_collector/collect_task.h"

// The resource of a collect task: objects for the operands of its plan, and how missed periods are read later.

// Gets the indicators of the collection's templates that its device delivers. Partial: a template has more.
u32 planOfCollection(const _stPMCollectionInfo&, const StDeviceInfo&, PlanPtr&, bool& partial);

// Makes the collector core cache everything that is needed for the plan of this collection.
void readIndicators(const _stPMCollectionInfo&);

// Traffic (group 7301) is polled every 5 minutes and reported with the requested period. The values for its formula's
// placeholders are added to its MIB index.
void applyHaapPeriod(StCollectTask&);

// For a new task, whose resource already has its plan, group and device. Persistent: resources without indicators are
// kept.
u32 makeCollectResourceObject(StCollectTask&, bool persistent);

// For an existing task whose indicators have changed: replaces its resource with a new one. A round in progress
// finishes with the old one.
Result modifyCollectResourceObject(const ScheduledTask&, PlanPtr);

// The same resource without samples. Its OIDs are created again, with the collection's current MIB index.
std::shared_ptr<StCollectRes> withoutSamples(const StCollectRes&);
