/*
 * Plays the engine's side of SNMPv3 for each simulated address. A client first learns the engine
 * ID from one report, then the clock from another if its boots are wrong, and only then gets
 * values. Devices are created by their first request and kept. Both users of a device share its
 * clock, so setting it affects whatever is encoded next.
 */
#include "snmp_v3_devices.h"

#include "snmp_devices.h"

namespace {

constexpr snmp::EngineClock running{.boots = 1, .authentic = 1};

Pdu report(snmp::UsmReport complaint, int level) {
    Pdu pdu;
    pdu += Vb(Oid("1.3.6.1.6.3.15.1.1." + std::to_string(complaint) + ".0"), Gauge32{1});
    pdu.set_security_level(level);
    return pdu;
}

} // namespace

V3Devices::Device& V3Devices::at(std::uint32_t address) {
    Device& device = m_devices[address];
    // A missing clock marks an entry that operator[] has just added. The users are made only this
    // once.
    if (!device.clock) {
        const std::string engineId = std::string("\x80\0\x1f\x88\x01", 5) + // by IPv4 address
                                     std::string(reinterpret_cast<const char*>(&address), sizeof address);
        const auto& [name, authentication, authPassword, privacy, privPassword] = SimulatedDevices::user;
        device.clock = std::make_shared<snmp::EngineClock>();
        device.unnamed = snmp::makeUser(device.clock, engineId, "");
        device.user = snmp::makeUser(device.clock, engineId, name, authentication, authPassword, privacy, privPassword);
    }
    return device;
}

std::string V3Devices::answerTo(std::string_view message, std::uint32_t address) {
    const auto envelope = snmp::readEnvelope(message);
    if (!envelope || envelope->version != 3) return {};
    Device& device = at(address);
    const snmp::Envelope back{.version = 3, .id = envelope->id};
    // The client has no keys for this engine yet, so the report goes out under the unnamed user.
    if (envelope->engineId != snmp::engineId(*device.user)) {
        *device.clock = running;
        return snmp::encode(back, Pdu::Report, report(snmp::UnknownEngine, 1), *device.unnamed);
    }
    *device.clock = {}; // decoding sets it to the message's time
    Pdu pdu;
    if (!snmp::decode(std::string(message), pdu, *device.user)) return {};
    // Only the boots are compared here, not the time. The clock is then restored, because both
    // possible replies are encoded with it.
    const bool timely = device.clock->boots == running.boots;
    *device.clock = running;
    if (!timely) return snmp::encode(back, Pdu::Report, report(snmp::NotInTimeWindow, 2), *device.user);
    Pdu answer;
    for (const Vb& vb : pdu) answer += Vb(vb.get_oid(), Gauge32{1});
    answer.set_security_level(envelope->level);
    return snmp::encode(back, Pdu::Response, answer, *device.user);
}
