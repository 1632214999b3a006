// Maps commands to tasks, and creates the tasks that live as long as the process. How a task handles a command is in
// its commands(). Some commands are only logged as unknown.
#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/scheduling/CBulkTimerHandler.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "bulk_engine/settings.h"
#include "bulk_engine/tasks/CBulkNEMigrationTask.h"
#include "bulk_engine/tasks/CBulkRTPTask.h"
#include "bulk_engine/tasks/CConfigTask.h"
#include "bulk_engine/tasks/CFWInitTask.h"
#include "bulk_engine/tasks/CQDVSRollBackHandlerTask.h"
#include "bulk_engine/uploads/CTrapNotificationTask.h"
#include "collect_core/collections/first_load.h"
#include "messages/commands.h"
#include "pm_common/clock.h"
#include "zarvo_taskmgr/task_creator.h"

namespace {

constexpr u16 kGeneralTaskMgr = 1;                    // exists in all processes that store data
constexpr u16 kBulkTimerTask = 2, kScheduleTask = 18; // static tasks
constexpr u32 kUnusedRTP = 54082;

template <class Task> ZarvoTaskRow row(const char* name, std::vector<u32> commands,
                                       CmdSource source = CmdSource::anyone, bool inOrder = false) {
    return {kOperationTaskMgr, name, createTask<Task>, std::move(commands), source, inOrder};
}

const ZarvoTaskRow kTaskRows[] = {
    row<CFWInitTask>("CFWInitTask", commandsOf<CFWInitTask>(), CmdSource::ownProcess),
    row<COperationHandlerTask>("COperationHandlerTask", commandsOf<COperationHandlerTask>()),
    row<CBulkRTPTask>("CBulkRTPTask", commandsOf<CBulkRTPTask>({kUnusedRTP})),
    row<AfterLoading<CConfigTask>>("CConfigTask", commandsOf<CConfigTask>()),
    // Replaces these commands in the row above: of several changes in quick succession, the last one counts.
    row<AfterLoading<CConfigTask>>("CConfigTask",
                                   {cmd::MibIndexesChanged, cmd::ResourceAttributesChanged, cmd::SnmpParametersChanged,
                                    cmd::DeviceAttributesChanged, cmd::ResourceUpdated, cmd::GatewayChanged,
                                    cmd::DeviceTypeChanged},
                                   CmdSource::anyone, true),
    row<CBulkNEMigrationTask>("CBulkNEMigrationTask", {cmd::MigrateNEsIn, cmd::MigrateNEsOut}),
    row<AfterLoading<CQDVSRollBackHandlerTask>>("CQDVSRollBackHandlerTask", {cmd::RollBackRemote}),
    {kTrapTaskMgr, "CTrapNotificationTask", createTask<AfterLoading<CTrapNotificationTask>>, {cmd::TrapReceived}},
};

ZarvoTaskMgr* findOrCreate(u16 id, int threads) { // the host may have created it
    ZarvoAppMgr& process = *ZarvoAppMgr::Instance();
    if (!process.FindTaskMgrByID(id)) process.TMInsertTaskMgr(std::make_unique<ZarvoTaskMgr>(id, threads));
    return process.FindTaskMgrByID(id);
}
ZarvoTaskMgr* dataTaskMgr() {
    return findOrCreate(kDataTaskMgr, engineSetting("DATA_COLLECTION_TASK_MGR_THREAD_COUNT"));
}

} // namespace

CCollFWTaskMgr* CCollFWTaskMgr::getInstance() {
    static CCollFWTaskMgr instance;
    return &instance;
}

CScheduleTask* CCollFWTaskMgr::getScheduleTask() {
    std::call_once(m_once, [this] {
        constexpr long everyMinute = 60;
        ZarvoTaskMgr* const manager = dataTaskMgr();
        m_pScheduleTask = std::make_shared<CScheduleTask>(manager, "CInstanceScheduleTask");
        if (manager->TMInsertStaticTask(m_pScheduleTask, kScheduleTask) == 0)
            LogProcess::Warn("Cannot register static task  - COLLECTOR_FW_TASK_SCHEDULE_ID");
        if (m_pScheduleTask->SetTaskTimeInterval(everyMinute) < 0) LogProcess::Warn("Registeartion FAiled!!!");
    });
    return m_pScheduleTask.get();
}

int createTaskMgr() {
    findOrCreate(kGeneralTaskMgr, engineSetting("PMS_NORMAL_TASK_MGR_THREAD_COUNT"));
    findOrCreate(kOperationTaskMgr, engineSetting("OPERATION_HANDLER_TASK_MGR_THREAD_COUNT"));
    ZarvoTaskCreator::Instance()->registerTable(kTaskRows);
    if (ZarvoGetProcId() == kBulkCollectorProcess) {
        ZarvoTaskMgr* const manager = dataTaskMgr();
        const auto timer = std::make_shared<CBulkTimerHandler>(manager, "CBulkTimerHandler");
        if (manager->TMInsertStaticTask(timer, kBulkTimerTask) == 0)
            LogProcess::Warn("Failed to init the CBulkTimerHandler static task.");
        timer->start(CollectClock::instance().now());
    } else
        LogProcess::Debug("CBulkTimerHandler is not initialized since Process is not Bulk");
    CCollFWTaskMgr::getInstance()->getScheduleTask();
    return 0;
}

bool sendMsgToInit() {
    for (const u32 command : {cmd::StartFramework, cmd::StartDevicePolls})
        if (!CPMSCommonFunctions::sendInternalMsg({}, 0, command)) {
            LogProcess::Warn(command == cmd::StartFramework
                                 ? "Failed to send Msg to init the Collector FW"
                                 : "Failed to send Msg to init the Bulk device polling status");
            return false;
        }
    return true;
}
