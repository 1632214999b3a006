#pragma once

#include "snmp/session.h"

// Synchronous requests to one device record, whose target holds its communities enciphered.
// An SNMPv3 report gives 0x39000A03 to 0x39000A08; a PDU without bindings is not sent and gives 0.
class ZARVO_API PPSnmp {
public:
    explicit PPSnmp(int& status);             // 0: usable; always written
    int get(Pdu&, const SnmpTarget&);         // 0 also when the agent refuses: see the PDU's error status
    int get_checked(Pdu&, const SnmpTarget&); // this and the following give the agent's error status
    int get_next(Pdu&, const SnmpTarget&);    // 2 at the end of the MIB, in every version
    int set(Pdu&, const SnmpTarget&);
    Snmp& getSnmpObj() { return m_snmp; }
    static std::string error_msg(std::int64_t code) { return Snmp::error_msg(code); }

private:
    Snmp m_snmp;
};
