#pragma once

#include "snmp/target.h"
#include <chrono>
#include <functional>
#include <memory>
#include <optional>

namespace snmp {
inline constexpr int Ok = 0, Failed = -1, Timeout = -5, Answered = -6, NoTarget = -12;
}

// One UDP socket for many devices. Every call may come from any thread.
class ZARVO_API Snmp {
public:
    explicit Snmp(int& status, std::uint16_t port = 0); // 0: usable. Port 0: any free one
    virtual ~Snmp();                                    // requests in flight end without a callback
    Snmp(const Snmp&) = delete;
    Snmp& operator=(const Snmp&) = delete;

    // Reason Answered: the agent's answer, whose error status may be set, or an SNMPv3 report (type 0xA8).
    // Timeout, or Failed when the engine that an SNMPv3 device turned out to have knows no such user: the request.
    using Callback = std::function<void(int reason, Snmp&, const Pdu&, const SnmpTarget&)>;

    // 0: accepted, and exactly one callback follows, perhaps before this returns; else none does.
    int get(const Pdu&, const SnmpTarget&, Callback);

    // These wait; the answer replaces the PDU. While they wait, callbacks of the session may run in them.
    int get(Pdu&, const SnmpTarget&);
    int get_next(Pdu&, const SnmpTarget&);
    int set(Pdu&, const SnmpTarget&);

    // Waits for the next answer or expiry, runs the callbacks with no lock held, gives their number. With a limit it
    // waits also when idle; without one it returns at once when nothing is in flight.
    int SNMPProcessEvents(std::optional<std::chrono::milliseconds> limit = {});
    void stopEvents(); // from now on it returns at once, so that its threads can end

    static std::string error_msg(std::int64_t code); // results and agents' statuses; never empty

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
using EventListHolder = Snmp;

// While it lives, what its thread sends is gathered and leaves in few system calls; a request that the thread waits for
// leaves at once. One at a time.
class ZARVO_API SnmpSendsTogether {
public:
    SnmpSendsTogether();
    ~SnmpSendsTogether();
    SnmpSendsTogether(const SnmpSendsTogether&) = delete;
};
