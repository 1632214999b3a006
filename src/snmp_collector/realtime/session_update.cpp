// Changes and ends running sessions.
#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/realtime/CHandShakeInfoMap.h"
#include "snmp_collector/realtime/CIPCommonRTPResponseHandler.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/realtime/CRealTimeMonitoringTask.h"

#include <algorithm>

// Replaces the contents of a running session or ends whole sessions. An update sorts the requested
// resource and group pairs into added, modified and unchanged, and what then remains in `known` is
// ended before the new records start. A stop gathers the records of several sessions and clears
// them from the session store, the response handlers, the handshakes and the schedule. Both look
// sessions up by ID and client together, so an ID with another client's identity finds nothing to
// change.
u32 updateRTPSessions(const qPMSRTP::QAsnUpdateRTPReq& request, const StReceiverIdentity& client) {
    const u32 sessionId = request.sessionID.asUnsigned();
    RTPRecordList wanted;
    for (const auto& [resource, groups] : request.oAsnResIndiInfo)
        for (const auto& group : groups) wanted.push_back(recordOf(resource, group));
    if (wanted.empty()) return rc::RTPWithoutResources;
    RTPRecordList known = CRTPSessionInfo::getInstance().getRTPSessionInfo(sessionId, client);
    if (known.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             " CRealTimeMonitoringTask::updateRTPSessions, NO RTP Session Found, task ID :%u",
                             sessionId);
        return rc::NoRTPSession;
    }

    // A copy, not a reference into the list: the loop below may erase the front element of
    // `known`, while `first` is needed until the end.
    const RTPRecord first = known.front();
    const u32 period = request.period.asUnsigned();
    // Period 0 means that the request leaves the period as it is. If the session runs at 5, then 0
    // and 5 change nothing, while 10 makes each matching record a modified one.
    const bool hasNewPeriod = period != 0 && period != first->ulPeriod;
    std::map<std::string, std::string> mibIndexes; // the indexes of resources that are already watched
    for (const RTPRecord& record : known) mibIndexes.try_emplace(record->strResID, *record->strMibIndex.get());

    RTPRecordList added, modified;
    // With A/1 and B/2 known and A/1 and C/3 wanted, A/1 is erased from `known`, C/3 is added, and
    // B/2 is left over to be ended.
    for (const RTPRecord& record : wanted) {
        record->nRequestId = sessionId;
        record->oClient = first->oClient;
        record->bSuspended = first->bSuspended.load();
        record->ulPeriod = hasNewPeriod ? period : first->ulPeriod;
        if (const auto mibIndex = mibIndexes.find(record->strResID); mibIndex != mibIndexes.end())
            record->strMibIndex.change([&](std::string& text) { text = mibIndex->second; });
        const auto same = std::ranges::find_if(known, [&](const RTPRecord& old) {
            return old->strResID == record->strResID && old->ulIndiGroupID == record->ulIndiGroupID;
        });
        if (same == known.end())
            added.push_back(record);
        else if (hasNewPeriod || (*same)->lstIndiID != record->lstIndiID)
            modified.push_back(record); // the old record stays in `known`, whose records end
        else
            known.erase(same); // unchanged, so it continues
    }
    // A modified record has the same session, resource and group as the one it replaces, so the
    // old one has to go first.
    CRTPScheduleTask::deleteRTPCollectInfo(known);
    for (const RTPRecord& record : known) CRTPSessionInfo::getInstance().removeRTPReqfromRTPSession(*record);
    bool isComplete = true;
    // `&=` doesn't short-circuit, so the modified records are started even if the added ones
    // failed. An empty list counts as a success.
    for (const RTPRecordList& records : {added, modified})
        isComplete &= records.empty() || processStartRTPInfo(records) == rc::Ok;
    // The session can be empty here if its old records were ended and no new one could be started.
    // The client's handshake then has no use.
    if (CRTPSessionInfo::getInstance().getRTPSessionInfo(sessionId).empty())
        CHandShakeInfoMap::getInstance().deleteHandShakeInfo({clientOf(*first)});
    return isComplete ? rc::Ok : rc::RTPPartlyUpdated;
}

u32 processStopRTPInfo(const std::list<u32>& sessionIds, const StReceiverIdentity& client) {
    RTPRecordList records;
    for (const u32 id : sessionIds)
        records.splice(records.end(), CRTPSessionInfo::getInstance().getRTPSessionInfo(id, client));
    if (records.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "There is no RTP Session to be stopped");
        return rc::EmptyInput;
    }
    // A set, because a client with several records needs its handler and handshake removed just
    // once.
    std::set<StRTPClientKey> clients;
    for (const RTPRecord& record : records) {
        CRTPSessionInfo::getInstance().removeRTPReqfromRTPSession(*record);
        clients.insert(clientOf(*record));
    }
    for (const StRTPClientKey& one : clients)
        CIPCommonRTPResponseHandler::getInstance().deleteReqObjFromRespHandlerMap(one);
    CHandShakeInfoMap::getInstance().deleteHandShakeInfo(clients);
    CRTPScheduleTask::deleteRTPCollectInfo(records);
    return rc::Ok;
}
