#pragma once

#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/device_road.h"

#include <span>

// Sends a round to its device and handles the answers, both for polling and for real time. Information that the packets
// need is read first. The answers are stored in the resource's objects. The packets share this object; when the last
// one releases it, the round ends, exactly once, whatever the result.
class RoundTrip : public std::enable_shared_from_this<RoundTrip> {
public:
    template <class Trip, class... Arguments> static std::shared_ptr<Trip> make(Arguments&&... arguments) {
        return {new Trip(std::forward<Arguments>(arguments)...), [](Trip* trip) {
                    trip->finish();
                    delete trip;
                }};
    }
    virtual ~RoundTrip() = default;
    RoundTrip(const RoundTrip&) = delete;
    RoundTrip& operator=(const RoundTrip&) = delete;

    // 0: the packets were sent. Only waits for the registration of an SNMPv3 device that is reachable.
    u32 start();

    void fail(u32 result); // the round ends without values; a time-out takes precedence over other results
    void leaveOut() { m_isLeftOut = true; } // the round ends without a report

protected:
    RoundTrip(StBaseRound&, StBaseRes&, DeviceRoad, const char* sender /* for the log */);

    using PacketList = CDataCollectionCommonFunctions::PacketList;
    using StPduRequest = CDataCollectionCommonFunctions::StPduRequest;

    // ---- sending
    virtual bool isThere() const = 0; // whether an SNMPv3 device responds; registering it waits for its answer
    virtual void startAgain() = 0;    // runs on a worker: the device is reachable
    virtual StPduRequest request() const = 0;
    virtual u32 createPackets(const StPduRequest&, PacketList&) = 0;
    virtual int send(const Pdu&, const SnmpTarget&, DeviceRoad::Answered) = 0; // 0: sent

    // ---- receiving, on an event thread that other devices wait for
    virtual void packetIsBack(int reason, int status, const Pdu&) = 0; // status 0: it has values
    virtual void snmpCallback(int reason, const Pdu&, std::span<const std::uint16_t> objects);
    // Binding n is the answer to objects[n]. The caller must hold the lock of the objects. False: nothing matches.
    virtual bool takeValues(const Pdu&, std::span<const std::uint16_t> objects);
    virtual bool takeValue(const Vb&, StSnmpValue, std::size_t object);
    virtual u32 noMatch() const = 0; // the result code in this case

    // ---- the end
    virtual bool isRepeated() { return false; } // after a time-out, instead of ending
    virtual void handleReport() = 0;            // all packets were answered
    virtual void reportFailure(u32 result) = 0;
    virtual std::string resId() const = 0;
    virtual bool isStopping() const = 0; // reports are no longer sent

    StBaseRound& m_round;
    StBaseRes& m_resource;
    DeviceRoad m_road;
    std::vector<std::uint16_t> m_answered; // objects that got a sample in this round

private:
    u32 get(const Pdu&, const SnmpTarget&, DeviceRoad::Answered);
    u32 findDevice();
    u32 sendPackets(const StPduRequest&);
    bool isAnswer(int reason, const Pdu&); // false: the round has failed
    void finish();
    void end();

    const char* const m_sender;
    std::atomic<bool> m_isLeftOut = false;
};
