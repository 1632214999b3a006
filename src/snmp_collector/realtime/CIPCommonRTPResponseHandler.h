#pragma once

#include "messages/qpmsrtp.h"
#include "pm_common/messages.h"
#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <map>
#include <mutex>

// For requests whose client expects a single answer: collects the reports of all resources, and then ends the session.
class CIPCommonRTPResponseHandler {
public:
    static CIPCommonRTPResponseHandler& getInstance();

    void insertReqObjIntoRespHandlerMap(const RTPRecordList&); // the records of a session; replaces earlier ones
    void updtDataRptIntoRespHandlerMap(const qPMSRTP::QAsnRTPDataRpt&, const StReceiverIdentity&);
    // For sessions that are stopped before all reports have arrived.
    void deleteReqObjFromRespHandlerMap(const StRTPClientKey&);

private:
    struct Collected {
        RTPRecordList records;
        std::size_t received = 0; // number of reports
        qPMSRTP::QAsnRTPDataRpt merged;
    };
    std::mutex m_lock;
    std::map<StRTPClientKey, Collected> m_sessions; // clients choose their own numbers
};
