#include "adapters/bulk_file/plug_in.h"
#include "adapters/qv/family.h"
#include "adapters/qv/northbound_writer.h"
#include "adapters/qv/settings.h"

namespace {

using PlugIn = bulk_file::PlugIn<qv::kFamily>;

std::unique_ptr<qv::CQVBulkNBFileWriter>& writer() {
    static auto& instance = *new std::unique_ptr<qv::CQVBulkNBFileWriter>;
    return instance;
}

u32 start() {
    if (const u32 code = PlugIn::init()) return code;
    writer() = std::make_unique<qv::CQVBulkNBFileWriter>(setting("NB_DLM_FILE_WRITER_THREAD_NUM"));
    return rc::Ok;
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Config}, EnCollectorType::Bulk, PlugIn::getAdapterInterface, start});
}

extern "C" ZARVO_API void unloadDll() { writer().reset(); }
