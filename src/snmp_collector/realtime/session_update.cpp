// A running session changes, or ends.
#include "loggers/pms_logger.h"
#include "snmp_collector/realtime/CHandShakeInfoMap.h"
#include "snmp_collector/realtime/CIPCommonRTPResponseHandler.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/realtime/CRealTimeMonitoringCollTask.h"
#include "snmp_collector/realtime/session_records.h"

#include <algorithm>

namespace {

enum : u32 { NoRecords = 0x39000AE5, NoSession = 0x39000AE6, NothingDone = 0x39000AE7, PartlyDone = 0x39000AE9 };

void stop(RTPRecordList records) {
    for (const RTPRecord& record : records) CRTPSessionInfo::getInstance().removeRTPReqfromRTPSession(*record);
    if (!records.empty()) CRTPCommonFunctions::sendMsgtoRTPSchedulingTask(std::move(records), EnRTPOperation::Stop);
}

} // namespace

u32 updateRTPSessions(const qPMSRTP::QAsnUpdateRTPReq& request) {
    const u32 sessionId = request.sessionID.asUnsigned();
    RTPRecordList wanted;
    for (const auto& [resource, groups] : request.oAsnResIndiInfo)
        for (const auto& group : groups) {
            const RTPRecord record = recordOf(resource, group);
            bool isThere = false;
            record->strMibIndex.change([&](std::string& text) { text = mibIndexOf(resource, isThere); });
            wanted.push_back(record);
        }
    if (wanted.empty()) return NoRecords;
    RTPRecordList known = CRTPSessionInfo::getInstance().getRTPSessionInfo(sessionId);
    if (known.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             " CRealTimeMonitoringTask::updateRTPSessions, NO RTP Session Found, task ID :%u",
                             sessionId);
        return NoSession;
    }

    const RTPRecord first = known.front();
    const u32 period = request.period.asUnsigned();
    const bool hasNewPeriod = period != 0 && period != first->ulPeriod;
    std::map<std::string, std::string> mibIndexes; // of resources that are watched already
    for (const RTPRecord& record : known) mibIndexes.try_emplace(record->strResID, *record->strMibIndex.get());

    RTPRecordList started;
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
        const bool isUnchanged = same != known.end() && !hasNewPeriod && (*same)->lstIndiID == record->lstIndiID;
        if (isUnchanged)
            known.erase(same); // goes on
        else
            started.push_back(record); // an old one with other indicators stays among those that end
    }
    const bool hasStopped = !known.empty();
    const std::size_t toStart = started.size();
    stop(std::move(known));
    if (toStart == 0 || processStartRTPInfo(started) == rc::Ok) return rc::Ok;
    return hasStopped ? PartlyDone : NothingDone;
}

u32 processStopRTPInfo(const std::list<u32>& sessionIds) {
    RTPRecordList records;
    std::set<StRTPClientKey> clients;
    for (const u32 id : sessionIds) {
        records.splice(records.end(), CRTPSessionInfo::getInstance().removeRTPSessionInfo(id));
        CIPCommonRTPResponseHandler::getInstance().deleteReqObjFromRespHandlerMap(id);
    }
    if (records.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "There is no RTP Session to be stopped");
        return rc::EmptyInput;
    }
    for (const RTPRecord& record : records) clients.insert(clientOf(*record));
    CHandShakeInfoMap::getInstance().deleteHandShakeInfo(clients);
    CRTPCommonFunctions::sendMsgtoRTPSchedulingTask(std::move(records), EnRTPOperation::Stop);
    return rc::Ok;
}
