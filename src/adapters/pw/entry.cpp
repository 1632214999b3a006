/*
 * Exports the library's two entry points: initializeDll passes on the functions that supply and
 * start the adapter, and unloadDll ends the threads that get history files.
 */
#include "adapter_registry/start_adapter.h"
#include "adapters/pw/adapter.h"
#include "adapters/pw/history_files.h"
#include "adapters/pw/oam_tasks.h"
#include "pm_common/failure.h"

namespace {

void* getAdapterInterface_PW(ADAPTER_INTER_FACE_TYPE kind, void*) {
    // One object serves both kinds and is not deleted, so the pointers stay valid until the
    // process ends.
    static auto& instance = *new pw::CPWDataCollectionAdapter(pw::CPWDevInfoMgmt::getInstance());
    const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
    // The cast fixes which base class the void pointer refers to. A caller must cast it back to
    // exactly this type.
    return isKnown ? static_cast<CDeviceAdaptorInterface*>(&instance) : nullptr;
}

u32 start() {
    // The stored tasks are read first, and if that fails, initOAMTask is not called.
    if (const u32 code = pw::CPWDevInfoMgmt::getInstance().init())
        return failure(code, "The tasks on the devices can't be read");
    return pw::CPWOAMTaskMgr::initOAMTask();
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Data, Reserved, Config}, EnCollectorType::Y1731, getAdapterInterface_PW, start});
}

extern "C" ZARVO_API void unloadDll() { pw::endHistoryFiles(); }
