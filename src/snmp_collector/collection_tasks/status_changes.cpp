// Collections are started, suspended and stopped; a device upgrade begins or is rolled back.
#include "collect_core/collections/loading.h"
#include "collect_core/collections/updates.h"
#include "pm_common/database.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpModifyCollectionTask.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

namespace {

constexpr u32 kNotAllChanged = 0x39000A0E;

struct StatusChange {
    EnCollectionStatus status; // stored, and for test paths
    EnCollectTaskOper operation;
};
constexpr StatusChange kChanges[] = {
    // by collectionOpType
    {EnCollectionStatus::Monitoring, EnCollectTaskOper::NotStarted},
    {EnCollectionStatus::Monitoring, EnCollectTaskOper::Start},
    {EnCollectionStatus::Suspended, EnCollectTaskOper::Suspend},
    {EnCollectionStatus::Ended, EnCollectTaskOper::Stop},
};

void warn(const char* text) { CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text); }

u32 checkRegistered(const CollectionList& collections, CollectionList& failed) {
    for (const CollectionPtr& collection : collections) {
        _stPMCollectionInfo known;
        if (CMonitoringCollTaskMgr::getInstance().getCollectionInfo(*collection, known) == rc::Ok) continue;
        warn("Failed to get the collection info");
        failed.push_back(collection);
    }
    return failed.empty() ? rc::Ok : rc::UnknownCollection;
}

// Starts or stops the test of one collection, unless it serves others.
u32 updateTest(const _stPMCollectionInfo& collection, EnCollectionStatus status) {
    _stPMCollectionInfo known;
    if (const u32 code = CMonitoringCollTaskMgr::getInstance().getCollectionInfo(collection, known)) return code;
    const CSnmpSlaProcessor::Parameters params = CSnmpSlaProcessor::fillSlaParam(collection);
    if (params.code != rc::Ok) return params.code;
    if (!CSnmpSlaAttributeData::getInstance().modifyAttrInfo(status, collection.oCollectionIndex.enColType, known))
        return rc::Ok;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(known.oPMRes.uNeID, device)) {
        warn("CSnmpModifyCollectionTask::updateSLACollectionStatus,Failed to get the device info");
        return code;
    }
    const u32 code =
        status == EnCollectionStatus::Monitoring
            ? StartUpPathMib(*device, known.oPMRes, known.oCollectionIndex, known.uMonitorStatus, params.list)
            : StopPathMib(*device, known.oPMRes, known.oCollectionIndex, params.list);
    if (code != rc::Ok) // the collection changes all the same
        CPMSLogger::writeLog({EnLogLevel::Warn, code}, "The test path of %s could not be changed",
                             known.oPMRes.strResID.c_str());
    return rc::Ok;
}

u32 updateSLACollectionStatus(const CollectionList& collections, CollectionList& failed, EnCollectionStatus status) {
    for (const CollectionPtr& collection : collections)
        if (collection->usQDVSInstance != 1 && CCommonFunction::IsSLA(collection->oCollectionIndex.ulIndiGroupID) &&
            updateTest(*collection, status) != rc::Ok)
            failed.push_back(collection);
    return failed.empty() ? rc::Ok : rc::SlaPathFailed;
}

// The schedule changes the collections that are left.
u32 tellSchedule(StepList& steps, EnCollectTaskOper operation) {
    steps.response.result = steps.result(2, 1);
    if (steps.collections.empty() || sendCollectTaskList(makeCollectTaskList(steps.collections, operation)))
        return rc::Ok;
    warn("Send internal msg in updateCollectionState");
    fillASNResponse(steps.collections, steps.response, rc::Failed);
    steps.response.result = 1;
    return kNotAllChanged;
}

// What was deleted since the upgrade began has its row again, and is collected again.
void scheduleRestored(const CollectionList& collections) {
    CollectionList restored;
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        u32 neId = 0;
        CollectionPtr stored;
        if (CMonitoringCollTaskMgr::getInstance().isCollectionAlreadySet(key, neId) != rc::Ok)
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

u32 CSnmpModifyCollectionTask::updateSNMPCollection(const UpdateReq& request, Answer& answer) {
    RequestRecords records = getUpdateCollectionList(request, hostCollectIndiGroups());
    StepList steps{std::move(records.collections), request.collectionList.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);
    const u32 type = request.collectionOpType.asUnsigned();
    if (type >= std::size(kChanges)) return refuseOperation(steps);
    const StatusChange change = kChanges[type];

    u32 code = records.code | steps.run("Collection Not in memory failed.", checkRegistered);
    code |= steps.run("updateSLACollectionStatus failed.", [=](const CollectionList& list, CollectionList& failed) {
        return updateSLACollectionStatus(list, failed, change.status);
    });
    if (!steps.collections.empty())
        code |= steps.run("Update collection in DB failed", [=](const CollectionList& list, CollectionList& failed) {
            return updateCollectionStatus(list, failed, change.status);
        });
    code |= tellSchedule(steps, change.operation);
    return code == rc::Ok ? u32{rc::Ok} : kNotAllChanged;
}

u32 CSnmpModifyCollectionTask::updateSNMPCollectionForDeviceUpgrade(const UpdateReq& request, Answer& answer,
                                                                    u32 command) {
    RequestRecords records = getUpdateCollectionList(request, hostCollectIndiGroups());
    StepList steps{std::move(records.collections), request.collectionList.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);
    const u32 type = request.collectionOpType.asUnsigned();
    if (type >= std::size(kChanges)) return refuseOperation(steps);

    const bool begins = command == EnUpgradeCommand::Start;
    if (const u32 code = begins ? CCommonDBInterface::backupCollectionInfo(steps.collections)
                                : CCommonDBInterface::restoreCollectionInfo(steps.collections))
        CPMSLogger::writeLog({EnLogLevel::Error, code},
                             begins ? "updateSNMPCollectionForDeviceUpgrade(): Error while backing up & deleting "
                                      "PMS_COLLECTION table data."
                                    : "updateSNMPCollectionForDeviceUpgrade(): Error while restoring PMS_COLLECTION "
                                      "table data from temp tables.");
    if (!begins) scheduleRestored(steps.collections);
    const u32 code = tellSchedule(steps, kChanges[type].operation);
    return records.code == rc::Ok ? code : kNotAllChanged;
}
