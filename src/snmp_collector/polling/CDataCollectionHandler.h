#pragma once

#include "common/report_records.h"
#include "snmp_collector/polling/CSnmpMsgSchedule.h"

// Turns a round into packets, its answers into samples, and the samples into a record. What belongs to a round stands
// in the round, so one handler serves all threads.
class CDataCollectionHandler {
public:
    explicit CDataCollectionHandler(CSnmpMsgSchedule& schedule) : m_pMsgSchedule(&schedule) {}
    virtual ~CDataCollectionHandler() = default;

    // ---- StSnmpCallbackData.cpp, on a request worker

    // 0: the packets are out, and the last one back ends the round. Else it has ended: 0x39000020, the device is
    // offline; 0x4007007C, it was to be left out; 0x39000211, not everything could be sent.
    virtual u32 handleDataCollectionReq(StReqToSend, CPPSnmp&);

    // ---- completion.cpp and records.cpp, on an event thread that other devices wait for: no queries, no device reads

    // Takes one binding of an answer; `asked` is the place of the object that was asked for at its place. The caller
    // holds the lock of the round's objects. False: no object has this OID.
    virtual bool updateReceivedVb(StCollectRound&, const Oid&, StSnmpValue, std::size_t asked);
    virtual void handleDataReport(StCollectRound&);        // every packet was answered
    virtual void autoMendData(StCollectRound&);            // pushes a round for the next missed period
    virtual bool addReportToDB(StCollectRound&);           // true: a counter went backwards
    virtual void reportFailure(StCollectRound&, u32 code); // missing record, answer to a test; mending: nothing
    virtual void sendReportRecord(StCollectRound&, ReportPtr, bool hasValue);

    // ---- clock_reports.cpp: groups whose answers hold series of clock measurements

    void handleBITSDataReport(StCollectRound&, int bitsType);

protected:
    CSnmpMsgSchedule* const m_pMsgSchedule;
};
