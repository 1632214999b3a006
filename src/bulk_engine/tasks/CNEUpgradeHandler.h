#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// Compares what devices measure with what their software is able to now, and has them changed.
namespace ZARVO_API CNEUpgradeHandler {

std::set<u32> handleModifyAllCollections();  // devices that could not be brought in line
u32 handleModifyCollectionsForNE(u32 devId); // 0: nothing is left to do
// What the second list has alone is to be added, what the first has alone is to be removed.
StIndicatorChange compareIndicatorList(const IndicatorList& onDevice, const IndicatorList& wanted);

} // namespace CNEUpgradeHandler
