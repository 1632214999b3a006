#pragma once

#include "device_info/common_interfaces.h"

// Answers from the services of this installation. The functions have no state and are thread-safe.
//   adapter_lookups.cpp   the inventory's tables, one query each
//   device_records.cpp    summaries, names, types and versions; NE managers are queried if the tables lack a device
//   device_properties.cpp properties, also of devices that only an NE manager has
//   ne_accounts.cpp       accounts and access device types: NE managers
//   device_by_address.cpp, snmp_parameters.cpp, ip_interfaces.cpp, submaps.cpp: REST services
class CGrxCommonInterfaces final : public CCommonInterfaces {
public:
    u32 getDevDetailVersionByDevID(u32 devId, std::string& detailVersion) override;
    u32 getDevIDByDevIP(u32& devId, const std::string& ip) override;
    u32 getDevIDByDevTypeID(u16 devTypeId, std::list<u32>& devIds) override;
    u32 getDevIPByDevID(u32 devId, std::string& ip) override;
    u32 getDevIPByDevID(const std::list<u32>& devIds, std::map<u32, std::string>& ips) override;
    u32 getDevName(u32 devId, std::string& name) override;
    u32 getDevName(const std::list<u32>& devIds, std::map<u32, std::string>& names) override;
    u32 getDevAccountInfo(const std::list<u32>& devIds, std::map<u32, stDeviceAccountInfo>&) override;
    void askDevAccountInfo(const std::list<u32>& devIds, const DevAccountsTold&) override;
    u32 getDevProperty(const std::list<u32>& devIds, std::list<stDevProperty>&) override;
    u32 getDevProtocol(u16& protocol, u32 devId) override;
    u32 getDevTypeIDByDevID(u32 devId, u16& devTypeId) override;
    u32 getDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo&) override;
    u32 getDevVersionName(u32 devId, std::string& versionName) override;
    u32 getNEZoneInfo(u32 devId, CZoneInfo&) override;
    u32 getNEZoneInfo(const std::list<u32>& devIds, std::map<u32, CZoneInfo>&) override;
    u32 getDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>&) override;
    u32 getDevPropertyEx(const std::list<u32>& devIds, std::list<stDevPropertyEx>&) override;
    u32 getDevSNMPPara(const std::list<u32>& devIds, std::list<stDevSNMPPara>&) override;
    u32 getDevTelnetPara(const std::list<u32>& devIds, std::list<stDevTELNETPara>&) override;
    u32 getNEtimeFromUTC(u32 devId, const _ZARVOSDateTime& utc, _ZARVOSDateTime& ne) override;
    u32 getUTCtimeFromNEtime(u32 devId, _ZARVOSDateTime& utc, const _ZARVOSDateTime& ne) override;
    u32 GetSubmapIdByDevFromZarvo(u32 devId, std::list<std::string>& submapIds) override;
    u32 GetBulkSubmapInfoFromZarvo(const std::list<std::string>& keys, std::map<std::string, SubmapStruct>&) override;
    u32 GetDevIPIfInfoFromZarvo(const std::list<u32>& devIds, std::map<u32, std::list<IPIfTab>>&) override;
    u32 getDeviceInfoByDevID(u32 devId, structDeviceInfo&) override;
    u32 GetDeviceInfoByDevIDLst(const std::list<u32>& devIds, std::map<u32, structDeviceInfo>&) override;
    u32 getMACAddrByDevID(u32 devId, std::string& mac) override;
    u32 getDevIDByDevTypeIDAndVer(u32 devTypeId, u32 versionId, std::list<u32>& devIds) override;
    u32 getAccessSupportsNeSerialDeviceTypeMap(std::map<u32, StructDevTypeInfo>& byType) override;

    // Gets the record of a device that is missing in the inventory's tables; NoDeviceProperty: there is none.
    u32 getOTNDeviceInfoFromTopoDB(u32 devId, structDeviceInfo&);
};
