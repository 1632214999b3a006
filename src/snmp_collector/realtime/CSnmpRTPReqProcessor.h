#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/realtime/CRTPDataCollectionHandler.h"
#include "snmp_collector/realtime/CSnmpRTPMsgSchedule.h"

// The request workers of real-time monitoring. Each has its own session.
class CSnmpRTPReqProcessor : public LF_ThreadPool {
public:
    explicit CSnmpRTPReqProcessor(CSnmpRTPMsgSchedule& queue) : m_pSnmpRTPMsgSchedule(queue) {}
    ~CSnmpRTPReqProcessor() override;

private:
    int svc() override;

    CSnmpRTPMsgSchedule& m_pSnmpRTPMsgSchedule;
};
