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

// What the collectors ask about managed devices. Results are codes of common/result_codes.h, 0 for success; after a
// failure the output may be partly filled. All may be called from any thread, and most wait for another service.

// Where the answers come from: the inventory of this installation, or, on a remote collector, the PM server. The first
// call into this library decides for the life of the process, and any other function decides for the inventory.
ZARVO_API u32 PMSInitDevInfoAccLib(bool isRemote); // 0

// A device has changed or is gone. On a remote collector the next lookup asks the PM server for it again.
ZARVO_API void PMSForgetDevInfo(u32 devId);

// one device
ZARVO_API u32 PMSGetDeviceInfoByDevID(u32 devId, structDeviceInfo&);
ZARVO_API u32 PMSGetDevName(u32 devId, std::string& name);
ZARVO_API u32 PMSGetDevIPByDevID(u32 devId, std::string& ip);
ZARVO_API u32 PMSGetDevTypeIDByDevID(u32 devId, u16& devTypeId);
ZARVO_API u32 PMSGetDevDetailVersionByDevID(u32 devId, std::string& detailVersion); // of the software it runs
ZARVO_API u32 PMSGetNEZoneInfo(u32 devId, CZoneInfo&);

// Many devices; unknown ones are left out. On a remote collector properties and SNMP parameters end with a failure at
// the first unknown one.
ZARVO_API u32 PMSGetDevName(const std::list<u32>& devIds, std::map<u32, std::string>& names);
ZARVO_API u32 PMSGetDevIPByDevID(const std::list<u32>& devIds, std::map<u32, std::string>& ips);
ZARVO_API u32 PMSGetDevProperty(const std::list<u32>& devIds, std::list<stDevProperty>&);
ZARVO_API u32 PMSGetDevSNMPPara(const std::list<u32>& devIds, std::list<stDevSNMPPara>&); // secrets stay encrypted
ZARVO_API u32 PMSGetNEZoneInfo(const std::list<u32>& devIds, std::map<u32, CZoneInfo>&);
ZARVO_API void GetDevAccountInfo(const std::list<u32>& devIds, std::map<u32, stDeviceAccountInfo>&);
// The same without waiting: called with what each NE manager tells, on threads that are there for answers. Let go of
// when all have told, or will not.
using DevAccountsTold = std::function<void(const std::map<u32, stDeviceAccountInfo>&)>;
ZARVO_API void PMSAskDevAccountInfo(const std::list<u32>& devIds, const DevAccountsTold&);

// device types
ZARVO_API u32 PMSGetDevIDByDevTypeID(u16 devTypeId, std::list<u32>& devIds);
ZARVO_API u32 PMSGetDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>&);
ZARVO_API u32 getAccessSupportsNeSerialDeviceTypeMap(std::map<u32, StructDevTypeInfo>& byType);

// Does the device answer? 1 yes, also for one that was never polled; any other value no. The node id is the device id
// as text, whatever follows its digits. With syncPoll the device is asked now.
inline u32 PMSGetNodeStatusByNodeID(const std::string& nodeId, int& status, bool syncPoll) { // 0
    const auto devId = static_cast<u32>(std::strtoul(nodeId.c_str(), nullptr, 10));
    status = CPMSnmpDeviceMgmt::getInstance()->getDevPollingStatus(devId, syncPoll);
    return 0;
}
inline u32 PMSGetNodeStatusByNodeIDList(const std::list<std::string>& nodeIds, std::map<u32, int>& statuses,
                                        bool syncPoll) {
    return static_cast<u32>(CPMSnmpDeviceMgmt::getInstance()->getDevPollingStatus(nodeIds, statuses, syncPoll));
}

// The account with which a device's files are fetched; members that the device manager does not know stay as they are.
namespace ZARVO_API CDeviceInfoCommonInterface {
void setFtpConfig(u32 devId, _StxFtpConfigInfo*, u32 senderProcessId);
// The same for many devices with one question. Those without address, user or password are left out.
u32 getFtpConfigs(const std::list<u32>& devIds, std::map<u32, _StxFtpConfigInfo>&, u32 senderProcessId);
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
ZARVO_API u32 PMSGetBulkSubmapInfoFromZarvo(const std::list<std::string>& keys,
                                            std::map<std::string, SubmapStruct>& byDevice); // all, whatever the keys

// Kept for callers that expect them: the inventory has no such records and answers 0.
struct stDevPropertyEx : stDevProperty {};
struct stDevTELNETPara {
    u32 iDevID = 0;
};
ZARVO_API u32 PMSGetDevPropertyEx(const std::list<u32>& devIds, std::list<stDevPropertyEx>&);
ZARVO_API u32 PMSGetDevTelnetPara(const std::list<u32>& devIds, std::list<stDevTELNETPara>&);
