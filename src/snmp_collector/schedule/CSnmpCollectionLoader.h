#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "snmp_collector/collection_tasks/new_collect_tasks.h"

#include <functional>
#include <map>
#include <vector>

// Creates collect tasks for the stored collections of this collector, in groups, on the threads of
// CSNMPCollectionProcessor. Commands are rejected until the last group is done.
class CSnmpCollectionLoader {
public:
    static constexpr std::size_t kGroup = 20000;

    // 0 if loading has started or there is nothing to load; otherwise the database failed.
    static Result createAllCollectionInfo();
    // Collections that have ended are marked as such.
    static std::vector<CollectionList> makeGroupOfCollList(const CollectionList&);
    // Loads a group immediately. Waits while the database is unavailable.
    static u32 createPersistentCollection(const CollectionList&);

    // Devices that could not be loaded when their collections were loaded or created. Their stored collections are
    // loaded again in the next pass of the schedule or, if there was no outage, after a notification about the device.
    static void leaveOut(const std::map<u32, NewCollectTasks::Unread>& devices);
    static void loadLeftOut();
};
