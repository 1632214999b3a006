#pragma once

#include "snmp_collector/polling/CSnmpMsgSchedule.h"

#include <span>

class CDataCollectionHandler;

// A round on its way: shared by the worker that sends it and by the callbacks of its packets. Whoever lets go last ends
// the round, whatever became of the packets.
class StSnmpCallbackData {
public:
    StSnmpCallbackData(CDataCollectionHandler&, CSnmpMsgSchedule&, StReqToSend);
    ~StSnmpCallbackData();
    StSnmpCallbackData(const StSnmpCallbackData&) = delete;
    StSnmpCallbackData& operator=(const StSnmpCallbackData&) = delete;

    StCollectRound& round() const { return *m_request.pRound; }
    StDeviceReqHolder& device() const { return *m_request.pHolder; }
    const StPollingSettings& settings() const { return m_settings; }

    void fail(u32 result);             // the round ends without values; a time-out counts before everything else
    void leaveOut();                   // it ends without a report
    void pushAgain(bool afterTimeout); // another one takes its place

    // A packet is back, answered or not. Binding n was to answer objects[n].
    void snmpCallback(int reason, const Pdu&, std::span<const std::uint16_t> objects);
    bool isAnswer(int reason, const Pdu&); // false: the round has failed

    int m_bitsType = 0; // a group of clock measurements

private:
    void storeValues(const Pdu&, std::span<const std::uint16_t> objects);
    void end(); // repeats the round, or has it reported
    void forgetSamples();

    CDataCollectionHandler& m_handler;
    CSnmpMsgSchedule& m_schedule;
    const StPollingSettings m_settings;
    const StReqToSend m_request;
    std::vector<std::uint16_t> m_answered; // objects with a sample of this round
    bool m_bReported = false;              // or nobody is to be told
};
