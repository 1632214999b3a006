#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <map>

inline constexpr u32 kOnlyWarns = 2; // code for a collection that works, but with less than requested

// Calls `work` for each device, in the device's turn, for up to 16 devices at a time.
ZARVO_API void forEachDevice(const std::list<u32>& devIds, const std::function<void(u32)>& work);
// Does the same with the tasks or collections of each device. Returns the last code that was not 0. Tasks or
// collections that were not finished get an error.
template <class Part> using DeviceWork = std::function<u32(const Part& ofDevice, CollectionErrorSet&)>;
ZARVO_API u32 forEachDevice(const CollectTaskSet&, const DeviceWork<CollectTaskSet>&, CollectionErrorSet&);
ZARVO_API u32 forEachDevice(const CollectionList&, const DeviceWork<CollectionList>&, CollectionErrorSet&);
ZARVO_API void addErrors(const CollectionList&, u32 code, CollectionErrorSet&);
bool isSilent(const CollectionErrorSet&); // whether a device didn't respond

// Takes back what a command has changed on a device or in the table. Both need the database, so after an outage `work`
// is repeated in the background, in the device's turn. By then, other commands may have changed the collections.
ZARVO_API void undo(u32 devId, const std::function<void()>& work);

struct AdapterCall {
    std::function<u32(CDeviceAdaptorInterface&, const CollectTaskSet&, CollectionErrorSet&)> call;
    const char* noAdapter; // formats with the device type and the adapter type; `refused` also has the code
    const char* refused;
    u32 noAdapterCode = rc::Failed; // for collections without an adapter
    u32 noDeviceCode = rc::Ok;      // for collections of unknown devices; 0: they are skipped
};

// Passes tasks to the adapters of their devices, with a separate call for each device. Returns the last code that was
// not 0.
ZARVO_API u32 callAdapters(const CollectTaskSet&, const AdapterCall&, CollectionErrorSet&);

// Groups tasks by adapter. Tasks of unknown devices are skipped.
using AdapterTaskMap = std::map<StAdapterIdentifier, CollectTaskSet>;
ZARVO_API AdapterTaskMap makeAdapterTaskMap(const CollectTaskSet&, ADAPTER_INTER_FACE_TYPE);
// Adapters are registered with the collector type that was used to select a task's indicators.
ZARVO_API void setCollectorTypeByTask(const stCollectionTask&, StAdapterIdentifier&);

ZARVO_API bool findDeviceType(u32 devId, u16& devTypeId);
