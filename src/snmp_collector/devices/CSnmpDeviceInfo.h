#pragma once

#include "collect_core/devices/device_records.h"
#include "common/collection_records.h"
#include "common/indicator_records.h"
#include "common/result_codes.h"
#include "messages/topology.h"

#include <chrono>
#include <list>
#include <map>
#include <mutex>

// How the configuration is asked for what a device delivers by SNMP.
_stDevVersion deviceVersion(const StDeviceInfo&);

// The devices that this collector polls, loaded when first asked for.
class CSnmpDeviceInfo : public CDeviceRecords {
public:
    static CSnmpDeviceInfo& getInstance();
    CSnmpDeviceInfo();

    // Loads a device that is not there or was deleted. 0x39000006: no such id; 0x39000003: it cannot be loaded.
    u32 getDevInfoByDevID(u32 devId, DevicePtr& device, bool skipV3Registration = false);
    u32 getDevInfoByDevID(u32 devId, DeviceRef& device, bool skipV3Registration = false);

    // The result of the last one. `patience`: for managers, which tell whether a device stands behind a proxy
    // collector.
    u32 handleAddDeviceInfo(const std::list<u32>& devIds, bool skipV3Registration, std::chrono::seconds patience = {});
    void loadAllNEInfo();                   // all devices of this collector, without SNMPv3 registration
    void loadNewNEs(const CollectionList&); // asks for all at once; who is left out is asked for later
    u32 deleteDeviceInfo(u32 devId);        // whoever holds its record keeps it
    // Asks managers which devices stand behind a proxy collector, as far as they have not told yet, and waits for none.
    void updateProxyDevices();
    u32 handleV3Registration(const StDeviceInfo&);

    // ---- changes of devices that are known

    Result modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId,
                                               std::string version); // "": as the inventory says
    // Notifications of inventory and topology; `changed` gets the ids of the devices that are different now.
    void updateDevAttrInfo(const AsnResIfModifyResAttrReqSeqOf&, std::list<u32>& changed);
    Result updateDevInfo(const AsnResourceNotifyList&, std::list<u32>& changed);
    void updateDevInfo(const AsnResourceReq&, std::list<u32>& changed);
    u32 updateDevVersionbyID(const StDeviceInfo& newValues); // type and version
    Result updateSNMPParaChange(u32 devId);                  // reads the device anew

    // ---- is it online?

    void setDevStatus(u32 devId, bool online); // what a request has found
    void refreshDevConnStatusByID(u32 devId);
    void updateDevStatus(); // of all devices

    // Device types of access devices, needed while the stored collections are loaded.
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
