#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// Compares what devices measure with what their software supports now, and updates the devices.
namespace ZARVO_API CNEUpgradeHandler {

std::set<u32> handleModifyAllCollections();  // returns the devices that could not be updated
u32 handleModifyCollectionsForNE(u32 devId); // 0: everything is up to date
// Indicators that are only in the second list are to be added, those only in the first are to be removed.
StIndicatorChange compareIndicatorList(const IndicatorList& onDevice, const IndicatorList& wanted);

} // namespace CNEUpgradeHandler
