#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <map>

inline constexpr u32 kOnlyWarns = 2; // code of a collection that works, with less than was asked for

// Works on the tasks of each device, 16 devices at once. What was not finished gets an error.
ZARVO_API void forEachDevice(const CollectTaskSet&, const std::function<void(const CollectTaskSet&)>& work,
                             CollectionErrorSet&);

struct AdapterCall {
    std::function<u32(CDeviceAdaptorInterface&, const CollectTaskSet&, CollectionErrorSet&)> call;
    const char* noAdapter; // formats for device type, adapter type and adapter type; the other one for the code as well
    const char* refused;
    u32 noAdapterCode = rc::Failed; // of collections without an adapter
};

// Hands tasks to the adapters of their devices, a call for each device. The result is the last code that was not 0.
ZARVO_API u32 callAdapters(const CollectTaskSet&, const AdapterCall&, CollectionErrorSet&);

// The tasks by the adapter that serves them. Those of unknown devices are left out.
using AdapterTaskMap = std::map<StAdapterIdentifier, CollectTaskSet>;
ZARVO_API AdapterTaskMap makeAdapterTaskMap(const CollectTaskSet&, ADAPTER_INTER_FACE_TYPE);
// Adapters are registered under the collector type that a task's indicators were selected with.
ZARVO_API void setCollectorTypeByTask(const stCollectionTask&, StAdapterIdentifier&);

ZARVO_API bool findDeviceType(u32 devId, u16& devTypeId);
