#include "snmp_collector/collection_tasks/CSnmpCreateCollectionTask.h"

#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "pm_common/database.h"
#include "pm_common/lsvs.h"
#include "pm_common/messages.h"
#include "pm_common/texts.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"
#include "snmp_collector/collection_tasks/new_collect_tasks.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/settings.h"

#include <map>
#include <tuple>

namespace {

constexpr u32 kPeriodNotSet = 0x39000219, kNotSupported = 2;

void warn(const char* text) { CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text); }

bool isSla(const CollectionPtr& collection) {
    return CCommonFunction::IsSLA(collection->oCollectionIndex.ulIndiGroupID);
}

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
        if (!device->second) continue;
        auto changed = std::make_shared<_stPMCollectionInfo>(*collection);
        changed->bAggregationPeriod = true;
        collection = std::move(changed);
    }
}

// ---- SLA tests

// Enters the tests and has those set up that do not run yet. What fails takes its twin with it, the collection of the
// other type at the same end.
u32 activateSLACollection(CollectionList& collections, CollectionList& failed) {
    auto& tests = CSnmpSlaAttributeData::getInstance();
    const auto end = [](const CollectionPtr& c) {
        return std::tuple(c->oCollectionIndex.strResID, c->oCollectionIndex.ulIndiGroupID, c->oPMRes.uNeID);
    };
    std::multimap<decltype(end(nullptr)), CollectionPtr> others; // need no activation
    CollectionList toActivate;
    for (CollectionPtr& collection : collections) {
        if (!isSla(collection)) continue;
        const bool isTca = collection->oCollectionIndex.enColType == EnCollectionType::Tca;
        if (isTca || tests.insertAttrInfo(collection))
            others.emplace(end(collection), collection);
        else
            toActivate.push_back(collection);
    }
    if (toActivate.empty()) return rc::Ok;

    CSnmpSlaProcessor processor(static_cast<std::size_t>(setting("SLA_THREAD")));
    processor.open(toActivate);
    const CSnmpSlaProcessor::Results results = processor.wait();
    u32 result = rc::Ok;
    AbnormalCollections abnormal;
    for (const CollectionPtr& collection : toActivate) {
        const auto found = results.find(collection); // without a result the process stops
        u32 code = found == results.end() ? u32{rc::ProcessStopping} : found->second;
        if (code == rc::Ok) continue;
        const bool isRefused = code == rc::SnmpFailed;
        if (isRefused) code = rc::SlaPathFailed;
        result = code;
        abnormal.add(*collection, isRefused ? EnAbnormal::ActivationRefused : EnAbnormal::DeviceFailed, code);
        failed.push_back(collection);
        if (const auto twin = others.find(end(collection)); twin != others.end()) {
            abnormal.add(*twin->second, EnAbnormal::DeviceFailed, code);
            failed.push_back(twin->second);
            others.erase(twin);
        }
    }
    for (const CollectionPtr& collection : failed)
        tests.deleteAttrInfo(*collection, CSnmpSlaAttributeData::Removal::Done);
    return result;
}

// Takes down the tests of collections that failed a later step, unless others use them.
void deleteSLACollectionOnFailure(const CollectionList& collections) {
    using enum CSnmpSlaAttributeData::Removal;
    auto& tests = CSnmpSlaAttributeData::getInstance();
    auto& devices = CSnmpDeviceInfo::getInstance();
    std::map<u32, bool> online;
    for (const CollectionPtr& collection : collections) {
        if (!isSla(collection)) continue;
        if (!tests.deleteAttrInfo(*collection, Ask)) {
            warn("Failed to deleteAttrInfo, No need to set delete to Device.");
            continue;
        }
        tests.deleteAttrInfo(*collection, Done);
        const u32 devId = collection->oPMRes.uNeID;
        PathParams params;
        DevicePtr device;
        if (getPathParamList(collection->oPMRes, params) != rc::Ok)
            warn("Failed to get the param list for the resource");
        else if (devices.getDevInfoByDevID(devId, device) != rc::Ok)
            warn("Failed to get the device info");
        else {
            const auto [state, isNew] = online.try_emplace(devId);
            if (isNew) state->second = devices.getDevConnStatus(devId, true);
            if (!state->second)
                CPMSLogger::writeLog({EnLogLevel::Warn}, "Device not on-line ... %u", devId);
            else if (const u32 code = DestroyPathMib(*device, collection->oPMRes, collection->oCollectionIndex, params))
                CPMSLogger::writeLog({EnLogLevel::Warn, code}, "DestroyPathMib failed !");
        }
    }
}

// The far ends of tests are set up, and then neither stored nor polled. Answers how many there were.
std::size_t activateTests(StepList& steps) {
    CollectionList failed;
    if (const u32 code = activateSLACollection(steps.collections, failed)) {
        fillASNResponse(failed, steps.response, code);
        const CollectionList failedDestinations = getDestinationCollectionList(failed);
        deleteErrCollection(steps.collections, failed);
        const CollectionList sources = getSrcCollectionsForFailedDestCollections(steps.collections, failedDestinations);
        if (!sources.empty()) {
            deleteSLACollectionOnFailure(sources);
            fillASNResponse(sources, steps.response, rc::SlaPathFailed);
        }
    }
    return getDestinationCollectionList(steps.collections).size();
}

// ---- periods on devices

u32 setPeriodONDevice(const _stPMCollectionInfo& collection) {
    u32 neId = 0;
    if (CMonitoringCollTaskMgr::getInstance().isCollectionAlreadySet(collection.oCollectionIndex, neId) == rc::Ok)
        return rc::Ok;
    u32 code = SendMessagetoDWVDm(collection, EnPeriodOnDevice::Set);
    if (code == rc::Ok) return code;
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "1. Create period on device Failed");
    if (const u32 failure = SendMessagetoDWVDm(collection, EnPeriodOnDevice::Clear)) return failure;
    code = SendMessagetoDWVDm(collection, EnPeriodOnDevice::Set);
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "3. Create period on device returned error: %d",
                         static_cast<int>(code));
    return code;
}

u32 checkforMendingCollection(const CollectionList& collections, CollectionList& failed) {
    AbnormalCollections abnormal;
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        std::shared_ptr<const StIndicatorGroupInfo> group;
        if (getIndicatorGroupDetailByID(key.ulIndiGroupID, group) != rc::Ok) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Failed to get the INdi Group Info for the collection! Res id:%s, IndiGroup ID :%u",
                                 key.strResID.c_str(), key.ulIndiGroupID);
            failed.push_back(collection);
        } else if (const u32 code = group->bSetPeriod ? setPeriodONDevice(*collection) : u32{rc::Ok}) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to set period on the device");
            abnormal.add(*collection, EnAbnormal::DeviceFailed, code);
            failed.push_back(collection);
        }
    }
    return failed.empty() ? u32{rc::Ok} : kPeriodNotSet;
}

// ---- tests

// A collection that cannot be tried: its indicators, without values, and why.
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
    RequestRecords records = getCollectionListFromReqObj(request, hostCollectIndiGroups());
    StepList steps{std::move(records.collections), request.collectionList.size(), response.response};
    response.precessState.collectionCount = steps.requested;
    if (records.code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, records.code}, "getCollectionListFromReqObj failed.");
        steps.fail(records.failed, records.code);
    }
    if (steps.collections.empty()) {
        warn("Empty request found.");
        response.response.result = 1;
        return rc::NoCollectionLeft;
    }

    setAggregationPeriods(steps.collections);
    const std::size_t destinations = activateTests(steps);
    if (!steps.collections.empty()) steps.run("Device periods could not be set", checkforMendingCollection);
    if (!steps.collections.empty())
        steps.run("Collections could not be stored", [](const CollectionList& collections, CollectionList& failed) {
            const u32 code = insertCollectionInfo(kSnmpCollectorProcess, g_nSnmpColProcHandle, collections, failed);
            deleteSLACollectionOnFailure(failed);
            return code;
        });
    if (!steps.collections.empty())
        steps.run("Fail to add LS/VS params in DB.", [](const CollectionList& collections, CollectionList& failed) {
            const u32 code = CHandleLSVSFeature::Instance()->addLSVSParamsInDB(collections, failed);
            deleteSLACollectionOnFailure(failed);
            return code;
        });

    NewCollectTasks tasks;
    if (!steps.collections.empty())
        if (const u32 code = tasks.makeCollectTask(steps.collections)) {
            deleteSLACollectionOnFailure(tasks.failed);
            CollectionList kept;
            if (!tasks.failed.empty()) deleteCollectionInfo(tasks.failed, kept);
            steps.fail(tasks.failed, code);
        }
    for (const structCollectionIndex& collection : tasks.unsupported)
        fillAsnErrInfo(response.response, collection, kNotSupported);

    const std::size_t finished = destinations + steps.collections.size(), done = finished + tasks.qdvsOnly;
    response.precessState.finishedCount = finished;
    const u32 result = done == steps.requested ? 0 : done == 0 ? 1 : 2;
    response.response.result = result;
    return result;
}

u32 CSnmpCreateCollectionTask::createSNMPTestCollection(const CreateReq& request, const ZarvoCmdMSG& message) {
    RequestRecords records = getCollectionListFromReqObj(request, hostCollectIndiGroups());
    if (records.code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, records.code}, "getCollectionListFromReqObj failed.");
        return records.code;
    }
    if (records.collections.empty()) {
        warn("Empty request found.");
        return rc::NoCollectionLeft;
    }
    NewCollectTasks tasks{.purpose = NewCollectTasks::Test, .testReply = replyAddress(message, message.header.cmdCode)};
    u32 code = checkforMendingCollection(records.collections, tasks.failed);
    deleteErrCollection(records.collections, tasks.failed);
    if (!records.collections.empty()) code = tasks.makeCollectTask(records.collections);
    for (const CollectionPtr& collection : tasks.failed)
        answerTest(*collection, code != rc::Ok ? code : kPeriodNotSet, *tasks.testReply);
    return code;
}

u32 CSnmpCreateCollectionTask::createPersistentCollection(const CollectionList& collections) {
    CollectionList stored = collections;
    stored.remove_if([](const CollectionPtr& collection) { // the remote PM system runs them
        using enum EnCollectionStatus;
        return collection->uMonitorStatus > Inactive && collection->uMonitorStatus < ExportMonitoring;
    });
    if (stored.empty()) return rc::Ok;
    NewCollectTasks tasks{.purpose = NewCollectTasks::Persistent};
    const u32 code = tasks.makeCollectTask(stored);
    for (const CollectionPtr& collection : tasks.failed) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "CSnmpCreateCollectionTask:createPersistentCollection Could not create Collection for "
                             "res_id: %s, templateID: %u",
                             collection->oCollectionIndex.strResID.c_str(), collection->uTmplID);
        CMonitoringCollTaskMgr::getInstance().deleteCollection(collection->oCollectionIndex);
    }
    return code;
}
