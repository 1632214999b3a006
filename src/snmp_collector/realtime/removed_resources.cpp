/*
 * Ends the real-time sessions of deleted devices or resources. Both entry points gather the
 * matching records from the session registry into one list and pass it to stop(). That informs the
 * clients first, then answers those that wait for a combined result, and deletes the collect tasks
 * last.
 */
#include "snmp_collector/realtime/removed_resources.h"

#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"

namespace {

// Sends one report to each client, with its sessions in order.
void sendMsgToClientToStopRTP(const RTPRecordList& records, u32 clientCommand) {
    // Three records of one client, two in session 7 and one in session 9, become one report with
    // two session entries, the first of which lists two resources.
    std::map<StRTPClientKey, std::map<u32, std::list<std::string>>> removed; // by client and session
    for (const RTPRecord& record : records)
        removed[{0, record->oClient}][record->nRequestId].push_back(record->strResID);
    for (const auto& [client, sessions] : removed) {
        qPMSRTP::QAsnRTPResDelRpt report;
        for (const auto& [sessionId, resIds] : sessions) {
            auto& session = report.sessionDelList.Append();
            session.sessionID = sessionId;
            for (const std::string& resId : resIds) session.resList.Append().strFDN = AsnOcts(resId);
        }
        StReceiverIdentity to = client.oClient;
        to.cmdCode = clientCommand;
        to.cmdHandle = 0; // the report is for the client, not for the request that started one of the sessions
        // A failed send is logged and the loop goes on, so the other clients still get their
        // report and polling is stopped in any case.
        if (CPMSCommonFunctions::sendExternalReqMsg(
                report, to, {.procId = kSnmpCollectorProcess, .taskMgrId = kCommandTaskMgr}) != 0)
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Send NE Delete Notification to Client Failed for RTP");
    }
}

void stop(const RTPRecordList& records, u32 clientCommand) {
    // Without records there is nobody to inform and nothing to delete, for example if no client
    // watched the removed devices.
    if (records.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "There is no RTP Session to be stopped for Migrated device");
        return;
    }
    sendMsgToClientToStopRTP(records, clientCommand); // before the values stop
    // Clients that expect a single answer for several resources still get it.
    for (const RTPRecord& record : records)
        if (record->uClientKind != EnClientKind::Session)
            CRTPCommonFunctions::processErrorRTPData(*record, CollectClock::instance().now(), rc::MissingRecord);
    CRTPScheduleTask::deleteRTPCollectInfo(records);
}

} // namespace

void handleStopRTPSessionForNERemoval(const std::list<u32>& neIds, u32 clientCommand) {
    RTPRecordList records;
    for (const u32 neId : neIds)
        records.splice(records.end(), CRTPSessionInfo::getInstance().getRTPSessionInfoByDevId(neId));
    stop(records, clientCommand);
}

void stopRTPsessionforResDeletion(const std::list<std::string>& resIds, u32 clientCommand) {
    RTPRecordList records;
    for (const std::string& resId : resIds)
        records.splice(records.end(), CRTPSessionInfo::getInstance().getRTPSessionInfoByResId(resId));
    stop(records, clientCommand);
}
