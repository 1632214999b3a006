#pragma once

#include "snmp/target.h"

// A message as it came from the network, most often a trap.
class ZARVO_API SnmpMessage {
public:
    int load(std::string_view bytes); // 0; -1: empty, above 12288 bytes, or no SNMP message
    bool is_v3_msg() const;

    // 0, or -1 and the PDU is empty. Of a notification's bindings the first two, sysUpTime.0 and snmpTrapOID.0, are
    // left out: receivers read the others by position.
    int unload(Pdu&, OctetStr& community, snmp_version&) const;   // v1, v2c
    int unloadv3(Pdu&, OctetStr& engineId, OctetStr& user) const; // with the keys of the engine and user it names

private:
    OctetStr m_bytes;
};
