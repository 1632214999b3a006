#pragma once

#include "zarvo_sdk/types.h"

#include <map>
#include <string>

namespace ksl8 {

// Maps the system's indicators to the devices' numbers, both as texts. If a key occurs several times in the file, the
// first entry is used.
using IndicatorCfgMap = std::multimap<std::string, std::string>;

namespace CParseIndicatorCfg {
// Reads IndicatorCfg.xml. If the file doesn't exist, both maps are empty.
u32 parseConfigFile(IndicatorCfgMap& byDeviceNumber, IndicatorCfgMap& byIndicator);
} // namespace CParseIndicatorCfg

u32 deviceIndicator(const IndicatorCfgMap& byIndicator, u32 indicatorId); // 0: it isn't in the file

} // namespace ksl8
