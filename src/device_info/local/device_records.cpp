#include "dbgate/dbgate.h"
#include "device_info/local/local_lookups.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"

#include <set>

// If a device is missing in the inventory's tables, an NE manager may have it. These are mostly transmission devices.

using Adapter = CDeviceAdapterInterfaces;
using std::to_string;

namespace {

constexpr const char* kTryFallback = "Will Try Fetching Directly From tbl_Resource - Special Handling for OTN Devices";

// Queries the topology instead, and logs this. `gap` is the blank around the device id, because operators know the
// lines in two forms.
u32 askTopology(CGrxCommonInterfaces& source, u32 devId, structDeviceInfo& info, const std::string& gap,
                const LocationInfo& place = std::source_location::current()) {
    const u32 code = source.getOTNDeviceInfoFromTopoDB(devId, info);
    if (code == rc::Ok)
        LogProcess::Info("Special Handling for OTN Devices getOTNDeviceInfoFromTopoDB returned DevType -" + gap +
                             to_string(info.usDevTypeID) + (gap.empty() ? "" : ", ") + "DevName - " +
                             info.strDeviceName,
                         place);
    else if (code == rc::NoDeviceProperty)
        LogProcess::Warn("getOTNDeviceInfoFromTopoDB failed for device id :" + gap + to_string(devId) + gap +
                             ", device is not exists.",
                         place);
    else
        LogProcess::Warn("getOTNDeviceInfoFromTopoDB failed for device id : " + to_string(devId) + gap +
                             ", invoking trans QASN failed.",
                         place);
    return code;
}

// Gets the category of the device's type. If there is none, the name isn't changed.
u32 getTDTNameForNE(u32 devId, std::string& tdtName) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    if (session.Select("CGrxCommonInterfacesDAO::getTDTNameForNE", {{"ulDeviceId", devId}}, rows).GetErrCode() != 0)
        return failure(rc::StatementFailed, "Fail to get TDTName for NE - " + to_string(devId));
    if (rows.FetchNextRow()) rows >> tdtName;
    return rc::Ok;
}

} // namespace

u32 CGrxCommonInterfaces::getDeviceInfoByDevID(u32 devId, structDeviceInfo& info) {
    info.ulDevId = devId;
    DevTypeInfo type;
    if (Adapter::GetDevTypeInfoByDevID(devId, type) != 0) {
        LogProcess::Warn("CGrxCommonInterfaces::getDeviceInfoByDevID CDeviceAdapterInterfaces::GetDevTypeInfoByDevID "
                         "failed for device id :" +
                         to_string(devId));
        LogProcess::Debug(std::string("CGrxCommonInterfaces::getDeviceInfoByDevID ") + kTryFallback);
        return askTopology(*this, devId, info, "") == rc::Ok ? rc::Ok : rc::NoDeviceInfo;
    }
    info.usDevTypeID = type.iDevTypeID;
    info.strDevTypeName = type.strDevTypeName;
    info.nDevVersionID = type.iDevVersionID;
    info.strDevVersion = type.strDevVersionName;
    if (Adapter::GetDevVersionByDevID(devId, info.strDevDetailVersion) != 0) {
        LogProcess::Warn("CDeviceAdapterInterfaces::GetDevVersionByDevID failed for device id :" + to_string(devId));
        info.strDevDetailVersion = ".*";
    }
    std::list<stDevProperty> properties;
    const int code = Adapter::GetDevProperty({devId}, properties);
    if (code != 0 || properties.empty())
        return failure(code != 0 ? u32(code) : rc::NoDeviceProperty,
                       "CDeviceAdapterInterfaces::GetDevProperty failed for device id :" + to_string(devId));
    info.strDeviceName = properties.front().strDevName;
    info.strDeviceIpAddress = properties.front().strDevIPAddr;
    return rc::Ok;
}

u32 CGrxCommonInterfaces::GetDeviceInfoByDevIDLst(const std::list<u32>& devIds,
                                                  std::map<u32, structDeviceInfo>& infos) {
    if (devIds.empty()) {
        LogProcess::Warn("No device id to query.");
        return rc::Ok;
    }
    const std::set<u32> sorted(devIds.begin(), devIds.end());
    const std::list<u32> ids(sorted.begin(), sorted.end());

    std::map<u32, stDevProperty> properties;
    const int code = Adapter::GetBaseDev(ids, properties);
    if (code != 0 || properties.empty()) failure(u32(code), "CDeviceAdapterInterfaces::GetBaseDev all failed.");
    for (const auto& [devId, property] : properties) {
        structDeviceInfo& info = infos[devId];
        info.ulDevId = devId;
        info.strDeviceName = property.strDevName;
        info.strDeviceIpAddress = property.strDevIPAddr;
        info.usDevTypeID = property.iDevTypeID;
    }

    std::map<u32, DevTypeInfo> types;
    std::map<u32, std::string> versions;
    if (Adapter::GetDevTypeInfoAndVersionByDevIDLst(ids, types, versions) != 0)
        LogProcess::Warn("CDeviceAdapterInterfaces::GetDevTypeInfoAndVersionByDevIDLst all failed.");
    for (const u32 devId : ids) {
        if (const auto type = types.find(devId); type != types.end()) {
            structDeviceInfo& info = infos[devId];
            info.nDevVersionID = type->second.iDevVersionID;
            info.strDevVersion = type->second.strDevVersionName;
            info.strDevTypeName = type->second.strDevTypeName;
        } else
            LogProcess::Warn("Get devTypeInfo failed, device id is " + to_string(devId));
        if (const auto version = versions.find(devId); version != versions.end())
            infos[devId].strDevDetailVersion = version->second.empty() ? ".*" : version->second;
        else
            LogProcess::Warn("Get device detail version failed, device id is " + to_string(devId));
    }

    for (const u32 devId : ids) {
        if (infos.contains(devId)) continue;
        LogProcess::Debug(std::string("CGrxCommonInterfaces::getDeviceInfoByDevID ") + kTryFallback);
        structDeviceInfo info;
        if (askTopology(*this, devId, info, "") == rc::Ok) infos[devId] = std::move(info);
    }
    return rc::Ok;
}

u32 CGrxCommonInterfaces::getDevTypeIDByDevID(u32 devId, u16& devTypeId) {
    if (devId == 0) {
        LogProcess::Warn("Input device ID is 0, returning from getDevTypeIDByDevID");
        devTypeId = 0;
        return rc::DeviceIdZero;
    }
    if (Adapter::GetDevTypeIDByDevID(devId, devTypeId) == 0) return rc::Ok;
    failure(rc::NoConnection, "Could not get devicetype id for device id : " + to_string(devId));
    LogProcess::Debug(std::string("CGrxCommonInterfaces::getDevTypeIDByDevID ") + kTryFallback);
    structDeviceInfo info;
    if (askTopology(*this, devId, info, " ") != rc::Ok) return rc::NoDeviceInfo;
    devTypeId = info.usDevTypeID;
    return rc::Ok;
}

u32 CGrxCommonInterfaces::getDevDetailVersionByDevID(u32 devId, std::string& detailVersion) {
    const int code = Adapter::GetDevVersionByDevID(devId, detailVersion);
    if (code == 0 && !detailVersion.empty()) return rc::Ok;
    failure(u32(code), "Could not get device detail version from inventory for device id:" + to_string(devId));
    structDeviceInfo info;
    const u32 result = askTopology(*this, devId, info, "");
    if (result == rc::Ok) detailVersion = info.strDevDetailVersion;
    if (code != rc::NoRows || result != rc::NoDeviceProperty) return result;
    // Only cloud nodes have a topology. Elsewhere, a device in the inventory may have no detailed version.
    u16 devTypeId = 0;
    return Adapter::GetDevTypeIDByDevID(devId, devTypeId) == 0 ? u32(rc::Ok) : result;
}

// If a device has no name, callers only get an error if the device certainly doesn't exist.
u32 CGrxCommonInterfaces::getDevName(u32 devId, std::string& name) {
    if (Adapter::GetDevNameByDevID(devId, name) == 0) return rc::Ok;
    failure(rc::NoDeviceInfo, "Could not get deviceName for device id : " + to_string(devId));
    std::string tdtName;
    const u32 code = getTDTNameForNE(devId, tdtName);
    LogProcess::Info("The TDTName for device id :" + to_string(devId) + " is " + tdtName);
    if (code != rc::Ok || tdtName.empty()) return rc::Ok;
    if (tdtName != "IP-PTN" && tdtName != "TRANSMISSION" && tdtName != "K8TRANS") return rc::NoDeviceInfo;
    structDeviceInfo info;
    const u32 result = askTopology(*this, devId, info, " ");
    if (result == rc::Ok) name = info.strDeviceName;
    return result == rc::NoDeviceProperty ? rc::NoDeviceInfo : rc::Ok;
}

u32 CGrxCommonInterfaces::getDevName(const std::list<u32>& devIds, std::map<u32, std::string>& names) {
    if (Adapter::GetDevNameMapByDevID(devIds, names) == 0 || devIds.empty()) return rc::Ok;
    const u32 devId = devIds.front();
    failure(rc::NoDeviceInfo, "Could not get deviceIP for device id :" + to_string(devId));
    LogProcess::Info(kTryFallback);
    structDeviceInfo info;
    const u32 result = askTopology(*this, devId, info, " ");
    if (result == rc::Ok) names[devId] = info.strDeviceName;
    return result == rc::NoDeviceProperty ? rc::NoDeviceInfo : rc::Ok;
}
