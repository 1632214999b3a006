#include "adapter_registry/start_adapter.h"
#include "adapters/dlm/family.h"
#include "pm_common/failure.h"

namespace {

dlm::CDLMDevInfoMgmt& tasks() { // never ends: the library stays mapped
    static auto& instance = *new dlm::CDLMDevInfoMgmt(std::make_unique<dlm::CDLMDBInterface>(dlm::kFamily.adapter));
    return instance;
}

void* getAdapterInterface_DLM(ADAPTER_INTER_FACE_TYPE kind, void*) {
    static auto& adapter = *new dlm::CDLMDeviceNormalTaskAdapter(tasks());
    static auto& instance = *new dlm::CDLMAdapterInterface(dlm::kFamily, tasks(), adapter);
    const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
    return isKnown ? static_cast<CDeviceAdaptorInterface*>(&instance) : nullptr;
}

u32 start() {
    const u32 code = tasks().init();
    return code == rc::Ok ? code : failure(code, "Failed to initialize the DLM Adapter DLL");
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Config, Reserved, Data}, EnCollectorType::Bulk, getAdapterInterface_DLM, start});
}

extern "C" ZARVO_API void unloadDll() {}
