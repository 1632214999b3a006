#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <functional>
#include <map>
#include <mutex>

// The open sessions, and what each of them watches.
class CRTPSessionInfo {
public:
    static CRTPSessionInfo& getInstance();

    void insertRTPSessionInfo(RTPRecord);
    RTPRecordList getRTPSessionInfo(u32 sessionId) const;
    // Returns only the client's own records, if it has any, because other clients may use the same number. Otherwise
    // returns all, because the command may come from another sender.
    RTPRecordList getRTPSessionInfo(u32 sessionId, const StReceiverIdentity& client) const;
    RTPRecordList all() const;

    // These functions remove the records that they return.
    RTPRecordList takeReplaced(const StRTPReqInfo& begun); // replaced because the client starts it again
    RTPRecordList removeRTPSessionInfo(u32 sessionId);     // not used
    RTPRecordList stopRTPSessionForClient(const StRTPClientKey&);
    RTPRecordList getRTPSessionInfoByDevId(u32 neId);
    RTPRecordList getRTPSessionInfoByResId(const std::string& resId); // one for each session

    void removeRTPReqfromRTPSession(const StRTPReqInfo&); // this one

private:
    RTPRecordList take(const std::function<bool(const StRTPReqInfo&)>& isWanted, bool oneOfEachSession);

    mutable std::mutex m_lock;
    std::map<u32, RTPRecordList> m_sessions;
};
