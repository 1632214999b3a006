#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <mutex>
#include <optional>
#include <shared_mutex>

// Gives the adapter's object for a kind; null for kinds that it does not have. Asked at every look-up, from any thread.
using AdapterCreator = void* (*)(ADAPTER_INTER_FACE_TYPE, void* param);

// Knows the adapters of all device types. A library is opened when the first of its device types is asked for, and
// stays mapped until the process ends, as its threads may. Libraries start one at a time, and hold up no other look-up;
// while one starts it must not ask for adapters itself.
class ZARVO_API CAdapterFactory {
public:
    static CAdapterFactory* getInstance();
    static void finalise(); // no adapter is known afterwards

    void setCollectorType(EnCollectorType); // of this process; for identifiers that name none
    void initialize(EnCollectorType);       // starts all libraries of a collector type

    // An identifier that is registered stays as it is.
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
