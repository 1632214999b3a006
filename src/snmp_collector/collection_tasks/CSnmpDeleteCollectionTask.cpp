#include "snmp_collector/collection_tasks/CSnmpDeleteCollectionTask.h"

#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "device_info/polling/poll_schedule.h"
#include "pm_common/database.h"
#include "pm_common/lsvs.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include <algorithm>
#include <map>

namespace {

constexpr u32 kPeriodNotCleared = 0x39000219, kTestNotTakenDown = 0x39000A0F;

void warn(const char* text) { CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text); }

// A data collection whose test cannot be taken down stays, and its threshold collection with it.
u32 deleteSLACollections(const CollectionList& collections, CollectionList& failed) {
    u32 result = rc::Ok;
    std::multimap<structCollectionIndex, CollectionPtr> thresholds;
    for (const CollectionPtr& collection : collections) {
        structCollectionIndex key = collection->oCollectionIndex;
        if (!CCommonFunction::IsSLA(key.ulIndiGroupID)) continue;
        if (const u32 code = CSnmpDeleteCollectionTask::deleteSLACollectionfromNE(*collection)) {
            result = code;
            failed.push_back(collection);
        } else if (key.enColType == EnCollectionType::Tca)
            thresholds.emplace(std::move(key), collection);
    }
    const CollectionList untouched = failed;
    for (const CollectionPtr& collection : untouched) {
        structCollectionIndex key = collection->oCollectionIndex;
        if (key.enColType != EnCollectionType::Data) continue;
        key.enColType = EnCollectionType::Tca;
        const auto [first, last] = thresholds.equal_range(key);
        const auto twin = std::find_if(first, last, [&](const auto& e) { return sameCollection(e.first, key); });
        if (twin == last) continue;
        failed.push_back(twin->second);
        thresholds.erase(twin);
    }
    return result;
}

u32 clearCollectionPeriod(const _stPMCollectionInfo& collection) {
    _stPMCollectionInfo registered = collection;
    if (CMonitoringCollTaskMgr::getInstance().isCollectionAlreadySet(collection.oCollectionIndex,
                                                                     registered.oPMRes.uNeID) != rc::Ok)
        return rc::Ok;
    return SendMessagetoDWVDm(registered, EnPeriodOnDevice::Clear);
}

u32 checkforClearingMendingCollection(const CollectionList& collections, CollectionList& failed) {
    for (const CollectionPtr& collection : collections) {
        std::shared_ptr<const StIndicatorGroupInfo> group;
        const structCollectionIndex& key = collection->oCollectionIndex;
        if (getIndicatorGroupDetailByID(key.ulIndiGroupID, group) != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Failed to get the Indi Group Info for the collection! Res id:%s, IndiGroup ID :%u",
                                 key.strResID.c_str(), key.ulIndiGroupID);
        else if (!group->bSetPeriod || clearCollectionPeriod(*collection) == rc::Ok)
            continue;
        failed.push_back(collection);
    }
    return failed.empty() ? u32{rc::Ok} : kPeriodNotCleared;
}

// The schedule removes the tasks of what is left. Answers the result for the client.
u32 removeTasks(StepList& steps) {
    u32 result = steps.collections.empty() ? 1 : steps.result(1, 1);
    if (!steps.collections.empty() &&
        !sendCollectTaskList(makeCollectTaskList(steps.collections, EnCollectTaskOper::Delete))) {
        warn("Send internal msg in deleteSNMPCollection");
        fillASNResponse(steps.collections, steps.response, rc::Failed);
        result = 1;
    }
    steps.response.result = result;
    return result;
}

} // namespace

u32 CSnmpDeleteCollectionTask::deleteSNMPCollection(const DeleteReq& request, Answer& answer) {
    RequestRecords records = getCollectionResInfo(request, hostCollectIndiGroups());
    StepList steps{std::move(records.collections), request.collectionList.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);
    steps.run("Delete SLA collection from NE failed", deleteSLACollections);
    steps.run("Delete collection period on device failed", checkforClearingMendingCollection);
    if (!steps.collections.empty()) steps.run("Delete collection in DB failed", deleteCollectionInfo);
    if (!steps.collections.empty())
        steps.run("Fail to remove LS/VS params in DB.", [](const CollectionList& list, CollectionList& failed) {
            return CHandleLSVSFeature::Instance()->removeLSVSParamsFromDB(list, failed);
        });
    return removeTasks(steps);
}

u32 CSnmpDeleteCollectionTask::deleteSNMPCollectionForDeviceUpgrade(const DeleteReq& request, Answer& answer) {
    RequestRecords records = getCollectionResInfo(request, hostCollectIndiGroups());
    StepList steps{std::move(records.collections), request.collectionList.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);
    steps.run("Delete SLA collection from NE failed", deleteSLACollections);
    CollectionList kept;
    if (CCommonDBInterface::deleteCollectionInfo(steps.collections, kept) != rc::Ok)
        CPMSLogger::writeLog(
            {EnLogLevel::Error},
            "deleteSNMPCollectionForDeviceUpgrade(): Error while deleting temp PMS_COLLECTION table data.");
    return removeTasks(steps);
}

u32 CSnmpDeleteCollectionTask::deleteSNMPCollectionForExport(const DeleteReq& request, Answer& answer) {
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    RequestRecords records = getCollectionResInfo(request, hostCollectIndiGroups());
    StepList steps{std::move(records.collections), request.collectionList.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);

    for (CollectionPtr& collection : steps.collections) { // the remote PM system gets them as they are: suspended, say
        auto exported = std::make_shared<_stPMCollectionInfo>(*collection);
        _stPMCollectionInfo known;
        if (registry.getCollectionInfo(*collection, known) == rc::Ok) {
            exported->uMonitorStatus = known.uMonitorStatus;
            exported->uTCAMonitorStatus = known.uTCAMonitorStatus;
            exported->oPMRes.uNeID = known.oPMRes.uNeID;
        }
        collection = std::move(exported);
    }
    if (setQDVSCollection(steps.collections) != rc::Ok) warn("Failed to change collection state to QDVS");

    u32 result = steps.result(2, 1);
    CollectionList removed;
    for (const CollectionPtr& collection : steps.collections) {
        if (collection->usQDVSInstance == 2) { // collected here as well
            registry.updateCollExportStatus(*collection);
            continue;
        }
        removed.push_back(collection);
        CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(collection->oPMRes.uNeID);
    }
    if (removed.empty())
        result = 1;
    else if (!sendCollectTaskList(makeCollectTaskList(removed, EnCollectTaskOper::Delete))) {
        warn("Send internal msg in deleteSNMPCollectionForExport");
        fillASNResponse(removed, answer, rc::Failed);
        result = 1;
    }
    answer.result = result;
    return result;
}

u32 CSnmpDeleteCollectionTask::deleteSLACollectionfromNE(const _stPMCollectionInfo& collection) {
    using enum CSnmpSlaAttributeData::Removal;
    auto& tests = CSnmpSlaAttributeData::getInstance();
    auto& devices = CSnmpDeviceInfo::getInstance();
    _stPMCollectionInfo known;
    if (CMonitoringCollTaskMgr::getInstance().getCollectionInfo(collection, known) != rc::Ok) {
        warn("The collection is not registered: nothing to remove from the device");
        return rc::Ok;
    }
    known.oCollectionIndex.enColType = collection.oCollectionIndex.enColType;
    if (!tests.deleteAttrInfo(known, Ask)) {
        warn("CSnmpDeleteCollectionTask::deleteSLACollectionfromNE,CSnmpSlaAttributeData::getInstance()->"
             "deleteAttrInfo, No need to set delete to Device.");
        return rc::Ok;
    }
    const u32 devId = known.oPMRes.uNeID;
    PathParams params;
    if (getPathParamList(collection.oPMRes, params) != rc::Ok)
        warn("Failed to get the param list for the resource .. still trying to delete");
    DevicePtr device;
    if (const u32 code = devices.getDevInfoByDevID(devId, device)) {
        warn("CSnmpDeleteCollectionTask::deleteSLACollectionfromNE,Failed to get the device info");
        return code;
    }
    if (!devices.getDevConnStatus(devId, true)) {
        warn("Deletion of Collection will fail. Device is offline");
        return rc::DeviceOffline;
    }
    if (DestroyPathMib(*device, known.oPMRes, known.oCollectionIndex, params) != rc::Ok) {
        warn("CSnmpDeleteCollectionTask::deleteSLACollectionfromNE,Failed to destroy the Mib on the device");
        return kTestNotTakenDown;
    }
    tests.deleteAttrInfo(known, Done);
    return rc::Ok;
}
