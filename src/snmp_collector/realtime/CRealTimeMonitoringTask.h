#pragma once

#include "common/result_codes.h"
#include "pm_common/command_handlers.h"
#include "snmp_collector/realtime/CRTPCommonFunctions.h"
#include "zarvo_taskmgr/task.h"

// The commands of clients who watch: sessions are started, changed, suspended, resumed, stopped and kept alive.
class CRealTimeMonitoringTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
    static std::span<const CommandHandler<CRealTimeMonitoringTask>> commands();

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

RTPRecord recordOf(const qPMSBase::QAsnPerfResource&, const qPMSBase::QAsnPerfDataIndiGroup&); // of no session yet
RTPRecordList getRTPSessionInfoFromAsn(const qPMSRTP::QAsnStartRTPReq&, const ZarvoCmdMSG& command);
// 0 when one can be watched; the others are left out.
u32 processStartRTPInfo(const RTPRecordList&);

// ---- session_update.cpp

// The request holds all that is to be watched from now on.
u32 updateRTPSessions(const qPMSRTP::QAsnUpdateRTPReq&, const StReceiverIdentity& client);
u32 processStopRTPInfo(const std::list<u32>& sessionIds, const StReceiverIdentity& client);
