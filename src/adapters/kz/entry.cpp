/*
 * Connects the KZ family to the shared bulk file plug-in and exports the functions for loading and
 * unloading it. initializeDll hands start over as a callback, which prepares the plug-in, the
 * northbound files and the mending.
 */
#include "adapters/bulk_file/plug_in.h"
#include "adapters/bulk_file/settings.h"
#include "adapters/bulk_file/upload_adapter.h"
#include "adapters/kz/family.h"
#include "adapters/kz/northbound_files.h"
#include "adapters/kz/settings.h"

namespace {

struct CKZAdapterInterface : bulk_file::UploadAdapter {
    CKZAdapterInterface(const bulk_file::Family& family, kz::CKZDevInfoMgmt& tasks,
                        bulk_file::NormalTaskAdapter& adapter)
        : UploadAdapter(family, tasks, adapter,
                        {setting("ASYNC_PROCESS_THREAD_NUM"), setting("DEV_RESP_PROCESS_THREAD_NUM")}) {}
};

using PlugIn = bulk_file::PlugIn<kz::kFamily, kz::CKZDBInterface, kz::CKZDeviceNormalTaskAdapter, CKZAdapterInterface>;

u32 start() {
    // Any code other than 0 ends the start before northbound files or mending begin.
    if (const u32 code = PlugIn::init()) return code;
    kz::NorthboundFiles::getInstance().start();
    // Old file records are cleared before mendAfterStart is called, so they don't mix with what is
    // found after this start.
    if (bulkFileSetting("PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED") != 0) kz::CKZDBInterface::deleteAllFileInfo();
    PlugIn& plugIn = PlugIn::getInstance();
    plugIn.mending = bulk_file::mendAfterStart(kz::kFamily, plugIn.tasks);
    return rc::Ok;
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Config, Reserved, Data}, EnCollectorType::Bulk, PlugIn::getAdapterInterface, start});
}

extern "C" ZARVO_API void unloadDll() {}
