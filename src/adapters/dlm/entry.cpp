/*
 * Holds the functions by which the platform loads the DLM adapter. initializeDll hands over the
 * start function, which sets up the plug-in, then the northbound files and last the mending of
 * data.
 */
#include "adapters/bulk_file/plug_in.h"
#include "adapters/dlm/CDLMAdapterInterface.h"
#include "adapters/dlm/family.h"
#include "adapters/dlm/northbound_files.h"

namespace {

using PlugIn =
    bulk_file::PlugIn<dlm::kFamily, dlm::CDLMDBInterface, dlm::CDLMDeviceNormalTaskAdapter, dlm::CDLMAdapterInterface>;

u32 start() {
    if (const u32 code = PlugIn::init()) return code;
    // Comes before the mending, because empty files for mended data go through this instance's
    // writer.
    dlm::NorthboundFiles::getInstance().start();
    PlugIn& plugIn = PlugIn::getInstance();
    plugIn.mending = bulk_file::mendAfterStart(dlm::kFamily, plugIn.tasks);
    return rc::Ok;
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Config, Reserved, Data}, EnCollectorType::Bulk, PlugIn::getAdapterInterface, start});
}

extern "C" ZARVO_API void unloadDll() {}
