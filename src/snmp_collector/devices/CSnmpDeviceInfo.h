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

// The key for queries about what a device delivers by SNMP.
_stDevVersion deviceVersion(const StDeviceInfo&);

// The devices that this collector polls. They are loaded on first use.
class CSnmpDeviceInfo : public CDeviceRecords {
public:
    static CSnmpDeviceInfo& getInstance();
    CSnmpDeviceInfo();

    // Loads a device that is missing or was deleted. rc::InvalidDeviceId: the id is invalid; rc::Failed: it can't be
    // loaded.
    u32 getDevInfoByDevID(u32 devId, DevicePtr& device, bool skipV3Registration = false);
    u32 getDevInfoByDevID(u32 devId, DeviceRef& device, bool skipV3Registration = false);

    // Returns the result of the last one. `patience` is how long to wait for the NE managers, which report whether a
    // device has a proxy collector.
    u32 handleAddDeviceInfo(const std::list<u32>& devIds, bool skipV3Registration, std::chrono::seconds patience = {},
                            const News& = {});
    void loadAllNEInfo();                   // all devices of this collector, without SNMPv3 registration
    void loadNewNEs(const CollectionList&); // queries all at once; devices without an answer are queried later
    // Queries the managers that have not answered yet whether their devices have a proxy collector. Doesn't wait.
    void updateProxyDevices();
    u32 handleV3Registration(const StDeviceInfo&);

    // ---- notifications from inventory and topology; `changed` as for the others in CDeviceRecords

    void updateDevAttrInfo(const AsnResIfModifyResAttrReqSeqOf&, std::list<u32>& changed);
    using CDeviceRecords::updateDevInfo;
    void updateDevInfo(const AsnResourceReq&, std::list<u32>& changed);
    u32 updateDevVersionbyID(const StDeviceInfo& newValues, std::list<u32>& changed) { // type and version
        return modifyDeviceInfoByDevIdAndDevTypeId(newValues.ulDevId, newValues.usDevTypeID,
                                                   newValues.strDevDetailVersion, changed);
    }

    // ---- reachability

    void setDevStatus(u32 devId, bool online); // the result of a request
    void refreshDevConnStatusByID(u32 devId);
    void updateDevStatus(); // of all devices

    // The types of access devices, while the stored collections are loaded. Nothing reads them at present.
    void loadMXUDevTypeID();
    void unLoadMXUDevTypeIDMap();

private:
    u32 load(u32 devId, const News& news) override { return handleAddDeviceInfo({devId}, true, {}, news); }
    void askManagers(const std::list<u32>& devIds, std::chrono::seconds patience);
    bool isReachedBySnmp(const StDeviceInfo&) const override;
    void handleSNMPV3Registration(const StDeviceInfo&);

    std::mutex m_mxuLock;
    std::map<u16, u16> m_mxuTypes;
};
