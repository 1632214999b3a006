#pragma once

#include "messages/qpmsrtp.h"
#include "pm_common/messages.h"
#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <map>
#include <mutex>

// Requests whose client expects one answer: the reports of all resources are put together, then the session ends.
class CIPCommonRTPResponseHandler {
public:
    static CIPCommonRTPResponseHandler& getInstance();

    void
    insertReqObjIntoRespHandlerMap(const RTPRecordList&); // the records of one session; an earlier one is forgotten
    void updtDataRptIntoRespHandlerMap(const qPMSRTP::QAsnRTPDataRpt&, const StReceiverIdentity&);
    void deleteReqObjFromRespHandlerMap(const StRTPClientKey&); // stopped before all reports were there

private:
    struct Collected {
        RTPRecordList records;
        std::size_t received = 0; // reports
        qPMSRTP::QAsnRTPDataRpt merged;
    };
    std::mutex m_lock;
    std::map<StRTPClientKey, Collected> m_sessions; // clients choose their numbers by themselves
};
