#include "snmp_collector/collection_tasks/CSnmpInitTask.h"

#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/library.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "pm_common/clock.h"
#include "pm_common/lsvs.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CSnmpCollDBEngine.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CMaxMinInfoMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

void CSnmpInitTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (message->isInternal() && CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        switch (message->header.cmdCode) {
        case cmd::LoadCollections: initializeSnmpCollectionMap(); break;
        case cmd::LoadAlarms: initializeAlarmMap(); break;
        case cmd::ReadMaxMinInfo: loadMaxMinInfo(); break;
        case cmd::PollDevices: initDevicePollingStatus(); break;
        default: LogProcess::Warn("CSnmpInitTask::ZarvoTaskCmdRecv,Invalid Command Code");
        }
    }
    ZarvoSetTaskState(3);
}

void CSnmpInitTask::initializeSnmpCollectionMap() {
    LogProcess::Warn("CSnmpInitTask::initializeSnmpCollectionMap Init Collections Started");
    // The first requests need these parameters. Without them, virtual routers would be treated as the main one.
    retryWhileDatabaseIsAway([] { return CHandleLSVSFeature::Instance()->loadLSVSParamsFromDB(); });
    auto& devices = CSnmpDeviceInfo::getInstance();
    devices.loadMXUDevTypeID();
    devices.loadAllNEInfo();
    const u32 code = CSnmpCollectionLoader::createAllCollectionInfo();
    devices.unLoadMXUDevTypeIDMap();
    if (code == rc::Ok) return;
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "createAllCollectionInfo failed");
    // Without its collections the process is useless; the supervisor starts it again.
    ZarvoAppMgr::Instance()->ExitThreads();
}

void CSnmpInitTask::initializeAlarmMap() {
    constexpr u32 thresholds = 1;
    std::list<u32> devIds;
    if (CSnmpCollDBEngine::getNElstFromDBByColType(devIds, thresholds) == rc::Ok && !devIds.empty())
        initAlarmMap({devIds.begin(), devIds.end()});
}

void CSnmpInitTask::loadMaxMinInfo() {
    if (CMaxMinInfoMgr::getInstance().LoadMaxMinInfo() != rc::Ok)
        LogProcess::Warn("CSnmpInitTask::ZarvoTaskCmdRecv,Error while parsing IndicatorMaxMinCfg.xml file.");
}

void CSnmpInitTask::initDevicePollingStatus() {
    std::list<u32> devIds;
    retryWhileDatabaseIsAway([&] {
        devIds.clear();
        return getDevIdListByProcessId({{kSnmpCollectorProcess, static_cast<u16>(g_nSnmpColProcHandle)}}, devIds);
    });
    const refl::CDateTime now = CollectClock::instance().now();
    for (const u32 devId : devIds) CSnmpDevPollSchedule::getInstance()->pushDevPollTask({devId, now});
}
