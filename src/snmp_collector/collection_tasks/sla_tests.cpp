#include "snmp_collector/collection_tasks/sla_tests.h"

#include "collect_core/collections/abnormal_collections.h"
#include "common/result_codes.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/settings.h"

#include <algorithm>
#include <map>
#include <tuple>

using enum CSnmpSlaAttributeData::Removal;

namespace {

bool isSla(const CollectionPtr& collection) {
    return CCommonFunction::IsSLA(collection->oCollectionIndex.ulIndiGroupID);
}

// ---- creating tests

CollectionList getDestinationCollectionList(CollectionList& collections) { // removes them from `collections`
    CollectionList destinations;
    for (auto next = collections.begin(); next != collections.end();) {
        const auto entry = next++;
        if (isDestination(**entry)) destinations.splice(destinations.end(), collections, entry);
    }
    return destinations;
}

// Finds the near ends, on other NEs, of far ends that failed. They are removed from the list and recorded as not
// working.
CollectionList getSrcCollectionsForFailedDestCollections(CollectionList& collections,
                                                         const CollectionList& failedDestinations) {
    std::multimap<structCollectionIndex, u32> failed; // the value is the NE
    for (const CollectionPtr& destination : failedDestinations)
        failed.emplace(withoutInstance(destination->oCollectionIndex), destination->oPMRes.uNeID);
    CollectionList sources;
    AbnormalCollections abnormal;
    for (auto next = collections.begin(); next != collections.end();) {
        const auto entry = next++;
        const auto [first, last] = failed.equal_range(withoutInstance((*entry)->oCollectionIndex));
        if (std::any_of(first, last, [&](const auto& end) { return end.second != (*entry)->oPMRes.uNeID; })) {
            abnormal.add(**entry, EnAbnormal::DeviceFailed, rc::SlaPathFailed);
            sources.splice(sources.end(), collections, entry);
        }
    }
    return sources;
}

// Registers the tests, and creates those that don't run yet. If this fails for a collection, the one of the other type
// at the same end fails too.
Result activateSLACollection(CollectionList& collections, CollectionList& failed) {
    auto& tests = CSnmpSlaAttributeData::getInstance();
    const auto end = [](const CollectionPtr& c) {
        return std::tuple(c->oCollectionIndex.strResID, c->oCollectionIndex.ulIndiGroupID, c->oPMRes.uNeID);
    };
    std::multimap<decltype(end(nullptr)), CollectionPtr> others; // these need no activation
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

    const CSnmpSlaProcessor::Results results = CSnmpSlaProcessor().createPaths(toActivate, setting("SLA_THREAD"));
    u32 result = rc::Ok;
    AbnormalCollections abnormal;
    for (const CollectionPtr& collection : toActivate) {
        const auto found = results.find(collection); // there is no result if the process is stopping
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
    for (const CollectionPtr& collection : failed) tests.deleteAttrInfo(*collection, Done);
    return result;
}

// ---- deleting tests

class OnlineDevices { // each device is checked once
public:
    u32 find(u32 devId, DevicePtr& device) {
        auto& devices = CSnmpDeviceInfo::getInstance();
        if (const u32 code = devices.getDevInfoByDevID(devId, device)) return code;
        const auto [state, isNew] = m_online.try_emplace(devId);
        if (isNew) state->second = devices.getDevConnStatus(devId, true);
        return state->second ? rc::Ok : rc::DeviceOffline;
    }

private:
    std::map<u32, bool> m_online;
};

// `requested` contains the parameters of the test.
Result leaveTest(const _stPMCollectionInfo& collection, const _stPMCollectionResource& requested,
                 OnlineDevices& devices) {
    auto& tests = CSnmpSlaAttributeData::getInstance();
    if (!tests.deleteAttrInfo(collection, Ask)) return rc::Ok; // other collections use it
    PathParams params;
    if (getPathParamList(requested, params) != rc::Ok)
        LogProcess::Warn("Failed to get the param list for the resource .. still trying to delete");
    const u32 devId = collection.oPMRes.uNeID;
    DevicePtr device;
    if (const u32 code = devices.find(devId, device)) {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn, code},
            code == rc::DeviceOffline ? "Device not on-line ... %u" : "Failed to get the device info : %u", devId);
        return code;
    }
    if (const u32 code = DestroyPathMib(*device, collection.oPMRes, collection.oCollectionIndex, params)) {
        CPMSLogger::writeLog({EnLogLevel::Warn, code}, "DestroyPathMib failed !");
        return rc::TestNotRemoved;
    }
    tests.deleteAttrInfo(collection, Done);
    return rc::Ok;
}

Result deleteSLACollectionfromNE(const _stPMCollectionInfo& collection, OnlineDevices& devices) {
    _stPMCollectionInfo known;
    if (CMonitoringCollTaskMgr::getInstance().getCollectionInfo(collection, known) != rc::Ok)
        return rc::Ok; // it has nothing on the device
    known.oCollectionIndex.enColType = collection.oCollectionIndex.enColType;
    return leaveTest(known, collection.oPMRes, devices);
}

// ---- changing

Result updateTest(const _stPMCollectionInfo& collection, EnCollectionStatus status) {
    _stPMCollectionInfo known;
    if (const u32 code = CMonitoringCollTaskMgr::getInstance().getCollectionInfo(collection, known)) return code;
    const CSnmpSlaProcessor::Parameters params = CSnmpSlaProcessor::fillSlaParam(collection);
    if (params.code != rc::Ok) return params.code;
    if (!CSnmpSlaAttributeData::getInstance().modifyAttrInfo(status, collection.oCollectionIndex.enColType, known))
        return rc::Ok;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(known.oPMRes.uNeID, device)) {
        LogProcess::Warn("CSnmpModifyCollectionTask::updateSLACollectionStatus,Failed to get the device info");
        return code;
    }
    const u32 code =
        status == EnCollectionStatus::Monitoring
            ? StartUpPathMib(*device, known.oPMRes, known.oCollectionIndex, known.uMonitorStatus, params.list)
            : StopPathMib(*device, known.oPMRes, known.oCollectionIndex, params.list);
    if (code != rc::Ok) // the collection is changed anyway
        CPMSLogger::writeLog({EnLogLevel::Warn, code}, "The test path of %s could not be changed",
                             known.oPMRes.strResID.c_str());
    return rc::Ok;
}

Result modifyTest(const _stPMCollectionInfo& collection) {
    _stPMCollectionResource resource = collection.oPMRes;
    const CSnmpSlaProcessor::Parameters params = CSnmpSlaProcessor::fillSlaParam(collection);
    if (params.code != rc::Ok) return params.code;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(resource.uNeID, device)) return code;
    if (const u32 code = ModifyPathParam(*device, resource, params.list, collection.oCollectionIndex)) return code;
    return StartUpPathMib(*device, resource, collection.oCollectionIndex, collection.uMonitorStatus, params.list);
}

} // namespace

bool isDestination(const _stPMCollectionInfo& collection) {
    const auto& attributes = collection.oPMRes.lstExtAttr;
    const auto found = std::ranges::find(attributes, "IS_DESTINATION", &_stExtAttr::strKey);
    return found != attributes.end() && found->strValue == "true" &&
           CCommonFunction::IsSLA(collection.oCollectionIndex.ulIndiGroupID);
}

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

void deleteSLACollectionOnFailure(const CollectionList& collections) {
    OnlineDevices devices;
    for (const CollectionPtr& collection : collections)
        if (isSla(collection) && leaveTest(*collection, collection->oPMRes, devices) != rc::Ok)
            CSnmpSlaAttributeData::getInstance().deleteAttrInfo(*collection, Done);
}

Result deleteSLACollections(const CollectionList& collections, CollectionList& failed) {
    u32 result = rc::Ok;
    OnlineDevices devices;
    std::multimap<structCollectionIndex, CollectionPtr> thresholds;
    for (const CollectionPtr& collection : collections) {
        if (!isSla(collection)) continue;
        if (const u32 code = deleteSLACollectionfromNE(*collection, devices)) {
            result = code;
            failed.push_back(collection);
        } else if (collection->oCollectionIndex.enColType == EnCollectionType::Tca)
            thresholds.emplace(withoutInstance(collection->oCollectionIndex), collection);
    }
    const CollectionList untouched = failed;
    for (const CollectionPtr& collection : untouched) {
        structCollectionIndex key = withoutInstance(collection->oCollectionIndex);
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

Result updateSLACollectionStatus(const CollectionList& collections, CollectionList& failed, EnCollectionStatus status) {
    for (const CollectionPtr& collection : collections)
        if (collection->usQDVSInstance != 1 && isSla(collection) && updateTest(*collection, status) != rc::Ok)
            failed.push_back(collection);
    return failed.empty() ? rc::Ok : rc::SlaPathFailed;
}

Result changeTestParameters(const CollectionList& collections, CollectionList& failed) {
    for (const CollectionPtr& collection : collections) {
        if (!isSla(collection)) continue;
        const u32 code = modifyTest(*collection);
        if (code == rc::Ok) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn, code},
                             "Failed to Start UP the SLA Path Mib on, Device ID = %u , ResId = %s",
                             collection->oPMRes.uNeID, collection->oPMRes.strResID.c_str());
        failed.push_back(collection);
    }
    return failed.empty() ? rc::Ok : rc::TestsNotChanged;
}
