#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "snmp_collector/collect_task.h"

// What collections need on the device itself: the resource enabled, and the thresholds of its template.
namespace CCommonFunction {

bool IsSLA(u32 indiGroupId); // its values come from tests that run on the device

enum class EnDeviceWrites { None, Enabling, Thresholds }; // a collection works without the enabling
EnDeviceWrites deviceWritesOf(const _stPMCollectionInfo&);

// 0 also when there is nothing to write. Clears `active` when the thresholds live on the device alone: such a
// collection is not polled.
u32 handleDeviceConfiguraion(const _stPMCollectionInfo&, const StCollectRes&, std::atomic<bool>& active);

} // namespace CCommonFunction

namespace CDevOperation {
Result setOnDevice(Pdu&, u32 neId); // one SET, which waits for the device; without bindings nothing is sent
}
