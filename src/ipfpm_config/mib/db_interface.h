#pragma once

#include "ipfpm_config/mib/mib_params.h"

// The tables that describe the devices' MIBs.
namespace CIPFPMDBInterface {

// Version patterns by device type; none while the database is away.
const std::map<u16, std::vector<std::string>>& LoadSupportIPFPMVersion();

// 0, also without groups; 0x39000108 leaves them as they were.
u32 GetBaseConfParamByRoleAndAction(MibGroups&, const stBaseConfParamQuery&);
u32 GetPMParamByMonitorType(MibGroups&, const stPMParamQuery&);

} // namespace CIPFPMDBInterface
