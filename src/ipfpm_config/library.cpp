#include "ipfpm_config/library.h"

#include "ipfpm_config/commands/config_task.h"
#include "ipfpm_config/settings.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/task_creator.h"

namespace {

constexpr u16 PMS_IPFPM_TASK_MGR_ID = 32, kGeneralTaskMgr = 7200, kStaticTask = 7201;
constexpr const char* kTaskName = "CIPFPMConfigTask";

// If a step fails, the others are still done.
void createTaskMgr() {
    const int threads = setting("IPFPM_TASK_MGR_ID_THREAD_COUNT");
    if (ZarvoCreateGnlTaskmgrFromDesc({{kGeneralTaskMgr, static_cast<u32>(std::max(1, threads))}}) != -1)
        LogProcess::Info("Initialize General task managers finished");

    ZarvoAppMgr& process = *ZarvoAppMgr::Instance();
    if (process.FindTaskMgrByID(PMS_IPFPM_TASK_MGR_ID))
        LogProcess::Warn("PMS_IPFPM_TASK_MGR_ID is already created!");
    else
        process.TMInsertTaskMgr(std::make_unique<ZarvoTaskMgr>(PMS_IPFPM_TASK_MGR_ID, threads));
    const ZarvoTaskRow IPFPMTaskCreatorTable[] = {
        {PMS_IPFPM_TASK_MGR_ID, kTaskName, createTask<CIPFPMConfigTask>, commandsOf<CIPFPMConfigTask>()}};
    ZarvoTaskCreator::Instance()->registerTable(IPFPMTaskCreatorTable);

    ZarvoTaskMgr* const manager = process.FindTaskMgrByID(PMS_IPFPM_TASK_MGR_ID);
    const bool isInserted =
        manager && manager->TMInsertStaticTask(std::make_shared<CIPFPMConfigTask>(manager, kTaskName), kStaticTask);
    LogProcess::Info(isInserted ? "Init CIPFPMConfigTask static task successfully"
                                : "Failed to init the CIPFPMConfigTask static task.");
}

} // namespace

int initializeIPFPMFW(u16) {
    const _TraceFunction scope;
    LogProcess::Info("Collector ProcHandle is " + std::to_string(ZarvoGetProcHandle()));
    createTaskMgr();
    return 0;
}
