#pragma once

#include "snmp/target.h"
#include <chrono>
#include <functional>
#include <memory>
#include <optional>

namespace snmp {
inline constexpr int Ok = 0, Failed = -1, Timeout = -5, Answered = -6, NoTarget = -12;
}

// One UDP socket for many devices. All functions are thread-safe.
class ZARVO_API Snmp {
public:
    explicit Snmp(int& status, std::uint16_t port = 0); // 0: usable. Port 0: any free port
    virtual ~Snmp();                                    // requests in flight end without a callback
    Snmp(const Snmp&) = delete;
    Snmp& operator=(const Snmp&) = delete;

    // Reason Answered: the agent's answer, whose error status may be set, or an SNMPv3 report (type 0xA8). Timeout, or
    // Failed if the engine that was discovered for an SNMPv3 device has no such user: the request.
    using Callback = std::function<void(int reason, Snmp&, const Pdu&, const SnmpTarget&)>;

    // 0: accepted. Exactly one callback follows, possibly before this returns. Otherwise there is no callback.
    int get(const Pdu&, const SnmpTarget&, Callback);

    // These functions wait; the answer replaces the PDU. Callbacks of the session may run in them in the meantime.
    int get(Pdu&, const SnmpTarget&);
    int get_next(Pdu&, const SnmpTarget&);
    int set(Pdu&, const SnmpTarget&);

    // Waits for the next answer or time-out, runs the callbacks without holding a lock, and returns their number. With
    // a limit, it also waits when idle; without one, it returns immediately if nothing is in flight.
    int SNMPProcessEvents(std::optional<std::chrono::milliseconds> limit = {});
    void stopEvents(); // makes SNMPProcessEvents return immediately, so that its threads can end

    static std::string error_msg(std::int64_t code); // results and agents' statuses; never empty

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
using EventListHolder = Snmp;

// While it exists, messages from its thread are collected and sent with few system calls. If the thread waits for an
// answer, they are sent first. A thread can only have one such object at a time.
class ZARVO_API SnmpSendsTogether {
public:
    SnmpSendsTogether();
    ~SnmpSendsTogether();
    SnmpSendsTogether(const SnmpSendsTogether&) = delete;
};
