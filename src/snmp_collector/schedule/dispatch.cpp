// Due collections go to the request scheduler, and back into the map with their next time.
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "collect_core/library.h"
#include "common/constants.h"
#include "device_info/polling/poll_schedule.h"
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
    addSnmpReqToGetQueue(due, false);

    const refl::CDateTime now = CollectClock::instance().now();
    std::map<u32, std::set<refl::CDateTime>> polls; // a device is polled once for all that is due with it
    for (const ScheduledTask& task : due) {
        if (ZarvoIsExit()) return;
        const refl::CDateTime period = beginOfPeriod(passTime, task->uCollectPeriod);
        refl::CDateTime next = withoutSeconds(caculateNextCollectTime(*task, period, true));
        const CollectionPtr collection = task->pStPMCollection->get();
        if (next <= now) { // the clock was set back
            CPMSLogger::writeLog({EnLogLevel::Info},
                                 "Special DST Case handling: Next Collect time same as curren collect time");
            next += std::chrono::minutes(std::max(collection->oCollectionIndex.ulGranularity, 1u));
        }
        if (next != MAX_VARDBDATE && polls[collection->oPMRes.uNeID].insert(next).second)
            CSnmpDevPollSchedule::getInstance()->pushDevPollTask({collection->oPMRes.uNeID, next});
        task->varNextCollectTime = task->varNENextCollectTime = next;
        move(task, next);
    }
}

void CSnmpCollectionSchedule::addSnmpReqToGetQueue(const TaskList& tasks, bool isTest) {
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
        const bool isOnline = resource->pDeviceInfo && resource->pDeviceInfo->get()->ucDevStatus;
        const bool isAsked =
            isOnline || CDevIPLinkUsageRateProcessor::isLinkUsageGroup(collection->oCollectionIndex.ulIndiGroupID);
        if (isAsked && task->bCollectable && resource->pPlan && task->uiResInProcess == 0) {
            auto round = std::make_shared<StCollectRound>(task, isTest ? EnReqType::Test : EnReqType::Ordinary);
            round->varCollectTime = isTest ? CollectClock::instance().now() : task->varNextCollectTime;
            round->varCollectTimeNE = isTest ? round->varCollectTime : task->varNENextCollectTime;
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
        reports.handleMissingReport(*task, *resource, task->varNextCollectTime, code,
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
}

void CSnmpCollectionSchedule::createCollectTask(const StCollectTaskOper& operation) {
    const ScheduledTask& task = operation.pCollectTask;
    if (!task || !task->pStPMCollection) return;
    const CollectionPtr collection = task->pStPMCollection->get();
    const structCollectionIndex& key = collection->oCollectionIndex;
    if (operation.enOperateType == EnCollectTaskOper::Test) {
        CSnmpDeviceInfo::getInstance().refreshDevConnStatusByID(collection->oPMRes.uNeID);
        return addSnmpReqToGetQueue({task}, true);
    }

    using enum EnCollectionStatus;
    const auto status =
        key.enColType == EnCollectionType::Tca ? collection->uTCAMonitorStatus : collection->uMonitorStatus;
    if (status == NoTask || status == Inactive) return;
    std::list<CollectionRef> known;
    const u32 result = CMonitoringCollTaskMgr::getInstance().insertCollection({task->pStPMCollection}, known);
    if (result == rc::Ok) {
        const bool isWaiting = status == Suspended || status == Ended;
        const refl::CDateTime next = isWaiting ? MAX_VARDBDATE : caculateNextCollectTime(*task, MAX_VARDBDATE, true);
        insert(task, next);
        setNextTime(task, next);
        insertResTypeIDForIGID({task->pStPMCollection->get()});
    } else if (result == rc::CollectionsMerged) {
        // The other half is here already: from now on its task collects both.
        if (const ScheduledTask merged = find(key)) handleUpdateCollectionTemplate(merged);
    } else {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "insertCollection failed, collection has existed.ResID: %s, Granularity: %u, IndiGroupID: %u, "
            "ColType: %d",
            key.strResID.c_str(), key.ulGranularity, key.ulIndiGroupID, static_cast<int>(key.enColType));
    }
}
