#pragma once

#include "collect_core/collections/abnormal_collections.h"
#include "common/result_codes.h"
#include "pm_common/messages.h"
#include "snmp_collector/collect_task.h"

#include <map>
#include <optional>
#include <set>

// Creates collect tasks for collections, and sends them to the schedule.
struct NewCollectTasks {
    enum Purpose { Create, Test, Persistent }; // Persistent: stored collections are kept even if they can't be polled
    Purpose purpose = Create;
    std::optional<StReceiverIdentity> testReply = {};

    CollectionList failed = {}; // have no task; the caller reports them
    // Polled, but the device doesn't support some of the template's indicators.
    std::list<structCollectionIndex> unsupported = {};
    std::size_t qdvsOnly = 0; // number of collections that only the remote PM system runs
    AbnormalCollections abnormal = {};
    std::set<u32> silent = {}; // devices
    struct Unread {
        u32 code = 0;
        u32 awaited = 0; // CSnmpDeviceInfo::lastChange() from which it can be loaded; 0: after an outage
    };
    std::map<u32, Unread> unread = {};                       // devices that can't be loaded now; queried only once
    std::map<u32, std::vector<ScheduledTask>> toEnable = {}; // by device; nothing waits for this

    // Active collections stay in the list. Returns 0, or the code of the last collection that failed. For stored
    // collections, the result applies to all: if the database was unavailable in the meantime, rc::NoConnection is
    // returned and none is active.
    u32 makeCollectTask(CollectionList&);

private:
    enum class Fate { Polled, Failed, Dropped, Qdvs }; // Dropped: the row is kept for the next start
    Fate make(const ScheduledTask&, u32& code);
    Result configureDevice(const ScheduledTask&);
};
