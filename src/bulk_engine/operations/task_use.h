#pragma once

#include "common/collection_records.h"

#include <set>
#include <tuple>

// Collections may join a device's task together, but not while its template changes: they would bring the old counters.
class TaskUse {
public:
    enum Kind { Joins, Changes };
    TaskUse(const CollectionList&, Kind); // waits for its turn
    ~TaskUse();
    TaskUse(const TaskUse&) = delete;

private:
    std::set<std::tuple<u32, u32, u32, EnCollectionType>> m_tasks; // device, period, group
    const Kind m_kind;
};
