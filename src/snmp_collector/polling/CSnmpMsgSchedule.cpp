#include "snmp_collector/polling/CSnmpMsgSchedule.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"
#include "snmp_collector/settings.h"

#include <algorithm>

using namespace std::chrono_literals;

// How long a session waits for a device that doesn't respond before it serves another one.
constexpr auto kPatience = 20ms;

struct StSession {
    int status = snmp::Failed;
    CPPSnmp session{status};
    std::vector<StDeviceReqHolder*> m_lstDevHolder; // the devices that it serves
};

StPollingSettings StPollingSettings::configured() {
    const u32 window = std::max(setting("DEV_MAX_PROCESS_COUNT"), 1);
    return {.sessions = u32(setting("SNMP_MAX_CALLBACK_PROCESS_COUNT")),
            .devicesPerSession = std::max(setting("SNMP_MAX_PROCESS_COUNT") / window, 1u),
            .requestsPerDevice = window,
            .timeout = setting("SNMP_TIMEOUT_VALUE") * 100,
            .retries = setting("SNMP_RETRIES_COUNT"),
            .repeatAfterTimeout = setting("ENABLE_SNMP_TIME_OUT_RETRY") == 1};
}

CSnmpMsgSchedule::CSnmpMsgSchedule(const std::optional<StPollingSettings>& settings)
    : m_bConfigured(!settings),
      m_settings(settings ? *settings : StPollingSettings::configured()) {
    for (u32 i = 0; i < m_settings.sessions; ++i) m_dqSession.emplace_back();
}

CSnmpMsgSchedule::~CSnmpMsgSchedule() {
    stop();
    m_dqSession.clear(); // this discards the packets in flight and their rounds, which still refer to this object
}

void CSnmpMsgSchedule::pushSnmpReq(RoundPtr round) {
    if (!round->pCollectRes->pDeviceInfo) {
        LogProcess::Warn("Error in pushSnmpReq() method, No Device Info in StCollectMO");
        return;
    }
    const u32 devId = round->pCollectRes->pDeviceInfo->get()->ulDevId;
    const bool isTest = round->uiReqType == EnReqType::Test, isRepeated = round->bTimeoutRetried;
    const u32 period = round->pCollectTask->uCollectPeriod;
    const bool isFrequent = period >= 1 && period <= 10;
    {
        const std::lock_guard lock(m_holderLock);
        StDeviceReqHolder& holder = m_mapDevHolder.try_emplace(devId, devId).first->second;
        if (isTest)
            holder.dqPriorityReq.push_front(std::move(round));
        else
            (isRepeated   ? holder.dqRetryReq
             : isFrequent ? holder.dqPriorityReq
                          : holder.dqNormalReq)
                .push_back(std::move(round));
        queue(holder, isTest || isFrequent);
    }
    m_reqSemaphore.signal();
}

// ---- sessions and devices

CPPSnmp* CSnmpMsgSchedule::GetAvailableSnmpToSendRequest(std::vector<StReqToSend>& requests) {
    CPPSnmp* session = nullptr;
    bool devicesWait = false; // for a place in a session; only time may free one
    bool isCrowded = false;   // there is no signal when this changes
    const auto& reports = CSnmpDataReportHandler::getInstance();
    const auto ready = [&] {
        const bool wasCrowded = std::exchange(isCrowded, reports.isCrowded());
        if (!isCrowded) session = takeRequests(requests);
        const std::lock_guard lock(m_holderLock);
        const bool waited = std::exchange(devicesWait, !m_dqReadyHolder.empty());
        return session || m_bStopped || devicesWait != waited || isCrowded != wasCrowded;
    };
    while (!session && !isStopped())
        m_reqSemaphore.waitFor(isCrowded ? 200ms : devicesWait ? kPatience / 4 : 10s, ready);
    return session;
}

CPPSnmp* CSnmpMsgSchedule::takeRequests(std::vector<StReqToSend>& requests) {
    const std::lock_guard lock(m_holderLock);
    StSession* const session = pickAvailableSnmp();
    if (!session) return nullptr;
    for (StDeviceReqHolder* holder : session->m_lstDevHolder) {
        // A silent device only gets one request at a time, starting with those that it didn't answer.
        if (holder->enContact == StDeviceReqHolder::Silent)
            handleGranularityQueueCollection(*holder, holder->dqRetryReq, requests);
        handleGranularityQueueCollection(*holder, holder->dqPriorityReq, requests);
        handleGranularityQueueCollection(*holder, holder->dqNormalReq, requests);
        handleGranularityQueueCollection(*holder, holder->dqRetryReq, requests);
    }
    return &session->session;
}

void CSnmpMsgSchedule::handleGranularityQueueCollection(StDeviceReqHolder& holder, std::deque<RoundPtr>& rounds,
                                                        std::vector<StReqToSend>& requests) {
    for (u32 places = freePlaces(holder); places > 0 && !rounds.empty(); --places) {
        requests.push_back({{&holder, {this}}, std::move(rounds.front()), m_settings});
        rounds.pop_front();
        ++holder.iCountSent;
        holder.lastHeard = Clock::now();
    }
}

// Returns a session with a free place for the next waiting device, or else one that can send more to its devices.
StSession* CSnmpMsgSchedule::pickAvailableSnmp() {
    const auto patientSince = Clock::now() - kPatience;
    StSession *leastLoaded = nullptr, *withRequests = nullptr;
    for (StSession& session : m_dqSession) {
        if (session.status != snmp::Ok) continue;
        std::erase_if(session.m_lstDevHolder, [&](StDeviceReqHolder* holder) {
            const bool isDone = holder->iCountSent == holder->iCountRecv || holder->lastHeard.load() < patientSince;
            if (canSend(*holder))
                withRequests = &session;
            else if (isDone)
                holder->pSession = nullptr;
            return !holder->pSession;
        });
        if (session.m_lstDevHolder.size() < m_settings.devicesPerSession &&
            (!leastLoaded || session.m_lstDevHolder.size() < leastLoaded->m_lstDevHolder.size()))
            leastLoaded = &session;
    }
    while (leastLoaded && !m_dqReadyHolder.empty()) {
        StDeviceReqHolder& holder = *m_dqReadyHolder.front();
        m_dqReadyHolder.pop_front();
        holder.bQueued = false;
        if (!canSend(holder)) continue; // it has stopped responding in the meantime; its next answer queues it again
        holder.pSession = leastLoaded;
        leastLoaded->m_lstDevHolder.push_back(&holder);
        return leastLoaded;
    }
    return withRequests;
}

void CSnmpMsgSchedule::queue(StDeviceReqHolder& holder, bool first) {
    if (holder.pSession || !canSend(holder)) return;
    if (!holder.bQueued)
        holder.ready = m_dqReadyHolder.insert(first ? m_dqReadyHolder.begin() : m_dqReadyHolder.end(), &holder);
    else if (first)
        m_dqReadyHolder.splice(m_dqReadyHolder.begin(), m_dqReadyHolder, holder.ready);
    holder.bQueued = true;
}

u32 CSnmpMsgSchedule::freePlaces(const StDeviceReqHolder& holder) const {
    const u32 inFlight = holder.iCountSent - holder.iCountRecv,
              most = holder.enContact == StDeviceReqHolder::Silent ? 1 : m_settings.requestsPerDevice;
    return most > inFlight ? most - inFlight : 0;
}

bool CSnmpMsgSchedule::canSend(const StDeviceReqHolder& holder) const {
    const bool hasRequests = !holder.dqPriorityReq.empty() || !holder.dqNormalReq.empty() || !holder.dqRetryReq.empty();
    return hasRequests && freePlaces(holder) > 0;
}

void StReqToSend::GiveBack::operator()(StDeviceReqHolder* holder) const { pMsgSchedule->requestEnded(*holder); }

void CSnmpMsgSchedule::requestEnded(StDeviceReqHolder& holder) {
    {
        const std::lock_guard lock(m_holderLock);
        ++holder.iCountRecv;
        queue(holder, !holder.dqPriorityReq.empty());
    }
    m_reqSemaphore.signal();
}

// ---- functions for other classes

void CSnmpMsgSchedule::stop() {
    m_bStopped = true;
    m_reqSemaphore.signal();
}

void CSnmpMsgSchedule::checkAndResetDeviceSendReceiveCount() {
    CSnmpDataReportHandler::getInstance().loadDetailLogSetting();
    if (m_bConfigured) {
        const auto configured = StPollingSettings::configured();
        const std::lock_guard lock(m_holderLock);
        m_settings.timeout = configured.timeout;
        m_settings.retries = configured.retries;
    }
    struct Counts {
        u32 devId, sent, received, timeouts;
    };
    std::vector<Counts> devices;
    {
        const std::lock_guard lock(m_holderLock);
        for (auto& [devId, holder] : m_mapDevHolder)
            devices.push_back({devId, holder.iCountSent, holder.iCountRecv, holder.uiTimeouts.exchange(0)});
    }
    for (const Counts& device : devices) {
        CPMSLogger::writeLog({EnLogLevel::Info}, "Scheduled DEVICE ID = %u ,iCountSent = %u , iCountRecv = %u",
                             device.devId, device.sent, device.received);
        if (device.sent != device.received)
            CPMSLogger::writeLog({EnLogLevel::Warn}, "%u, Collection in progress", device.devId);
    }
    for (const Counts& device : devices)
        if (device.timeouts > 0)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 " #### DEVICE TIME OUT , Failed in Sending Request Count = %u ,Device Id = %u!!!!",
                                 device.timeouts, device.devId);
}
