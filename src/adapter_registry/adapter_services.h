#pragma once

#include "adapter_registry/adapter_interface.h"
#include "asnkit/asnkit.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/process.h"

#include <chrono>

// Functions of the engine for adapters, and code that adapters share.

namespace ZARVO_API CColFrameProvidedUtil {
// The begin of the period that contains a time, within its hour. For period 0 or periods longer than an hour: the begin
// of the hour.
refl::CDateTime getCollectPeriodStdTime(const refl::CDateTime&, int periodMinutes);
} // namespace CColFrameProvidedUtil

namespace ZARVO_API CDeviceAdapterProvidedUtil {

// Returns its record, ready for SNMP requests. usesNeChannel: if only its manager reaches it, they go over the manager.
u32 findDevice(u32 devId, DevicePtr&, bool usesNeChannel = false);

// Sends a request to a manager of network elements and waits for its answer. rc::SendFailed: there is none.
u32 sendMsgToNeMgr(const AsnType& request, AsnTarget response, u32 cmdCode, CProcID to, std::chrono::seconds timeout);

bool isReachable(u32 devId); // polls it, if this is possible

// Adds the tasks of reachable devices to `online`, and an error for each collection of the others.
void checkDeviceStatusOfCollection(const CollectTaskSet&, CollectionErrorSet&, CollectTaskSet& online);

} // namespace CDeviceAdapterProvidedUtil
