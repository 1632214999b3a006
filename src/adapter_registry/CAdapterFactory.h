#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <mutex>
#include <optional>
#include <shared_mutex>

// Returns the adapter's object of a kind, or null if it has none. Called for every look-up, from any thread.
using AdapterCreator = void* (*)(ADAPTER_INTER_FACE_TYPE, void* param);

// Manages the adapters of all device types. A library is opened when the first of its device types is needed. It is
// never unloaded, because its threads may run until the process ends. Libraries are started one at a time, without
// delaying other look-ups. While a library starts, it must not look up adapters itself.
class ZARVO_API CAdapterFactory {
public:
    static CAdapterFactory* getInstance();
    static void finalise(); // removes all adapters

    void setCollectorType(EnCollectorType); // of this process; used for identifiers without a type
    void initialize(EnCollectorType);       // starts all libraries of a collector type

    // An identifier that is already registered is not changed.
    void registerAdapterInterface(const StAdapterIdentifier&, AdapterCreator);
    void* callAdapterInterface(const StAdapterIdentifier&, void* param = nullptr); // null: no adapter

private:
    CAdapterFactory() = default;
    AdapterCreator find(const StAdapterIdentifier&) const;
    void loadAndInitializeDLL(const StAdapterIdentifier&);
    void load(const StAdapaterInfo&, std::optional<EnCollectorType> plainFunctions);
    void releaseDllResource(void* library);

    std::mutex m_loading; // taken before the other one
    std::map<std::string, void*> m_libraries;
    EnCollectorType m_collectorType = EnCollectorType::Snmp;

    mutable std::shared_mutex m_mtxAdapterInterfaceMap;
    std::map<StAdapterIdentifier, AdapterCreator> m_creators;
};

// The adapter that collections are handed to; null: none.
inline CDeviceAdaptorInterface* findAdapter(const StAdapterIdentifier& id) {
    return static_cast<CDeviceAdaptorInterface*>(CAdapterFactory::getInstance()->callAdapterInterface(id));
}
