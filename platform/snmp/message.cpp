#include "snmp/message.h"
#include "snmp/engines.h"

namespace {

constexpr std::size_t maxSize = 12288;

// Readers don't count the bindings with which every SNMPv2 and SNMPv3 notification begins.
void dropNotificationHeader(Pdu& pdu) {
    static const Oid header[] = {Oid("1.3.6.1.2.1.1.3.0"), Oid("1.3.6.1.6.3.1.1.4.1.0")}; // sysUpTime, snmpTrapOID
    if (pdu.get_type() != Pdu::Trap && pdu.get_type() != Pdu::Inform) return;
    for (const Oid& oid : header)
        if (pdu.get_vb(0).get_oid() == oid) pdu.delete_vb(0);
}

} // namespace

int SnmpMessage::load(std::string_view bytes) {
    m_bytes.clear();
    if (bytes.size() > maxSize || !snmp::readEnvelope(bytes)) return -1;
    m_bytes = bytes;
    return 0;
}

bool SnmpMessage::is_v3_msg() const {
    const auto envelope = snmp::readEnvelope(m_bytes);
    return envelope && envelope->version == version3;
}

int SnmpMessage::unload(Pdu& pdu, OctetStr& community, snmp_version& version) const {
    pdu = {};
    const auto envelope = snmp::readEnvelope(m_bytes);
    if (!envelope || envelope->version == version3 || !snmp::decode(m_bytes, pdu)) return -1;
    community = envelope->community;
    version = static_cast<snmp_version>(envelope->version);
    dropNotificationHeader(pdu);
    return 0;
}

int SnmpMessage::unloadv3(Pdu& pdu, OctetStr& engineId, OctetStr& user) const {
    pdu = {};
    const auto envelope = snmp::readEnvelope(m_bytes);
    if (!envelope || envelope->version != version3) return -1;
    engineId = envelope->engineId;
    user = envelope->user;
    for (const auto& [address, keys] : snmp::Engines::instance().users(engineId, user))
        if (snmp::decode(m_bytes, pdu, *keys, false)) { // it is not known which of these devices sent it
            dropNotificationHeader(pdu);
            return 0;
        }
    return -1;
}
