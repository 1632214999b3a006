/*
 * Builds the device records that a poll works with. The constructor loads SNMP parameters,
 * properties and proxy accounts for the whole list; getDevSNMPInfoByDevID then assembles single
 * records from these maps. Two process-wide caches, each with its own lock, bridge failures: one
 * remembers which devices are behind a proxy, the other the last complete record of each device.
 * forget() only drops the latter.
 */
#include "device_info/polling/polled_devices.h"

#include "device_info/common_interfaces.h"
#include "device_info/proxy_devices.h"
#include "device_info/snmp_target.h"
#include "pm_common/failure.h"

#include <mutex>
#include <unordered_set>

using std::to_string;

namespace {

// The devices behind a proxy collector, according to the last answers of their NE managers. Used if a manager doesn't
// respond.
class KnownProxies {
public:
    void note(u32 devId, bool isProxied) {
        const std::lock_guard lock(m_lock);
        // Both branches are cast to void because insert and erase return different types.
        isProxied ? void(m_devIds.insert(devId)) : void(m_devIds.erase(devId));
    }
    bool has(u32 devId) {
        const std::lock_guard lock(m_lock);
        return m_devIds.contains(devId);
    }

private:
    std::mutex m_lock;
    std::unordered_set<u32> m_devIds;
} g_knownProxies;

// The devices as they were polled last. Used while the inventory is unavailable: otherwise a device that was silent
// before would count as offline until the inventory is back.
class LastRecords {
public:
    void note(const DevicePtr& device) {
        const std::lock_guard lock(m_lock);
        m_devices[device->ulDevId] = device;
    }
    DevicePtr of(u32 devId) {
        const std::lock_guard lock(m_lock);
        const auto known = m_devices.find(devId);
        return known == m_devices.end() ? nullptr : known->second;
    }
    void forget(u32 devId) {
        const std::lock_guard lock(m_lock);
        m_devices.erase(devId);
    }

private:
    std::mutex m_lock;
    std::unordered_map<u32, DevicePtr> m_devices;
} g_lastRecords;

} // namespace

// Each step narrows the list for the next query: unknown IDs are dropped first, then those without
// SNMP parameters, so properties are only requested for devices that can still get a record.
// Accounts are only queried for the proxy collector types.
PolledDevices::PolledDevices(std::list<u32> devIds) {
    auto& source = CCommonInterfacesMgr::getInstance();
    source->leaveOutUnknown(devIds);
    if (devIds.empty()) return;
    std::list<stDevSNMPPara> paras;
    source->getDevSNMPPara(devIds, paras); // even after a failure, some may have been found
    for (stDevSNMPPara& para : paras) m_paras.try_emplace(para.id, std::move(para));

    devIds.remove_if([this](u32 devId) { return !m_paras.contains(devId); });
    if (devIds.empty()) return;
    std::list<stDevProperty> properties;
    std::list<u32> proxyDevices;
    source->getDevProperty(devIds, properties);
    for (stDevProperty& property : properties) {
        if (CDeviceMgrUtil::isProxyCollectorDevType(property.iDevTypeID)) proxyDevices.push_back(property.iDevID);
        // The type is checked above because the property is moved here. If the source returns a
        // device twice, the first entry is kept.
        m_properties.try_emplace(property.iDevID, std::move(property));
    }
    if (!proxyDevices.empty()) source->getDevAccountInfo(proxyDevices, m_accounts);
}

void PolledDevices::forget(u32 devId) { g_lastRecords.forget(devId); }

u32 PolledDevices::getDevSNMPInfoByDevID(u32 devId, DevicePtr& device) const {
    const u32 code = makeRecord(devId, device);
    if (code == rc::Ok) {
        // Only complete records get here, so a failed lookup doesn't overwrite the one that an
        // outage will need.
        g_lastRecords.note(device);
    } else if (DevicePtr last = m_inventory.sawOutage() ? g_lastRecords.of(devId) : nullptr) {
        // The caller gets rc::Ok and isn't told that the record is an older one. If no outage was
        // seen, the error code is returned instead, so that a device that was really removed isn't
        // revived from the cache.
        device = std::move(last);
        return rc::Ok;
    }
    return code;
}

u32 PolledDevices::makeRecord(u32 devId, DevicePtr& device) const {
    const auto para = m_paras.find(devId);
    if (para == m_paras.end()) return failure(rc::NoSnmpParameters, "Could not get device SNMP parameters");
    const auto property = m_properties.find(devId);
    if (property == m_properties.end()) return failure(rc::NoDeviceProperty, "Could not get device property");
    StDeviceInfo made;
    const u32 code = makeDeviceInfo(para->second, property->second, made);
    // The output is only assigned on success; after an error the caller still has what it passed
    // in.
    if (code == rc::Ok) device = std::make_shared<const StDeviceInfo>(std::move(made));
    return code;
}

u32 PolledDevices::makeDeviceInfo(const stDevSNMPPara& para, const stDevProperty& property,
                                  StDeviceInfo& device) const {
    const std::string id = to_string(property.iDevID);
    device.stSnmpPara = para;
    device.ulDevId = property.iDevID;
    device.usDevTypeID = device.usOrigDevTypeID = property.iDevTypeID;
    device.usDevVersionID = static_cast<u16>(property.iDevVersion);
    device.strDeviceName = property.strDevName;
    device.strDeviceIpAddress = property.strDevIPAddr;
    if (LogProcess::isDebugEnabled()) {
        LogProcess::Debug("The strDeviceIpAddress is : " + property.strDevIPAddr);
        LogProcess::Debug("The usPort is : " + to_string(para.iPortNum));
    }
    if (!UdpAddress(property.strDevIPAddr).valid())
        return failure(rc::NoSnmpData, "Error in making SNMP target info, invalid IP address " + property.strDevIPAddr +
                                           " for device ID" + id);

    if (CDeviceMgrUtil::isProxyCollectorDevType(property.iDevTypeID)) {
        const auto account = m_accounts.find(property.iDevID);
        device.bIsGetDevAccountSuccess = account != m_accounts.end();
        if (device.bIsGetDevAccountSuccess) {
            device.bIsProxyCollector = CDeviceMgrUtil::isProxyCollectDevice(account->second);
            // An answer corrects the cache in both directions: a device that is no longer behind
            // the proxy is erased.
            g_knownProxies.note(property.iDevID, device.bIsProxyCollector);
            LogProcess::Warn((device.bIsProxyCollector ? "Use Qx proxy collector for device : "
                                                       : "Use IP proxy collector for device : ") +
                             id);
        } else {
            // Without an account the last known answer decides. A device that was never noted as
            // proxied counts as directly reachable.
            device.bIsProxyCollector = g_knownProxies.has(property.iDevID);
            LogProcess::Info("Can not find " + id + " in mapAccountInfo.");
        }
    }

    SnmpTarget target = makeSnmpTarget(para, property.strDevIPAddr);
    target.set_engine_id({}); // the registration discovers the engine
    // The target is shared and const, so pollTarget() copies it before it sets the time-out, the
    // retries and the decrypted community.
    device.pTarget = std::make_shared<const SnmpTarget>(std::move(target));
    return rc::Ok;
}
