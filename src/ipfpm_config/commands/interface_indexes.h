#pragma once

#include "ipfpm_config/devices/common_functions.h"

// Requests name interfaces by their FDN, devices by their index.
using InterfaceIndexes = std::map<std::string, u32>;

// Asks the NE managers, for one NE after the other. What one of them doesn't answer is missing.
InterfaceIndexes getIfIndexFromNeMgr(const CIPFPMCommonFunctions::InterfacesByNe&);

std::string indexText(const InterfaceIndexes&, const std::string& fdn); // "NA" for one that was not found
