#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "snmp_collector/collect_task.h"

// Enables the resources of collections on their devices, and writes the thresholds of their templates.
namespace CCommonFunction {

bool IsSLA(u32 indiGroupId); // whether its values come from tests on the device

enum class EnDeviceWrites { None, Enabling, Thresholds }; // collections also work without the enabling
EnDeviceWrites deviceWritesOf(const _stPMCollectionInfo&);

// Returns 0 also if there is nothing to write. Clears `active` if the thresholds only exist on the device: such a
// collection is not polled.
u32 handleDeviceConfiguraion(const _stPMCollectionInfo&, const StCollectRes&, std::atomic<bool>& active);

} // namespace CCommonFunction

namespace CDevOperation {
Result setOnDevice(Pdu&, u32 neId); // sends one SET and waits for the device; does nothing without bindings
}
