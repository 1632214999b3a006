#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <functional>
#include <map>
#include <mutex>

// The open sessions and what each watches.
class CRTPSessionInfo {
public:
    static CRTPSessionInfo& getInstance();

    void insertRTPSessionInfo(u32 sessionId, RTPRecord);
    RTPRecordList getRTPSessionInfo(u32 sessionId) const;
    // Of the client alone, when it has any: others may have chosen the same number. It may also come from elsewhere.
    RTPRecordList getRTPSessionInfo(u32 sessionId, const StReceiverIdentity& client) const;
    RTPRecordList all() const;

    // These take out what they answer.
    RTPRecordList takeReplaced(const StRTPReqInfo& begun); // by one that its client begins again
    RTPRecordList removeRTPSessionInfo(u32 sessionId);     // idle
    RTPRecordList stopRTPSessionForClient(const StRTPClientKey&);
    RTPRecordList getRTPSessionInfoByDevId(u32 neId);
    RTPRecordList getRTPSessionInfoByResId(const std::string& resId); // one of each session

    void removeRTPReqfromRTPSession(const StRTPReqInfo&); // this one

private:
    RTPRecordList take(const std::function<bool(const StRTPReqInfo&)>& isWanted, bool oneOfEachSession);

    mutable std::mutex m_lock;
    std::map<u32, RTPRecordList> m_sessions;
};
