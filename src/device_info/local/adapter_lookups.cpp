#include "common/result_codes.h"
#include "device_info/local/local_lookups.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"

using Adapter = CDeviceAdapterInterfaces;
using std::to_string;

u32 CGrxCommonInterfaces::getDevIPByDevID(u32 devId, std::string& ip) {
    if (Adapter::GetDevIPByDevID(devId, ip) == 0) return rc::Ok;
    return failure(rc::NoDeviceIp, "Could not get deviceIP for device id : " + to_string(devId));
}

u32 CGrxCommonInterfaces::getDevIPByDevID(const std::list<u32>& devIds, std::map<u32, std::string>& ips) {
    if (Adapter::GetDevIPByDevID(devIds, ips) == 0) return rc::Ok;
    return failure(rc::NoDeviceIp, "Could not get deviceIP.");
}

u32 CGrxCommonInterfaces::getDevProtocol(u16& protocol, u32 devId) {
    if (Adapter::GetDevProtocolByDevID(devId, protocol) == 0) return rc::Ok;
    return failure(rc::NoDeviceProtocol, "Could not get device protocol for device id : " + to_string(devId));
}

u32 CGrxCommonInterfaces::getDevVersionName(u32 devId, std::string& versionName) {
    if (Adapter::GetDevVersionNameByDevID(devId, versionName) == 0) return rc::Ok;
    return failure(rc::NoVersionName, "Could not get device version name for device id : " + to_string(devId));
}

u32 CGrxCommonInterfaces::getMACAddrByDevID(u32 devId, std::string& mac) {
    if (Adapter::GetDevMacByDevID(devId, mac) == 0) return rc::Ok;
    LogProcess::Warn("getMACAddrByDevID: get Mac address failed by dev id,the id is " + to_string(devId));
    return rc::Failed;
}

u32 CGrxCommonInterfaces::getNEZoneInfo(u32 devId, CZoneInfo& zone) {
    if (Adapter::GetZoneInfo(devId, zone) == 0) return rc::Ok;
    return failure(rc::NoZone, "Could not get device Zone info for device id :" + to_string(devId));
}

u32 CGrxCommonInterfaces::getNEZoneInfo(const std::list<u32>& devIds, std::map<u32, CZoneInfo>& zones) {
    if (Adapter::GetZoneInfo(devIds, zones) == 0 && !zones.empty()) return rc::Ok;
    return failure(rc::NoZone, "Could not get device Zone info");
}

u32 CGrxCommonInterfaces::getDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo& type) {
    if (Adapter::GetDevTypeInfoByDevTypeID(devTypeId, type) == 0) return rc::Ok;
    return failure(rc::NoTypeInfo, "Could not get devicetype info for device type id : " + to_string(devTypeId));
}

u32 CGrxCommonInterfaces::getDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>& types) {
    const int code = Adapter::GetDevTypeInfoByDevTypeIDAndDevVersionID(devTypeId, versionId, types);
    if (code == 0 && !types.empty()) return rc::Ok;
    return failure(rc::NoTypeVersionInfo, "Failed to get device type info for dev type id :" + to_string(devTypeId) +
                                              ",device version: " + to_string(versionId) +
                                              ", err code:" + to_string(code));
}

u32 CGrxCommonInterfaces::getDevIDByDevTypeID(u16 devTypeId, std::list<u32>& devIds) {
    if (const int code = Adapter::GetDevIDByDevTypeID({devTypeId}, devIds))
        failure(u32(code), "Could not get deviceID for device type id :" + to_string(devTypeId));
    else if (devIds.empty())
        failure(rc::NoDeviceOfType, "The deviceID list is empty for device type id : " + to_string(devTypeId));
    else
        return rc::Ok;
    return rc::NoDeviceOfType;
}

u32 CGrxCommonInterfaces::getDevIDByDevTypeIDAndVer(u32 devTypeId, u32 versionId, std::list<u32>& devIds) {
    if (Adapter::GetDevIDByDevTypeIDAndDevVersionID(devTypeId, versionId, devIds) == 0 && !devIds.empty())
        return rc::Ok;
    return failure(rc::NoDevicesOfVersion,
                   "Could not get device Ids from device version device and device type :" + to_string(devTypeId));
}

u32 CGrxCommonInterfaces::getDevPropertyEx(const std::list<u32>&, std::list<stDevPropertyEx>&) {
    LogProcess::Warn("Don't use this interface anymore, please use CGrxCommonInterfaces::getDevProperty.");
    return rc::Ok;
}

u32 CGrxCommonInterfaces::getDevTelnetPara(const std::list<u32>&, std::list<stDevTELNETPara>&) { return rc::Ok; }

u32 CGrxCommonInterfaces::getNEtimeFromUTC(u32, const _ZARVOSDateTime&, _ZARVOSDateTime&) {
    return failure(rc::NoNeTime, "Could not get NE time for device id");
}

u32 CGrxCommonInterfaces::getUTCtimeFromNEtime(u32, _ZARVOSDateTime&, const _ZARVOSDateTime&) {
    return failure(rc::NoUtcTime, "Could not get UTC time for device id");
}
