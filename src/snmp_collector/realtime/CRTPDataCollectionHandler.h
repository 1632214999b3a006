#pragma once

#include "snmp_collector/indicators/indicator_values.h"
#include "snmp_collector/polling/CPPSnmp.h"
#include "snmp_collector/realtime/CSnmpRTPMsgSchedule.h"

#include <condition_variable>
#include <mutex>

// A worker's session, with a limited number of packets in flight.
class StRTPSession {
public:
    explicit StRTPSession(u32 packets) : m_snmpMaxProcessNum(packets) {}

    // A round that is larger than the window is sent alone. Packets that silent devices keep for a long time don't
    // block others.
    void waitForPlace(u32 packets);
    u32 packetSent(); // returns the window in which it is counted
    void packetIsBack(u32 window);

private:
    const u32 m_snmpMaxProcessNum;
    std::mutex m_lock;
    std::condition_variable_any m_returned;
    u32 m_msgCounter = 0, m_window = 0;

public:
    int status = 0;
    CPPSnmp snmp{status}; // must be last, because its callbacks use the other members
};

// Converts rounds to packets, and answers to reports for the client.
namespace CRTPDataCollectionHandler {

void handleRTPReq(CSnmpRTPMsgSchedule::Request, StRTPSession&); // waits until it can send, but not for the answer

void handleRTPReport(StRTPCollectRound&);     // all packets were answered
void handle1SecRTPReport(StRTPCollectRound&); // the same, with a sample for each second

} // namespace CRTPDataCollectionHandler

// The value for clients, limited to the indicator's range. For devices of type QLT5400 it may exceed 100 %.
std::string fillComputedIndiValueInAsn(const IndicatorResult&, const StructIndicatorInfo&, bool isQLT5400);
