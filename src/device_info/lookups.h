#pragma once

#include "common/device_records.h"
#include "device_info/polling/device_mgmt.h"
#include "pm_common/zone_info.h"
#include "zarvo_sdk/export.h"

#include <cstdlib>
#include <functional>
#include <list>
#include <map>
#include <string>

// Queries of the collectors on managed devices. They return codes from common/result_codes.h, 0 for success. After a
// failure, the output may be incomplete. All functions are thread-safe, and most of them wait for another service.

// The source of the answers: the inventory of this installation or, for a remote collector, the PM server. The first
// call into this library determines it for the whole process. If this is any other function, the inventory is used.
ZARVO_API u32 PMSInitDevInfoAccLib(bool isRemote); // always returns 0

// Call this when a device has changed or was deleted. On a remote collector, the next query asks the PM server again.
ZARVO_API void PMSForgetDevInfo(u32 devId);

// one device
ZARVO_API u32 PMSGetDeviceInfoByDevID(u32 devId, structDeviceInfo&);
ZARVO_API u32 PMSGetDevName(u32 devId, std::string& name);
ZARVO_API u32 PMSGetDevIPByDevID(u32 devId, std::string& ip);
ZARVO_API u32 PMSGetDevTypeIDByDevID(u32 devId, u16& devTypeId);
ZARVO_API u32 PMSGetDevDetailVersionByDevID(u32 devId, std::string& detailVersion); // version of its software
ZARVO_API u32 PMSGetNEZoneInfo(u32 devId, CZoneInfo&);

// Several devices; unknown ones are skipped. On a remote collector, queries for properties and SNMP parameters fail at
// the first unknown one.
ZARVO_API u32 PMSGetDevName(const std::list<u32>& devIds, std::map<u32, std::string>& names);
ZARVO_API u32 PMSGetDevIPByDevID(const std::list<u32>& devIds, std::map<u32, std::string>& ips);
ZARVO_API u32 PMSGetDevProperty(const std::list<u32>& devIds, std::list<stDevProperty>&);
ZARVO_API u32 PMSGetDevSNMPPara(const std::list<u32>& devIds, std::list<stDevSNMPPara>&); // secrets are encrypted
ZARVO_API u32 PMSGetNEZoneInfo(const std::list<u32>& devIds, std::map<u32, CZoneInfo>&);
ZARVO_API void GetDevAccountInfo(const std::list<u32>& devIds, std::map<u32, stDeviceAccountInfo>&);
// The same without waiting. The function is called with the answer of each NE manager, on threads for answers. It is
// destroyed when all have answered, or will not answer any more.
using DevAccountsTold = std::function<void(const std::map<u32, stDeviceAccountInfo>&)>;
ZARVO_API void PMSAskDevAccountInfo(const std::list<u32>& devIds, const DevAccountsTold&);

// device types
ZARVO_API u32 PMSGetDevIDByDevTypeID(u16 devTypeId, std::list<u32>& devIds);
ZARVO_API u32 PMSGetDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>&);
ZARVO_API u32 getAccessSupportsNeSerialDeviceTypeMap(std::map<u32, StructDevTypeInfo>& byType);

// Whether the device responds: 1 yes, also if it was never polled; any other value: no. The node id is the device id as
// text; anything after the digits is ignored. With syncPoll, the device is polled now.
inline u32 PMSGetNodeStatusByNodeID(const std::string& nodeId, int& status, bool syncPoll) { // always returns 0
    const auto devId = static_cast<u32>(std::strtoul(nodeId.c_str(), nullptr, 10));
    status = CPMSnmpDeviceMgmt::getInstance()->getDevPollingStatus(devId, syncPoll);
    return 0;
}
inline u32 PMSGetNodeStatusByNodeIDList(const std::list<std::string>& nodeIds, std::map<u32, int>& statuses,
                                        bool syncPoll) {
    return static_cast<u32>(CPMSnmpDeviceMgmt::getInstance()->getDevPollingStatus(nodeIds, statuses, syncPoll));
}

// The accounts for fetching files from devices.
namespace ZARVO_API CDeviceInfoCommonInterface {
// Devices without an address, user or password are skipped.
u32 getFtpConfigs(const std::list<u32>& devIds, std::map<u32, _StxFtpConfigInfo>&, u32 senderProcessId);
// For outside callers: members that the device manager doesn't know are not changed.
void setFtpConfig(u32 devId, _StxFtpConfigInfo*, u32 senderProcessId);
} // namespace CDeviceInfoCommonInterface
using CDeviceInfoCommonInterface::getFtpConfigs;
using CDeviceInfoCommonInterface::setFtpConfig;

// ---- for outside callers

ZARVO_API u32 PMSGetDevIDByDevIP(u32& devId, const std::string& ip);
ZARVO_API u32 PMSGetMACAddrByDevID(u32 devId, std::string& mac);
ZARVO_API u32 PMSGetDevProtocol(u16& protocol, u32 devId);
ZARVO_API u32 PMSGetDeviceInfoByDevIDLst(const std::list<u32>& devIds, std::map<u32, structDeviceInfo>&);
ZARVO_API u32 PMSGetDevIPIfInfoFromZarvo(const std::list<u32>& devIds, std::map<u32, std::list<IPIfTab>>&);
ZARVO_API u32 PMSGetDevIDByDevTypeIDAndVer(u32 devTypeId, u32 versionId, std::list<u32>& devIds);
ZARVO_API u32 PMSGetDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo&);

// the topology
ZARVO_API u32 PMSGetSubmapIdByDevFromZarvo(u32 devId, std::list<std::string>& submapIds);
// Always returns all nodes, whatever the keys.
ZARVO_API u32 PMSGetBulkSubmapInfoFromZarvo(const std::list<std::string>& keys,
                                            std::map<std::string, SubmapStruct>& byDevice);

// For callers that expect these functions. The inventory has no such records, so they return 0.
struct stDevPropertyEx : stDevProperty {};
struct stDevTELNETPara {
    u32 iDevID = 0;
};
ZARVO_API u32 PMSGetDevPropertyEx(const std::list<u32>& devIds, std::list<stDevPropertyEx>&);
ZARVO_API u32 PMSGetDevTelnetPara(const std::list<u32>& devIds, std::list<stDevTELNETPara>&);
