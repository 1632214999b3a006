/*
 * Keeps the watched resources in a map ordered by due time. Each tick takes the due ones, drops
 * those marked as stopped, and puts the others back with their next time. Rounds go to the queue
 * in CSnmpRTPMsgSchedule, which init must have created before the first tick. The static functions
 * don't touch the map, which has no lock: they change only the shared records, and the tick reads
 * these when a task is due.
 */
#include "snmp_collector/realtime/CRTPScheduleTask.h"

#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/realtime/CHandShakeInfoMap.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/realtime/CSnmpRTPMsgSchedule.h"
#include "snmp_collector/realtime/CSnmpRTPReqProcessor.h"
#include "snmp_collector/settings.h"

namespace {

constexpr std::chrono::seconds kTick{5};

// Copies the resource for other OIDs, without samples. A round in progress finishes with the old one.
std::shared_ptr<StRTPCollectRes> withMibIndex(const StRTPCollectRes& old, std::shared_ptr<const std::string> mibIndex) {
    // The object list is new and has one place for each template of the plan. The plan, group and
    // device are shared with the old resource.
    auto fresh = std::make_shared<StRTPCollectRes>();
    fresh->pPlan = old.pPlan;
    fresh->pIndiGroupInfo = old.pIndiGroupInfo;
    fresh->pDeviceInfo = old.pDeviceInfo;
    fresh->pMibObjList = std::make_unique<CSnmpMibObjList>(old.pPlan->templates.size());
    fresh->pMibIndex = std::move(mibIndex);
    return fresh;
}

// The next round has no earlier sample. The lock protects a report that is being created.
void beginAnew(StRTPCollectRes& resource) {
    const std::lock_guard lock(resource.pMibObjList->m_lock);
    resource.bFirstCollection = true;
}

} // namespace

// The result is later than now unless the period is 0. With a period of 10, 10:07:03 is 423
// seconds into the hour, 423 % 10 is 3, and 7 seconds are added to give 10:07:10. From 10:07:10
// the result is 10:07:20, not the same time again.
refl::CDateTime getNextRTPTime(refl::CDateTime now, u32 period) {
    if (period == 0) return now;
    const std::tm tm = now.As_tm(true);
    const auto intoHour = static_cast<u32>(tm.tm_min * 60 + tm.tm_sec);
    return now + std::chrono::seconds(period - intoHour % period);
}

CRTPScheduleTask::CRTPScheduleTask(ZarvoTaskMgr* manager, const char* name) : ZarvoGnlTask(manager, name) {}
// Defined here because the unique_ptr members need the complete types, which the header only
// declares.
CRTPScheduleTask::~CRTPScheduleTask() = default;

bool CRTPScheduleTask::init() {
    // The processor keeps working with this queue, so the queue must be created first.
    m_pSnmpRTPMsgSchedule = std::make_unique<CSnmpRTPMsgSchedule>();
    m_pSnmpRTPReqProcessor = std::make_unique<CSnmpRTPReqProcessor>(*m_pSnmpRTPMsgSchedule);
    if (m_pSnmpRTPReqProcessor->activate(setting("SNMP_RTP_PROCESS_THREAD_NUM")) == 0) return true;
    CPMSLogger::writeLog({EnLogLevel::Info}, "CRTPScheduleTask::init()Failed to active CSnmpRTPReqProcessor threads");
    return false;
}

void CRTPScheduleTask::ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG* message) {
    if (!CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) return;
    if (const auto tasks = takeObject<RTPTaskList>(*message))
        insertRTPCollectInfo(*tasks);
    else
        LogProcess::Warn("CRTPScheduleTask::ZarvoTaskCmdResp,invalid RTP Collection list found");
}

void CRTPScheduleTask::insertRTPCollectInfo(const RTPTaskList& tasks) {
    // The last tick has already covered the time up to m_varTakenUntil, which may lie ahead of the
    // clock. Planning from the later of the two puts the first round into the window of a coming
    // tick.
    const refl::CDateTime now = std::max(CollectClock::instance().now(), m_varTakenUntil);
    for (const RTPTask& task : tasks) {
        const StRTPReqInfo& record = *task->pReqInfo;
        createRTPCollectTask(task, getNextRTPTime(now, record.ulPeriod));
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "CRTPScheduleTask::createRTPCollectTask Calculate next collect time, the REs id is %s, the "
            "Indigrp ID is %u,the Period is %u, the time is %s",
            record.strResID.c_str(), record.ulIndiGroupID, record.ulPeriod,
            task->varNextCollectTime.AsString("%Y-%m-%d %H:%M:%S").c_str());
    }
}

// Keeps the key in the map equal to varNextCollectTime, from which the tick derives the following
// time. Call it only for a task that isn't in the map, since an old entry would stay there.
void CRTPScheduleTask::createRTPCollectTask(const RTPTask& task, refl::CDateTime next) {
    task->varNextCollectTime = next;
    m_mapRTPCollectTask.emplace(next, task);
}

void CRTPScheduleTask::suspendRTPCollectInfo(const RTPRecordList& records) {
    for (const RTPRecord& record : records) record->bSuspended = true;
}
void CRTPScheduleTask::resumeRTPCollectInfo(const RTPRecordList& records) {
    for (const RTPRecord& record : records) record->bSuspended = false;
}
void CRTPScheduleTask::deleteRTPCollectInfo(const RTPRecordList& records) {
    for (const RTPRecord& record : records) record->bStopMark = true;
}

// Publishes the new index in the records only. The OIDs follow in pushToCollectionQueue when the
// resource is next due.
void CRTPScheduleTask::updateResMibIndex(const std::list<StResMibIndex>& resources) {
    // The keys and pointers refer to the caller's list and are valid only during this call. If a
    // resource is listed twice, the last entry wins.
    std::map<std::string_view, const std::string*> changed;
    for (const StResMibIndex& resource : resources) changed[resource.strResID] = &resource.strMibIndex;
    for (const RTPRecord& record : CRTPSessionInfo::getInstance().all()) {
        const auto resource = changed.find(record->strResID);
        if (resource == changed.end()) continue;
        record->strMibIndex.change([&](std::string& mibIndex) { mibIndex = *resource->second; });
        CPMSLogger::writeLog({EnLogLevel::Debug},
                             "CRTPScheduleTask::updateResMibIndex - MibIndex changed for %s to : %s",
                             record->strResID.c_str(), resource->second->c_str());
    }
}

void CRTPScheduleTask::ZarvoTaskTimeInterval(long timerId) {
    if (m_bFirstTick) {
        m_bFirstTick = false;
        DelTaskTimeInterval(timerId);
        SetTaskTimeInterval(kTick.count());
    }
    // Marks the records of ended sessions before the due tasks are taken, so that those due now
    // are removed in this tick and not polled once more.
    deleteRTPCollectInfo(CHandShakeInfoMap::getInstance().checkHandShakeStatus());

    std::set<u32> refreshedDevices;
    const refl::CDateTime now = CollectClock::instance().now();
    for (const RTPTask& task : takeDue(now)) {
        StRTPReqInfo& record = *task->pReqInfo;
        // The deadline uses the steady clock, so a change of the system time doesn't move it.
        // Reporting the timeout sets bStopMark, and the next condition then removes the task in
        // the same pass.
        if (record.uClientKind != EnClientKind::Session && !record.bStopMark &&
            CollectClock::instance().steady() >= record.varReplyDeadline) {
            LogProcess::Warn("IP Common RTP Timed Out");
            CRTPCommonFunctions::processErrorRTPData(record, now, rc::DeviceTimeout);
        }
        if (record.bStopMark) {
            CPMSLogger::writeLog({EnLogLevel::Info}, "Delete RTP Task: Res id is %s, Period is %u, IndiGroup ID is %u",
                                 record.strResID.c_str(), record.ulPeriod, record.ulIndiGroupID);
            // takeDue has already removed the task from the map, so skipping the re-planning below
            // ends its polling.
            CRTPSessionInfo::getInstance().removeRTPReqfromRTPSession(record);
            continue;
        }
        // A suspended task stays in the schedule. Forgetting its samples prevents the first round
        // after the resume from being compared with one from before the pause.
        if (record.bSuspended)
            beginAnew(*task->pCollectRes);
        else
            pushToCollectionQueue(task, refreshedDevices);

        // Adding to the planned time, not to the current one, keeps a late tick from shifting the
        // grid. For example, with a period of 2, a planned time of 12:00:00 and a covered time of
        // 12:00:03, the sum 12:00:02 is already past, so the next time becomes 12:00:04.
        const refl::CDateTime next = task->varNextCollectTime + std::chrono::seconds(record.ulPeriod);
        // Otherwise the period is shorter than a tick, or the tick was late.
        createRTPCollectTask(task, next > m_varTakenUntil ? next : getNextRTPTime(m_varTakenUntil, record.ulPeriod));
    }
}

// Each tick takes the tasks that are due closest to it. Ticks may be slightly early or late, and no task must be
// missed.
RTPTaskList CRTPScheduleTask::takeDue(refl::CDateTime now) {
    // The window reaches half a tick ahead, which is 2.5 seconds: a tick at 12:00:00 takes tasks
    // up to 12:00:02.5 and leaves 12:00:03 to the next one. The conversion to milliseconds comes
    // first because halving whole seconds would give 2.
    const refl::CDateTime until = now + std::chrono::milliseconds(kTick) / 2;
    const bool isClockSetBack = until < m_varTakenUntil;
    m_varTakenUntil = until;
    // The exchange empties the member before the loop fills it again, so no entry is visited
    // twice.
    if (isClockSetBack) // otherwise the planned tasks would run too late
        for (const auto& [time, task] : std::exchange(m_mapRTPCollectTask, {}))
            createRTPCollectTask(task, getNextRTPTime(until, task->pReqInfo->ulPeriod));

    RTPTaskList due;
    const auto later = m_mapRTPCollectTask.upper_bound(until);
    for (auto entry = m_mapRTPCollectTask.begin(); entry != later; ++entry) due.push_back(entry->second);
    m_mapRTPCollectTask.erase(m_mapRTPCollectTask.begin(), later);
    return due;
}

void CRTPScheduleTask::pushToCollectionQueue(const RTPTask& task, std::set<u32>& refreshedDevices) {
    const StRTPReqInfo& record = *task->pReqInfo;
    // Compares the pointers, not the texts: the resource remembers the very string that its OIDs
    // were created with. Replacing the resource, rather than changing it, leaves a running round
    // its own copy of the pointer.
    if (auto mibIndex = record.strMibIndex.get(); mibIndex != task->pCollectRes->pMibIndex)
        task->pCollectRes = withMibIndex(*task->pCollectRes, std::move(mibIndex));
    // One tick may poll many resources of the same device. The set limits the refresh to the first
    // of them.
    if (refreshedDevices.insert(record.uNeID).second) {
        CSnmpDeviceInfo::getInstance().refreshDevConnStatusByID(record.uNeID);
        CSnmpDevPollSchedule::getInstance()->pushDevPollTask({record.uNeID, CollectClock::instance().now()});
    }
    const DevicePtr device = task->pCollectRes->pDeviceInfo->get();
    const bool isOnline = CRTPCommonFunctions::isReachable(*device), isBusy = task->uPushCount > 0;
    if (isOnline && !isBusy) {
        auto round = std::make_shared<StRTPCollectRound>(task);
        // The round carries its planned time, so a tick that is slightly early or late doesn't
        // show in it.
        round->varCollectTime = task->varNextCollectTime;
        return m_pSnmpRTPMsgSchedule->pushSnmpReq(std::move(round));
    }
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         isOnline ? "The previous RTP collection is not finished, the Res ID is %s, device status %d"
                                  : "Device not online not processing RTP request, the Res ID is %s, device status %d",
                         record.strResID.c_str(), device->ucDevStatus);
    // This round is skipped, so the next one must not be compared with the samples from before the
    // gap. The client still gets an entry with the reason; for a single-answer client that entry
    // is its result for this resource.
    beginAnew(*task->pCollectRes);
    CRTPCommonFunctions::processErrorRTPData(*task->pReqInfo, task->varNextCollectTime,
                                             isOnline ? rc::DeviceTimeout : rc::DeviceOffline);
}
