#pragma once

#include "common/collection_records.h"

#include <set>
#include <tuple>

// Several collections may join a device's task at the same time, but not while its template changes: they would add the
// old counters.
class TaskUse {
public:
    enum Kind { Joins, Changes };
    TaskUse(const CollectionList&, Kind); // waits until the tasks are free
    ~TaskUse();
    TaskUse(const TaskUse&) = delete;

private:
    std::set<std::tuple<u32, u32, u32, EnCollectionType>> m_tasks; // device, period, group
    const Kind m_kind;
};
