#pragma once

#include "collect_core/devices/device_records.h"
#include "common/collection_records.h"
#include "common/indicator_records.h"
#include "common/result_codes.h"
#include "messages/topology.h"

#include <chrono>
#include <functional>
#include <list>
#include <map>
#include <mutex>

// The key for queries about what a device delivers by SNMP.
_stDevVersion deviceVersion(const StDeviceInfo&);

// The devices that this collector polls. They are loaded on first use.
class CSnmpDeviceInfo : public CDeviceRecords {
public:
    static CSnmpDeviceInfo& getInstance();
    CSnmpDeviceInfo();

    // Loads a device that is missing or was deleted. 0x39000006: the id is invalid; 0x39000003: it can't be loaded.
    u32 getDevInfoByDevID(u32 devId, DevicePtr& device, bool skipV3Registration = false);
    u32 getDevInfoByDevID(u32 devId, DeviceRef& device, bool skipV3Registration = false);

    // Returns the result of the last one. `patience` is how long to wait for the NE managers, which report whether a
    // device has a proxy collector.
    u32 handleAddDeviceInfo(const std::list<u32>& devIds, bool skipV3Registration, std::chrono::seconds patience = {});
    void loadAllNEInfo();                   // all devices of this collector, without SNMPv3 registration
    void loadNewNEs(const CollectionList&); // queries all at once; devices without an answer are queried later
    u32 deleteDeviceInfo(u32 devId);        // existing references to its record stay valid
    // Queries the managers that have not answered yet whether their devices have a proxy collector. Doesn't wait.
    void updateProxyDevices();
    u32 handleV3Registration(const StDeviceInfo&);

    // ---- changes of devices that are already loaded

    // Returns the result of `update`. If it gave the device another type or version, the device is added to `changed`,
    // because its collections need other indicators.
    u32 compare(u32 devId, std::list<u32>& changed, const std::function<u32()>& update);
    Result modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId,
                                               std::string version); // "": use the version in the inventory
    // Notifications from inventory and topology; `changed` returns the ids of the devices that have changed.
    void updateDevAttrInfo(const AsnResIfModifyResAttrReqSeqOf&, std::list<u32>& changed);
    Result updateDevInfo(const AsnResourceNotifyList&, std::list<u32>& changed);
    void updateDevInfo(const AsnResourceReq&, std::list<u32>& changed);
    u32 updateDevVersionbyID(const StDeviceInfo& newValues); // type and version
    Result updateSNMPParaChange(u32 devId);                  // loads the device again

    // ---- reachability

    void setDevStatus(u32 devId, bool online); // the result of a request
    void refreshDevConnStatusByID(u32 devId);
    void updateDevStatus(); // of all devices

    // The types of access devices, while the stored collections are loaded. Nothing reads them at present.
    void loadMXUDevTypeID();
    void unLoadMXUDevTypeIDMap();

private:
    u32 makeDevInfo(const stDevProperty&, const stDevSNMPPara&, StDeviceInfo&);
    void askManagers(const std::list<u32>& devIds, std::chrono::seconds patience);
    bool isReachedBySnmp(const StDeviceInfo&) const override;
    void handleSNMPV3Registration(const StDeviceInfo&);
    void modify(u32 devId, u16 devTypeId, const std::string& version, std::list<u32>& changed);

    std::mutex m_mxuLock;
    std::map<u16, u16> m_mxuTypes;
};
