#pragma once

#include "collect_core/devices/device_records.h"
#include "messages/topology.h"

#include <list>

// The devices of the bulk collector and its adapters. They are loaded on first use.
class ZARVO_API CDeviceInfoMgr : public CDeviceRecords {
public:
    static CDeviceInfoMgr* getInstance();

    // rc::InvalidDeviceId: the id is invalid; rc::Failed: the device is unknown or has no SNMP parameters. Waits for
    // the inventory only if this device isn't loaded yet.
    u32 getDeviceInfo(u32 devId, DevicePtr& device);
    // Type and version, even if the device has no SNMP parameters now.
    u32 getSummary(u32 devId, structDeviceInfo&);

    // 0, or rc::Failed if an SNMPv3 device can't be queried. Repeated calls are cheap.
    u32 handleSNMPV3DeviceRegistration(const StDeviceInfo&);
    void reAddZARVOsnmpv3User(const StDeviceInfo&); // for hosts that learn about a new engine

    // ---- notifications; `changed` as for the others in CDeviceRecords

    using CDeviceRecords::updateDevInfo;
    u32 updateDevInfo(const AsnResourceReq&, std::list<u32>& changed);
    void updateDevName(const AsnNodeAttr&); // for hosts that get names from the topology

private:
    CDeviceInfoMgr();
    bool isReachedBySnmp(const StDeviceInfo& device) const override { return device.bIsSnmpDevice; }
    static bool checkIfSNMP(u16 devTypeId); // whether devices of this type are managed by SNMP
    u32 load(u32 devId, const News&) override;
};
