#pragma once

#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/device_road.h"

#include <span>

// A round's way to its device and back, the same for polling and for real time: what its packets need to know is asked
// first, then they go out, and the answers are put into the resource's objects. Its packets share it. When the last one
// lets go, the round ends, once, whatever became of them.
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

    // 0: the packets are out. Waits for nothing but the registration of an SNMPv3 device that is there.
    u32 start();

    void fail(u32 result);                  // the round ends without values; a time-out counts before everything else
    void leaveOut() { m_isLeftOut = true; } // it ends, and nobody is told

protected:
    RoundTrip(StBaseRound&, StBaseRes&, DeviceRoad, const char* sender /* for the log */);

    using PacketList = CDataCollectionCommonFunctions::PacketList;
    using StPduRequest = CDataCollectionCommonFunctions::StPduRequest;

    // ---- on the way out
    virtual bool isThere() const = 0; // an SNMPv3 device is registered then, which waits for it
    virtual void startAgain() = 0;    // on a worker: it is there
    virtual StPduRequest request() const = 0;
    virtual u32 createPackets(const StPduRequest&, PacketList&) = 0;
    virtual int send(const Pdu&, const SnmpTarget&, DeviceRoad::Answered) = 0; // 0: it is out

    // ---- on the way back, on an event thread that other devices wait for
    virtual void packetIsBack(int reason, int status, const Pdu&) = 0; // status 0: with values
    virtual void snmpCallback(int reason, const Pdu&, std::span<const std::uint16_t> objects);
    // Binding n was to answer objects[n]. The caller holds the lock of the objects. False: nothing fits.
    virtual bool takeValues(const Pdu&, std::span<const std::uint16_t> objects);
    virtual bool takeValue(const Vb&, StSnmpValue, std::size_t object);
    virtual u32 noMatch() const = 0; // the code for that

    // ---- the end
    virtual bool isRepeated() { return false; } // after a time-out, in place of its end
    virtual void handleReport() = 0;            // every packet was answered
    virtual void reportFailure(u32 result) = 0;
    virtual std::string resId() const = 0;
    virtual bool isStopping() const = 0; // nobody is told any more

    StBaseRound& m_round;
    StBaseRes& m_resource;
    DeviceRoad m_road;
    std::vector<std::uint16_t> m_answered; // objects with a sample of this round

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
