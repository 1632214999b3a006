#include "snmp_collector/collection_tasks/CSnmpDeleteCollectionTask.h"

#include "collect_core/collections/updates.h"
#include "device_info/polling/poll_schedule.h"
#include "pm_common/database.h"
#include "pm_common/lsvs.h"
#include "snmp_collector/collection_tasks/device_periods.h"
#include "snmp_collector/collection_tasks/sla_tests.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <set>

namespace {

constexpr const char* kUnknown = "Delete collection from ASN failed";

// Called before anything is deleted on a device, because collections are kept as long as their rows.
u32 checkDatabase(const CollectionList& collections, CollectionList& failed) {
    if (!dao::IsAway()) return rc::Ok;
    failed = collections;
    return rc::QueryFailed;
}

Result removeTasks(StepList& steps) {
    const int result = steps.isComplete() && !steps.collections.empty() ? 0 : 1;
    steps.finish(EnCollectTaskOper::Delete, result, "Send internal msg in deleteSNMPCollection");
    return steps.response.result.asUnsigned();
}

} // namespace

u32 CSnmpDeleteCollectionTask::deleteSNMPCollection(const DeleteReq& request, DeleteRsp& response) {
    StepList steps(getCollectionResInfo(request, lstHostCollectIndiGroup), response.response, kUnknown);
    steps.run("Delete collection in DB failed", checkDatabase);
    steps.run("Delete SLA collection from NE failed", deleteSLACollections);
    steps.run("Delete collection period on device failed", checkforClearingMendingCollection);
    steps.run("Delete collection in DB failed", deleteCollectionInfo);
    steps.run("Fail to remove LS/VS params in DB.", [](const CollectionList& list, CollectionList& failed) {
        return CHandleLSVSFeature::Instance()->removeLSVSParamsFromDB(list, failed);
    });
    return removeTasks(steps);
}

u32 CSnmpDeleteCollectionTask::deleteSNMPCollectionForDeviceUpgrade(const DeleteReq& request, DeleteRsp& response) {
    StepList steps(getCollectionResInfo(request, lstHostCollectIndiGroup), response.response, kUnknown);
    steps.run("Delete SLA collection from NE failed", deleteSLACollections);
    CollectionList kept;
    if (!steps.collections.empty() && CCommonDBInterface::deleteCollectionInfo(steps.collections, kept) != rc::Ok) {
        CPMSLogger::writeLog(
            {EnLogLevel::Error},
            "deleteSNMPCollectionForDeviceUpgrade(): Error while deleting temp PMS_COLLECTION table data.");
        deleteAbandonedRowsLater(kept, CCommonDBInterface::deleteCollectionInfo);
    }
    return removeTasks(steps);
}

u32 CSnmpDeleteCollectionTask::deleteSNMPCollectionForExport(const DeleteReq& request, DeleteRsp& response) {
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    StepList steps(getCollectionResInfo(request, lstHostCollectIndiGroup), response.response, kUnknown);

    // The remote PM system gets them unchanged, for instance suspended.
    for (CollectionPtr& collection : steps.collections) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        _stPMCollectionInfo wanted = *collection, known;
        wanted.usQDVSInstance = registry.isRegistered(key, key.enColType) ? 0 : 1; // 1: the command is repeated
        if (registry.getCollectionInfo(wanted, known) == rc::Ok)
            collection = changedCopy(*collection, [&](auto& exported) {
                exported.uMonitorStatus = known.uMonitorStatus;
                exported.uTCAMonitorStatus = known.uTCAMonitorStatus;
                exported.oPMRes.uNeID = known.oPMRes.uNeID;
            });
    }
    steps.run("Failed to change collection state to QDVS", [](const CollectionList& list, CollectionList& failed) {
        const u32 code = setQDVSCollection(list);
        if (code != rc::Ok) failed = list;
        return code;
    });

    u32 result = steps.result(2, 1);
    CollectionList removed;
    std::set<u32> neIds;
    for (const CollectionPtr& collection : steps.collections) {
        if (collection->usQDVSInstance == 2) { // also collected here
            registry.updateCollExportStatus(*collection);
            continue;
        }
        removed.push_back(collection);
        neIds.insert(collection->oPMRes.uNeID);
    }
    for (const u32 neId : neIds) CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
    if (removed.empty())
        result = 1;
    else if (!applyCollectTaskList(makeCollectTaskList(removed, EnCollectTaskOper::Delete))) {
        LogProcess::Warn("Send internal msg in deleteSNMPCollectionForExport");
        fillASNResponse(removed, response.response, rc::Failed);
        result = 1;
    }
    response.response.result = result;
    return result;
}
