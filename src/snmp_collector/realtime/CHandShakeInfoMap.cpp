#include "snmp_collector/realtime/CHandShakeInfoMap.h"

#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/settings.h"

namespace {

void note(const char* what, u32 sessionId) {
    CPMSLogger::writeLog({EnLogLevel::Info}, "%s for RTP task ID [%u].", what, sessionId);
}

} // namespace

CHandShakeInfoMap& CHandShakeInfoMap::getInstance() {
    static CHandShakeInfoMap instance;
    return instance;
}

CHandShakeInfoMap::CHandShakeInfoMap() : m_timeout(setting("SNMP_RTP_TIME_OUT_COUNT")) {}

void CHandShakeInfoMap::insertHandShakeInfo(const StRTPClientKey& client) {
    note("insertHandShakeInfo", client.nRequestId);
    const auto now = CollectClock::instance().steady();
    const std::lock_guard lock(m_lock);
    m_clients[client] = now;
}

std::set<u32> CHandShakeInfoMap::updateLastHandshakeTime(const std::set<u32>& sessionIds,
                                                         const StReceiverIdentity& client) {
    for (const u32 id : sessionIds) note("updateLastHandshakeTime", id);
    const auto now = CollectClock::instance().steady();
    std::set<u32> unknown;
    const std::lock_guard lock(m_lock);
    for (const u32 id : sessionIds)
        if (const auto known = m_clients.find({id, client}); known != m_clients.end())
            known->second = now;
        else
            unknown.insert(id);
    return unknown;
}

void CHandShakeInfoMap::updateLastHandshakeTimeAndSession(u32 sessionId) {
    note("updateLastHandshakeTimeAndSession", sessionId);
    const auto now = CollectClock::instance().steady();
    const std::lock_guard lock(m_lock);
    for (auto& [client, heard] : m_clients)
        if (client.nRequestId == sessionId) heard = now;
}

void CHandShakeInfoMap::deleteHandShakeInfo(const std::set<StRTPClientKey>& clients) {
    const std::lock_guard lock(m_lock);
    for (const StRTPClientKey& client : clients) m_clients.erase(client);
}

RTPRecordList CHandShakeInfoMap::checkHandShakeStatus() {
    const auto now = CollectClock::instance().steady();
    std::set<StRTPClientKey> gone;
    {
        const std::lock_guard lock(m_lock);
        std::erase_if(m_clients, [&](const auto& entry) {
            return entry.second + m_timeout < now && gone.insert(entry.first).second;
        });
    }
    RTPRecordList records;
    for (const StRTPClientKey& client : gone) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "RTP task ID [%u] ends because its client has sent no handshake.",
                             client.nRequestId);
        records.splice(records.end(), CRTPSessionInfo::getInstance().stopRTPSessionForClient(client));
    }
    return records;
}
