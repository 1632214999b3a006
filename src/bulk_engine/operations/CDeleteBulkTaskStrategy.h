#pragma once

#include "adapter_registry/adapter_interface.h"

// Deletes the tasks of collections from their devices. The store and the table are not changed.
class ZARVO_API CDeleteBulkTaskStrategy {
public:
    // Always returns 0; the set contains what could not be deleted.
    u32 deleteBulkTaskFromDevice(const CollectionList&, CollectionErrorSet&);
};
