#include "bulk_engine/entry/bulk_engine.h"

#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "bulk_engine/settings.h"
#include "bulk_engine/tasks/CConfigTask.h"
#include "collect_core/library.h"
#include "zarvo_sdk/server_paths.h"

std::atomic<EnCollectorType> g_enCollectorType = EnCollectorType::None;
std::atomic<u16> g_usProcHandle = 0;
std::atomic<bool> g_bDLMBulkTrapHandle = false;
CSmartMemPool<4104> g_pBulkColMemPool("BulkCollector");

namespace {

void load(const std::string& path, const char* failure) {
    if (!CResourceFileManager::getInstance()->addResourceFile(path)) LogProcess::Warn(failure);
}

} // namespace

int initializeExt(const std::list<StHostCallBack>* callBacks) { return initialize(callBacks); }

int initialize(const std::list<StHostCallBack>* callBacks) {
    if (callBacks) CRegisterCallBack::getInstance()->registerCallBack(*callBacks);
    std::string root;
    ns_zarvosdk_wrap::GrxGetServerPath(root);
    load(ZarvoGetConfFullPath("zarvo.cfg"), "Load error Zarvo configuration file failed");
    g_bDLMBulkTrapHandle = engineSetting("DLM_BULK_TRAP_HANDLE") == 1; // read once, so that all files are handled alike
    load(root + "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_bulk_engine.cfg",
         "Load error PMS configuration file failed");
    g_usProcHandle = ZarvoGetProcHandle();
    LogProcess::Debug("Collector ProcHandle is " + std::to_string(g_usProcHandle));
    createTaskMgr();
    if (!sendMsgToInit()) LogProcess::Warn("Failed to Initialize Collector Framework");
    return 0;
}

int finalizeColFW() {
    CCollFWTaskMgr::getInstance()->getScheduleTask()->finishCalls();
    finalizeCollectorLib();
    return 0;
}

void setCollectorType(EnCollectorType type) { g_enCollectorType = type; }

void setCollectionMode(const std::list<StCollectionMode>& modes, u32 mode) {
    CCollectionModeInfo::getInstance()->setMode(mode);
    CCollectionModeInfo::getInstance()->addModeMap(modes);
}

void handleDelDevNotification(ZarvoCmdMSG* message) {
    if (!message) return LogProcess::Warn("The Parameter m_pMsg is NULL ");
    CConfigTask(nullptr, "CConfigTask").handleDeleteDeviceNotification(*message);
}
void handleTransDevDel(ZarvoCmdMSG* message) {
    if (!message) return LogProcess::Warn("The Parameter m_pMsg is NULL ");
    CConfigTask(nullptr, "CConfigTask").handleDeleteTransDevice(*message);
}
