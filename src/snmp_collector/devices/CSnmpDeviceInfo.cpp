/*
 * Loads the records of polled devices and keeps their reachability up to date. A lookup that finds
 * no record runs handleAddDeviceInfo(), which joins the inventory's properties with the SNMP
 * parameters, builds a record, may register it for SNMPv3 and enters it in the store shared
 * through the base class. Only then are the NE managers asked about proxy collectors, since their
 * answers are applied to stored records, possibly after the caller has gone on. Results of
 * requests and the topology's node states later change the online flag.
 */
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include "device_info/lookups.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/proxy_devices.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "snmp/target.h"
#include "snmp_collector/collections/CSnmpCollDBEngine.h"
#include "snmp_collector/settings.h"

#include <future>
#include <set>
#include <unordered_map>

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::seconds kPatience{2}; // how long commands wait for NE managers

// The default argument is evaluated where the function is called, so the log shows the caller's
// place and not this function.
u32 failed(u32 code, const char* what, const LocationInfo& place = std::source_location::current()) {
    CPMSLogger::writeLog({EnLogLevel::Error, code, place}, "%s", what);
    return code;
}

// The installation's settings override the device's parameters if they are reasonable for a single device.
void overrideTimes(stDevSNMPPara& para) {
    // A setting of 4 replaces the device's timeout, while 10 leaves it as it is. Retries work the
    // same way with a limit of 3.
    if (const int timeout = setting("SNMP_TIMEOUT_VALUE"); timeout <= 5) para.usTimeout = static_cast<u16>(timeout);
    if (const int retries = setting("SNMP_RETRIES_COUNT"); retries <= 3) para.usRetries = static_cast<u16>(retries);
}

} // namespace

_stDevVersion deviceVersion(const StDeviceInfo& device) {
    return {.usDevTypeID = device.usDevTypeID,
            .nDevVersionID = device.usDevVersionID,
            .strDevVersionName = device.strDevVersion,
            .strDevDetailVersion = device.strDevDetailVersion,
            .enCollectProtocol = EnCollectorType::Snmp,
            .ulNeID = device.ulDevId};
}

CSnmpDeviceInfo& CSnmpDeviceInfo::getInstance() {
    static CSnmpDeviceInfo instance;
    return instance;
}

CSnmpDeviceInfo::CSnmpDeviceInfo() { CDeviceMgrUtil::Init(); }

u32 CSnmpDeviceInfo::getDevInfoByDevID(u32 devId, DeviceRef& device, bool skipV3Registration) {
    if (!isValidId(devId)) return rc::InvalidDeviceId;
    device = find(devId);
    if (device) return rc::Ok;
    const u32 code = handleAddDeviceInfo({devId}, skipV3Registration, skipV3Registration ? 0s : kPatience);
    // Looked up even after an error, because the code can stem from one of several queries while
    // the record was entered nonetheless.
    device = find(devId);
    if (code != rc::Ok) return code;
    // Loading can end with rc::Ok and still leave no record. A device without SNMP parameters, for
    // example, is skipped with a warning and doesn't change the result.
    return device ? rc::Ok : rc::Failed;
}

u32 CSnmpDeviceInfo::getDevInfoByDevID(u32 devId, DevicePtr& device, bool skipV3Registration) {
    DeviceRef record;
    const u32 code = getDevInfoByDevID(devId, record, skipV3Registration);
    // Null after any failure, even if a record exists, so callers must check the code before they
    // use the device.
    device = code == rc::Ok ? record->get() : nullptr;
    return code;
}

u32 CSnmpDeviceInfo::handleAddDeviceInfo(const std::list<u32>& devIds, bool skipV3Registration,
                                         std::chrono::seconds patience, const News& news) {
    if (devIds.empty()) return rc::MissingRecord;
    // Must be read before the queries. enter() compares against it, and a change that arrives
    // while they run would otherwise already be counted.
    const u32 changesBefore = changes();
    std::list<stDevProperty> properties;
    u32 result = getProperties(devIds, news, properties);
    if (result != rc::Ok) failed(result, "Get Device Property Failed");
    if (properties.empty()) return result;
    std::list<stDevSNMPPara> paras; // devices that were found are used, even if others are missing
    if (const u32 code = PMSGetDevSNMPPara(devIds, paras)) result = failed(code, "Get Device SNMP Para Failed");
    std::unordered_map<u32, stDevSNMPPara*> paraOf;
    // Points into `paras`, whose list nodes stay in place. If an id occurs twice, the first entry
    // is kept.
    for (stDevSNMPPara& para : paras) paraOf.try_emplace(para.id, &para);

    std::list<u32> perhapsProxied, outdated;
    for (const stDevProperty& property : properties) {
        const auto para = paraOf.find(property.iDevID);
        if (para == paraOf.end()) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Missing Device SNMP Para, DevID: %u", property.iDevID);
            continue;
        }
        if (!news.isAboutSnmp) overrideTimes(*para->second); // newly set times of a device are used as they are
        StDeviceInfo device;
        device.usDevVersionID = static_cast<u16>(property.iDevVersion);
        device.ucDevStatus = getDevConnStatus(property.iDevID, false);
        result = makeDevInfo(property, *para->second, news, device, false);
        if (result != rc::Ok) {
            LogProcess::Warn("Error in loadDevsInfo() method, makeDevInfo method call failed");
            PMSForgetDevInfo(property.iDevID); // its data may be corrected before the next attempt
            continue;
        }
        if (!skipV3Registration) handleSNMPV3Registration(device);
        // Must come before enter(), which takes over `device` and after which find() would succeed
        // for new devices too, so none of them would be asked about at once.
        if (!device.bIsGetDevAccountSuccess && (news.isAboutSnmp || !find(device.ulDevId)))
            perhapsProxied.push_back(device.ulDevId); // for the others, their managers are asked in the next pass
        if (!enter(std::move(device), changesBefore)) outdated.push_back(property.iDevID);
    }
    // The answers are applied through find(), so the devices have to be entered first.
    askManagers(perhapsProxied, patience);
    // Devices that enter() turned down are read again from the start, until none is left. The
    // result is then that of the repeated pass.
    return outdated.empty() ? result : handleAddDeviceInfo(outdated, skipV3Registration, patience, news);
}

bool CSnmpDeviceInfo::isReachedBySnmp(const StDeviceInfo& device) const {
    return CSnmpTypeMap::getInstance()->getCollectionMethod(device.usDevTypeID) != 2;
}

void CSnmpDeviceInfo::updateProxyDevices() {
    std::list<u32> devIds;
    for (const RecordPtr& record : records())
        if (const DevicePtr device = record->get(); !device->bIsGetDevAccountSuccess) devIds.push_back(device->ulDevId);
    askManagers(devIds, 0s);
}

void CSnmpDeviceInfo::askManagers(const std::list<u32>& devIds, std::chrono::seconds patience) {
    if (devIds.empty()) return;
    const auto allTold = std::make_shared<std::promise<void>>();
    // Owns nothing, but its deleter runs when the last copy is gone and then fulfils the promise.
    // It is moved into the callback, so this happens once the callback is released, whether or not
    // all managers answered. A copy left in this function would make each wait last the full
    // patience.
    std::shared_ptr<void> open(nullptr, [allTold](void*) { allTold->set_value(); });
    PMSAskDevAccountInfo(devIds, [this, open = std::move(open)](const std::map<u32, stDeviceAccountInfo>& accounts) {
        for (const auto& [devId, account] : accounts) {
            const RecordPtr record = find(devId);
            // The device may have been deleted since the question was sent.
            if (!record) continue;
            const bool isProxied = CDeviceMgrUtil::isProxyCollectDevice(account);
            setManagersAnswer(*record, isProxied);
            // Its own address is not polled any more.
            if (isProxied) CPMSnmpDeviceMgmt::getInstance()->removeDevPollingStatus(devId);
        }
    });
    // The wait is limited, but answers that come later are still applied, because the callback
    // keeps what it needs alive. With a patience of 0 this returns at once.
    allTold->get_future().wait_for(patience);
}

void CSnmpDeviceInfo::loadAllNEInfo() {
    std::list<u32> devIds;
    if (CSnmpCollDBEngine::getAllNEList(devIds) != rc::Ok) return;
    // Each device needs several queries. One after another, they would take minutes if the database is far away.
    const auto size = static_cast<std::ptrdiff_t>(devIds.size() / 8 + 1);
    std::vector<std::future<u32>> parts;
    while (!devIds.empty()) {
        std::list<u32> part;
        // The bounded step stops at the end of the list, so the last part may be shorter. Splicing
        // removes the devices from `devIds`, which ends the loop.
        part.splice(part.end(), devIds, devIds.begin(), std::ranges::next(devIds.begin(), size, devIds.end()));
        parts.push_back(std::async(std::launch::async, [this, part] { return handleAddDeviceInfo(part, true); }));
    }
    // Waits for each part, so loading is complete on return. A failed part is logged and doesn't
    // affect the others.
    for (std::future<u32>& part : parts)
        if (const u32 code = part.get()) failed(code, "Load device info failed");
}

void CSnmpDeviceInfo::loadNewNEs(const CollectionList& collections) {
    // A set, because many collections can belong to the same device.
    std::set<u32> unknown;
    for (const CollectionPtr& collection : collections) {
        const u32 devId = collection->oPMRes.uNeID;
        if (isValidId(devId) && !find(devId)) unknown.insert(devId);
    }
    // A single unknown device gains nothing from a joint query and is loaded by
    // getDevInfoByDevID() on first use.
    if (unknown.size() > 1) handleAddDeviceInfo({unknown.begin(), unknown.end()}, true, kPatience);
}

u32 CSnmpDeviceInfo::handleV3Registration(const StDeviceInfo& device) {
    return CPMSnmpDeviceMgmt::getInstance()->handleV3Registration(&device);
}

void CSnmpDeviceInfo::handleSNMPV3Registration(const StDeviceInfo& device) {
    // Other SNMP versions need no registration. A failure is only logged, so the device is entered
    // anyway.
    if (!device.pTarget || device.pTarget->get_version() != version3) return;
    if (const u32 code = handleV3Registration(device))
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Add Device :SNMP V3 registration failed, Device ID: %u",
                             device.ulDevId);
    else
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Add Device ::SNMP V3 registration success, Device ID: %u",
                             device.ulDevId);
}

// ---- reachability

void CSnmpDeviceInfo::setDevStatus(u32 devId, bool online) {
    const RecordPtr record = find(devId);
    // Writes only if the state differs, so repeated results leave the record untouched. Unknown
    // devices are ignored and not loaded.
    if (record && record->get()->ucDevStatus != online)
        record->change([online](StDeviceInfo& device) { device.ucDevStatus = online; });
}

void CSnmpDeviceInfo::refreshDevConnStatusByID(u32 devId) {
    if (find(devId)) setDevStatus(devId, getDevConnStatus(devId, false));
}

void CSnmpDeviceInfo::updateDevStatus() {
    std::list<std::string> nodeIds;
    std::list<u32> devIds;
    for (const RecordPtr& record : records()) {
        devIds.push_back(record->get()->ulDevId);
        // The topology is asked by node id, which is the device id with ".0" appended: device 12
        // becomes "12.0".
        nodeIds.push_back(std::to_string(devIds.back()) + ".0");
    }
    std::map<u32, int> statuses;
    if (!nodeIds.empty()) PMSGetNodeStatusByNodeIDList(nodeIds, statuses, false);
    for (const u32 devId : devIds) {
        const auto found = statuses.find(devId);
        // A device that is missing from the answer is judged by status 0.
        const int status = found != statuses.end() ? found->second : 0;
        if (!isOnline(status))
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "The device status reported as not online. Device ID - %u, Status - %d", devId,
                                 status);
        else if (status != DEV_POLL_STATUS_ONLINE)
            CPMSLogger::writeLog({EnLogLevel::Info},
                                 "The device status reported for Device ID %u is %d. Considering device to be online.",
                                 devId, status);
        setDevStatus(devId, isOnline(status));
    }
}

// ---- access device types

void CSnmpDeviceInfo::loadMXUDevTypeID() {
    std::map<u16, u16> types;
    if (CSnmpCollDBEngine::getMxUDevTypeMap(types) != rc::Ok) return;
    // Taken after the query, so the database is not waited for under the lock. Loading again
    // overwrites types but removes none; that takes unLoadMXUDevTypeIDMap().
    const std::lock_guard lock(m_mxuLock);
    for (const auto& [mxu, type] : types) m_mxuTypes[mxu] = type;
    LogProcess::Info("SNMP INIT : successfully loaded MXU Dev Type ID Map");
    CPMSLogger::writeLog({EnLogLevel::Info}, "MXU Map Size is : %d", static_cast<int>(m_mxuTypes.size()));
}

void CSnmpDeviceInfo::unLoadMXUDevTypeIDMap() {
    const std::lock_guard lock(m_mxuLock);
    m_mxuTypes.clear();
    LogProcess::Info("SNMP INIT : successfully Cleared MXU Dev Type ID Map");
}
