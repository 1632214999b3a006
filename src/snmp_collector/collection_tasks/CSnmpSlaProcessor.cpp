/*
 * Creates SLA test paths on devices, with a pool of threads and one work item per device.
 * createPaths groups the collections, starts the pool and waits for it; process checks the device
 * once and then calls createPath for its collections in turn. Their codes are gathered in
 * m_results under m_lock. A source path is activated and then started, while a destination path is
 * just activated.
 */
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/collection_tasks/sla_tests.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include <algorithm>
#include <charconv>

namespace {

u32 attributeId(const std::string& text) { // 0: not a number
    u32 id = 0;
    std::from_chars(text.data(), text.data() + text.size(), id);
    return id;
}

// The default argument is evaluated where warn is called, so the log shows the caller's position
// and not this helper's.
void warn(const char* text, u32 devId, const LocationInfo& place = std::source_location::current()) {
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, place}, "%s%u", text, devId);
}

// The far end of a test may be on a device of another collector. Whether it could be created only matters to clients
// that measure the path themselves.
bool needsItsDevice(const _stPMCollectionInfo& collection) {
    const auto& attributes = collection.oPMRes.lstExtAttr;
    const auto isTrue = [&](const char* name) {
        return std::ranges::any_of(attributes, [&](const _stExtAttr& attribute) {
            return attribute.strKey == name && attribute.strValue == "true";
        });
    };
    return isTrue("IS_PQM_REQUEST_ID") && isTrue("IS_DESTINATION");
}

} // namespace

// Appends to params without clearing it. Values go in as they are, unlike in fillSlaParam, which
// decrypts the secret ones. Attributes whose name isn't a number get ID 0.
u32 getPathParamList(const _stPMCollectionResource& resource, PathParams& params) {
    if (resource.lstExtAttr.empty()) {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "CSnmpCollectionTaskOperBase::getPathParamList,The Extended attribute list is Empty for Resource %s",
            resource.strResID.c_str());
        return rc::NoExtAttributes;
    }
    for (const auto& [id, value] : resource.lstExtAttr) params.push_back({attributeId(id), AutoPassword(value)});
    return rc::Ok;
}

CSnmpSlaProcessor::Results CSnmpSlaProcessor::createPaths(const CollectionList& collections, int threads) {
    std::map<u32, CollectionList> byDevice;
    for (const CollectionPtr& collection : collections) byDevice[collection->oPMRes.uNeID].push_back(collection);
    std::vector<CollectionList> items;
    for (auto& [devId, share] : byDevice) items.push_back(std::move(share));
    open(std::move(items), threads);
    // Must return before the results are moved out, because they are then read without the lock.
    wait();
    return std::move(m_results);
}

void CSnmpSlaProcessor::process(CollectionList& collections) {
    // A list is created by adding a collection to it, so front always exists.
    const u32 devId = collections.front()->oPMRes.uNeID;
    auto& devices = CSnmpDeviceInfo::getInstance();
    DevicePtr device;
    const u32 lookup = devices.getDevInfoByDevID(devId, device);
    const bool isOnline = lookup == rc::Ok && devices.getDevConnStatus(devId, true);
    if (!isOnline) warn(lookup == rc::Ok ? "Device not on-line ..." : "Failed to get the device info : ", devId);
    for (const CollectionPtr& collection : collections) {
        // An offline device fails its collections with rc::DeviceOffline. An unknown device fails
        // those that need it with the lookup's code, and the others count as successful. The casts
        // give the branches one type.
        const u32 code = isOnline                      ? createPath(*collection, *device)
                         : lookup == rc::Ok            ? u32{rc::DeviceOffline}
                         : needsItsDevice(*collection) ? lookup
                                                       : u32{rc::Ok};
        // Held just for storing the result. Around createPath it would make the devices wait for
        // each other.
        const std::lock_guard lock(m_lock);
        m_results[collection] = code;
    }
}

u32 CSnmpSlaProcessor::createPath(const _stPMCollectionInfo& collection, const StDeviceInfo& device) {
    const _stPMCollectionResource& resource = collection.oPMRes;
    const structCollectionIndex& key = collection.oCollectionIndex;
    const Parameters params = fillSlaParam(collection);
    // Without usable parameters nothing is sent to the device.
    if (params.code != rc::Ok) return params.code;

    const u32 code = params.isDestination ? ActiveDestPathMib(device, resource, key, params.list)
                                          : ActiveSrcPathMib(device, resource, key, params.list);
    if (code != rc::Ok) {
        warn(params.isDestination ? "Failed to activate server TQZ on the destination device : "
                                  : "Failed to activate server TQZ on the source device : ",
             resource.uNeID);
        // After a timeout the device is marked as offline, and no clean-up is tried because it
        // would meet the same silence. After another failure, a source path is destroyed so that
        // no half-made test stays behind.
        if (code == rc::DeviceTimeout)
            CSnmpDeviceInfo::getInstance().setDevStatus(resource.uNeID, false);
        else if (!params.isDestination && DestroyPathMib(device, resource, key, params.list) != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Error}, "DestroyPathMib failed !");
        // The activation's code is returned even if the clean-up failed as well.
        return code;
    }
    if (params.isDestination) return rc::Ok;
    // The start-up call gets a copy, so whatever it writes there doesn't reach the shared
    // collection record.
    _stPMCollectionResource started = resource;
    const u32 startCode = StartUpPathMib(device, started, key, collection.uMonitorStatus, params.list);
    if (startCode != rc::Ok) warn("Failed to start up the Mib on the device : ", resource.uNeID);
    return startCode;
}

CSnmpSlaProcessor::Parameters CSnmpSlaProcessor::fillSlaParam(const _stPMCollectionInfo& collection) {
    Parameters result;
    for (const auto& [id, value] : collection.oPMRes.lstExtAttr) {
        stPathParam& param = result.list.emplace_back(stPathParam{attributeId(id), AutoPassword(value)});
        const bool isSecret = id == "97" || id == "218"; // encrypted by the client
        // The value is first stored as received, then decrypt writes the plain one over it; 0 is
        // its success code. An empty secret is left as it is.
        if (!isSecret || value.empty() || TRsaAlgorithm::decrypt(AutoPassword(value), param.value) == 0) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn}, "SLA parameters encrypt fail.");
        // The loop goes on, but nothing resets the code, so one bad value is enough to keep
        // createPath from the device.
        result.code = rc::SlaPathFailed;
    }
    result.isDestination = isDestination(collection);
    if (result.list.empty()) result.code = rc::SlaPathFailed;
    return result;
}
