#pragma once

#include "zarvo_sdk/types.h"

#include <list>

// Another type or version of a device has other indicators: the schedule makes its collect tasks anew.
namespace CSnmpNEUpgradeHandler {
void handleNEUpgrade(const std::list<u32>& devIds);
}
