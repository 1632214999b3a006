#pragma once

#include "ipfpm_config/records.h"

namespace CIPFPMCommonFunctions {

// ---- devices

int getSnmpTypeByDevInfo(const StDeviceInfo&); // 2: over the NE channel; else directly
bool isDeviceSupportIPFPM(const StDeviceInfo&);

// ---- what a base configuration answers for a result code

u32 getBaseConfErrorCode(int role, u32 code);
u32 getIPFPMDetailErrorCode(int role, u32 code);

// ---- probes: devices without an address of their own, plugged into an interface

using InterfacesByNe = std::map<u32, std::vector<std::string>>; // FDNs

// Probes by interface; those that are not found, also because their manager fails, are missing.
std::map<std::string, stQuibMeterInfo> GetQuiMeterInfofromNemgr(const InterfacesByNe&);

// Requests to the device, an SNC, go on to the probe. 0, or a code with the record as it was.
u32 AddMACToSNMPPara(const std::string& mac, stIPFPMDevInfo&);

} // namespace CIPFPMCommonFunctions
