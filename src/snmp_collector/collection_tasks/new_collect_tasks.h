#pragma once

#include "collect_core/collections/abnormal_collections.h"
#include "common/result_codes.h"
#include "pm_common/messages.h"
#include "snmp_collector/collect_task.h"

#include <map>
#include <optional>
#include <set>

// From collections to collect tasks, which go to the schedule.
struct NewCollectTasks {
    enum Purpose { Create, Test, Persistent }; // Persistent: what is stored stays, also when it cannot be polled
    Purpose purpose = Create;
    std::optional<StReceiverIdentity> testReply = {};

    CollectionList failed = {};                        // no task: reported by the caller
    std::list<structCollectionIndex> unsupported = {}; // polled, but the device lacks some indicators of the template
    std::size_t qdvsOnly = 0;                          // left to the remote PM system
    AbnormalCollections abnormal = {};
    std::set<u32> silent = {};                               // devices
    std::set<u32> unread = {};                               // devices that nobody could tell about just now
    std::map<u32, std::vector<ScheduledTask>> toEnable = {}; // by device: nobody waits for it

    // What stays in the list is in service. 0, or the code of the last collection that is not. Stored collections are
    // taken together: 0x39000101 when the database was away meanwhile, and none is in service.
    u32 makeCollectTask(CollectionList&);

private:
    enum class Fate { Polled, Failed, Dropped, Qdvs }; // Dropped: the row stays, for the next start
    Fate make(const ScheduledTask&, u32& code);
    Result configureDevice(const ScheduledTask&);
};
