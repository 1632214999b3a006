/*
 * Loads stored collections in groups and creates tasks for them on worker threads. At start-up,
 * every group shares one LoadingEnds object, whose destructor finishes the start when the last
 * group is done. Devices that could not be read are noted in g_leftOut by leaveOut();
 * loadLeftOut() takes them out once their awaited change has arrived and loads their collections
 * again. g_lock guards that map, which several threads use.
 */
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

#include "collect_core/collections/collection_claim.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpCreateCollectionTask.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"

#include <mutex>

namespace {

std::mutex g_lock;
std::map<u32, u32> g_leftOut; // NEs, and the change that they wait for

// When the last group releases this object, commands are accepted.
struct LoadingEnds {
    // This runs on whichever thread drops the last reference. The order matters: setInitialized()
    // comes last, because from then on loadLeftOut() does its work too. If the attributes can't be
    // read, this is only logged and the start still completes.
    ~LoadingEnds() {
        if (retryWhileDatabaseIsAway([] { return CSnmpSlaAttributeData::getInstance().updateAttrInfoByDB(); }) !=
            rc::Ok)
            LogProcess::Warn("Failed to initial the Attr Info");
        auto& registry = CMonitoringCollTaskMgr::getInstance();
        registry.setTimerForCollSchedule();
        registry.setInitialized(true);
        LogProcess::Warn("CSnmpInitTask::initializeSnmpCollectionMap Init Collections Completed");
    }
};

} // namespace

Result CSnmpCollectionLoader::createAllCollectionInfo() {
    CollectionList collections;
    const u32 code = getCollectionList(kSnmpCollectorProcess, g_nSnmpColProcHandle, collections);
    // Having no rows is a normal start. With any other error LoadingEnds is never created, so the
    // registry stays uninitialized and a later call can try again.
    if (code != rc::Ok && code != rc::NoRows) return code;
    // This local reference keeps the object alive while groups are still being queued; otherwise a
    // fast first group could end the loading before the second is added. If there are no groups,
    // the destructor runs here on return.
    const auto ending = std::make_shared<LoadingEnds>();
    for (CollectionList& group : makeGroupOfCollList(collections))
        CSNMPCollectionProcessor::getInstance().addMsgToQueue(
            [group = std::move(group), ending] { createPersistentCollection(group); });
    return rc::Ok;
}

// Null entries are skipped. With 45000 collections the groups have 20000, 20000 and 5000; an empty
// list gives no groups.
std::vector<CollectionList> CSnmpCollectionLoader::makeGroupOfCollList(const CollectionList& collections) {
    std::vector<CollectionList> groups;
    const refl::CDateTime now = CollectClock::instance().now();
    for (CollectionPtr collection : collections) {
        if (!collection) continue;
        // The status is set in a copy, since the records in the given list are shared and must not
        // change.
        if (collection->varEndTime < now)
            collection =
                changedCopy(*collection, [](auto& ended) { ended.uMonitorStatus = EnCollectionStatus::Ended; });
        if (groups.empty() || groups.back().size() == kGroup) groups.emplace_back();
        groups.back().push_back(std::move(collection));
    }
    return groups;
}

// Only a lost connection is tried again. Every other code ends the loop and is returned, with a
// warning unless it is Ok.
u32 CSnmpCollectionLoader::createPersistentCollection(const CollectionList& collections) {
    u32 code = rc::Ok;
    retryWhileDatabaseIsAway([&] {
        code = CSnmpCreateCollectionTask::createPersistentCollection(collections);
        return code != rc::NoConnection;
    });
    if (code != rc::Ok)
        LogProcess::Warn("CSnmpCollectionLoader::createPersistentCollection,Failed to create the Persistent "
                         "Collection");
    return code;
}

// A device that is already in the map gets the new awaited change in place of the old one.
void CSnmpCollectionLoader::leaveOut(const std::map<u32, NewCollectTasks::Unread>& devices) {
    const std::lock_guard lock(g_lock);
    for (const auto& [neId, unread] : devices) g_leftOut[neId] = unread.awaited;
}

void CSnmpCollectionLoader::loadLeftOut() {
    if (!CMonitoringCollTaskMgr::getInstance().isInitialized()) return;
    std::unique_lock lock(g_lock);
    std::list<u32> neIds;
    std::erase_if(g_leftOut, [&](const auto& leftOut) {
        const auto [neId, awaited] = leftOut;
        // If change 7 is awaited, the device stays in the map while its last change is 6 and is
        // taken out at 7. After that, only another leaveOut() brings it back.
        if (CSnmpDeviceInfo::getInstance().lastChange(neId) < awaited) return false;
        neIds.push_back(neId);
        return true;
    });
    lock.unlock();
    if (neIds.empty()) return;
    CSNMPCollectionProcessor::getInstance().addMsgToQueue([neIds] {
        // The devices must be read first, because creating the tasks below depends on them.
        CSnmpDeviceInfo::getInstance().handleAddDeviceInfo(neIds, true); // many in one query
        for (const u32 neId : neIds) {
            CollectionList stored;
            // The claim needs a name so that it lasts until the end of the loop body and covers
            // the creation of the tasks. For the same reason the groups are created directly here
            // and not queued.
            const CollectionClaim claim(stored, [&] {
                stored.clear();
                retryWhileDatabaseIsAway(
                    [&] { return getCollectionList(kSnmpCollectorProcess, g_nSnmpColProcHandle, stored, neId); });
                // Collections that already have a task are removed, or they would be created
                // twice.
                stored.remove_if([](const CollectionPtr& one) {
                    return CMonitoringCollTaskMgr::getInstance().isRegistered(one->oCollectionIndex,
                                                                              one->oCollectionIndex.enColType);
                });
            });
            for (const CollectionList& group : makeGroupOfCollList(stored)) createPersistentCollection(group);
        }
    });
}
