#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// A plug-in's description of itself. `start` runs once in the process; if it fails, it is repeated.
struct AdapterEntry {
    std::vector<ADAPTER_INTER_FACE_TYPE> kinds;
    EnCollectorType collectorType = EnCollectorType::Bulk;
    void* (*creator)(ADAPTER_INTER_FACE_TYPE, void*) = nullptr;
    u32 (*start)() = nullptr;
};

// The complete initializeDll of a plug-in, which is called for each device type that it serves.
ZARVO_API u32 startAdapter(const StAdapaterInfo*, const AdapterEntry&);
