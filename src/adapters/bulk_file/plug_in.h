/*
 * Creates a family's tasks, adapter and interface as one object on first use, and offers the two
 * static functions through which the plug-in is started and its interface is fetched.
 */
#pragma once

#include "adapter_registry/start_adapter.h"
#include "adapters/bulk_file/old_uploads.h"
#include "adapters/bulk_file/task_adapter.h"
#include "adapters/bulk_file/upload_request.h"
#include "pm_common/failure.h"

namespace bulk_file {

// The objects of a family's plug-in. They are never destroyed, because the library is never unloaded.
template <const Family& family, class Table = BulkTaskTable, class TaskAdapter = NormalTaskAdapter,
          class Interface = AdapterInterface>
struct PlugIn {
    // Must stay before adapter and interface: members are built in this order, and those two are
    // given references to it.
    CDevInfoMgmt tasks{std::make_unique<Table>(family.adapter)};
    TaskAdapter adapter{family, tasks};
    Interface interface { family, tasks, adapter };
    CTimerHandlerTask::Registration mending;

    static PlugIn& getInstance() {
        static auto& instance = *new PlugIn;
        return instance;
    }
    static void* getAdapterInterface(ADAPTER_INTER_FACE_TYPE kind, void*) {
        const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
        // The cast comes before the conversion to void*, so that the pointer can be cast back to
        // CDeviceAdaptorInterface.
        return isKnown ? static_cast<CDeviceAdaptorInterface*>(&getInstance().interface) : nullptr;
    }
    static u32 init() {
        CTimerHandlerTask::instance()->activate(3);
        if (const u32 code = getInstance().tasks.init())
            return failure(code, "Failed to initialize the " + std::string(family.name) + " Adapter DLL");
        // Reached only if the tasks could be initialized.
        CDevcieOldFileDeleter::getInstance();
        return rc::Ok;
    }
};

} // namespace bulk_file
