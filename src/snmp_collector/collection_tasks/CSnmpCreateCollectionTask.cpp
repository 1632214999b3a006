#include "snmp_collector/collection_tasks/CSnmpCreateCollectionTask.h"

#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "pm_common/database.h"
#include "pm_common/lsvs.h"
#include "pm_common/messages.h"
#include "pm_common/texts.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/device_periods.h"
#include "snmp_collector/collection_tasks/new_collect_tasks.h"
#include "snmp_collector/collection_tasks/sla_tests.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

#include <map>

namespace {

constexpr u32 kNotSupported = 2;

// ---- aggregation periods

bool supportsAggregation(u32 devId) {
    DevicePtr device;
    if (CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, device) != rc::Ok) return false;
    const structDeviceInfo summary{.ulDevId = device->ulDevId,
                                   .usDevTypeID = device->usDevTypeID,
                                   .nDevVersionID = device->usDevVersionID,
                                   .strDevVersion = device->strDevVersion,
                                   .strDevDetailVersion = device->strDevDetailVersion,
                                   .strDeviceName = device->strDeviceName,
                                   .strDeviceIpAddress = device->strDeviceIpAddress,
                                   .strDevTypeName = device->strDevTypeName};
    int type = 0;
    if (const u32 code = CCommonDBInterface::getPeriodSupportType(summary, type)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "get data aggr Period failed");
        return false;
    }
    return type & 1;
}

void setAggregationPeriods(CollectionList& collections) {
    std::map<u32, bool> byDevice;
    for (CollectionPtr& collection : collections) {
        const auto [device, isNew] = byDevice.try_emplace(collection->oPMRes.uNeID);
        if (isNew) device->second = supportsAggregation(device->first);
        if (device->second) collection = changedCopy(*collection, [](auto& copy) { copy.bAggregationPeriod = true; });
    }
}

// ---- tests

// Answers a test that can't be run: the answer contains the indicators without values, and the reason.
void answerTest(const _stPMCollectionInfo& collection, u32 code, const StReceiverIdentity& client) {
    DevicePtr device;
    if (const u32 lookup = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(collection.oPMRes.uNeID, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, lookup}, "Get dev info Failed. dev Id: %u", collection.oPMRes.uNeID);
        return;
    }
    const structCollectionIndex& key = collection.oCollectionIndex;
    Pms_Server_Collector::AsnTestMonitorCollectionRsp answer;
    auto& data = answer.pmTestData;
    data.resName = AsnOcts(collection.oPMRes.strResName);
    data.collectionIndex.collectionType = static_cast<int>(key.enColType);
    data.collectionIndex.period = key.ulGranularity;
    data.collectionIndex.indiGrpID = key.ulIndiGroupID;
    data.collectionIndex.resID.strFDN = AsnOcts(key.strResID);
    data.testResult.errorCode = code;
    data.testResult.reason = AsnOcts(getErrorMsg(code));

    PlanPtr plan;
    bool partial = false;
    if (planOfCollection(collection, *device, plan, partial) != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Get indi info failed. Res id:%s, IndiGrpId:%u", key.strResID.c_str(),
                             key.ulIndiGroupID);
    else
        for (const CollectPlan::Indicator& indicator : plan->lstSnmpIndiConf) {
            auto& value = data.pmValueList.Append();
            value.indiID = indicator.pInfo->ulIndicatorID;
            value.inidValue = "--";
        }
    CPMSCommonFunctions::sendExternalReqMsg(
        answer, client,
        {.procId = kSnmpCollectorProcess, .procHandle = ZarvoGetProcHandle(), .taskMgrId = kCommandTaskMgr});
}

} // namespace

u32 CSnmpCreateCollectionTask::createSNMPCollection(const CreateReq& request, CreateRsp& response) {
    StepList steps(getCollectionListFromReqObj(request, lstHostCollectIndiGroup), response.response,
                   "getCollectionListFromReqObj failed.");
    response.precessState.collectionCount = steps.requested;
    if (steps.collections.empty()) {
        LogProcess::Warn("Empty request found.");
        response.response.result = 1;
        return rc::NoCollectionLeft;
    }

    CSnmpDeviceInfo::getInstance().loadNewNEs(steps.collections);
    setAggregationPeriods(steps.collections);
    const std::size_t destinations = activateTests(steps);
    steps.run("Device periods could not be set", checkforMendingCollection);
    steps.run("Collections could not be stored", [](const CollectionList& collections, CollectionList& failed) {
        // If an earlier creation failed because its device was unknown, its row would keep the old template and plan.
        u32 code = deleteAbandonedRows(collections, deleteCollectionInfo);
        if (code == rc::Ok)
            code = insertCollectionInfo(kSnmpCollectorProcess, g_nSnmpColProcHandle, collections, failed);
        else
            failed = collections;
        deleteSLACollectionOnFailure(failed);
        return code;
    });
    steps.run("Fail to add LS/VS params in DB.", [](const CollectionList& collections, CollectionList& failed) {
        const u32 code = CHandleLSVSFeature::Instance()->addLSVSParamsInDB(collections, failed);
        deleteSLACollectionOnFailure(failed);
        return code;
    });

    steps.run("Another template could not be stored", takeOtherTemplates);
    NewCollectTasks tasks;
    if (!steps.collections.empty())
        if (const u32 code = tasks.makeCollectTask(steps.collections)) {
            deleteSLACollectionOnFailure(tasks.failed);
            // Otherwise the next start would load them.
            if (deleteAbandonedRows(tasks.failed, deleteCollectionInfo) != rc::Ok)
                deleteAbandonedRowsLater(tasks.failed, deleteCollectionInfo);
            steps.fail(tasks.failed, code);
        }
    CSnmpCollectionLoader::leaveOut(tasks.unread); // their rows are stored
    for (const structCollectionIndex& collection : tasks.unsupported)
        fillAsnErrInfo(response.response, collection, kNotSupported);

    const std::size_t finished = destinations + steps.collections.size(), done = finished + tasks.qdvsOnly;
    response.precessState.finishedCount = finished;
    const u32 result = done == steps.requested ? 0 : done == 0 ? 1 : 2;
    response.response.result = result;
    return result;
}

u32 CSnmpCreateCollectionTask::createSNMPTestCollection(const CreateReq& request, const StReceiverIdentity& client) {
    RequestRecords records = getCollectionListFromReqObj(request, lstHostCollectIndiGroup);
    if (records.code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, records.code}, "getCollectionListFromReqObj failed.");
        return records.code;
    }
    if (records.collections.empty()) {
        LogProcess::Warn("Empty request found.");
        return rc::NoCollectionLeft;
    }
    NewCollectTasks tasks{.purpose = NewCollectTasks::Test, .testReply = client};
    u32 code = checkforMendingCollection(records.collections, tasks.failed);
    deleteErrCollection(records.collections, tasks.failed);
    if (!records.collections.empty()) code = tasks.makeCollectTask(records.collections);
    for (const CollectionPtr& collection : tasks.failed)
        answerTest(*collection, code != rc::Ok ? code : rc::PeriodNotSet, client);
    return code;
}

Result CSnmpCreateCollectionTask::createPersistentCollection(const CollectionList& collections) {
    CollectionList stored = collections;
    stored.remove_if([](const CollectionPtr& collection) { // those that only the remote PM system runs
        using enum EnCollectionStatus;
        return collection->uMonitorStatus > Inactive && collection->uMonitorStatus < ExportMonitoring;
    });
    if (stored.empty()) return rc::Ok;
    NewCollectTasks tasks{.purpose = NewCollectTasks::Persistent};
    const u32 code = tasks.makeCollectTask(stored);
    if (code == rc::NoConnection) return code;
    CSnmpCollectionLoader::leaveOut(tasks.unread);
    for (const CollectionPtr& collection : tasks.failed) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "CSnmpCreateCollectionTask:createPersistentCollection Could not create Collection for "
                             "res_id: %s, templateID: %u",
                             collection->oCollectionIndex.strResID.c_str(), collection->uTmplID);
        CMonitoringCollTaskMgr::getInstance().deleteCollection(collection->oCollectionIndex);
    }
    return code;
}
