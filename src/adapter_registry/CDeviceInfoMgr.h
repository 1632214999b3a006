#pragma once

#include "collect_core/devices/device_records.h"
#include "messages/topology.h"

#include <condition_variable>
#include <list>
#include <mutex>
#include <set>

class ZarvoTask;
class ZarvoCmdMSG;

// The devices of the bulk collector and its adapters. They are loaded on first use.
class ZARVO_API CDeviceInfoMgr : public CDeviceRecords {
public:
    static CDeviceInfoMgr* getInstance();

    // 0x39000006: the id is invalid; 0x39000003: the device is unknown or has no SNMP parameters. Waits for the
    // inventory only if this device isn't loaded yet.
    u32 getDeviceInfo(u32 devId, DevicePtr& device);
    // Type and version, even if the device has no SNMP parameters now.
    u32 getSummary(u32 devId, structDeviceInfo&);
    u32 deleteDeviceInfo(u32 devId); // it is loaded again on the next use

    // 0, or 0x39000003 if an SNMPv3 device can't be queried. Repeated calls are cheap.
    u32 handleSNMPV3DeviceRegistration(const StDeviceInfo&);
    void reAddZARVOsnmpv3User(const StDeviceInfo&); // for hosts that learn about a new engine

    // ---- notifications: these update devices that are already loaded

    // `upgraded` returns the devices whose software version has changed.
    u32 updateDevInfo(const AsnResourceNotifyList&, std::list<u32>& upgraded);
    u32 updateDevInfo(const AsnResourceReq&);
    void updateDeviceType(ZarvoTask*, const ZarvoCmdMSG*); // also answers the command
    void updateDevName(const AsnNodeAttr&);                // for hosts that get names from the topology
    // "": use the version in the inventory.
    u32 modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId, std::string version);
    u32 updateSNMPParaChange(u32 devId);

private:
    CDeviceInfoMgr();
    bool isReachedBySnmp(const StDeviceInfo& device) const override { return device.bIsSnmpDevice; }
    static bool checkIfSNMP(u16 devTypeId); // whether devices of this type are managed by SNMP
    u32 load(u32 devId, StDeviceInfo&) const;
    DevicePtr findLive(u32 devId); // null: it must be loaded
    bool isKnown(u32 devId) {      // waits if it is being loaded
        const Alone alone(*this, devId);
        return find(devId) != nullptr;
    }

    // A device is loaded or changed by one thread at a time, because changes during loading would be lost. Reading a
    // loaded device never waits.
    class Alone {
    public:
        Alone(CDeviceInfoMgr&, u32 devId);
        ~Alone();
        Alone(const Alone&) = delete;
        Alone& operator=(const Alone&) = delete;

    private:
        CDeviceInfoMgr& m_devices;
        const u32 m_devId;
    };
    std::mutex m_busyLock;
    std::condition_variable m_free;
    std::set<u32> m_busy;
};
