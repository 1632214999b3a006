// Sends due collections to the request scheduler, and calculates when they are due next.
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

#include <set>
#include <utility>

using namespace std::chrono_literals;

namespace {

bool isOnline(const StCollectRes& resource) { return resource.pDeviceInfo && resource.pDeviceInfo->get()->ucDevStatus; }

// Returns the reason why a task can't be polled now; Ok: it can.
u32 hindranceOf(const StCollectTask& task) {
    const StCollectRes& resource = *task.pCollectRes;
    const u32 group = task.pStPMCollection->get()->oCollectionIndex.ulIndiGroupID;
    if (!task.bCollectable || !resource.pPlan) return rc::IndicatorNotSupported;
    if (!isOnline(resource) && !CDevIPLinkUsageRateProcessor::isLinkUsageGroup(group)) return rc::DeviceOffline;
    return task.uiResInProcess == 0 ? rc::Ok : rc::PreviousUnfinished;
}

} // namespace

void CSnmpCollectionSchedule::handleDataCollection(const TaskList& due, refl::CDateTime passTime) {
    CPMSLogger::writeLog({EnLogLevel::Info}, "SNMP Collector: PM SNMP Data Collection Started, List Size: %zu",
                         due.size());
    if (due.empty()) return;
    CSnmpDeviceInfo::getInstance().updateDevStatus();
    addSnmpReqToGetQueue(due, passTime);

    const refl::CDateTime now = CollectClock::instance().now();
    for (const ScheduledTask& task : due) {
        if (ZarvoIsExit()) return;
        const refl::CDateTime period = beginOfPeriod(passTime, task->uCollectPeriod);
        refl::CDateTime next = withoutSeconds(caculateNextCollectTime(*task, period, true));
        if (next <= now) { // the clock was set back
            LogProcess::Info("Special DST Case handling: Next Collect time same as curren collect time");
            const u32 granularity = task->pStPMCollection->get()->oCollectionIndex.ulGranularity;
            next += std::chrono::minutes(std::max(granularity, 1u));
        }
        const std::chrono::minutes length(task->uCollectPeriod);
        const bool wasPausing = std::exchange(task->isPausing, length < 24h && next > period + length);
        task->samplesFor = task->isPausing && !wasPausing ? MAX_VARDBDATE : next;
        setNextTime(task, next);
    }
}

void CSnmpCollectionSchedule::startTest(const ScheduledTask& task) {
    if (const u32 code = hindranceOf(*task))
        return CSnmpDataReportHandler::getInstance().handleMissingReportForTestTask(*task, *task->pCollectRes, code);
    auto round = std::make_shared<StCollectRound>(task, EnReqType::Test);
    round->varCollectTime = CollectClock::instance().now();
    pushSnmpReq(std::move(round));
}

void CSnmpCollectionSchedule::addSnmpReqToGetQueue(const TaskList& tasks, refl::CDateTime passTime) {
    passBegins();
    std::map<u32, std::vector<RoundPtr>> rounds; // by device, because its requests are sent together
    std::set<u32> offline;
    std::map<u32, u32> notFinished;
    std::map<u32, u32> withoutPlan; // number of collections by template
    for (const ScheduledTask& task : tasks) {
        const std::shared_ptr<StCollectRes>& resource = task->pCollectRes;
        if (!resource) continue;
        const u32 devId = task->pStPMCollection->get()->oPMRes.uNeID;
        // A missed collection is assigned to the period in which it is made up for.
        const refl::CDateTime collectTime =
            std::max(task->varNextCollectTime, beginOfPeriod(passTime, task->uCollectPeriod));
        const u32 code = hindranceOf(*task);
        if (task->varNextCollectTime != task->samplesFor) resource->bFirstCollection = true;
        if (code == rc::Ok) {
            auto round = std::make_shared<StCollectRound>(task, EnReqType::Ordinary);
            round->varCollectTime = collectTime;
            rounds[devId].push_back(std::move(round));
            continue;
        }
        resource->bFirstCollection = true;
        if (code == rc::IndicatorNotSupported) ++withoutPlan[task->pStPMCollection->get()->templateId()];
        if (!isOnline(*resource))
            offline.insert(devId);
        else
            ++notFinished[devId];
        CSnmpDataReportHandler::getInstance().handleMissingReport(*task, *resource, collectTime, code,
                                                                  CSnmpDataReportHandler::NotStarted);
    }
    for (auto& [devId, requests] : rounds)
        for (RoundPtr& round : requests) pushSnmpReq(std::move(round));
    for (const u32 devId : offline)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Device Offline .. Not sending collection Request ,Device Id = %u",
                             devId);
    for (const auto& [devId, count] : notFinished)
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "!!!!! PREVIOUS COLLECTION NOT FINISHED, Failed in Sending Request Count = %u,Device Id = %u", count,
            devId);
    for (const auto& [tmplId, count] : withoutPlan)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "%u collections read nothing: their devices have no indicator of template %u, or one of "
                             "them names an object that is not in TDT_MIB_OID",
                             count, tmplId);
}
