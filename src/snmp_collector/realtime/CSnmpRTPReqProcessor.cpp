/*
 * Workers take turns as leader: the leader waits for requests, hands over the leadership and then
 * sends them, so a slow send doesn't keep the others from the queue. The destructor stops the
 * queue before wait(), because a leader may still be blocked there.
 */
#include "snmp_collector/realtime/CSnmpRTPReqProcessor.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/settings.h"

CSnmpRTPReqProcessor::~CSnmpRTPReqProcessor() {
    m_pSnmpRTPMsgSchedule.stop();
    wait();
}

int CSnmpRTPReqProcessor::svc() {
    StRTPSession session(static_cast<u32>(setting("SNMP_MAX_PROCESS_COUNT")));
    if (session.status != 0) {
        CPMSLogger::writeLog(
            {EnLogLevel::Error, static_cast<unsigned long>(session.status)},
            "Error in CSnmpRTPReqProcessor::svc,getting Snmp Engine or TargetSNMP++ Session Create Fail");
        return 0;
    }
    while (become_leader()) {
        std::vector<CSnmpRTPMsgSchedule::Request> requests = m_pSnmpRTPMsgSchedule.getReqFromQueue();
        elect_new_leader();
        // The leadership was passed on before this check, so the next worker also finds the
        // stopped queue and ends.
        if (requests.empty()) break;
        for (auto& request : requests) try {
                CRTPDataCollectionHandler::handleRTPReq(std::move(request), session);
            } catch (const std::exception& e) {
                CPMSLogger::writeLog({EnLogLevel::Warn}, "Catch One exception in snmp message process: %s", e.what());
            }
    }
    return 0;
}
