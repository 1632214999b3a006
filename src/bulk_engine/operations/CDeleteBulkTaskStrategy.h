#pragma once

#include "adapter_registry/adapter_interface.h"

// Takes the tasks of collections off their devices; store and table stay as they are.
class ZARVO_API CDeleteBulkTaskStrategy {
public:
    u32 deleteBulkTaskFromDevice(const CollectionList&, CollectionErrorSet&); // 0; the set has what is still there
};
