/*
 * Keeps the loaded devices in a map of shared records and builds new records from inventory and
 * SNMP data. Loading code notes changes() before it reads, fills a device with getProperties() and
 * makeDevInfo(), and hands it to enter(), which refuses it if noteChange() has counted a
 * notification about that device meanwhile. One lock guards the map and both counters. Deleting
 * only marks a record, and lookups treat marked records as absent.
 */
#include "collect_core/devices/device_records.h"

#include "data_store/config/device_types.h"
#include "dbgate/outage_watch.h"
#include "device_info/lookups.h"
#include "device_info/proxy_devices.h"
#include "device_info/snmp_target.h"
#include "loggers/pms_logger.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"

#include <limits>
#include <mutex>

// The largest u32 is excluded as well as 0; it is what -1 becomes when converted.
bool CDeviceRecords::isValidId(u32 devId) { return devId != 0 && devId != std::numeric_limits<u32>::max(); }

bool CDeviceRecords::isOnline(int pollStatus) { return pollStatus != 2 && pollStatus != DEV_POLL_STATUS_OFFLINE; }

bool CDeviceRecords::getDevConnStatus(u32 devId, bool pollFirst) {
    // 0 counts as online, so a query that leaves the status untouched reports the device as
    // online.
    int status = 0;
    PMSGetNodeStatusByNodeID(std::to_string(devId) + ".0", status, pollFirst);
    return isOnline(status);
}

// The pointer stays usable after the lock is released, and it remains the device's record when the
// device is loaded again, because enter() reuses the object.
CDeviceRecords::RecordPtr CDeviceRecords::find(u32 devId) const {
    const std::shared_lock lock(m_lock);
    const auto found = m_devices.find(devId);
    return found != m_devices.end() && !found->second->get()->bDeleted ? found->second : nullptr;
}

// Returns a snapshot, so callers can go through it without the lock; devices entered later are not
// in it.
std::vector<CDeviceRecords::RecordPtr> CDeviceRecords::records() const {
    const std::shared_lock lock(m_lock);
    std::vector<RecordPtr> all;
    all.reserve(m_devices.size());
    for (const auto& [devId, record] : m_devices)
        if (!record->get()->bDeleted) all.push_back(record);
    return all;
}

u32 CDeviceRecords::changes() const {
    const std::shared_lock lock(m_lock);
    return m_changes;
}

u32 CDeviceRecords::lastChange(u32 devId) const {
    const std::shared_lock lock(m_lock);
    const auto change = m_lastChange.find(devId);
    return change != m_lastChange.end() ? change->second : 0;
}

// Forgetting comes before counting: a load that starts after the count is accepted by enter(), so
// it should not meet the old values.
void CDeviceRecords::noteChange(u32 devId) {
    PMSForgetDevInfo(devId); // also if the device isn't loaded: that may have failed with the old values
    const std::lock_guard lock(m_lock);
    // After notifications about devices 5, 7 and 5, m_changes is 3, and the last change is 3 for
    // device 5 and 2 for device 7.
    m_lastChange[devId] = ++m_changes;
}

// The check and the replacement share one exclusive lock, so no notification can be counted
// between them. If reading began at count 7, a last change of 7 is already included and the record
// is accepted; with 8 it is refused.
bool CDeviceRecords::enter(StDeviceInfo device, u32 changesBefore) {
    const std::lock_guard lock(m_lock);
    const auto change = m_lastChange.find(device.ulDevId);
    if (change != m_lastChange.end() && change->second > changesBefore) return false;
    // Creates a null entry for a new device. An existing record is changed in place so that
    // pointers from find() see the new values; this is also how a deleted device returns.
    RecordPtr& record = m_devices[device.ulDevId];
    if (record)
        record->change([&](StDeviceInfo& current) { current = std::move(device); });
    else
        record = std::make_shared<Record>(std::move(device));
    return true;
}

void CDeviceRecords::setProxyCollector(u32 devId, bool isProxyCollector) {
    if (const RecordPtr record = find(devId))
        record->change([=](StDeviceInfo& device) { device.bIsProxyCollector = isProxyCollector; });
}

void CDeviceRecords::setManagersAnswer(Record& record, bool isProxyCollector) {
    record.change([=](StDeviceInfo& device) {
        // Tested inside the change, so the type checked belongs to the same contents that receive
        // the answer.
        if (!CDeviceMgrUtil::isProxyCollectorDevType(device.usDevTypeID)) return;
        device.bIsProxyCollector = isProxyCollector;
        device.bIsGetDevAccountSuccess = true;
    });
}

bool CDeviceRecords::hasProxyCollector(u32 devId) const {
    const RecordPtr record = find(devId);
    return record && record->get()->bIsProxyCollector;
}

u32 CDeviceRecords::deleteDeviceInfo(u32 devId) {
    // Counted first, so that a load already under way can't bring the device back after it is
    // marked as deleted.
    noteChange(devId);
    const RecordPtr record = find(devId);
    if (!record) return rc::InvalidDeviceId;
    record->change([](StDeviceInfo& device) { device.bDeleted = true; });
    CPMSnmpDeviceMgmt::getInstance()->removeSnmpv3RegInfo(record->get().get(), false);
    return rc::Ok;
}

// A type in the news takes precedence over the inventory's: with 10 in the inventory and 12 in the
// news, the property gets 12. It is applied to each property, so news with a type suits a list of
// one device. If the type is unknown, the whole list is emptied.
u32 CDeviceRecords::getProperties(const std::list<u32>& devIds, const News& news,
                                  std::list<stDevProperty>& properties) {
    const u32 code = PMSGetDevProperty(devIds, properties);
    for (stDevProperty& property : properties) {
        if (news.devTypeId == 0 || news.devTypeId == property.iDevTypeID) continue;
        DevTypeInfo type;
        if (const int unknown = CDeviceAdapterInterfaces::GetDevTypeInfoByDevTypeID(news.devTypeId, type)) {
            properties.clear();
            return failure(u32(unknown), "Could not find device type " + std::to_string(news.devTypeId));
        }
        property.iDevTypeID = news.devTypeId;
    }
    return code;
}

u32 CDeviceRecords::mapDevType(u16& devTypeId) {
    u32 mapped = 0;
    const u32 code = getDeviceMappingInfo(devTypeId, mapped);
    // Without a usable mapping the type stays as it is. The upper limit keeps the value within
    // u16: 70000 would not fit.
    if (code == rc::Ok && mapped > 0 && mapped < 65535) devTypeId = static_cast<u16>(mapped);
    // No row means that the type has no mapping, which is normal and not a failure.
    return code == rc::NoRows ? u32(rc::Ok) : code;
}

// The steps depend on each other: the type is mapped first, then the proxy flag is settled, and
// only then are the SNMP parameters set. On failure the record is partly filled and must not be
// entered.
u32 CDeviceRecords::makeDevInfo(const stDevProperty& property, const stDevSNMPPara& para, const News& news,
                                StDeviceInfo& device, bool askManager) const {
    device.ulDevId = property.iDevID;
    device.strDeviceName = property.strDevName;
    device.strDeviceIpAddress = property.strDevIPAddr;
    // usOrigDevTypeID keeps the unmapped type; only usDevTypeID is mapped below.
    device.usDevTypeID = device.usOrigDevTypeID = property.iDevTypeID;
    if (const u32 code = mapDevType(device.usDevTypeID)) return code;

    std::list<DevTypeInfo> types;
    // Created before the lookup to cover it. A type without an entry just leaves the names unset,
    // but after an outage the load must fail, or a record without names would be kept.
    const dao::OutageWatch watch;
    if (PMSGetDevTypeInfoByTypeIDAndVerID(device.usDevTypeID, static_cast<int>(property.iDevVersion), types) ==
            rc::Ok &&
        !types.empty()) {
        device.strDevTypeName = types.front().strDevTypeName;
        device.strDevVersion = types.front().strDevVersionName;
    } else if (watch.sawOutage())
        return rc::StatementFailed;
    device.strDevDetailVersion = news.version;
    if (news.version.empty())
        if (const u32 code = PMSGetDevDetailVersionByDevID(property.iDevID, device.strDevDetailVersion)) {
            failure(code, "Fail to get dev detail version by devID.");
            return rc::NoDeviceOfType;
        }
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "the device version PMS got from zarvo is %s. the corresponding device id is %u",
                         device.strDevDetailVersion.c_str(), property.iDevID);

    const RecordPtr record = find(property.iDevID);
    const DevicePtr known = record ? record->get() : nullptr;
    // Both types are mapped, so two types treated as the same one count as equal.
    const bool isSameType = known && known->usDevTypeID == device.usDevTypeID;
    // True from the start for types that can't have a proxy collector, as there is nothing to ask.
    // For the others it stays false until the manager has answered.
    device.bIsGetDevAccountSuccess = !CDeviceMgrUtil::isProxyCollectorDevType(device.usDevTypeID);
    if (isSameType || (known && !device.bIsGetDevAccountSuccess))
        device.bIsProxyCollector = known->bIsProxyCollector; // until its manager answers again
    // Asked here only for a new device or a changed type; otherwise the known flag is used.
    if (!isSameType && !device.bIsGetDevAccountSuccess && askManager) updateProxyDeviceInfo(device);
    if (!isReachedBySnmp(device)) return rc::Ok;

    const u32 code = setSnmpPara(para, device);
    // The manager has not been asked yet, so the device may turn out to be behind a proxy
    // collector. Once it was asked and answered, a missing address is a failure.
    const bool isOpen = !askManager && !device.bIsGetDevAccountSuccess;
    if (isOpen && code == rc::NoSnmpData) return rc::Ok; // behind a proxy collector it needs no address
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "SNMP SET : Failed to set SNMP Para for Device Id %u",
                             property.iDevID);
    return code;
}

Result CDeviceRecords::setSnmpPara(const stDevSNMPPara& para, StDeviceInfo& device) {
    SnmpTarget target = makeSnmpTarget(para, device.strDeviceIpAddress);
    // Relies on the proxy flag being set before the call. A device marked as behind a proxy
    // collector gets the local address if its own can't be used.
    if (!target.get_address().valid() && device.bIsProxyCollector) target = makeSnmpTarget(para, "127.0.0.1");
    if (!target.get_address().valid()) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "SNMP SET : Error in setSnmpPara() for retrieving invalid IP address %s",
                             device.strDeviceIpAddress.c_str());
        return rc::NoSnmpData;
    }
    device.stSnmpPara = para;
    // The parameters are stored even if the target is not valid; pTarget then stays as it was.
    if (target.valid()) device.pTarget = std::make_shared<const SnmpTarget>(std::move(target));
    return rc::Ok;
}

void CDeviceRecords::updateProxyDeviceInfo(StDeviceInfo& device) {
    std::map<u32, stDeviceAccountInfo> accounts;
    GetDevAccountInfo({device.ulDevId}, accounts);
    const auto account = accounts.find(device.ulDevId);
    // Success is judged by the map alone. Without an entry, bIsProxyCollector keeps the value
    // taken over from the known record.
    device.bIsGetDevAccountSuccess = account != accounts.end();
    if (!device.bIsGetDevAccountSuccess) {
        CPMSLogger::writeLog({EnLogLevel::Info}, "Can not find %u in mapAccountInfo.", device.ulDevId);
        return;
    }
    device.bIsProxyCollector = CDeviceMgrUtil::isProxyCollectDevice(account->second);
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Use %s proxy collector for device : %u",
                         device.bIsProxyCollector ? "Qx" : "IP", device.ulDevId);
}
