#include "snmp_collector/schedule/CSnmpStaticMendTask.h"

#include "collect_core/collections/updates.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/clock.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/polling/CSnmpProcessor.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

void CSnmpStaticMendTask::ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG* message) {
    if (!CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) return;
    if (message->header.cmdCode == cmd::AskAgain) {
        if (auto resource = takeObject<StCollectRes>(*message)) insertReQueryRes(std::move(resource));
    } else if (message->header.cmdCode == cmd::DeleteMendRecord) {
        const auto record = takeObject<StMendRecord>(*message);
        if (record && deleteMissingRecords(record->strResID, static_cast<int>(record->uDevID), record->varCollectTime))
            LogProcess::Warn("Problem in begin deleting mend record");
    } else {
        LogProcess::Warn("CSnmpStaticMendTask::ZarvoTaskCmdResp,Invalid Command");
    }
}

void CSnmpStaticMendTask::insertReQueryRes(std::shared_ptr<StCollectRes> resource) {
    const ScheduledTask task = resource->pCollectTask.lock();
    if (!task) return;
    const long timer = SetTaskTimeInterval(task->uCollectPeriod * 6);
    if (timer > 0)
        m_mapReQuery.emplace(timer, std::move(resource));
    else
        LogProcess::Warn("Error in insertReQueryMO() method, no timer for the ReQuery Collect MO");
}

void CSnmpStaticMendTask::ZarvoTaskTimeInterval(long timerId) {
    DelTaskTimeInterval(timerId);
    const auto entry = m_mapReQuery.extract(timerId);
    const ScheduledTask task = entry ? entry.mapped()->pCollectTask.lock() : nullptr;
    if (!task) {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "Error in ZarvoTaskTimeInterval() method, Could not ReQuery because can not find Collect MO, "
            "the IntervalId = %ld",
            timerId);
        return;
    }
    auto round = std::make_shared<StCollectRound>(task, entry.mapped(), EnReqType::Ordinary);
    round->varCollectTime = withoutSeconds(CollectClock::instance().now());
    if (g_pSnmpCollectionSchedule && g_pSnmpCollectionSchedule->processor())
        g_pSnmpCollectionSchedule->processor()->schedule().pushSnmpReq(std::move(round));
}
