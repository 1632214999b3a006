#include "adapter_registry/start_adapter.h"
#include "adapters/ksl8/adapter_interface.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"

namespace {

ksl8::CKSL8DevInfoMgmt& tasks() { // never destroyed, because the library stays loaded
    static auto& database = *new ksl8::CKSL8DBInterface;
    static auto& instance = *new ksl8::CKSL8DevInfoMgmt(database);
    return instance;
}

struct Instance {
    std::mutex lock;
    std::unique_ptr<ksl8::CKSL8AdapterInterface> adapter;
};
Instance& instance() {
    static auto& one = *new Instance;
    return one;
}

void* getAdapterInterface_KSL8(ADAPTER_INTER_FACE_TYPE kind, void*) {
    if (kind != ADAPTER_INTER_FACE_TYPE::Config && kind != ADAPTER_INTER_FACE_TYPE::Data) return nullptr;
    const std::lock_guard lock(instance().lock);
    if (!instance().adapter) instance().adapter = std::make_unique<ksl8::CKSL8AdapterInterface>(tasks());
    return static_cast<CDeviceAdaptorInterface*>(instance().adapter.get());
}

u32 start() {
    LogProcess::Info("Initializing K8 Adapter DLL....................");
    if (const u32 code = tasks().init()) return failure(code, "Failed to initialize the K8 Adapter DLL");
    LogProcess::Info("K8Adapter initializing success..");
    return rc::Ok;
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    const bool isBehindNeManager =
        adapter && CSnmpTypeMap::getInstance()->getCollectionMethod(static_cast<u16>(adapter->DevTypeID)) == 2;
    const EnCollectorType type = isBehindNeManager ? EnCollectorType::NeChannel : EnCollectorType::Bulk;
    return startAdapter(adapter, {{Config, Reserved, Data}, type, getAdapterInterface_KSL8, start});
}

extern "C" ZARVO_API void unloadDll() {
    const std::lock_guard lock(instance().lock);
    instance().adapter.reset(); // also stops its threads
}
