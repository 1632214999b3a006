#pragma once

#include "adapter_registry/adapter_interface.h"
#include "asnkit/asnkit.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/process.h"

#include <chrono>

// What the engine offers to adapters, and what they share.

namespace ZARVO_API CColFrameProvidedUtil {
// Where the period of a time begins, within its hour; the hour for periods that are longer, or 0.
refl::CDateTime getCollectPeriodStdTime(const refl::CDateTime&, int periodMinutes);
} // namespace CColFrameProvidedUtil

namespace ZARVO_API CDeviceAdapterProvidedUtil {

u32 findDevice(u32 devId, DevicePtr&); // its record, ready for SNMP

// Asks a manager of network elements and waits for its answer. 0x39000012: there is none.
u32 sendMsgToNeMgr(const AsnType& request, AsnTarget response, u32 cmdCode, CProcID to, std::chrono::seconds timeout);

// Adds the tasks of devices that can be reached to `online`, and an error for each collection of the others.
void checkDeviceStatusOfCollection(const CollectTaskSet&, CollectionErrorSet&, CollectTaskSet& online);

} // namespace CDeviceAdapterProvidedUtil
