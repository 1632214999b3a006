#pragma once

#include "snmp/values.h"
#include <memory>
#include <optional>

// Converts messages to PDUs and back, including SNMPv3 security.
namespace snmp {

inline constexpr std::size_t maxSent = 65507, maxReceived = 65536; // bytes of a message

// The envelope of a PDU. The views refer to the caller's data or to the message that was read.
struct Envelope {
    int version = 1;                 // as in snmp_version
    std::int32_t id = 0;             // request id; for SNMPv3 also the message id
    std::string_view community;      // v1, v2c
    std::string_view engineId, user; // SNMPv3: the engine that the message's time and keys belong to
    int level = 0;                   // SNMPv3: 1 none, 2 authentication, 3 authentication and privacy
};

// Only reads the envelope; nullopt if the message is damaged or not SNMP.
ZARVO_API std::optional<Envelope> readEnvelope(std::string_view message);

namespace ber {
class Writer;
}
// Only the PDU; false if a binding has no valid OID or value. GET and GETNEXT contain no values.
bool write(ber::Writer&, std::int32_t id, int type, const Pdu&);

// For v1 and v2c. Returns an empty message if a binding has no valid OID or value. GET and GETNEXT contain no values.
ZARVO_API std::string encode(const Envelope&, int type, const Pdu&);
ZARVO_API bool decode(std::string_view message, Pdu&);

// The boots and time of a remote engine, from its last authentic message.
struct EngineClock {
    unsigned boots = 0, time = 0, authentic = 0;
    std::int64_t heard = 0;
};
void forget(EngineClock&);

// A user's keys for an engine. Only the codec accesses them.
struct V3User;
std::shared_ptr<V3User> makeUser(std::shared_ptr<EngineClock>, std::string_view engineId, std::string_view name,
                                 int authProtocol = 1, const OctetStr& authPassword = {}, int privProtocol = 1,
                                 const OctetStr& privPassword = {}); // null: refused
int securityLevel(const V3User&);                                    // the level that its keys allow
std::string_view engineId(const V3User&);
std::shared_ptr<EngineClock> clockOf(const V3User&);

// For SNMPv3. The keys must allow the PDU's level; 0: the highest possible.
std::string encode(const Envelope&, int type, const Pdu&, V3User&);
// Returns the request id; nullopt: damaged or not authentic. With isItsOwn, the message is from the user's own device,
// and its time updates the device's clock.
std::optional<std::int32_t> decode(std::string message, Pdu&, V3User&, bool isItsOwn = true);

// The reason for an SNMPv3 report: its usmStats counter, 1 to 6; 0: another one.
enum UsmReport { UnsupportedLevel = 1, NotInTimeWindow, UnknownUser, UnknownEngine, WrongDigest, DecryptionError };
int usmReport(const Pdu&);

} // namespace snmp
