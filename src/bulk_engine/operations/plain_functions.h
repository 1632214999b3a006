#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

#include <functional>

using DeviceOperation = std::function<u32(CDeviceAdaptorInterface&, const CollectTaskSet&, CollectionErrorSet&)>;

// With collector type 3 and MEM_OPTIMIZATION 1, a library of plain functions looks after collections without a template
// by itself: commands go to it, and store and table stay as they are. What it refuses leaves the list, and is told in
// the response. False: these collections are handled as all others.
bool handleQxBulkCollection(CollectionList&, const DeviceOperation&, _StColOperResponse&, u32& code);
