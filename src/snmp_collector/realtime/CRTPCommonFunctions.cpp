/*
 * Builds the reports of real-time monitoring and chooses their way to the client. An entry from
 * addResData can be completed by its caller, while processErrorRTPData makes a whole report from
 * an error code. sendRTPreport then sends directly to a session client, or passes the report to
 * CIPCommonRTPResponseHandler, which merges it into the single answer. New tasks reach the
 * schedule as an internal message.
 */
#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/texts.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/realtime/CIPCommonRTPResponseHandler.h"

namespace CRTPCommonFunctions {
namespace {

// std::tm counts years from 1900 and months from 0, so tm_year 124 and tm_mon 0 become 2024 and 1.
qcommon::QAsnDateTimeType brokenDown(refl::CDateTime time) {
    const std::tm tm = time.As_tm();
    return {{}, tm.tm_year + 1900, tm.tm_mon + 1, tm.tm_mday, tm.tm_hour, tm.tm_min, tm.tm_sec};
}

} // namespace

void sendMsgtoRTPSchedulingTask(RTPTaskList tasks) {
    // CRTPScheduleTask::ZarvoTaskCmdResp takes the object out as an RTPTaskList, so both sides
    // must use the same type.
    if (!sendInternalObject(std::make_shared<RTPTaskList>(std::move(tasks)), kRtpSchedule, cmd::StartRTP,
                            kScheduleTaskMgr))
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "CRTPCommonFunctions::sendMsgtoRTPSchedulingTask Failed to send message");
}

// A proxy collector counts as reachable whatever its status is.
bool isReachable(const StDeviceInfo& device) { return device.ucDevStatus || device.bIsProxyCollector; }

qPMSRTP::QAsnResData& addResData(qPMSRTP::QAsnRTPDataRpt& report, const StRTPReqInfo& record, refl::CDateTime time,
                                 u32 code) {
    report.sessionID = record.nRequestId;
    auto& entry = report.resDataList.Append();
    entry.resourceID.strFDN = AsnOcts(record.strResID);
    entry.resourceID.strMOC = AsnOcts(CResourceCommonFunc::getMOCFromResID(record.strResID));
    entry.resourceID.neID = record.uNeID;
    entry.indiGrpID = record.ulIndiGroupID;
    entry.period = record.ulPeriod;
    entry.errorResponse.errorCode = code;
    entry.dataCollectionTime = brokenDown(time);
    return entry;
}

void sendRTPreport(StRTPReqInfo& record, const qPMSRTP::QAsnRTPDataRpt& report) {
    StReceiverIdentity client = record.oClient;
    if (record.uClientKind == EnClientKind::Session) {
        client.cmdCode = cmd::RTPData;
        if (CPMSCommonFunctions::sendExternalReqMsg(report, client,
                                                    {.procId = kSnmpCollectorProcess, .taskMgrId = kRtpSchedule}) != 0)
            CPMSLogger::writeLog({EnLogLevel::Info}, "Send Test Result to sever failed.");
        return;
    }
    // If a late answer and a timeout meet, the exchange lets only one of them through, so a record
    // adds at most one report to the count of the single answer. The mark also makes the schedule
    // drop the record when it is next due.
    if (record.bStopMark.exchange(true)) return; // it has already got its only report
    client.cmdCode = record.uClientKind == EnClientKind::IPCommon ? cmd::IPCommonData : cmd::IPCommonBatchData;
    CIPCommonRTPResponseHandler::getInstance().updtDataRptIntoRespHandlerMap(report, client);
}

void processErrorRTPData(StRTPReqInfo& record, refl::CDateTime time, u32 code) {
    qPMSRTP::QAsnRTPDataRpt report;
    addResData(report, record, time, code);
    sendRTPreport(record, report);
}

} // namespace CRTPCommonFunctions
