#include "adapters/bulk_file/plug_in.h"
#include "adapters/y1731ext/adapter_interface.h"
#include "adapters/y1731ext/task_table.h"

using PlugIn = bulk_file::PlugIn<y1731ext::kFamily, y1731ext::CY1731ExtBulkDBInterface,
                                 y1731ext::CY1731ExtBulkDeviceTaskAdapter, y1731ext::CY1731ExtBulkAdapterInterface>;

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter,
                        {{Config, Reserved, Data}, EnCollectorType::Y1731, PlugIn::getAdapterInterface, PlugIn::init});
}

extern "C" ZARVO_API void unloadDll() {}
