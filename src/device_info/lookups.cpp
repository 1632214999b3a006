#include "device_info/lookups.h"

#include "device_info/common_interfaces.h"
#include "device_info/local/local_lookups.h"
#include "device_info/polling/polled_devices.h"
#include "device_info/proxy_devices.h"
#include "device_info/remote/remote_lookups.h"
#include "tracelog/tracelog.h"

CCommonInterfacesMgr& CCommonInterfacesMgr::getInstance() {
    static CCommonInterfacesMgr instance;
    return instance;
}

CCommonInterfacesMgr::CCommonInterfacesMgr() { CDeviceMgrUtil::Init(); }

void CCommonInterfacesMgr::Init(bool isRemote) {
    std::call_once(m_initialised, [&] {
        if (isRemote)
            m_source = std::make_unique<CRemoteCommonInterfaces>();
        else
            m_source = std::make_unique<CGrxCommonInterfaces>();
    });
}

namespace {

// The process's source during one call, which the trace shows under the name of the calling function.
class Source {
public:
    explicit Source(const LocationInfo& caller = std::source_location::current()) : m_trace(caller) {}
    CCommonInterfaces* operator->() { return CCommonInterfacesMgr::getInstance().operator->(); }

private:
    _TraceFunction m_trace;
};

using Ids = std::list<u32>;

} // namespace

u32 PMSInitDevInfoAccLib(bool isRemote) {
    _TraceFunction trace;
    CCommonInterfacesMgr::getInstance().Init(isRemote);
    return rc::Ok;
}

void PMSForgetDevInfo(u32 devId) {
    Source()->forgetDevice(devId);
    PolledDevices::forget(devId);
}

u32 PMSGetDeviceInfoByDevID(u32 devId, structDeviceInfo& info) { return Source()->getDeviceInfoByDevID(devId, info); }
u32 PMSGetDevName(u32 devId, std::string& name) { return Source()->getDevName(devId, name); }
u32 PMSGetDevIPByDevID(u32 devId, std::string& ip) { return Source()->getDevIPByDevID(devId, ip); }
u32 PMSGetDevIDByDevIP(u32& devId, const std::string& ip) { return Source()->getDevIDByDevIP(devId, ip); }
u32 PMSGetMACAddrByDevID(u32 devId, std::string& mac) { return Source()->getMACAddrByDevID(devId, mac); }
u32 PMSGetDevTypeIDByDevID(u32 devId, u16& devTypeId) { return Source()->getDevTypeIDByDevID(devId, devTypeId); }
u32 PMSGetDevDetailVersionByDevID(u32 devId, std::string& detailVersion) {
    return Source()->getDevDetailVersionByDevID(devId, detailVersion);
}
u32 PMSGetDevProtocol(u16& protocol, u32 devId) { return Source()->getDevProtocol(protocol, devId); }
u32 PMSGetNEZoneInfo(u32 devId, CZoneInfo& zone) { return Source()->getNEZoneInfo(devId, zone); }
u32 PMSGetDeviceInfoByDevIDLst(const Ids& devIds, std::map<u32, structDeviceInfo>& infos) {
    return Source()->GetDeviceInfoByDevIDLst(devIds, infos);
}
u32 PMSGetDevName(const Ids& devIds, std::map<u32, std::string>& names) { return Source()->getDevName(devIds, names); }
u32 PMSGetDevIPByDevID(const Ids& devIds, std::map<u32, std::string>& ips) {
    return Source()->getDevIPByDevID(devIds, ips);
}
u32 PMSGetDevProperty(const Ids& devIds, std::list<stDevProperty>& properties) {
    return Source()->getDevProperty(devIds, properties);
}
u32 PMSGetDevSNMPPara(const Ids& devIds, std::list<stDevSNMPPara>& paras) {
    return Source()->getDevSNMPPara(devIds, paras);
}
u32 PMSGetNEZoneInfo(const Ids& devIds, std::map<u32, CZoneInfo>& zones) {
    return Source()->getNEZoneInfo(devIds, zones);
}
void GetDevAccountInfo(const Ids& devIds, std::map<u32, stDeviceAccountInfo>& accounts) {
    Source()->getDevAccountInfo(devIds, accounts);
}
void PMSAskDevAccountInfo(const Ids& devIds, const DevAccountsTold& told) { Source()->askDevAccountInfo(devIds, told); }
u32 PMSGetDevIPIfInfoFromZarvo(const Ids& devIds, std::map<u32, std::list<IPIfTab>>& interfaces) {
    return Source()->GetDevIPIfInfoFromZarvo(devIds, interfaces);
}
u32 PMSGetDevIDByDevTypeID(u16 devTypeId, Ids& devIds) { return Source()->getDevIDByDevTypeID(devTypeId, devIds); }
u32 PMSGetDevIDByDevTypeIDAndVer(u32 devTypeId, u32 versionId, Ids& devIds) {
    return Source()->getDevIDByDevTypeIDAndVer(devTypeId, versionId, devIds);
}
u32 PMSGetDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo& type) {
    return Source()->getDevTypeInfoByTypeID(devTypeId, type);
}
u32 PMSGetDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>& types) {
    return Source()->getDevTypeInfoByTypeIDAndVerID(devTypeId, versionId, types);
}
u32 getAccessSupportsNeSerialDeviceTypeMap(std::map<u32, StructDevTypeInfo>& byType) {
    return Source()->getAccessSupportsNeSerialDeviceTypeMap(byType);
}
u32 PMSGetSubmapIdByDevFromZarvo(u32 devId, std::list<std::string>& submapIds) {
    return Source()->GetSubmapIdByDevFromZarvo(devId, submapIds);
}
u32 PMSGetBulkSubmapInfoFromZarvo(const std::list<std::string>& keys, std::map<std::string, SubmapStruct>& byDevice) {
    return Source()->GetBulkSubmapInfoFromZarvo(keys, byDevice);
}
u32 PMSGetDevPropertyEx(const Ids& devIds, std::list<stDevPropertyEx>& properties) {
    return Source()->getDevPropertyEx(devIds, properties);
}
u32 PMSGetDevTelnetPara(const Ids& devIds, std::list<stDevTELNETPara>& paras) {
    return Source()->getDevTelnetPara(devIds, paras);
}
