// Which task gets which command, and the tasks that live as long as the process. What a task does with a command stands
// in its ZarvoTaskCmdRecv; some get commands that they only log as unknown.
#include "loggers/pms_logger.h"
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

std::shared_ptr<CSnmpCollectionSchedule> g_pSnmpCollectionSchedule;
std::shared_ptr<CSnmpStaticMendTask> g_pSnmpStaticMendTask;
std::shared_ptr<CRTPScheduleTask> g_pRTPScheduleTask;

namespace {

template <class Task>
ZarvoTaskRow row(const char* name, std::vector<u32> commands, CmdSource source = CmdSource::anyone) {
    return {kCommandTaskMgr, name, createTask<Task>, std::move(commands), source};
}

const ZarvoTaskRow SnmpCollTaskCreatorTable[] = {
    row<CSnmpInitTask>("CSnmpInitTask", {35328, 35332, 35333, 35334, 35335}, CmdSource::ownProcess),
    row<CSnmpCreateCollectionTask>("CSnmpCreateCollectionTask", {0xB00B6C, 0x7B41, 0x7F60, 0x7B53, 0xB00C58, 0xB00C57}),
    row<CSnmpModifyCollectionTask>("CSnmpModifyCollectionTask", {0xB00B6D, 0xB00B6E, 0x169C8, 0x7F6A, 0x7F67}),
    row<CSnmpDeleteCollectionTask>("CSnmpDeleteCollectionTask", {0xB00B6F, 0x63, 0x64, 0x7F68, 0x88F6, 0x81B3}),
    row<CSnmpConfigTask>("CSnmpConfigTask", {13, 186, 195, 12345, 31536, 31537, 31542, 31558, 31559, 31560, 31561,
                                             31568, 32346, 32614, 54105, 54119}),
    row<CSnmpConfigTask>("CSnmpConfigTask", {CSnmpNEMigrationTask::NEMigrationIn, CSnmpNEMigrationTask::NEMigrationOut},
                         CmdSource::ownProcess),
    row<CSnmpNEMigrationTask>("CSnmpNEMigrationTask", {0x7F9C, 0x7F9D}),
    row<CRealTimeMonitoringTask>("CRealTimeMonitoringTask", {0xB00617, 0xB02A14, 0x1003E, 0x10091, 0x1003F, 0x10040,
                                                             0xB00619, 0xB00AC8, 0xB00618, 0x88E7, 0xB02A12, 0xB02A13}),
    row<CHandleTrapNotificationTask>("CHandleTrapNotificationTask", {2256}),
    row<CSnmpDeviceInfoTask>("CSnmpDeviceInfoTask", {0xB02C18, 93, 1542, 32617, 184, 1567, 54151}),
    row<CQDVSRollBackSNMPTask>("CQDVSRollBackSNMPTask", {0xD338}),
};

template <class Task>
bool insert(ZarvoTaskMgr& manager, std::shared_ptr<Task>& task, const char* name, StaticTask number) {
    task = std::make_shared<Task>(&manager, name);
    if (manager.TMInsertStaticTask(task, number) != 0) return true;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "The static task %s could not be created", name);
    return false;
}

bool start(bool isReady, const char* name) {
    if (!isReady) CPMSLogger::writeLog({EnLogLevel::Warn}, "The static task %s could not be initialised", name);
    return isReady;
}

} // namespace

bool createCollectorTaskMgr() {
    constexpr u32 filePushTaskMgr = 1; // of the collector core
    ZarvoCreateGnlTaskmgrFromDesc(
        {{kScheduleTaskMgr, static_cast<u32>(setting("DATA_COLLECTION_TASK_MGR_THREAD_COUNT"))},
         {kCommandTaskMgr, static_cast<u32>(setting("PMS_NORMAL_TASK_MGR_THREAD_COUNT"))},
         {filePushTaskMgr, 1}});
    ZarvoTaskMgr* const manager = ZarvoAppMgr::Instance()->FindTaskMgrByID(kScheduleTaskMgr);
    if (!manager || !insert(*manager, g_pSnmpCollectionSchedule, "CSnmpCollectionSchedule", kCollectionSchedule) ||
        !start(g_pSnmpCollectionSchedule->init(), "CSnmpCollectionSchedule") ||
        !insert(*manager, g_pSnmpStaticMendTask, "CSnmpStaticMendTask", kStaticMendTask) ||
        !insert(*manager, g_pRTPScheduleTask, "CRTPScheduleTask", kRtpSchedule) ||
        !start(g_pRTPScheduleTask->init(), "CRTPScheduleTask"))
        return false;
    ZarvoTaskCreator::Instance()->registerTable(SnmpCollTaskCreatorTable);
    CSnmpCollectionSchedule::sendInternalMsgToInitializeCollection();
    return true;
}
