#pragma once

#include "snmp/session.h"

// Synchronous requests to a device, whose target contains encrypted communities. An SNMPv3 report returns 0x39000A03 to
// 0x39000A08. A PDU without bindings is not sent, and 0 is returned.
class ZARVO_API PPSnmp {
public:
    explicit PPSnmp(int& status);             // 0: usable; always set
    int get(Pdu&, const SnmpTarget&);         // also 0 if the agent refuses: check the PDU's error status
    int get_checked(Pdu&, const SnmpTarget&); // this and the next functions return the agent's error status
    int get_next(Pdu&, const SnmpTarget&);    // 2 at the end of the MIB, in every version
    int set(Pdu&, const SnmpTarget&);
    Snmp& getSnmpObj() { return m_snmp; }
    static std::string error_msg(std::int64_t code) { return Snmp::error_msg(code); }

private:
    Snmp m_snmp;
};
