#include "snmp_collector/realtime/CRTPScheduleTask.h"

#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/clock.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/realtime/CHandShakeInfoMap.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/realtime/CSnmpRTPMsgSchedule.h"
#include "snmp_collector/realtime/CSnmpRTPReqProcessor.h"
#include "snmp_collector/settings.h"

namespace {

constexpr long kTick = 5; // seconds

void warn(const char* text) { CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text); }

// Other OIDs and no samples; a round that is out finishes on the old ones.
std::shared_ptr<StRTPCollectRes> withoutSamples(const StRTPCollectRes& old) {
    auto fresh = std::make_shared<StRTPCollectRes>();
    fresh->pPlan = old.pPlan;
    fresh->pIndiGroupInfo = old.pIndiGroupInfo;
    fresh->pDeviceInfo = old.pDeviceInfo;
    fresh->pMibObjList = std::make_unique<CSnmpMibObjList>();
    fresh->pMibObjList->objects.resize(old.pPlan->templates.size());
    return fresh;
}

} // namespace

refl::CDateTime getNextRTPTime(refl::CDateTime now, u32 period) {
    if (period == 0) return now;
    const std::tm tm = now.As_tm(true);
    const auto intoHour = static_cast<u32>(tm.tm_min * 60 + tm.tm_sec);
    return now + std::chrono::seconds(period - intoHour % period);
}

CRTPScheduleTask::CRTPScheduleTask(ZarvoTaskMgr* manager, const char* name) : ZarvoGnlTask(manager, name) {}
CRTPScheduleTask::~CRTPScheduleTask() = default;

bool CRTPScheduleTask::init() {
    m_pSnmpRTPMsgSchedule = std::make_unique<CSnmpRTPMsgSchedule>();
    m_pSnmpRTPReqProcessor = std::make_unique<CSnmpRTPReqProcessor>(*m_pSnmpRTPMsgSchedule);
    if (m_pSnmpRTPReqProcessor->activate(setting("SNMP_RTP_PROCESS_THREAD_NUM")) == 0) return true;
    CPMSLogger::writeLog({EnLogLevel::Info}, "CRTPScheduleTask::init()Failed to active CSnmpRTPReqProcessor threads");
    return false;
}

std::size_t CRTPScheduleTask::size() const {
    const std::lock_guard lock(m_mutex);
    return m_mapRTPCollectTask.size();
}

void CRTPScheduleTask::ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG* message) {
    if (!CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) return;
    const auto operation = static_cast<EnRTPOperation>(message->header.cmdCode);
    if (operation == EnRTPOperation::Start) {
        const auto tasks = takeObject<RTPTaskList>(*message);
        return tasks ? insertRTPCollectInfo(*tasks)
                     : warn("CRTPScheduleTask::ZarvoTaskCmdResp,invalid RTP Collection list found");
    }
    const auto records = takeObject<RTPRecordList>(*message);
    if (!records) return warn("CRTPScheduleTask::ZarvoTaskCmdResp,invalid RTP Collection list found");
    switch (operation) {
    case EnRTPOperation::Stop: return deleteRTPCollectInfo(*records);
    case EnRTPOperation::Suspend: return suspendRTPCollectInfo(*records);
    case EnRTPOperation::Resume: return resumeRTPCollectInfo(*records);
    default: warn("Unkown command code");
    }
}

void CRTPScheduleTask::insertRTPCollectInfo(const RTPTaskList& tasks) {
    const refl::CDateTime now = CollectClock::instance().now();
    const std::lock_guard lock(m_mutex);
    for (const RTPTask& task : tasks) {
        task->varNextCollectTime = getNextRTPTime(now, task->pReqInfo->ulPeriod);
        m_mapRTPCollectTask.emplace(task->varNextCollectTime, task);
    }
}

// What is suspended or stopped shows when it is due next.
void CRTPScheduleTask::suspendRTPCollectInfo(const RTPRecordList& records) {
    for (const RTPRecord& record : records) record->bSuspended = true;
}
void CRTPScheduleTask::resumeRTPCollectInfo(const RTPRecordList& records) {
    for (const RTPRecord& record : records) record->bSuspended = false;
}
void CRTPScheduleTask::deleteRTPCollectInfo(const RTPRecordList& records) {
    for (const RTPRecord& record : records) record->bStopMark = true;
}

void CRTPScheduleTask::updateResMibIndex(const std::list<StResMibIndex>& resources) {
    std::map<std::string_view, const std::string*> changed;
    for (const StResMibIndex& resource : resources) changed[resource.strResID] = &resource.strMibIndex;
    const std::lock_guard lock(m_mutex);
    for (auto& [time, task] : m_mapRTPCollectTask) {
        const auto resource = changed.find(task->pReqInfo->strResID);
        if (resource == changed.end()) continue;
        task->pReqInfo->strMibIndex.change([&](std::string& mibIndex) { mibIndex = *resource->second; });
        task->pCollectRes = withoutSamples(*task->pCollectRes);
    }
}

void CRTPScheduleTask::ZarvoTaskTimeInterval(long timerId) {
    if (m_bFirstTick) {
        m_bFirstTick = false;
        DelTaskTimeInterval(timerId);
        SetTaskTimeInterval(kTick);
    }
    deleteRTPCollectInfo(CHandShakeInfoMap::getInstance().checkHandShakeStatus());

    std::set<u32> refreshedDevices;
    const refl::CDateTime now = CollectClock::instance().now();
    for (const RTPTask& task : takeDue(now)) {
        StRTPReqInfo& record = *task->pReqInfo;
        if (record.uClientKind != EnClientKind::Session && !record.bStopMark && now >= record.varReplyDeadline) {
            warn("IP Common RTP Timed Out");
            CRTPCommonFunctions::processErrorRTPData(record, now, rc::DeviceTimeout);
        }
        if (record.bStopMark) {
            CPMSLogger::writeLog({EnLogLevel::Info}, "Delete RTP Task: Res id is %s, Period is %u, IndiGroup ID is %u",
                                 record.strResID.c_str(), record.ulPeriod, record.ulIndiGroupID);
            CRTPSessionInfo::getInstance().removeRTPReqfromRTPSession(record);
            continue;
        }
        if (record.bSuspended)
            task->pCollectRes->bFirstCollection = true; // it begins anew when it goes on
        else
            pushToCollectionQueue(task, refreshedDevices);

        refl::CDateTime next = task->varNextCollectTime + std::chrono::seconds(record.ulPeriod);
        if (next <= now) next = getNextRTPTime(now, record.ulPeriod); // shorter than a tick, or held up
        const std::lock_guard lock(m_mutex);
        task->varNextCollectTime = next;
        m_mapRTPCollectTask.emplace(next, task);
    }
}

RTPTaskList CRTPScheduleTask::takeDue(refl::CDateTime now) {
    RTPTaskList due;
    const std::lock_guard lock(m_mutex);
    const auto later = m_mapRTPCollectTask.upper_bound(now);
    for (auto entry = m_mapRTPCollectTask.begin(); entry != later; ++entry) due.push_back(entry->second);
    m_mapRTPCollectTask.erase(m_mapRTPCollectTask.begin(), later);
    return due;
}

void CRTPScheduleTask::pushToCollectionQueue(const RTPTask& task, std::set<u32>& refreshedDevices) {
    auto round = std::make_shared<StRTPCollectRound>(task);
    StRTPCollectRes& resource = *round->pCollectRes;
    const u32 devId = task->pReqInfo->uNeID;
    if (refreshedDevices.insert(devId).second) {
        CSnmpDeviceInfo::getInstance().refreshDevConnStatusByID(devId);
        CSnmpDevPollSchedule::getInstance()->pushDevPollTask({devId, CollectClock::instance().now()});
    }
    const DevicePtr device = resource.pDeviceInfo->get();
    const bool isOnline = device->ucDevStatus || device->bIsProxyCollector;
    round->varCollectTime = task->varNextCollectTime;
    const bool isBusy = task->uPushCount > 1; // this round counts, too
    if (isOnline && !isBusy) return pushSnmpReq(std::move(round));
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         isOnline ? "The previous RTP collection is not finished, the Res ID is %s, device status %d"
                                  : "Device not online not processing RTP request, the Res ID is %s, device status %d",
                         task->pReqInfo->strResID.c_str(), device->ucDevStatus);
    resource.bFirstCollection = true;
    CRTPCommonFunctions::processErrorRTPData(*task->pReqInfo, round->varCollectTime,
                                             isOnline ? u32{rc::DeviceTimeout} : u32{rc::DeviceOffline});
}

void CRTPScheduleTask::pushSnmpReq(RTPRoundPtr round) {
    if (m_pSnmpRTPMsgSchedule) m_pSnmpRTPMsgSchedule->pushSnmpReq(std::move(round));
}
