#pragma once

#include "ipfpm_config/records.h"

namespace CIPFPMCommonFunctions {

// ---- devices

int getSnmpTypeByDevInfo(const StDeviceInfo&); // 2: over the NE channel; otherwise directly
bool isDeviceSupportIPFPM(const StDeviceInfo&);

// ---- codes in the response to a base configuration

u32 getBaseConfErrorCode(int role, u32 code);
u32 getIPFPMDetailErrorCode(int role, u32 code);

// ---- probes: devices without an address of their own, plugged into an interface

using InterfacesByNe = std::map<u32, std::vector<std::string>>; // FDNs

// Returns probes by interface. Those that are not found, or whose manager fails, are missing.
std::map<std::string, stQuibMeterInfo> GetQuiMeterInfofromNemgr(const InterfacesByNe&);

// Makes the device, an SNC, forward requests to the probe. If this fails, a code is returned and the record is
// unchanged.
u32 AddMACToSNMPPara(const std::string& mac, stIPFPMDevInfo&);

} // namespace CIPFPMCommonFunctions
