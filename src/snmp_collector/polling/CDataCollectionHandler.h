#pragma once

#include "common/report_records.h"
#include "snmp_collector/polling/CSnmpMsgSchedule.h"

// Converts rounds to packets, answers to samples, and samples to records. All state is in the round, so all threads use
// the same handler.
class CDataCollectionHandler {
public:
    explicit CDataCollectionHandler(CSnmpMsgSchedule& schedule) : m_pMsgSchedule(&schedule) {}
    virtual ~CDataCollectionHandler() = default;

    // ---- StSnmpCallbackData.cpp, on a request worker

    // 0: the packets were sent, and the last answer ends the round. Otherwise it has already ended: rc::DeviceOffline,
    // the device is offline; rc::PreviousUnfinished, it was to be skipped; rc::RequestNotSent, some packets could not
    // be sent.
    virtual u32 handleDataCollectionReq(StReqToSend, CPPSnmp&);

    // ---- completion.cpp and records.cpp: these run on an event thread, so they must not query databases or devices

    // Stores a binding of an answer; `asked` is the position of the object that was requested there. The caller must
    // hold the lock of the round's objects. False: no object has this OID.
    virtual bool updateReceivedVb(StCollectRound&, const Oid&, StSnmpValue, std::size_t asked);
    virtual void handleDataReport(StCollectRound&); // all packets were answered
    virtual void autoMendData(StCollectRound&);     // starts a round for the next missed period
    virtual bool addReportToDB(StCollectRound&);    // true: a counter went backwards
    // Stores a missing record, or answers a test; does nothing for missed periods.
    virtual void reportFailure(StCollectRound&, u32 code);
    virtual void sendReportRecord(StCollectRound&, ReportPtr, bool hasValue);

    // ---- clock_reports.cpp: for groups whose answers contain series of clock measurements

    void handleBITSDataReport(StCollectRound&, int bitsType);

protected:
    CSnmpMsgSchedule* const m_pMsgSchedule;
};
