#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// Both are for other hosts of adapters; the bulk collector calls neither.

// Hands out the object of an adapter that changes tasks.
class ZARVO_API CDeviceAdapterFactory {
public:
    static CDeviceAdapterFactory* getInstance();
    void* getDeviceModifyBulkTaskAdapter(EnTaskChange, const StAdapterIdentifier&); // null: no adapter
};

// Gives records to the adapters that write northbound files of their own; the others pass them over.
extern "C" ZARVO_API void BulkCollectorHandlerCallback(const ReportList&);
