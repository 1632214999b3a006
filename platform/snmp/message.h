#pragma once

#include "snmp/target.h"

// A message as received from the network, usually a trap.
class ZARVO_API SnmpMessage {
public:
    int load(std::string_view bytes); // 0; -1: empty, longer than 12288 bytes, or not an SNMP message
    bool is_v3_msg() const;

    // Returns 0, or -1 and an empty PDU. The first two bindings of a notification, sysUpTime.0 and snmpTrapOID.0, are
    // removed, because receivers access the others by position.
    int unload(Pdu&, OctetStr& community, snmp_version&) const;   // v1, v2c
    int unloadv3(Pdu&, OctetStr& engineId, OctetStr& user) const; // uses the keys of the engine and user in the message

private:
    OctetStr m_bytes;
};
