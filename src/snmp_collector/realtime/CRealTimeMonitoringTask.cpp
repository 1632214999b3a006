/*
 * Receives the commands of real-time monitoring clients, decodes them and answers where an answer
 * is expected. Starting, stopping and updating go through the process and update functions, while
 * suspending and resuming set flags in the records found in CRTPSessionInfo. Handshakes renew the
 * times in CHandShakeInfoMap, from which the schedule learns which sessions have ended. laneOf and
 * divide assign commands to lanes by session number, so that commands for the same number share a
 * lane.
 */
#include "snmp_collector/realtime/CRealTimeMonitoringTask.h"

#include "common/result_codes.h"
#include "messages/commands.h"
#include "messages/ipqm_pms_asn.h"
#include "pm_common/command_handlers.h"
#include "snmp_collector/realtime/CHandShakeInfoMap.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"

using namespace qPMSRTP;

namespace {

constexpr u32 kLanes = 8; // sessions that wait for a slow inventory leave some threads for other commands

constexpr const char* kStopFailure = "Decode Failed in Stop RTP request CRealTimeMonitoringTask:QAsnStopRTPRept";

} // namespace

std::span<const CommandHandler<CRealTimeMonitoringTask>> CRealTimeMonitoringTask::commands() {
    // The table must be static, because the returned span only refers to it. StopIPCommonBatch
    // carries a list of sessions and therefore shares the handler of StopAllRTP, while
    // StopIPCommon names a single one.
    static constexpr CommandHandler<CRealTimeMonitoringTask> handlers[] = {
        {cmd::StartRTP, &CRealTimeMonitoringTask::handleStartRTPRequest},
        {cmd::StartIPCommon, &CRealTimeMonitoringTask::handleStartRTPRequest},
        {cmd::StartIPCommonBatch, &CRealTimeMonitoringTask::handleStartRTPRequest},
        {cmd::StopRTP, &CRealTimeMonitoringTask::handleStopRTPRequest},
        {cmd::StopIPCommon, &CRealTimeMonitoringTask::handleStopRTPRequest},
        {cmd::StopAllRTP, &CRealTimeMonitoringTask::handleStopAllRTPReq},
        {cmd::StopIPCommonBatch, &CRealTimeMonitoringTask::handleStopAllRTPReq},
        {cmd::SuspendRTP, &CRealTimeMonitoringTask::handleSuspendRTPReq},
        {cmd::ResumeRTP, &CRealTimeMonitoringTask::handleResumeRTPReq},
        {cmd::UpdateRTP, &CRealTimeMonitoringTask::handleUpdateRTPSessionInfo},
        {cmd::HandShake, &CRealTimeMonitoringTask::handleHandShakeRequest},
        {cmd::SessionHandShake, &CRealTimeMonitoringTask::handleSessionHandShake},
    };
    return handlers;
}

u32 CRealTimeMonitoringTask::laneOf(const ZarvoCmdMSG& message) {
    // All commands begin with the number of a session, or with a list of sessions.
    QAsnStopRTPRpt session;
    ipqm_pms_asn::AsnStopBatchRtpRpt list;
    // The list is tried only if the single form can't be decoded, and its first session then
    // stands for the whole message. This is right for a list from divide, whose sessions share a
    // lane. Session 21 gives lane 5, because 21 % 8 is 5.
    if (!AsnDecode(session, message.body) && AsnDecode(list, message.body) && !list.lstRequestID.empty())
        session.sessionID = list.lstRequestID.front();
    return session.sessionID.asUnsigned() % kLanes;
}

std::vector<ZarvoCmdMSG> CRealTimeMonitoringTask::divide(const ZarvoCmdMSG& message) {
    ipqm_pms_asn::AsnStopBatchRtpRpt all;
    AsnDecode(all, message.body);
    std::map<u32, ipqm_pms_asn::AsnStopBatchRtpRpt> lanes;
    // Sessions 3, 11 and 4 become two parts: lane 3 with 3 and 11, and lane 4 with 4. Within a
    // lane the sessions keep their order.
    for (const AsnInt id : all.lstRequestID) lanes[id.asUnsigned() % kLanes].lstRequestID.push_back(id);
    // With an empty list or a single lane there is nothing to divide, and the message keeps its
    // original body.
    if (lanes.size() < 2) return {message};
    std::vector<ZarvoCmdMSG> parts;
    // Each part starts as a copy of the message, so it keeps the header, and only the body is
    // replaced by the shorter list.
    for (const auto& [lane, sessions] : lanes)
        AsnEncode(sessions, parts.emplace_back(message).body, message.body.size());
    return parts;
}

void CRealTimeMonitoringTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "Wrong Command Code received");
}

// The three start commands share this handler and its response. A code other than 0 from
// processStartRTPInfo means failure; with 0 the response keeps its default result.
void CRealTimeMonitoringTask::handleStartRTPRequest(const ZarvoCmdMSG& message) {
    QAsnStartRTPReq request;
    QAsnStartRTPRsp response;
    if (!decode(message, request, "Decode Failed in Start RTP request CRealTimeMonitoringTask:QAsnStartRTPReq"))
        response.response.result = u32{rc::EncodeFailed}; // clients expect this code
    else if (const u32 code = processStartRTPInfo(getRTPSessionInfoFromAsn(request, message))) {
        LogProcess::Warn("Failed to perform start operation for the RTP resources");
        response.response.result = code;
        // The error list is created only here, so that a successful response doesn't carry one.
        response.response.errList.getOrCreate().Append().errCode = u32{rc::RTPNotStarted};
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CRealTimeMonitoringTask::handleStopRTPRequest(const ZarvoCmdMSG& message) {
    QAsnStopRTPRpt request; // AsnStopRTPRpt has the same form
    if (!decode(message, request, kStopFailure)) return;
    // The reply address identifies the client, because the session number alone may also belong to
    // another one.
    const u32 code = processStopRTPInfo({request.sessionID.asUnsigned()}, replyAddress(message, 0));
    // Only the IPCommon stop is answered. For StopRTP the work ends here.
    if (message.header.cmdCode != cmd::StopIPCommon) return;
    QAsnStartRTPRsp response;
    response.response.result = code;
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CRealTimeMonitoringTask::handleStopAllRTPReq(const ZarvoCmdMSG& message) {
    ipqm_pms_asn::AsnStopBatchRtpRpt request; // QAsnStopAllRTPRpt begins with the same list
    if (!decode(message, request, kStopFailure)) return;
    std::list<u32> ids;
    for (const AsnInt id : request.lstRequestID) ids.push_back(id.asUnsigned());
    // A list without sessions ends with a warning, before processStopRTPInfo is called.
    if (ids.empty()) return LogProcess::Warn("CRealTimeMonitoringTask::ZarvoTaskCmdRecv No RTP Sessions to stop");
    processStopRTPInfo(ids, replyAddress(message, 0));
}

// The expected status is 0 here and 1 for resuming; setStatus compares it with the one in the
// request.
void CRealTimeMonitoringTask::handleSuspendRTPReq(const ZarvoCmdMSG& message) {
    setStatus(message, 0, CRTPScheduleTask::suspendRTPCollectInfo,
              "Decode Failed in Suspend RTP request CRealTimeMonitoringTask:QAsnSusResRTPReq");
}

void CRealTimeMonitoringTask::handleResumeRTPReq(const ZarvoCmdMSG& message) {
    setStatus(message, 1, CRTPScheduleTask::resumeRTPCollectInfo,
              "Decode Failed in Resume RTP request CRealTimeMonitoringTask:QAsnSusResRTPReq");
}

// If the status in the request doesn't match the command, nothing is changed.
void CRealTimeMonitoringTask::setStatus(const ZarvoCmdMSG& message, int status, void (*set)(const RTPRecordList&),
                                        const char* decodeFailure) {
    QAsnUpdateRTPStatusReq request;
    QAsnUpdateRTPStatusRsp response;
    if (!decode(message, request, decodeFailure)) return;
    // On a mismatch the lookup is skipped too, and the response goes out with its default result.
    if (request.oOperationStatus == status) {
        const u32 sessionId = request.sessionID.asUnsigned();
        // Without records of its own, the sender gets those of all clients with this number, so a
        // command from another sender also works. The flags take effect when the resources are
        // next due.
        const RTPRecordList records =
            CRTPSessionInfo::getInstance().getRTPSessionInfo(sessionId, replyAddress(message, 0));
        set(records);
        // Setting the flags of an empty list does nothing, so checking afterwards is enough to
        // report the unknown session.
        if (records.empty()) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "There is no RTP Session to be suspended or resumed: %u",
                                 sessionId);
            response.response.result = u32{rc::EmptyInput};
        }
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CRealTimeMonitoringTask::handleUpdateRTPSessionInfo(const ZarvoCmdMSG& message) {
    QAsnUpdateRTPReq request;
    QAsnUpdateRTPRsp response;
    // The update runs only if the request was decoded. Otherwise the response carries the same
    // code as a start request that can't be decoded.
    const u32 code = decode(message, request,
                            "Decode Failed in Update RTP Session request "
                            "CRealTimeMonitoringTask:handleUpdateRTPSessionInfo")
                         ? updateRTPSessions(request, replyAddress(message, 0))
                         : u32{rc::EncodeFailed};
    if (code != rc::Ok) CPMSLogger::writeLog({EnLogLevel::Warn, code}, "Failed to update the RTP Ression Info");
    response.errorResponse.errorCode = code;
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CRealTimeMonitoringTask::handleHandShakeRequest(const ZarvoCmdMSG& message) {
    QAsnHandShakeReq request;
    QAsnHandShakeRsp response;
    if (!decode(message, request, "Decode Failed in Handshake RTP request CRealTimeMonitoringTask:ZarvoTaskCmdRecv"))
        return;
    // The set removes repeated numbers, so a session that is listed twice is renewed once and
    // appears at most once among the failed ones.
    std::set<u32> ids;
    for (const QAsnSessionDev& session : request.sessionList) ids.insert(session.sessionID.asUnsigned());
    // Only sessions that are unknown for this client come back. The response doesn't list the
    // renewed ones, so an empty list means that all were known.
    for (const u32 id : CHandShakeInfoMap::getInstance().updateLastHandshakeTime(ids, replyAddress(message, 0)))
        response.failedSessionList.Append().sessionID = id;
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CRealTimeMonitoringTask::handleSessionHandShake(const ZarvoCmdMSG& message) {
    QAsnPMSRtpSessionHandShake request;
    QAsnPMSRtpSessionHandShakeRsp response;
    if (!decode(message, request,
                "Decode Failed in Session Handshake RTP request CRealTimeMonitoringTask:ZarvoTaskCmdRecv"))
        return;
    // The number is echoed whether or not the session is known, since the lookup comes after the
    // response and its outcome isn't reported.
    response.sessionID = request.sessionID;
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
    // No client is passed, so unlike handleHandShakeRequest this renews the session by its number
    // alone.
    CHandShakeInfoMap::getInstance().updateLastHandshakeTimeAndSession(request.sessionID.asUnsigned());
}
