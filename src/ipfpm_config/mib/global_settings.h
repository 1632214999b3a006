#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// The settings of the whole device that are written before a measurement point is created on it.
using GlobalMibGroups = std::map<int, MibGroups>; // for kMcp, kDcp and kProbeDcp

GlobalMibGroups LoadGlobalMibPduToMap();

// The request may name a value for each object. 0, also for roles without such settings.
u32 ActivateGlobalMibToDevice(const GlobalMibGroups&, const stIPFPMOperatorItem&, const stIPFPMDevInfo&);
