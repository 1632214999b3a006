#pragma once

#include "common/result_codes.h"
#include "pm_common/command_handlers.h"
#include "snmp_collector/realtime/CRTPCommonFunctions.h"
#include "zarvo_taskmgr/task.h"

// Handles the commands of real-time clients, which start, change, suspend, resume, stop and keep alive sessions.
class CRealTimeMonitoringTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
    static std::span<const CommandHandler<CRealTimeMonitoringTask>> commands();
    static u32 laneOf(const ZarvoCmdMSG&); // only commands for the same session are handled in order
    static std::vector<ZarvoCmdMSG> divide(const ZarvoCmdMSG&); // if it contains a list of sessions

private:
    void handleStartRTPRequest(const ZarvoCmdMSG&);
    void handleStopRTPRequest(const ZarvoCmdMSG&);
    void handleStopAllRTPReq(const ZarvoCmdMSG&);
    void handleSuspendRTPReq(const ZarvoCmdMSG&);
    void handleResumeRTPReq(const ZarvoCmdMSG&);
    void setStatus(const ZarvoCmdMSG&, int status, void (*set)(const RTPRecordList&), const char* decodeFailure);
    void handleUpdateRTPSessionInfo(const ZarvoCmdMSG&);
    void handleHandShakeRequest(const ZarvoCmdMSG&);
    void handleSessionHandShake(const ZarvoCmdMSG&);
};

// ---- session_start.cpp

// Doesn't belong to a session yet.
RTPRecord recordOf(const qPMSBase::QAsnPerfResource&, const qPMSBase::QAsnPerfDataIndiGroup&);
RTPRecordList getRTPSessionInfoFromAsn(const qPMSRTP::QAsnStartRTPReq&, const ZarvoCmdMSG& command);
// Returns 0 if at least one can be watched; the others are skipped.
u32 processStartRTPInfo(const RTPRecordList&);

// ---- session_update.cpp

// The request contains everything that is to be watched from now on.
u32 updateRTPSessions(const qPMSRTP::QAsnUpdateRTPReq&, const StReceiverIdentity& client);
u32 processStopRTPInfo(const std::list<u32>& sessionIds, const StReceiverIdentity& client);
