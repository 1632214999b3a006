#pragma once

#include "ipfpm_config/mib/mib_params.h"

// The tables that describe the devices' MIBs.
namespace CIPFPMDBInterface {

// Version patterns by device type; empty if the database is unavailable.
const std::map<u16, std::vector<std::string>>& LoadSupportIPFPMVersion();

// 0, even if there are no groups; rc::StatementFailed: they are unchanged
u32 GetBaseConfParamByRoleAndAction(MibGroups&, const stBaseConfParamQuery&);
u32 GetPMParamByMonitorType(MibGroups&, const stPMParamQuery&);

} // namespace CIPFPMDBInterface
