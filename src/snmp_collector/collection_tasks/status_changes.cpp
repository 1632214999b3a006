// Starts, suspends and stops collections; begins and rolls back device upgrades.
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "common/result_codes.h"
#include "dbgate/outage_watch.h"
#include "pm_common/database.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpModifyCollectionTask.h"
#include "snmp_collector/collection_tasks/sla_tests.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

#include <map>

namespace {

constexpr const char* kUnknown = "Update collection from ASN failed";

struct StatusChange {
    EnCollectionStatus status; // for the database and for test paths
    EnCollectTaskOper operation;
};
constexpr StatusChange kChanges[] = {
    // by collectionOpType
    {EnCollectionStatus::Monitoring, EnCollectTaskOper::NotStarted},
    {EnCollectionStatus::Monitoring, EnCollectTaskOper::Start},
    {EnCollectionStatus::Suspended, EnCollectTaskOper::Suspend},
    {EnCollectionStatus::Ended, EnCollectTaskOper::Stop},
};

bool isKnown(const _stPMCollectionInfo& collection) {
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    _stPMCollectionInfo known;
    if (collection.usQDVSInstance == 1) return registry.getCollectionInfo(collection, known) == rc::Ok;
    return registry.isRegistered(collection.oCollectionIndex, collection.oCollectionIndex.enColType);
}

u32 checkRegistered(const CollectionList& collections, CollectionList& failed) {
    for (const CollectionPtr& collection : collections) {
        if (isKnown(*collection)) continue;
        LogProcess::Warn("Failed to get the collection info");
        failed.push_back(collection);
    }
    return failed.empty() ? rc::Ok : rc::UnknownCollection;
}

// Stores the status. Each call stores the same status for all, and exported collections need a different one.
Result storeStatus(const CollectionList& collections, CollectionList& failed, EnCollectionStatus status) {
    std::map<u16, CollectionList> byExport;
    for (const CollectionPtr& collection : collections) byExport[collection->usQDVSInstance].push_back(collection);
    u32 result = rc::Ok;
    for (const auto& [exported, part] : byExport)
        if (const u32 code = updateCollectionStatus(part, failed, status)) result = code;
    return result;
}

// Sends the remaining collections to the schedule.
Result tellSchedule(StepList& steps, EnCollectTaskOper operation) {
    const bool isTold = steps.finish(operation, steps.result(2, 1), "Send internal msg in updateCollectionState");
    return isTold && steps.isComplete() ? rc::Ok : rc::NotAllChanged;
}

// Collections that were deleted since the upgrade began have their rows again, so they are scheduled again.
void scheduleRestored(const CollectionList& collections) {
    CollectionList restored;
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        CollectionPtr stored;
        if (!CMonitoringCollTaskMgr::getInstance().isRegistered(key, key.enColType))
            getCollectionForBulkTaskByCollIndex(kSnmpCollectorProcess, g_nSnmpColProcHandle, key, stored);
        if (stored) restored.push_back(std::move(stored));
    }
    if (!restored.empty()) CSnmpCollectionLoader::createPersistentCollection(restored);
}

u32 refuseOperation(StepList& steps) {
    fillASNResponse(steps.collections, steps.response, rc::UnknownOperation);
    steps.response.result = 1;
    return rc::UnknownOperation;
}

} // namespace

u32 CSnmpModifyCollectionTask::updateSNMPCollection(const UpdateReq& request, UpdateRsp& response) {
    StepList steps(getUpdateCollectionList(request, lstHostCollectIndiGroup), response.response, kUnknown);
    const u32 type = request.collectionOpType.asUnsigned();
    if (type >= std::size(kChanges)) return refuseOperation(steps);
    const StatusChange change = kChanges[type];

    steps.run("Collection Not in memory failed.", checkRegistered);
    steps.run("updateSLACollectionStatus failed.", [=](const CollectionList& list, CollectionList& failed) {
        return updateSLACollectionStatus(list, failed, change.status);
    });
    steps.run("Update collection in DB failed", [=](const CollectionList& list, CollectionList& failed) {
        return storeStatus(list, failed, change.status);
    });
    return tellSchedule(steps, change.operation);
}

u32 CSnmpModifyCollectionTask::updateSNMPCollectionForDeviceUpgrade(const UpdateReq& request, UpdateRsp& response,
                                                                    bool begins) {
    StepList steps(getUpdateCollectionList(request, lstHostCollectIndiGroup), response.response, kUnknown);
    const u32 type = request.collectionOpType.asUnsigned();
    if (type >= std::size(kChanges)) return refuseOperation(steps);

    const dao::OutageWatch watch;
    if (const u32 code = begins ? CCommonDBInterface::backupCollectionInfo(steps.collections)
                                : CCommonDBInterface::restoreCollectionInfo(steps.collections)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code},
                             begins ? "updateSNMPCollectionForDeviceUpgrade(): Error while backing up & deleting "
                                      "PMS_COLLECTION table data."
                                    : "updateSNMPCollectionForDeviceUpgrade(): Error while restoring PMS_COLLECTION "
                                      "table data from temp tables.");
        if (begins) // the upgrade doesn't wait for the backup
            FollowUps::inDatabase().add(
                [rows = steps.collections] {
                    retryWhileDatabaseIsAway([&] { return CCommonDBInterface::backupCollectionInfo(rows); });
                },
                std::chrono::seconds(0));
    }
    if (!begins) {
        steps.run("Update collection in DB failed", [=](const CollectionList& list, CollectionList& failed) {
            return storeStatus(list, failed, kChanges[type].status);
        });
        scheduleRestored(steps.collections);
        if (watch.sawOutage()) // otherwise, collections that are missing had no backup
            steps.run("Collections could not be restored", checkRegistered);
    }
    return tellSchedule(steps, kChanges[type].operation);
}
