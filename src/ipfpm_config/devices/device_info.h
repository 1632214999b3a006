#pragma once

#include "ipfpm_config/records.h"

#include <mutex>

class CIPFPMDeviceInfoMgr {
public:
    static CIPFPMDeviceInfoMgr& getInstance();

    // 0; 0x39000006 for an id that no device has, 0x39000003 and 0x39000808 for an unknown device or one without SNMP
    // parameters, 0x39000007 without a version; 0x39000012 when the manager of a device behind the NE channel is
    // silent.
    u32 getDeviceInfo(u32 devId, stIPFPMDevInfo&);

private:
    u32 makeDevInfo(const stDevProperty&, stDevSNMPPara, stIPFPMDevInfo&);
    u32 GetKWBIpByDevID(u32 devId, std::string& address); // "": its manager has never told one

    std::mutex m_lock;
    std::map<u32, std::string> m_kwbAddresses;
};

// The devices of one command: each is looked up once, and one that is silent is not waited for with each of its items.
class CommandDevices {
public:
    u32 get(u32 devId, stIPFPMDevInfo&); // as CIPFPMDeviceInfoMgr::getDeviceInfo

private:
    std::mutex m_lock;
    std::map<u32, stIPFPMDevInfo> m_known;
};
