#include "adapter_registry/CAdapterFactory.h"

#include "adapter_registry/CAdapterDBInterface.h"
#include "adapter_registry/CPTNDeviceAdapterWrapper.h"
#include "adapter_registry/open_library.h"
#include "adapter_registry/settings.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/threads.h"

#include <dlfcn.h>

namespace {

u32 readAdapters(std::vector<StAdapaterInfo>& adapters, EnCollectorType type) {
    int choice = setting("IS_JX_OR_QV");
    if (choice < 0) {
        LogProcess::Warn("Wrong value configured for IS_JX_OR_QV, default support JX");
        choice = 0;
    }
    const u32 code = CAdapterDBInterface::loadAdapterInfoFromDatabase(adapters, type, choice);
    return code == rc::Ok ? code : failure(code, "Load Adapter Info From Database Failed.");
}

template <class Function> Function* entryPoint(void* library, const char* name) {
    return reinterpret_cast<Function*>(::dlsym(library, name));
}

u32 start(void* library, const StAdapaterInfo& adapter) {
    const auto initializeDll = entryPoint<u32(const StAdapaterInfo*)>(library, "initializeDll");
    if (!initializeDll) {
        LogProcess::Warn("Failed to get the initialize entry point:" + adapter.strDllName);
        return rc::Failed;
    }
    u32 code = rc::Failed;
    callLogged(adapter.strDllName.c_str(), [&] { code = initializeDll(&adapter); });
    return code;
}

} // namespace

CAdapterFactory* CAdapterFactory::getInstance() {
    // Never destroyed, because libraries may use it until the very end.
    static CAdapterFactory& instance = *new CAdapterFactory;
    return &instance;
}

void CAdapterFactory::finalise() {
    CAdapterFactory& factory = *getInstance();
    const std::lock_guard loading(factory.m_loading);
    {
        const std::unique_lock lock(factory.m_mtxAdapterInterfaceMap);
        factory.m_creators.clear();
    }
    for (const auto& [name, library] : factory.m_libraries) factory.releaseDllResource(library);
    factory.m_libraries.clear();
    factory.m_collectorType = EnCollectorType::Snmp;
}

void CAdapterFactory::releaseDllResource(void* library) {
    if (const auto unloadDll = entryPoint<void()>(library, "unloadDll"))
        callLogged("unloadDll", unloadDll);
    else
        LogProcess::Warn("Failed to get unloadDll entry point");
    ::dlclose(library);
}

void CAdapterFactory::setCollectorType(EnCollectorType type) {
    const std::lock_guard loading(m_loading);
    m_collectorType = type;
    CPMSLogger::writeLog({EnLogLevel::Debug}, "CAdapterFactory - CollectorType %d", static_cast<int>(type));
}

void CAdapterFactory::initialize(EnCollectorType type) {
    const std::lock_guard loading(m_loading);
    std::vector<StAdapaterInfo> adapters;
    if (readAdapters(adapters, type) != rc::Ok) return;
    for (const StAdapaterInfo& adapter : adapters)
        load(adapter, type == EnCollectorType::Qx ? std::optional(type) : std::nullopt);
}

void CAdapterFactory::registerAdapterInterface(const StAdapterIdentifier& id, AdapterCreator creator) {
    const std::unique_lock lock(m_mtxAdapterInterfaceMap);
    m_creators.try_emplace(id, creator);
}

AdapterCreator CAdapterFactory::find(const StAdapterIdentifier& id) const {
    const std::shared_lock lock(m_mtxAdapterInterfaceMap);
    const auto found = m_creators.find(id);
    return found != m_creators.end() ? found->second : nullptr;
}

void* CAdapterFactory::callAdapterInterface(const StAdapterIdentifier& id, void* param) {
    AdapterCreator creator = find(id);
    if (!creator) {
        loadAndInitializeDLL(id);
        creator = find(id);
    }
    if (creator) return creator(id.enAdapterType, param);
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "Can not find stAdapterInfo for DevTypeId - %u ,enCollectionType - %d, enAdapterType - %d",
                         id.DevTypeId, static_cast<int>(id.enCollectionType), static_cast<int>(id.enAdapterType));
    return nullptr;
}

void CAdapterFactory::loadAndInitializeDLL(const StAdapterIdentifier& id) {
    const std::lock_guard loading(m_loading);
    if (find(id)) return; // started in the meantime
    const auto type = id.enCollectionType > EnCollectorType::Snmp ? id.enCollectionType : m_collectorType;
    CPMSLogger::writeLog({EnLogLevel::Info}, "enCollectionType is %d for device type - %u enAdapterType - %d",
                         static_cast<int>(type), id.DevTypeId, static_cast<int>(id.enAdapterType));
    std::vector<StAdapaterInfo> adapters;
    if (readAdapters(adapters, type) != rc::Ok) return;
    const bool havePlainFunctions =
        m_collectorType == EnCollectorType::Qx || m_collectorType == EnCollectorType::NeChannel;
    for (const StAdapaterInfo& adapter : adapters)
        if (adapter.DevTypeID == id.DevTypeId)
            load(adapter, havePlainFunctions ? std::optional(id.enCollectionType) : std::nullopt);
}

void CAdapterFactory::load(const StAdapaterInfo& adapter, std::optional<EnCollectorType> plainFunctions) {
    const std::string& name = adapter.strDllName;
    LogProcess::Warn("Loading adapter:" + name);
    const auto known = m_libraries.find(name);
    void* library = known != m_libraries.end() ? known->second : nullptr;
    if (!library) {
        std::string reason;
        library = openLibrary(name, reason);
        if (!library) {
            CPMSLogger::writeLog({EnLogLevel::Error, rc::Failed},
                                 "DLL_LOAD_ERROR Failed to open DLL file %s, DevTypeID:%u, reason:%s", name.c_str(),
                                 adapter.DevTypeID, reason.c_str());
            return;
        }
    }
    const u32 code = plainFunctions
                         ? CPTNDeviceAdapterWrapper::getInstance()->initializeDll(&adapter, *plainFunctions, library)
                         : start(library, adapter);
    if (code == rc::Ok)
        m_libraries.try_emplace(name, library);
    else {
        failure(code, "Failed to initialize DLL:" + name);
        if (known == m_libraries.end()) ::dlclose(library);
    }
}
