/*
 * Exports the entry point of a test plug-in whose device types all share one static
 * RecordingAdapter.
 */
#include "adapter_registry/testing/recording_adapter.h"

#include "adapter_registry/start_adapter.h"

#include <cstdlib>

namespace {

void* getAdapterInterface(ADAPTER_INTER_FACE_TYPE kind, void*) {
    static RecordingAdapter adapter;
    const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
    // void* keeps no type, so the pointer has to be one of the interface before it is converted.
    return isKnown ? static_cast<CDeviceAdaptorInterface*>(&adapter) : nullptr;
}

u32 start() { return std::getenv("PM_RECORDING_ADAPTER_FAILS") ? rc::LoadFailed : rc::Ok; }

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    // Reserved is registered although the creator returns null for it.
    return startAdapter(adapter, {{Config, Reserved, Data}, EnCollectorType::Bulk, getAdapterInterface, start});
}
