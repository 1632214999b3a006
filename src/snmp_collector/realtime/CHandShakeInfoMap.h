#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <chrono>
#include <map>
#include <mutex>
#include <set>

// When the clients of sessions last sent a handshake. After SNMP_RTP_TIME_OUT_COUNT minutes without one, a client
// is considered gone.
class CHandShakeInfoMap {
public:
    static CHandShakeInfoMap& getInstance();
    CHandShakeInfoMap();

    void insertHandShakeInfo(const StRTPClientKey&);
    std::set<u32> updateLastHandshakeTime(const std::set<u32>& sessionIds,
                                          const StReceiverIdentity&); // returns the unknown ones
    void updateLastHandshakeTimeAndSession(u32 sessionId);            // of any client
    void deleteHandShakeInfo(const std::set<StRTPClientKey>&);
    RTPRecordList checkHandShakeStatus(); // ends the sessions of clients that are gone, and returns what they watched

private:
    using Clock = std::chrono::steady_clock;
    const std::chrono::minutes m_timeout;
    std::mutex m_lock;
    std::map<StRTPClientKey, Clock::time_point> m_clients;
};
