#pragma once

#include "zarvo_sdk/types.h"

#include <list>

// If the type or version of a device changes, so do its indicators: the schedule creates its collect tasks again.
namespace CSnmpNEUpgradeHandler {
void handleNEUpgrade(const std::list<u32>& devIds);
}
