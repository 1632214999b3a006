#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"

#include <functional>
#include <set>
#include <vector>

// The stored collections of this collector become collect tasks: in groups, on the threads of CSNMPCollectionProcessor.
// Commands are refused until the last group is done.
class CSnmpCollectionLoader {
public:
    static constexpr std::size_t kGroup = 20000;

    // 0 when loading has begun or there is nothing to load; else the database could not tell.
    static Result createAllCollectionInfo();
    static std::vector<CollectionList> makeGroupOfCollList(const CollectionList&); // those that have ended say so
    // One group, now. Waits for a database that is away.
    static u32 createPersistentCollection(const CollectionList&);

    // Devices that nobody could tell about when their stored collections were loaded, because the inventory was away:
    // these are tried again with each pass of the schedule.
    static void leaveOut(const std::set<u32>& neIds);
    static void loadLeftOut();
};
