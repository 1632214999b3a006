#pragma once

#include "ipfpm_config/devices/common_functions.h"

// Requests identify interfaces by FDN, devices by index.
using InterfaceIndexes = std::map<std::string, u32>;

// Queries the NE managers, one NE after another. Interfaces without an answer are missing in the result.
InterfaceIndexes getIfIndexFromNeMgr(const CIPFPMCommonFunctions::InterfacesByNe&);

std::string indexText(const InterfaceIndexes&, const std::string& fdn); // "NA" if it was not found
