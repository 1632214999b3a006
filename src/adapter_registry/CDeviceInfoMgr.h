#pragma once

#include "collect_core/devices/device_records.h"
#include "messages/topology.h"

#include <condition_variable>
#include <list>
#include <mutex>
#include <set>

class ZarvoTask;
class ZarvoCmdMSG;

// The devices of the bulk collector and its adapters, loaded when first asked for.
class ZARVO_API CDeviceInfoMgr : public CDeviceRecords {
public:
    static CDeviceInfoMgr* getInstance();

    // 0x39000006: no such id; 0x39000003: the device is unknown or has no SNMP parameters. Waits for the inventory when
    // the device is new, and for no other device.
    u32 getDeviceInfo(u32 devId, DevicePtr& device);
    // Type and version, also of a device that has no SNMP parameters now.
    u32 getSummary(u32 devId, structDeviceInfo&);
    u32 deleteDeviceInfo(u32 devId); // it is loaded anew when asked for again

    // 0, or 0x39000003 when an SNMPv3 device can't be asked. Repeated calls cost nothing.
    u32 handleSNMPV3DeviceRegistration(const StDeviceInfo&);
    void reAddZARVOsnmpv3User(const StDeviceInfo&); // for hosts that learn of another engine

    // ---- notifications; they change devices that are known, others are loaded as they are

    // `upgraded` gets the devices that have another software version.
    u32 updateDevInfo(const AsnResourceNotifyList&, std::list<u32>& upgraded);
    u32 updateDevInfo(const AsnResourceReq&);
    void updateDeviceType(ZarvoTask*, const ZarvoCmdMSG*); // answers the command
    void updateDevName(const AsnNodeAttr&);                // for hosts that the topology tells of names
    u32 modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId, std::string version); // "": as the inventory says
    u32 updateSNMPParaChange(u32 devId);

private:
    CDeviceInfoMgr();
    bool isReachedBySnmp(const StDeviceInfo& device) const override { return device.bIsSnmpDevice; }
    u32 load(u32 devId, StDeviceInfo&) const;
    DevicePtr findLive(u32 devId); // null: to be loaded
    bool isKnown(u32 devId) {      // by now, if it is just being loaded
        const Alone alone(*this, devId);
        return find(devId) != nullptr;
    }

    // One thread at a time loads or changes a device: what changes while it is loaded would be lost. Readers of a
    // loaded one don't wait.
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
