/*
 * Rounds wait in one queue per device, and a device joins the ready queue while its first round
 * fits into its window of packets. pushSnmpReq() and give() both end in makeReady(), which wakes a
 * worker in getReqFromQueue(). That worker takes as many rounds as fit and counts their packets as
 * in flight. The places of a request come back through give(), which may make the device ready
 * again.
 */
#include "snmp_collector/realtime/CSnmpRTPMsgSchedule.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/settings.h"

#include <algorithm>

u32 packetsOf(const StRTPCollectRound& round) {
    // A one-second round needs an object per template and second: 3 templates over 60 seconds are
    // 180 objects, and at 50 per packet (180 + 49) / 50 gives 4 packets. The minimum of 1 makes
    // sure that a round occupies a place.
    const std::size_t samples = round.pCollectTask->bOneSecond ? round.pCollectTask->pReqInfo->ulPeriod : 1;
    const std::size_t objects = round.pCollectRes->pPlan->templates.size() * samples;
    const std::size_t perPacket =
        CDataCollectionCommonFunctions::objectsPerPacket(*round.pCollectRes->pDeviceInfo->get());
    return static_cast<u32>(std::max<std::size_t>((objects + perPacket - 1) / perPacket, 1));
}

CSnmpRTPMsgSchedule::CSnmpRTPMsgSchedule() : CSnmpRTPMsgSchedule(setting("DEV_MAX_PROCESS_COUNT")) {}

void CSnmpRTPMsgSchedule::pushSnmpReq(RTPRoundPtr round) {
    if (!round->pCollectRes->pDeviceInfo) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Error in pushSnmpReq() method, No Device Info in StCollectMO");
        return;
    }
    const u32 devId = round->pCollectRes->pDeviceInfo->get()->ulDevId;
    const std::lock_guard lock(m_lock);
    StDevReqHolder& holder = m_mapDevReqHolder[devId];
    holder.dqRTPReq.push_back(std::move(round));
    makeReady(holder);
}

std::vector<CSnmpRTPMsgSchedule::Request> CSnmpRTPMsgSchedule::getReqFromQueue() {
    std::vector<Request> taken;
    std::unique_lock lock(m_lock);
    const bool isWoken = m_ready.wait(lock, ZarvoExitToken(), [this] { return m_stopped || !m_dqReadyHolder.empty(); });
    if (!isWoken || m_stopped || ZarvoIsExit()) return taken;
    StDevReqHolder& holder = *m_dqReadyHolder.front();
    m_dqReadyHolder.pop_front();
    holder.bInReadyQueue = false;
    // The first round needs no check: makeReady() found that it fits, and since then the count can
    // only have fallen. Rounds left over here wait until give() frees places.
    do {
        const u32 packets = packetsOf(*holder.dqRTPReq.front());
        holder.ulInProcessCount += packets;
        taken.push_back({std::move(holder.dqRTPReq.front()), {*this, holder, packets}});
        holder.dqRTPReq.pop_front();
    } while (fits(holder));
    return taken;
}

void CSnmpRTPMsgSchedule::stop() {
    const std::lock_guard lock(m_lock);
    m_stopped = true;
    m_ready.notify_all();
}

// A round that is larger than the window is sent alone.
bool CSnmpRTPMsgSchedule::fits(const StDevReqHolder& holder) const {
    return !holder.dqRTPReq.empty() &&
           (holder.ulInProcessCount == 0 ||
            holder.ulInProcessCount + packetsOf(*holder.dqRTPReq.front()) <= m_ulDevMaxProcessCount);
}

void CSnmpRTPMsgSchedule::makeReady(StDevReqHolder& holder) {
    if (holder.bInReadyQueue || !fits(holder)) return;
    holder.bInReadyQueue = true;
    m_dqReadyHolder.push_back(&holder);
    m_ready.notify_one();
}

void CSnmpRTPMsgSchedule::give(StDevReqHolder& holder, u32 places) {
    const std::lock_guard lock(m_lock);
    holder.ulInProcessCount -= places;
    makeReady(holder);
}
