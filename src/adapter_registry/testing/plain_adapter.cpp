// A library of plain functions, and not even all of them.
#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

extern "C" ZARVO_API u32 getPerfData(const CollectTaskSet& tasks) { return static_cast<u32>(tasks.size()); }

extern "C" ZARVO_API u32 DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet&) {
    return static_cast<u32>(10 + tasks.size());
}
