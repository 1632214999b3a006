#include "collect_core/devices/device_records.h"

#include "data_store/config/device_types.h"
#include "device_info/lookups.h"
#include "device_info/proxy_devices.h"
#include "device_info/snmp_target.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"

#include <limits>
#include <mutex>

bool CDeviceRecords::isValidId(u32 devId) { return devId != 0 && devId != std::numeric_limits<u32>::max(); }

bool CDeviceRecords::isOnline(int pollStatus) { return pollStatus != 2 && pollStatus != DEV_POLL_STATUS_OFFLINE; }

bool CDeviceRecords::getDevConnStatus(u32 devId, bool pollFirst) {
    int status = 0;
    PMSGetNodeStatusByNodeID(std::to_string(devId) + ".0", status, pollFirst);
    return isOnline(status);
}

CDeviceRecords::RecordPtr CDeviceRecords::find(u32 devId) const {
    const std::shared_lock lock(m_lock);
    const auto found = m_devices.find(devId);
    return found != m_devices.end() ? found->second : nullptr;
}

std::vector<CDeviceRecords::RecordPtr> CDeviceRecords::records() const {
    const std::shared_lock lock(m_lock);
    std::vector<RecordPtr> all;
    all.reserve(m_devices.size());
    for (const auto& [devId, record] : m_devices) all.push_back(record);
    return all;
}

void CDeviceRecords::enter(StDeviceInfo device) {
    RecordPtr record = find(device.ulDevId);
    if (!record) {
        const std::unique_lock lock(m_lock);
        const auto [place, isNew] = m_devices.try_emplace(device.ulDevId);
        if (isNew) {
            place->second = std::make_shared<Record>(std::move(device));
            return;
        }
        record = place->second;
    }
    record->change([&](StDeviceInfo& current) { current = std::move(device); });
}

void CDeviceRecords::setProxyCollector(u32 devId, bool isProxyCollector) {
    if (const RecordPtr record = find(devId))
        record->change([=](StDeviceInfo& device) { device.bIsProxyCollector = isProxyCollector; });
}

void CDeviceRecords::setType(StDeviceInfo& device, u16 devTypeId) {
    if (device.usDevTypeID == devTypeId) return;
    const bool isPerhapsProxied = CDeviceMgrUtil::isProxyCollectorDevType(devTypeId);
    device.usDevTypeID = devTypeId;
    device.bIsProxyCollector = device.bIsProxyCollector && isPerhapsProxied;
    device.bIsGetDevAccountSuccess = !isPerhapsProxied;
}

u32 CDeviceRecords::mapDevType(u16& devTypeId) {
    u32 mapped = 0;
    const u32 code = getDeviceMappingInfo(devTypeId, mapped);
    if (code == rc::Ok && mapped > 0 && mapped < 65535) devTypeId = static_cast<u16>(mapped);
    return code == rc::NoRows ? u32(rc::Ok) : code;
}

u32 CDeviceRecords::makeDevInfo(const stDevProperty& property, const stDevSNMPPara& para, StDeviceInfo& device,
                                bool askManager) const {
    device.ulDevId = property.iDevID;
    device.strDeviceName = property.strDevName;
    device.strDeviceIpAddress = property.strDevIPAddr;
    device.usOrigDevTypeID = property.iDevTypeID;
    u16 collectedAs = property.iDevTypeID;
    if (const u32 code = mapDevType(collectedAs)) return code;
    setType(device, collectedAs);

    std::list<DevTypeInfo> types;
    device.strDevTypeName.clear();
    if (PMSGetDevTypeInfoByTypeIDAndVerID(device.usDevTypeID, static_cast<int>(property.iDevVersion), types) ==
            rc::Ok &&
        !types.empty()) {
        device.strDevTypeName = types.front().strDevTypeName;
        device.strDevVersion = types.front().strDevVersionName;
    }
    std::string detailVersion;
    if (const u32 code = PMSGetDevDetailVersionByDevID(property.iDevID, detailVersion)) {
        failure(code, "Fail to get dev detail version by devID.");
        return rc::NoDeviceOfType;
    }
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "the device version PMS got from zarvo is %s. the corresponding device id is %u",
                         detailVersion.c_str(), property.iDevID);
    device.strDevDetailVersion = std::move(detailVersion);

    const bool isOpen = !askManager && CDeviceMgrUtil::isProxyCollectorDevType(device.usDevTypeID);
    if (isOpen)
        device.bIsGetDevAccountSuccess = false;
    else if (CDeviceMgrUtil::isProxyCollectorDevType(device.usDevTypeID))
        updateProxyDeviceInfo(device);
    if (!isReachedBySnmp(device)) {
        device.pTarget = nullptr; // outdated when the device gets another type
        return rc::Ok;
    }

    const u32 code = setSnmpPara(para, device);
    if (isOpen && code == rc::NoSnmpData) return rc::Ok; // behind a proxy collector it needs no address
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "SNMP SET : Failed to set SNMP Para for Device Id %u",
                             property.iDevID);
    return code;
}

Result CDeviceRecords::setSnmpPara(const stDevSNMPPara& para, StDeviceInfo& device) {
    SnmpTarget target = makeSnmpTarget(para, device.strDeviceIpAddress);
    if (!target.get_address().valid() && device.bIsProxyCollector) target = makeSnmpTarget(para, "127.0.0.1");
    if (!target.get_address().valid()) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "SNMP SET : Error in setSnmpPara() for retrieving invalid IP address %s",
                             device.strDeviceIpAddress.c_str());
        return rc::NoSnmpData;
    }
    device.stSnmpPara = para;
    if (target.valid()) device.pTarget = std::make_shared<const SnmpTarget>(std::move(target));
    return rc::Ok;
}

void CDeviceRecords::updateProxyDeviceInfo(StDeviceInfo& device) {
    std::map<u32, stDeviceAccountInfo> accounts;
    GetDevAccountInfo({device.ulDevId}, accounts);
    const auto account = accounts.find(device.ulDevId);
    device.bIsGetDevAccountSuccess = account != accounts.end();
    if (!device.bIsGetDevAccountSuccess) {
        CPMSLogger::writeLog({EnLogLevel::Info}, "Can not find %u in mapAccountInfo.", device.ulDevId);
        return;
    }
    device.bIsProxyCollector = CDeviceMgrUtil::isProxyCollectDevice(account->second);
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Use %s proxy collector for device : %u",
                         device.bIsProxyCollector ? "Qx" : "IP", device.ulDevId);
}
