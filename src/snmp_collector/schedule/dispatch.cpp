// Due collections go to the request scheduler, and back into the map with their next time.
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "collect_core/library.h"
#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/clock.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

#include <set>

void CSnmpCollectionSchedule::handleDataCollection(const TaskList& due, refl::CDateTime passTime) {
    CPMSLogger::writeLog({EnLogLevel::Info}, "SNMP Collector: PM SNMP Data Collection Started, List Size: %zu",
                         due.size());
    if (due.empty()) return;
    CSnmpDeviceInfo::getInstance().updateDevStatus();
    addSnmpReqToGetQueue(due, passTime, false);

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
        setNextTime(task, next);
    }
}

void CSnmpCollectionSchedule::addSnmpReqToGetQueue(const TaskList& tasks, refl::CDateTime time, bool isTest) {
    if (!isTest) passBegins();
    auto& reports = CSnmpDataReportHandler::getInstance();
    std::map<u32, std::vector<RoundPtr>> rounds; // by device, whose requests go together
    std::set<u32> offline;
    std::map<u32, u32> notFinished;
    for (const ScheduledTask& task : tasks) {
        const std::shared_ptr<StCollectRes>& resource = task->pCollectRes;
        if (!resource) continue;
        const CollectionPtr collection = task->pStPMCollection->get();
        const u32 devId = collection->oPMRes.uNeID;
        // What was missed belongs to the period in which it is made up for.
        const refl::CDateTime collectTime =
            isTest ? time : std::max(task->varNextCollectTime, beginOfPeriod(time, task->uCollectPeriod));
        const bool isOnline = resource->pDeviceInfo && resource->pDeviceInfo->get()->ucDevStatus;
        const bool isAsked =
            isOnline || CDevIPLinkUsageRateProcessor::isLinkUsageGroup(collection->oCollectionIndex.ulIndiGroupID);
        if (isAsked && task->bCollectable && resource->pPlan && task->uiResInProcess == 0) {
            auto round = std::make_shared<StCollectRound>(task, isTest ? EnReqType::Test : EnReqType::Ordinary);
            round->varCollectTime = collectTime;
            rounds[devId].push_back(std::move(round));
            continue;
        }
        resource->bFirstCollection = true;
        const u32 code = !task->bCollectable || !resource->pPlan ? u32{rc::IndicatorNotSupported}
                         : !isAsked                              ? u32{rc::DeviceOffline}
                                                                 : u32{rc::PreviousUnfinished};
        if (isTest) {
            reports.handleMissingReportForTestTask(*task, *resource, code);
            continue;
        }
        if (!isOnline)
            offline.insert(devId);
        else
            ++notFinished[devId];
        reports.handleMissingReport(*task, *resource, collectTime, code, CSnmpDataReportHandler::NotStarted);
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
}

void CSnmpCollectionSchedule::createCollectTask(const StCollectTaskOper& operation) {
    const ScheduledTask& task = operation.pCollectTask;
    if (!task || !task->pStPMCollection) return;
    const CollectionPtr collection = task->pStPMCollection->get();
    const structCollectionIndex& key = collection->oCollectionIndex;
    if (operation.enOperateType == EnCollectTaskOper::Test) {
        CSnmpDeviceInfo::getInstance().refreshDevConnStatusByID(collection->oPMRes.uNeID);
        return addSnmpReqToGetQueue({task}, CollectClock::instance().now(), true);
    }

    const EnCollectionStatus status = statusOf(*collection, key.enColType);
    if (status == EnCollectionStatus::NoTask || status == EnCollectionStatus::Inactive)
        return LogProcess::Info("CSnmpCollectionSchedule::createCollectTask No need to create task");
    std::list<CollectionRef> known;
    const u32 result = CMonitoringCollTaskMgr::getInstance().insertCollection({task->pStPMCollection}, known);
    if (result == rc::Ok) {
        setNextTime(task, isPolled(status) ? caculateNextCollectTime(*task, MAX_VARDBDATE, true) : MAX_VARDBDATE);
        insertResTypeIDForIGID({task->pStPMCollection->get()});
    } else if (result == rc::CollectionsMerged) {
        // The other half is here already: from now on its task collects both.
        const ScheduledTask merged = find(task->pStPMCollection->get()->oCollectionIndex);
        if (!merged) return;
        handleUpdateCollectionTemplate(merged);
        if (merged->varNextCollectTime == MAX_VARDBDATE && isPolled(status))
            setNextTime(merged, caculateNextCollectTime(*merged, MAX_VARDBDATE, true));
    } else {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "insertCollection failed, collection has existed.ResID: %s, Granularity: %u, IndiGroupID: %u, "
            "ColType: %d",
            key.strResID.c_str(), key.ulGranularity, key.ulIndiGroupID, static_cast<int>(key.enColType));
    }
}
