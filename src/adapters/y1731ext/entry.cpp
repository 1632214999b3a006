#include "adapter_registry/start_adapter.h"
#include "adapters/y1731ext/adapter_interface.h"
#include "adapters/y1731ext/settings.h"
#include "adapters/y1731ext/task_table.h"
#include "pm_common/failure.h"

namespace {

y1731ext::CY1731ExtBulkInfo& tasks() { // never ends: the library stays mapped
    static auto& instance = *new y1731ext::CY1731ExtBulkInfo(std::make_unique<y1731ext::CY1731ExtBulkDBInterface>());
    return instance;
}

CDeviceAdaptorInterface& adapter() {
    static auto& taskAdapter = *new y1731ext::CY1731ExtBulkDeviceTaskAdapter(tasks());
    static auto& instance = *new y1731ext::CY1731ExtBulkAdapterInterface(
        tasks(), taskAdapter, setting("ACCESS_Y1731EXT_FILE_REQ_THREAD_NUM"));
    return instance;
}

void* getAdapterInterface_Y1731Ext(ADAPTER_INTER_FACE_TYPE kind, void*) {
    const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
    return isKnown ? &adapter() : nullptr;
}

u32 start() {
    if (const u32 code = tasks().init()) return failure(code, "Failed to initialize the Y1731 Extension adapter");
    adapter();
    LogProcess::Info("pm_adapter_y1731ext initialization success..");
    return rc::Ok;
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* row) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(row, {{Config, Reserved, Data}, EnCollectorType::Y1731, getAdapterInterface_Y1731Ext, start});
}

extern "C" ZARVO_API void unloadDll() {}
