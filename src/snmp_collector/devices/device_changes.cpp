// Handles changes in the inventory, the topology and the SNMP settings for devices that are already loaded.
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include "collect_core/devices/changed_resources.h"
#include "common/result_codes.h"
#include "device_info/lookups.h"
#include "device_info/polling/device_mgmt.h"
#include "loggers/pms_logger.h"

#include <tuple>

namespace {

constexpr int kDevice = 1;

} // namespace

u32 CSnmpDeviceInfo::compare(u32 devId, std::list<u32>& changed, const std::function<u32()>& update) {
    const auto versions = [](const StDeviceInfo& device) {
        return std::tie(device.usDevTypeID, device.usDevVersionID, device.strDevDetailVersion);
    };
    const RecordPtr record = find(devId);
    const DevicePtr before = record ? record->get() : nullptr;
    const u32 code = update();
    if (before && versions(*record->get()) != versions(*before)) changed.push_back(devId);
    return code;
}

void CSnmpDeviceInfo::modify(u32 devId, u16 devTypeId, const std::string& version, std::list<u32>& changed) {
    compare(devId, changed, [&] { return modifyDeviceInfoByDevIdAndDevTypeId(devId, devTypeId, version); });
}

Result CSnmpDeviceInfo::modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId, std::string version) {
    PMSForgetDevInfo(devId); // also if it isn't loaded: that may have failed with the old values
    const RecordPtr record = find(devId);
    if (!record) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "the device %u is not added in NMS yet!", devId);
        return rc::InvalidDeviceId;
    }
    if (version.empty())
        if (const u32 code = PMSGetDevDetailVersionByDevID(devId, version)) return code;

    u16 collectedAs = devTypeId;
    if (const u32 code = mapDevType(collectedAs)) return code;
    std::list<stDevProperty> properties; // notifications don't contain the version id
    if (const u32 code = PMSGetDevProperty({devId}, properties)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "GetDevVersionIdByDevID failed for device id : %u", devId);
        return rc::NoTypeInfo;
    }
    const auto versionId = static_cast<u16>(properties.front().iDevVersion);
    const DevicePtr device = record->get();
    std::string typeName = device->strDevTypeName;
    if (device->usDevTypeID != collectedAs) {
        std::list<DevTypeInfo> types;
        if (const u32 code = PMSGetDevTypeInfoByTypeIDAndVerID(devTypeId, versionId, types)) return code;
        typeName = types.front().strDevTypeName;
    } else if (device->usDevVersionID == versionId && device->strDevDetailVersion == version) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Device update ignored - device %u, device type %u, version %s", devId,
                             collectedAs, version.c_str());
        return rc::DeviceUnchanged;
    }
    record->change([&](StDeviceInfo& current) {
        setType(current, collectedAs);
        current.strDevTypeName = typeName;
        current.usDevVersionID = versionId; // indicators depend on both versions
        current.strDevDetailVersion = version;
    });
    CPMSLogger::writeLog({EnLogLevel::Info}, "Device updated - device %u, device type %u, version %s", devId,
                         collectedAs, version.c_str());
    if (!record->get()->pTarget && isReachedBySnmp(*record->get()))
        return updateSNMPParaChange(devId); // until now, it was only reached through its manager
    return rc::Ok;
}

void CSnmpDeviceInfo::updateDevAttrInfo(const AsnResIfModifyResAttrReqSeqOf& notification, std::list<u32>& changed) {
    for (const AsnResourceTab& resource : notification) {
        if (resource.iResMainType != kDevice)
            LogProcess::Warn("Not device update request , ignored");
        else if (!resource.aResAttrTab)
            LogProcess::Warn("Invalid input received");
        else if (const u32 devId = deviceOf(resource.aResDN))
            modify(devId, static_cast<u16>(resource.iResSubType), versionOf(resource.aResAttrTab).value_or(""),
                   changed);
    }
}

Result CSnmpDeviceInfo::updateDevInfo(const AsnResourceNotifyList& notification, std::list<u32>& changed) {
    u32 result = rc::Ok;
    for (const AsnResourceNotify& resource : notification) {
        const u32 devId = deviceOf(resource.resDN);
        if (devId == 0) continue;
        u16 devTypeId = 0;
        PMSForgetDevInfo(devId);
        if (PMSGetDevTypeIDByDevID(devId, devTypeId) != rc::Ok) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "CDeviceAdapterInterfaces::GetDevTypeIDByDevID failed for device id : %u", devId);
            result = rc::NoTypeInfo; // the other devices are still processed
            continue;
        }
        const std::string version = versionOf(resource.lstattr).value_or("");
        if (!version.empty()) LogProcess::Warn("got device version update notification!");
        modify(devId, devTypeId, version, changed);
    }
    return result;
}

void CSnmpDeviceInfo::updateDevInfo(const AsnResourceReq& request, std::list<u32>& changed) {
    const AsnDistinguishedResource& resource = request.res;
    if (!resource.maintype) return LogProcess::Warn("Invalid input received");
    if (*resource.maintype != kDevice) return LogProcess::Warn("Not device update request , ignored");
    if (!resource.subtype) return LogProcess::Warn("Invalid input received");
    if (const u32 devId = deviceOf(resource.resDN))
        modify(devId, static_cast<u16>(*resource.subtype), versionOf(request.attrList).value_or(""), changed);
}

u32 CSnmpDeviceInfo::updateDevVersionbyID(const StDeviceInfo& newValues) {
    PMSForgetDevInfo(newValues.ulDevId);
    const RecordPtr record = find(newValues.ulDevId);
    if (!record) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "The deviceID %u is not added in NMS yet!", newValues.ulDevId);
        return rc::Failed;
    }
    std::string version = newValues.strDevDetailVersion;
    if (version.empty())
        if (const u32 code = PMSGetDevDetailVersionByDevID(newValues.ulDevId, version)) return code;
    u16 mapped = newValues.usDevTypeID;
    if (const u32 code = mapDevType(mapped)) return code;
    std::list<stDevProperty> properties; // notifications don't contain the version id
    PMSGetDevProperty({newValues.ulDevId}, properties);
    record->change([&](StDeviceInfo& device) {
        if (!properties.empty()) device.usDevVersionID = static_cast<u16>(properties.front().iDevVersion);
        device.strDevTypeName = newValues.strDevTypeName;
        setType(device, mapped);
        device.usOrigDevTypeID = newValues.usDevTypeID;
        device.strDevDetailVersion = version;
    });
    if (!record->get()->pTarget && isReachedBySnmp(*record->get())) return updateSNMPParaChange(newValues.ulDevId);
    return rc::Ok;
}

Result CSnmpDeviceInfo::updateSNMPParaChange(u32 devId) {
    PMSForgetDevInfo(devId);
    const RecordPtr record = find(devId);
    if (!record) return rc::Ok;
    const auto failed = [](u32 code, const char* what, const LocationInfo& place = std::source_location::current()) {
        CPMSLogger::writeLog({EnLogLevel::Error, code, place}, "%s", what);
        return code;
    };
    std::list<stDevProperty> properties;
    if (const u32 code = PMSGetDevProperty({devId}, properties)) return failed(code, "get device property failed");
    std::list<stDevSNMPPara> paras;
    if (const u32 code = PMSGetDevSNMPPara({devId}, paras))
        return failed(code, "Can not update device info, PMSGetDevSNMPPara method call failed");
    if (properties.empty() || paras.empty()) return rc::Ok;

    const DevicePtr old = record->get();
    StDeviceInfo device = *old;
    const u32 code = makeDevInfo(properties.front(), paras.front(), device);
    if (code == rc::Ok) record->change([&](StDeviceInfo& current) { current = std::move(device); });
    if (!record->get()->bIsGetDevAccountSuccess) askManagers({devId}, {});
    CPMSnmpDeviceMgmt::getInstance()->removeSnmpv3RegInfo(old.get(), false); // registers again with the next request
    return code == rc::Ok ? code : failed(code, "Can not update device info, makeDevInfo method call failed");
}
