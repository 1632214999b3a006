#pragma once

#include "common/result_codes.h"
#include "device_info/lookups.h"

#include <memory>
#include <mutex>

// A source of device information: the installation's own services (local/) or the PM server (remote/). Its functions
// correspond to those in lookups.h.
class CCommonInterfaces {
public:
    virtual ~CCommonInterfaces() = default;

    virtual u32 getDevDetailVersionByDevID(u32 devId, std::string& detailVersion) = 0;
    virtual u32 getDevIDByDevIP(u32& devId, const std::string& ip) = 0;
    virtual u32 getDevIDByDevTypeID(u16 devTypeId, std::list<u32>& devIds) = 0;
    virtual u32 getDevIPByDevID(u32 devId, std::string& ip) = 0;
    virtual u32 getDevIPByDevID(const std::list<u32>& devIds, std::map<u32, std::string>& ips) = 0;
    virtual u32 getDevName(u32 devId, std::string& name) = 0;
    virtual u32 getDevName(const std::list<u32>& devIds, std::map<u32, std::string>& names) = 0;
    virtual u32 getDevAccountInfo(const std::list<u32>& devIds, std::map<u32, stDeviceAccountInfo>&) = 0;
    virtual u32 getDevProperty(const std::list<u32>& devIds, std::list<stDevProperty>&) = 0;
    virtual u32 getDevProtocol(u16& protocol, u32 devId) = 0;
    virtual u32 getDevTypeIDByDevID(u32 devId, u16& devTypeId) = 0;
    virtual u32 getDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo&) = 0;
    virtual u32 getDevVersionName(u32 devId, std::string& versionName) = 0;
    virtual u32 getNEZoneInfo(u32 devId, CZoneInfo&) = 0;
    virtual u32 getNEZoneInfo(const std::list<u32>& devIds, std::map<u32, CZoneInfo>&) = 0;
    virtual u32 getDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>&) = 0;
    virtual u32 getDevPropertyEx(const std::list<u32>& devIds, std::list<stDevPropertyEx>&) = 0;
    virtual u32 getDevSNMPPara(const std::list<u32>& devIds, std::list<stDevSNMPPara>&) = 0;
    virtual u32 getDevTelnetPara(const std::list<u32>& devIds, std::list<stDevTELNETPara>&) = 0;
    virtual u32 getNEtimeFromUTC(u32 devId, const _ZARVOSDateTime& utc, _ZARVOSDateTime& ne) = 0;
    virtual u32 getUTCtimeFromNEtime(u32 devId, _ZARVOSDateTime& utc, const _ZARVOSDateTime& ne) = 0;
    virtual u32 GetSubmapIdByDevFromZarvo(u32 devId, std::list<std::string>& submapIds) = 0;
    virtual u32 GetBulkSubmapInfoFromZarvo(const std::list<std::string>& keys,
                                           std::map<std::string, SubmapStruct>&) = 0;
    virtual u32 GetDevIPIfInfoFromZarvo(const std::list<u32>& devIds, std::map<u32, std::list<IPIfTab>>&) = 0;
    virtual u32 getDeviceInfoByDevID(u32 devId, structDeviceInfo&) = 0;
    virtual u32 GetDeviceInfoByDevIDLst(const std::list<u32>& devIds, std::map<u32, structDeviceInfo>&) = 0;

    virtual void forgetDevice(u32 /*devId*/) {} // for sources that cache devices
    // For sources that stop at the first unknown device in a list.
    virtual void leaveOutUnknown(std::list<u32>& /*devIds*/) {}

    // only supported by some sources
    virtual void askDevAccountInfo(const std::list<u32>&, const DevAccountsTold&) {}
    virtual u32 getMACAddrByDevID(u32, std::string&) { return rc::Failed; }
    virtual u32 getDevIDByDevTypeIDAndVer(u32, u32, std::list<u32>&) { return rc::Failed; }
    virtual u32 getAccessSupportsNeSerialDeviceTypeMap(std::map<u32, StructDevTypeInfo>&) { return rc::Failed; }
};

// The source that this process uses: CCommonInterfacesMgr::getInstance()->getDevName(…)
class CCommonInterfacesMgr {
public:
    static CCommonInterfacesMgr& getInstance();
    void Init(bool isRemote); // only the first call has an effect
    CCommonInterfaces* operator->() {
        Init(false);
        return m_source.get();
    }

private:
    CCommonInterfacesMgr();

    std::once_flag m_initialised;
    std::unique_ptr<CCommonInterfaces> m_source;
};
