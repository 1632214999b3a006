#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// What a plug-in tells of itself. `start` runs once in the process, and again only after it has failed.
struct AdapterEntry {
    std::vector<ADAPTER_INTER_FACE_TYPE> kinds;
    EnCollectorType collectorType = EnCollectorType::Bulk;
    void* (*creator)(ADAPTER_INTER_FACE_TYPE, void*) = nullptr;
    u32 (*start)() = nullptr;
};

// The whole of a plug-in's initializeDll, which is called for each device type that it serves.
ZARVO_API u32 startAdapter(const StAdapaterInfo*, const AdapterEntry&);
