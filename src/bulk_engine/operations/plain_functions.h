#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

#include <functional>

using DeviceOperation = std::function<u32(CDeviceAdaptorInterface&, const CollectTaskSet&, CollectionErrorSet&)>;

// With collector type 3 and MEM_OPTIMIZATION 1, a library of plain functions manages collections without a template on
// its own. It gets the commands; the store and the table are not changed. False: these collections are handled
// like all others.
bool handleQxBulkCollection(const CollectionList&, const DeviceOperation&, CollectionErrorSet&, u32& code);
