/*
 * Gathers the reports of a single-answer request until there is one for each of its records, then
 * sends them as one message and ends the session. m_lock guards the table of sessions, but is
 * released before the answer is sent and before CRTPSessionInfo takes its own lock. A session must
 * be inserted before its first report, because reports for an unknown key are dropped.
 */
#include "snmp_collector/realtime/CIPCommonRTPResponseHandler.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"

CIPCommonRTPResponseHandler& CIPCommonRTPResponseHandler::getInstance() {
    static CIPCommonRTPResponseHandler instance;
    return instance;
}

// The list must not be empty, because its first record supplies the key. The assignment also
// resets the count and the merged report of an earlier session with the same key.
void CIPCommonRTPResponseHandler::insertReqObjIntoRespHandlerMap(const RTPRecordList& records) {
    const std::lock_guard lock(m_lock);
    m_sessions[clientOf(*records.front())] = {.records = records};
}

void CIPCommonRTPResponseHandler::updtDataRptIntoRespHandlerMap(const qPMSRTP::QAsnRTPDataRpt& report,
                                                                const StReceiverIdentity& client) {
    const StRTPClientKey key{report.sessionID.asUnsigned(), client};
    qPMSRTP::QAsnRTPDataRpt answer;
    {
        const std::lock_guard lock(m_lock);
        const auto session = m_sessions.find(key);
        if (session == m_sessions.end()) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "task ID %u not found for IPCommon RTP, data reports ignored",
                                 key.nRequestId);
            return;
        }
        Collected& collected = session->second;
        collected.merged.sessionID = report.sessionID;
        collected.merged.resDataList.insert(collected.merged.resDataList.end(), report.resDataList.begin(),
                                            report.resDataList.end());
        // With three records, the first two reports return here and the third takes the merged
        // report out. A report counts once, however many entries it has.
        if (++collected.received < collected.records.size()) return;
        answer = std::move(collected.merged);
    }
    deleteReqObjFromRespHandlerMap(key); // the client may start a new request as soon as it has the answer
    if (CPMSCommonFunctions::sendExternalReqMsg(answer, client,
                                                {.procId = kSnmpCollectorProcess, .taskMgrId = kRtpSchedule}) == 0)
        CPMSLogger::writeLog({EnLogLevel::Info}, "IP Common response sent successfully");
    else
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to send RTP Result to IPCommon.");
}

void CIPCommonRTPResponseHandler::deleteReqObjFromRespHandlerMap(const StRTPClientKey& key) {
    RTPRecordList records;
    {
        const std::lock_guard lock(m_lock);
        // Extracting under the lock gives the records to one caller only. A second call for the
        // same key finds nothing and returns.
        const auto session = m_sessions.extract(key);
        if (session.empty()) return;
        records = std::move(session.mapped().records);
        CPMSLogger::writeLog({EnLogLevel::Warn}, "IP Common RTP session removed, id = %u , Map Size %zu",
                             key.nRequestId, m_sessions.size());
    }
    for (const RTPRecord& record : records) CRTPSessionInfo::getInstance().removeRTPReqfromRTPSession(*record);
}
