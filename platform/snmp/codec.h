#pragma once

#include "snmp/values.h"
#include <memory>
#include <optional>

// Messages to PDUs and back, with the SNMPv3 security in between.
namespace snmp {

inline constexpr std::size_t maxSent = 65507, maxReceived = 65536; // bytes of a message

// What stands around a PDU. The views belong to the caller, or point into the message that was read.
struct Envelope {
    int version = 1;                 // as in snmp_version
    std::int32_t id = 0;             // request id; SNMPv3: message id, too
    std::string_view community;      // v1, v2c
    std::string_view engineId, user; // SNMPv3: the engine that the message's time and keys belong to
    int level = 0;                   // SNMPv3: 1 none, 2 authentication, 3 and privacy
};

// Reads the envelope and nothing else; none when the message is damaged or not SNMP.
ZARVO_API std::optional<Envelope> readEnvelope(std::string_view message);

namespace ber {
class Writer;
}
// The PDU alone; false when a binding has no valid OID or value. GET and GETNEXT carry no values.
bool write(ber::Writer&, std::int32_t id, int type, const Pdu&);

// For v1 and v2c. The message is empty when a binding has no valid OID or value. GET and GETNEXT carry no values.
ZARVO_API std::string encode(const Envelope&, int type, const Pdu&);
ZARVO_API bool decode(std::string_view message, Pdu&);

// The boots and time of a remote engine, as its last authentic message told them.
struct EngineClock {
    unsigned boots = 0, time = 0, authentic = 0;
    std::int64_t heard = 0;
};
void forget(EngineClock&);

// A user's keys at one engine. The codec alone looks inside.
struct V3User;
std::shared_ptr<V3User> makeUser(std::shared_ptr<EngineClock>, std::string_view engineId, std::string_view name,
                                 int authProtocol = 1, const OctetStr& authPassword = {}, int privProtocol = 1,
                                 const OctetStr& privPassword = {}); // null: refused
int securityLevel(const V3User&);                                    // what its keys give
std::string_view engineId(const V3User&);
std::shared_ptr<EngineClock> clockOf(const V3User&);

// For SNMPv3. The PDU's level must be one that the keys give; 0: all of it.
std::string encode(const Envelope&, int type, const Pdu&, V3User&);
// The request id; none: damaged, not authentic. The clock learns from messages of its own engine alone.
std::optional<std::int32_t> decode(std::string message, Pdu&, V3User&, bool isItsOwn = true);

// What an SNMPv3 report complains about: the usmStats counter that it carries, 1 to 6; 0: another one.
enum UsmReport { UnsupportedLevel = 1, NotInTimeWindow, UnknownUser, UnknownEngine, WrongDigest, DecryptionError };
int usmReport(const Pdu&);

} // namespace snmp
