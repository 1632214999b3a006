#pragma once

#include "ipfpm_config/records.h"

#include <mutex>

class CIPFPMDeviceInfoMgr {
public:
    static CIPFPMDeviceInfoMgr& getInstance();

    // 0; 0x39000006 for an id that no device has, 0x39000003 and 0x39000808 for an unknown device or one without SNMP
    // parameters, 0x39000007 without a version.
    u32 getDeviceInfo(u32 devId, stIPFPMDevInfo&);

private:
    u32 makeDevInfo(const stDevProperty&, stDevSNMPPara, stIPFPMDevInfo&);
    std::string GetKWBIpByDevID(u32 devId); // asked once; "" when its manager does not tell

    std::mutex m_lock;
    std::map<u32, std::string> m_kwbAddresses;
};
