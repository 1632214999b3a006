#include "adapter_registry/start_adapter.h"
#include "adapters/bulk_file/upload_request.h"
#include "adapters/dlm/family.h"
#include "adapters/dlm/settings.h"
#include "collect_core/push/ftp_account.h"
#include "pm_common/failure.h"
#include "pm_common/threads.h"
#include "zarvo_cipher/zarvo_cipher.h"

namespace {

dlm::CDLMDevInfoMgmt& tasks() { // never ends: the library stays mapped
    static auto& instance = *new dlm::CDLMDevInfoMgmt(std::make_unique<dlm::CDLMDBInterface>(dlm::kFamily.adapter));
    return instance;
}

void* getAdapterInterface_DLM(ADAPTER_INTER_FACE_TYPE kind, void*) {
    static auto& adapter = *new dlm::CDLMDeviceNormalTaskAdapter(tasks());
    static auto& instance = *new dlm::CDLMAdapterInterface(dlm::kFamily, tasks(), adapter);
    const bool isKnown = kind == ADAPTER_INTER_FACE_TYPE::Config || kind == ADAPTER_INTER_FACE_TYPE::Data;
    return isKnown ? static_cast<CDeviceAdaptorInterface*>(&instance) : nullptr;
}

void mend() {
    _stFTPParam account;
    const u32 code = CxFtpConfig::GetFTPConfig(account, "");
    _StxFtpConfigInfo server{.strServerIP = account.strServerIP, .strUserName = account.strUserName};
    if (code != rc::Ok || server.strServerIP.empty() ||
        ZARVOAESCipher::encryptEx(account.strPassword, server.strPassword) != 0) {
        failure(code, "Getting FTP parameters failed, ignoring mending request.");
        return;
    }
    bulk_file::sendFileMendingReqToDev(dlm::kFamily, tasks(), server, refl::CDateTime::Now());
}

u32 start() {
    if (const u32 code = tasks().init()) return failure(code, "Failed to initialize the DLM Adapter DLL");
    if (setting("PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED") != 0) {
        CTimerHandlerTask& timers = *CTimerHandlerTask::instance();
        timers.activate(3);
        static const auto once = timers.registerForTimer(mend, setting("PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS"), 0);
    }
    return rc::Ok;
}

} // namespace

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) {
    using enum ADAPTER_INTER_FACE_TYPE;
    return startAdapter(adapter, {{Config, Reserved, Data}, EnCollectorType::Bulk, getAdapterInterface_DLM, start});
}

extern "C" ZARVO_API void unloadDll() {}
