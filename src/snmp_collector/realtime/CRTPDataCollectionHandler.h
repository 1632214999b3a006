#pragma once

#include "snmp_collector/indicators/indicator_values.h"
#include "snmp_collector/polling/CPPSnmp.h"
#include "snmp_collector/realtime/CSnmpRTPMsgSchedule.h"

#include <condition_variable>
#include <mutex>

// A worker's session. At most so many packets are on their way from it at a time.
class StRTPSession {
public:
    explicit StRTPSession(u32 packets) : m_snmpMaxProcessNum(packets) {}

    // A round that is larger than the window goes alone. Packets that silent devices keep for long hold up nobody.
    void waitForPlace(u32 packets);
    u32 packetSent(); // the window that it is counted in
    void packetIsBack(u32 window);

private:
    const u32 m_snmpMaxProcessNum;
    std::mutex m_lock;
    std::condition_variable_any m_returned;
    u32 m_msgCounter = 0, m_window = 0;

public:
    int status = 0;
    CPPSnmp snmp{status}; // last: its callbacks use the rest
};

// Turns a round into packets, and its answers into a report for the client.
namespace CRTPDataCollectionHandler {

void handleRTPReq(CSnmpRTPMsgSchedule::Request, StRTPSession&); // waits for a place, not for the answer

void handleRTPReport(StRTPCollectRound&);     // every packet was answered
void handle1SecRTPReport(StRTPCollectRound&); // likewise, with a sample for each second

} // namespace CRTPDataCollectionHandler

// As clients get it, within the indicator's limits. Devices of type QLT5400 may use more than 100 %.
std::string fillComputedIndiValueInAsn(const IndicatorResult&, const StructIndicatorInfo&, bool isQLT5400);
