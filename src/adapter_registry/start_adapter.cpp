/*
 * Runs a plug-in's start function until it has succeeded once, then registers its creator for each
 * kind under the device type of the call; a failed start registers nothing and returns its code.
 */
#include "adapter_registry/start_adapter.h"

#include "adapter_registry/CAdapterFactory.h"
#include "tracelog/tracelog.h"

u32 startAdapter(const StAdapaterInfo* adapter, const AdapterEntry& entry) {
    if (!adapter) {
        LogProcess::Warn("Get CAdapterFactory instance failed.");
        return rc::Failed;
    }
    static std::mutex lock;
    static std::set<u32 (*)()> started;
    {
        // Held during the start itself, so that a second thread waits for the outcome and doesn't
        // start the plug-in twice.
        const std::lock_guard guard(lock);
        if (entry.start && !started.contains(entry.start)) {
            if (const u32 code = entry.start()) return code;
            started.insert(entry.start);
        }
    }
    for (const ADAPTER_INTER_FACE_TYPE kind : entry.kinds)
        CAdapterFactory::getInstance()->registerAdapterInterface({adapter->DevTypeID, kind, entry.collectorType},
                                                                 entry.creator);
    return rc::Ok;
}
