/*
 * Declares the steps through which a scheduled round is sent, received and finished. They are
 * private overrides, so they are called through RoundTrip, in the order that it determines.
 */
#pragma once

#include "snmp_collector/polling/CSnmpMsgSchedule.h"
#include "snmp_collector/polling/round_trip.h"

class CDataCollectionHandler;

// A scheduled round in progress.
class StSnmpCallbackData : public RoundTrip {
public:
    StSnmpCallbackData(CDataCollectionHandler&, CSnmpMsgSchedule&, CPPSnmp&, StReqToSend, DevicePtr);

private:
    StCollectRound& round() const { return *m_request.pRound; }
    StDeviceReqHolder& device() const { return *m_request.pHolder; }
    void pushAgain(bool afterTimeout); // replaces it with another round
    void forgetSamples();

    bool isThere() const override;
    void startAgain() override;
    StPduRequest request() const override;
    u32 createPackets(const StPduRequest&, PacketList&) override;
    int send(const Pdu&, const SnmpTarget&, DeviceRoad::Answered) override;

    void packetIsBack(int reason, int status, const Pdu&) override;
    bool takeValues(const Pdu&, std::span<const std::uint16_t> objects) override;
    bool takeValue(const Vb&, StSnmpValue, std::size_t object) override;
    u32 noMatch() const override;

    bool isRepeated() override;
    void handleReport() override;
    void reportFailure(u32 result) override;
    std::string resId() const override { return m_collection->oPMRes.strResID; }
    bool isStopping() const override { return m_schedule.isStopped(); }

    // The handler, the schedule and the session are borrowed and must outlive the round trip.
    CDataCollectionHandler& m_handler;
    CSnmpMsgSchedule& m_schedule;
    CPPSnmp& m_session;
    // Holds the round to which the base class has references. It must be declared before the next
    // two members, whose initial values are read from it.
    const StReqToSend m_request;
    // Kept from start to end, so the packets, the log and the report use the same collection
    // record.
    const CollectionPtr m_collection;
    const int m_bitsType; // not 0 for groups of clock measurements
};
