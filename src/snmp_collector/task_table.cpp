// Maps commands to tasks, and creates the tasks that live as long as the process. How a task handles a command is in
// its own table. Commands that are bare numbers here are only logged as unknown.
#include "collect_core/collections/first_load.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CQDVSRollBackSNMPTask.h"
#include "snmp_collector/collection_tasks/CSnmpConfigTask.h"
#include "snmp_collector/collection_tasks/CSnmpCreateCollectionTask.h"
#include "snmp_collector/collection_tasks/CSnmpDeleteCollectionTask.h"
#include "snmp_collector/collection_tasks/CSnmpInitTask.h"
#include "snmp_collector/collection_tasks/CSnmpModifyCollectionTask.h"
#include "snmp_collector/collection_tasks/CSnmpNEMigrationTask.h"
#include "snmp_collector/devices/CHandleTrapNotificationTask.h"
#include "snmp_collector/devices/CSnmpDeviceInfoTask.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/realtime/CRealTimeMonitoringTask.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"
#include "snmp_collector/schedule/CSnmpStaticMendTask.h"
#include "snmp_collector/settings.h"
#include "zarvo_taskmgr/task_creator.h"

// These pointers are empty until createCollectorTaskMgr() fills them one after the other, and they
// share the ownership of the tasks. A pointer that is set doesn't prove that its task works:
// insert() assigns it before the manager has accepted the task, and init() comes later still.
std::shared_ptr<CSnmpCollectionSchedule> g_pSnmpCollectionSchedule;
std::shared_ptr<CSnmpStaticMendTask> g_pSnmpStaticMendTask;
std::shared_ptr<CRTPScheduleTask> g_pRTPScheduleTask;

namespace {

// Builds a row for the command task manager, with createTask<Task> as the function that makes the
// task. By default commands are taken from anyone and in no fixed order. Rows that also need
// functions for lanes and division, as for CRealTimeMonitoringTask, are written out in full.
template <class Task> ZarvoTaskRow row(const char* name, std::vector<u32> commands,
                                       CmdSource source = CmdSource::anyone, bool inOrder = false) {
    return {kCommandTaskMgr, name, createTask<Task>, std::move(commands), source, inOrder};
}

// The order of the rows matters where commands overlap. A row with special treatment has to stand
// below the general row of its class: if the one for MibIndexesChanged moved above the row with
// commandsOf<CSnmpConfigTask>, the general row would win and the commands would lose their order.
const ZarvoTaskRow SnmpCollTaskCreatorTable[] = {
    row<CSnmpInitTask>("CSnmpInitTask",
                       {cmd::LoadCollections, cmd::LoadAlarms, 35333, cmd::ReadMaxMinInfo, cmd::PollDevices},
                       CmdSource::ownProcess),
    // These three classes share the table of CSnmpCollectionTaskOperBase.
    row<CSnmpCreateCollectionTask>("CSnmpCreateCollectionTask",
                                   {cmd::CreateCollections, cmd::TestCollections, cmd::TestWithAttributes, 0x7F60,
                                    cmd::SetPeriod, cmd::ClearPeriod}),
    row<CSnmpModifyCollectionTask>("CSnmpModifyCollectionTask",
                                   {cmd::ModifyCollections, cmd::UpdateCollectionStatus, cmd::UpdateTrendStatus,
                                    cmd::BeginDeviceUpgrade, cmd::RollBackDeviceUpgrade}),
    row<CSnmpDeleteCollectionTask>("CSnmpDeleteCollectionTask", {cmd::DeleteCollections, cmd::DeleteForExport,
                                                                 cmd::EndDeviceUpgrade, 99, 100, 0x7F68}),
    row<AfterLoading<CSnmpConfigTask>>("CSnmpConfigTask",
                                       commandsOf<CSnmpConfigTask>({195, cmd::MoveNEsOut, cmd::MoveNEsIn})),
    // Replaces the row above: if a command occurs several times, the last row is used.
    row<AfterLoading<CSnmpConfigTask>>("CSnmpConfigTask", {cmd::MibIndexesChanged, cmd::MibIndexesUpdated},
                                       CmdSource::anyone, true),
    row<CSnmpConfigTask>("CSnmpConfigTask", {cmd::NEsMigratedIn, cmd::NEsMigratedOut}, CmdSource::ownProcess, true),
    row<CSnmpNEMigrationTask>("CSnmpNEMigrationTask", {cmd::MigrateNEsIn, cmd::MigrateNEsOut}, CmdSource::anyone, true),
    {kCommandTaskMgr, "CRealTimeMonitoringTask", createTask<CRealTimeMonitoringTask>,
     commandsOf<CRealTimeMonitoringTask>(), CmdSource::anyone, true, CRealTimeMonitoringTask::laneOf,
     CRealTimeMonitoringTask::divide},
    // These never wait.
    row<CRealTimeMonitoringTask>("CRealTimeMonitoringTask", {cmd::HandShake, cmd::SessionHandShake}),
    row<CHandleTrapNotificationTask>("CHandleTrapNotificationTask", {cmd::TrapReceived}),
    row<AfterLoading<CSnmpDeviceInfoTask>>("CSnmpDeviceInfoTask", commandsOf<CSnmpDeviceInfoTask>(), CmdSource::anyone,
                                           true),
    row<AfterLoading<CQDVSRollBackSNMPTask>>("CQDVSRollBackSNMPTask", {cmd::RollBackRemote}),
};

template <class Task>
bool insert(ZarvoTaskMgr& manager, std::shared_ptr<Task>& task, const char* name, StaticTask number) {
    task = std::make_shared<Task>(&manager, name);
    // Here 0 means failure, unlike the result codes elsewhere in the collector, where rc::Ok is
    // the good case.
    if (manager.TMInsertStaticTask(task, number) != 0) return true;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "The static task %s could not be created", name);
    return false;
}

// Starts nothing itself: the caller passes the result of init(), which has already run when this
// is entered. It logs a failure and returns the result unchanged, so that it fits into a chain of
// conditions.
bool start(bool isReady, const char* name) {
    if (!isReady) CPMSLogger::writeLog({EnLogLevel::Warn}, "The static task %s could not be initialised", name);
    return isReady;
}

} // namespace

// Returns false at the first step that fails. Then the command table is not registered and no
// loading is requested, but task managers and tasks that were already created are not removed
// here.
bool createCollectorTaskMgr() {
    constexpr u32 filePushTaskMgr = 1; // belongs to the collector core
    ZarvoCreateGnlTaskmgrFromDesc(
        {{kScheduleTaskMgr, static_cast<u32>(setting("DATA_COLLECTION_TASK_MGR_THREAD_COUNT"))},
         {kCommandTaskMgr, static_cast<u32>(setting("PMS_NORMAL_TASK_MGR_THREAD_COUNT"))},
         {filePushTaskMgr, 1}});
    ZarvoTaskMgr* const manager = ZarvoAppMgr::Instance()->FindTaskMgrByID(kScheduleTaskMgr);
    // The chain keeps the order: the manager is checked before it is dereferenced, each task is
    // inserted before its init() runs, and nothing more is tried after a failure.
    // CSnmpStaticMendTask has no init() step.
    if (!manager || !insert(*manager, g_pSnmpCollectionSchedule, "CSnmpCollectionSchedule", kCollectionSchedule) ||
        !start(g_pSnmpCollectionSchedule->init(), "CSnmpCollectionSchedule") ||
        !insert(*manager, g_pSnmpStaticMendTask, "CSnmpStaticMendTask", kStaticMendTask) ||
        !insert(*manager, g_pRTPScheduleTask, "CRTPScheduleTask", kRtpSchedule) ||
        !start(g_pRTPScheduleTask->init(), "CRTPScheduleTask"))
        return false;
    // Registered only now, when the three global pointers are set, so tasks that are created for
    // commands of this table can rely on them.
    ZarvoTaskCreator::Instance()->registerTable(SnmpCollTaskCreatorTable);
    // Comes last, because the table has to be registered before a message can be matched with its
    // task.
    CSnmpCollectionSchedule::sendInternalMsgToInitializeCollection();
    return true;
}
