#pragma once

#include "ipfpm_config/records.h"

#include <mutex>

class CIPFPMDeviceInfoMgr {
public:
    static CIPFPMDeviceInfoMgr& getInstance();

    // Returns 0; rc::InvalidDeviceId for an invalid id; rc::Failed or rc::NoSnmpParameters for an unknown device or one
    // without SNMP parameters; rc::NoDeviceOfType if there is no version; rc::SendFailed if the manager of a device
    // behind the NE channel doesn't respond.
    u32 getDeviceInfo(u32 devId, stIPFPMDevInfo&);

private:
    u32 makeDevInfo(const stDevProperty&, stDevSNMPPara, stIPFPMDevInfo&);
    u32 GetKWBIpByDevID(u32 devId, std::string& address); // "": its manager has not returned one yet

    std::mutex m_lock;
    std::map<u32, std::string> m_kwbAddresses;
};

// The devices of a command. Each is only looked up once, and a silent device only causes one delay, not one for each of
// its items.
class CommandDevices {
public:
    u32 get(u32 devId, stIPFPMDevInfo&); // like CIPFPMDeviceInfoMgr::getDeviceInfo

private:
    std::mutex m_lock;
    std::map<u32, stIPFPMDevInfo> m_known;
};
