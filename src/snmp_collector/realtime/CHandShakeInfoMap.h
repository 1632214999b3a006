#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <chrono>
#include <map>
#include <mutex>
#include <set>

// When the clients of sessions last sent a handshake. After SNMP_RTP_TIME_OUT_COUNT minutes without one, a client's
// session ends.
class CHandShakeInfoMap {
public:
    static CHandShakeInfoMap& getInstance();
    CHandShakeInfoMap();

    void insertHandShakeInfo(const StRTPClientKey&);
    std::set<u32> updateLastHandshakeTime(const std::set<u32>& sessionIds,
                                          const StReceiverIdentity&); // returns the unknown ones
    void updateLastHandshakeTimeAndSession(u32 sessionId);            // of any client
    void deleteHandShakeInfo(const std::set<StRTPClientKey>&);
    RTPRecordList checkHandShakeStatus(); // ends sessions without handshakes, and returns their records

private:
    using Clock = std::chrono::steady_clock;
    const std::chrono::minutes m_timeout;
    std::mutex m_lock;
    std::map<StRTPClientKey, Clock::time_point> m_clients;
};
