#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

#include <functional>

// With collector type 3 and MEM_OPTIMIZATION 1, a library of plain functions looks after collections without a template
// by itself: commands go to it, and store and table stay as they are.

bool isServedByPlainFunctions(const CollectionList&);

using DeviceOperation = std::function<u32(CDeviceAdaptorInterface&, const CollectTaskSet&, CollectionErrorSet&)>;
// What is refused leaves the list, and is told in the response.
u32 sendToDevice(CollectionList&, const DeviceOperation&, _StColOperResponse&);
