#pragma once

#include "zarvo_sdk/types.h"

#include <map>
#include <string>

namespace ksl8 {

// The numbers that devices have for the system's indicators, both as texts. Of entries with one key the first one in
// the file counts.
using IndicatorCfgMap = std::multimap<std::string, std::string>;

namespace CParseIndicatorCfg {
// Reads IndicatorCfg.xml. Without the file both maps stay empty.
u32 parseConfigFile(IndicatorCfgMap& byDeviceNumber, IndicatorCfgMap& byIndicator);
} // namespace CParseIndicatorCfg

u32 deviceIndicator(const IndicatorCfgMap& byIndicator, u32 indicatorId); // 0: the file does not name it

} // namespace ksl8
