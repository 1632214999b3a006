#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// Both classes are for other hosts of adapters; the bulk collector doesn't use them.

// Returns the adapter's object for changing tasks.
class ZARVO_API CDeviceAdapterFactory {
public:
    static CDeviceAdapterFactory* getInstance();
    void* getDeviceModifyBulkTaskAdapter(EnTaskChange, const StAdapterIdentifier&); // null: no adapter
};

// Passes records to the adapters that write their own northbound files; the others ignore them.
extern "C" ZARVO_API void BulkCollectorHandlerCallback(const ReportList&);
