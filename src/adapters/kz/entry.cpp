#include "adapter_registry/start_adapter.h"
#include "adapters/kz/family.h"
#include "pm_common/failure.h"

namespace {

kz::CKZDevInfoMgmt& tasks() { // never ends: the library stays mapped
    static auto& instance = *new kz::CKZDevInfoMgmt(std::make_unique<kz::CKZDBInterface>(kz::kFamily.adapter));
    return instance;
}

void* getAdapterInterface_KZ(ADAPTER_INTER_FACE_TYPE kind, void*) {
    static auto& adapter = *new kz::CKZDeviceNormalTaskAdapter(tasks());
    static auto& instance = *new kz::CKZAdapterInterface(kz::kFamily, tasks(), adapter);
    const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
    return isKnown ? static_cast<CDeviceAdaptorInterface*>(&instance) : nullptr;
}

u32 start() {
    const u32 code = tasks().init();
    return code == rc::Ok ? code : failure(code, "Failed to initialize the KZ Adapter DLL");
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Config, Reserved, Data}, EnCollectorType::Bulk, getAdapterInterface_KZ, start});
}

extern "C" ZARVO_API void unloadDll() {}
