#pragma once

#include "common/device_records.h"
#include "dbgate/outage_watch.h"
#include "pm_common/inventory.h"

#include <list>
#include <map>
#include <unordered_map>

// Records of devices for one poll. The source of device information is queried only once for all of them.
class PolledDevices {
public:
    explicit PolledDevices(std::list<u32> devIds);
    // rc::NoSnmpParameters, rc::NoDeviceProperty or rc::NoSnmpData, depending on what is missing. If the inventory is
    // unavailable, the device's last record is returned.
    u32 getDevSNMPInfoByDevID(u32 devId, DevicePtr&) const;
    static void forget(u32 devId); // the last record of a device that was changed or deleted

private:
    u32 makeRecord(u32 devId, DevicePtr&) const;
    u32 makeDeviceInfo(const stDevSNMPPara&, const stDevProperty&, StDeviceInfo&) const;

    const dao::OutageWatch m_inventory{[] { return dao::Outages() + CPMSCommonFunctions::inventoryFailures(); }};
    std::unordered_map<u32, stDevSNMPPara> m_paras;
    std::unordered_map<u32, stDevProperty> m_properties;
    std::map<u32, stDeviceAccountInfo> m_accounts; // of devices that may be behind a proxy collector
};
