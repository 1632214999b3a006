/*
 * Builds and reads SNMPv3 messages with the net-snmp library and creates the users that this
 * needs. makeUser derives the keys for one engine and ties them to a clock that may be shared.
 * encode and decode then put this user and clock into the library's global tables for the time of
 * one message, under one lock, and decode can bring back the time learned from it. The Pdu is
 * written by our own BER writer, and the library adds the envelope, the authentication and the
 * encryption. In the other direction, the library's variables are converted to Vb objects.
 */
#include "snmp/ber.h"
#include "snmp/codec.h"
#include "zarvo_sdk/free.h"
#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <openssl/sha.h>

// This is the only file that includes these headers, because they define common words as macros and types.
#include <net-snmp/net-snmp-config.h>

#include <net-snmp/net-snmp-includes.h>

#include <net-snmp/library/keytools.h>
#include <net-snmp/library/lcd_time.h>
#include <net-snmp/library/scapi.h>
#include <net-snmp/library/snmpusm.h>

namespace snmp {
namespace {

// Below this OID are the counters with which an engine tells why it refused a message; usmReport
// reads the number that follows.
constexpr oid usmStats[] = {1, 3, 6, 1, 6, 3, 15, 1, 1};

void start() {
    // A static is initialized once, even if several threads create their first users together.
    // encode and decode don't call start(), because they need a V3User and only makeUser creates
    // one.
    [[maybe_unused]] static const bool started = [] {
        // Otherwise every invalid packet is reported on stderr.
        netsnmp_register_loghandler(NETSNMP_LOGHANDLER_NONE, LOG_DEBUG);
        // These settings must come before init_snmp, which would otherwise read configuration
        // files.
        for (const int setting : {NETSNMP_DS_LIB_DONT_READ_CONFIGS, NETSNMP_DS_LIB_DONT_PERSIST_STATE,
                                  NETSNMP_DS_LIB_REVERSE_ENCODE, NETSNMP_DS_LIB_NO_DISCOVERY})
            netsnmp_ds_set_boolean(NETSNMP_DS_LIBRARY_ID, setting, 1);
        netsnmp_set_mib_directory("/dev/null"); // no MIB is loaded
        set_persistent_directory("/dev/null");  // where it would create one for certificates
        init_snmp("pm");
        return true;
    }();
}

netsnmp_session anySession() { // both functions need one, but it is never used for sending
    netsnmp_session session{};
    session.version = SNMP_DEFAULT_VERSION;
    session.securityModel = SNMP_SEC_MODEL_USM;
    session.sndMsgMaxSize = session.rcvMsgMaxSize = maxSent;
    return session;
}

// ---- reading

Oid toOid(const oid* from, std::size_t count) {
    // The library's numbers are longs, so each is narrowed to 32 bits. The count must not exceed
    // MAX_OID_LEN.
    std::array<std::uint32_t, MAX_OID_LEN> numbers;
    std::copy_n(from, count, numbers.begin());
    return Oid(std::span(numbers).first(count));
}

// The library converts some opaque octets to numbers; this restores the octets.
Vb::Content opaque(const netsnmp_variable_list& variable) {
    u_char octets[32];
    std::size_t left = sizeof octets;
    const auto type = variable.type;
    u_char* end = nullptr;
    if (type == ASN_OPAQUE_FLOAT) end = asn_build_float(octets, &left, type, variable.val.floatVal, sizeof(float));
    if (type == ASN_OPAQUE_DOUBLE) end = asn_build_double(octets, &left, type, variable.val.doubleVal, sizeof(double));
    if (type == ASN_OPAQUE_I64)
        end = asn_build_signed_int64(octets, &left, type, variable.val.counter64, sizeof(counter64));
    if (type == ASN_OPAQUE_U64 || type == ASN_OPAQUE_COUNTER64)
        end = asn_build_unsigned_int64(octets, &left, type, variable.val.counter64, sizeof(counter64));
    // The functions above write a complete Opaque element, and its tag and length byte are skipped
    // here. A float takes 9 octets, of which 7 remain: two for the inner tag, one for the length
    // and four for the value. Other types give an empty string.
    return end ? OctetStr(octets + 2, end) : OctetStr();
}

Vb binding(const netsnmp_variable_list& variable) {
    Vb vb(toOid(variable.name, variable.name_length));
    const auto syntax = static_cast<SnmpSyntax>(variable.type);
    switch (variable.type) {
    case ASN_INTEGER: vb.set_value(syntax, std::int64_t{*variable.val.integer}); break;
    case ASN_COUNTER:
    case ASN_GAUGE:
    case ASN_TIMETICKS:
    case ASN_UINTEGER: vb.set_value(syntax, std::uint64_t{static_cast<u_long>(*variable.val.integer)}); break;
    case ASN_COUNTER64:
        // The two halves are 32 bits each: high 1 and low 5 give 4294967301.
        vb.set_value(syntax, std::uint64_t{variable.val.counter64->high << 32 | variable.val.counter64->low});
        break;
    case ASN_OCTET_STR:
    case ASN_BIT_STR:
    case ASN_IPADDRESS:
    case ASN_OPAQUE:
        vb.set_value(syntax, OctetStr(reinterpret_cast<const char*>(variable.val.string), variable.val_len));
        break;
    // For an OID, val_len counts bytes, not numbers.
    case ASN_OBJECT_ID: vb.set_value(syntax, toOid(variable.val.objid, variable.val_len / sizeof(oid))); break;
    case ASN_NULL:
    case SNMP_NOSUCHOBJECT:
    case SNMP_NOSUCHINSTANCE:
    case SNMP_ENDOFMIBVIEW: vb.set_value(syntax, {}); break;
    // Types such as ASN_OPAQUE_FLOAT exist only inside the library; to our callers they are Opaque
    // again.
    default: vb.set_value(SnmpSyntax::Opaque, opaque(variable));
    }
    return vb;
}

} // namespace

// Owns the library's user structure with everything it points to, so it can't be copied. The clock
// may be shared with other users and with the table of engines.
struct V3User {
    std::shared_ptr<EngineClock> clock;
    usmUser* keys = usm_create_user();

    V3User() = default;
    V3User(const V3User&) = delete;
    ~V3User() { usm_free_user(keys); }
};

namespace {

// The library stores users and engine times for the whole process, and searches them linearly for each message. Here it
// only contains the user and engine of one message. This is also the only part that needs the lock.
class OneUser {
public:
    explicit OneUser(V3User& user, bool learnsTime = true) : m_user(user), m_learnsTime(learnsTime) {
        usm_add_user(user.keys);
        // This creates the entry. Its fields are then set directly, so that the saved time of
        // receipt and the authentic flag come back as well.
        set_enginetime(user.keys->engineID, user.keys->engineIDLen, 0, 0, FALSE);
        if (enginetime* entry = engine()) {
            entry->engineBoot = user.clock->boots;
            entry->engineTime = user.clock->time;
            entry->lastReceivedEngineTime = user.clock->heard;
            entry->authenticatedFlag = user.clock->authentic;
        }
    }
    // The entry has to be read before it is freed. If the message isn't to teach us the time, the
    // clock keeps its old values.
    ~OneUser() {
        if (const enginetime* entry = m_learnsTime ? engine() : nullptr)
            *m_user.clock = {entry->engineBoot, entry->engineTime, entry->authenticatedFlag,
                             entry->lastReceivedEngineTime};
        free_enginetime(m_user.keys->engineID, m_user.keys->engineIDLen);
        usm_remove_user(m_user.keys);
        // The user lives on and will be added again or freed, so it must not keep links into the
        // library's list.
        m_user.keys->next = m_user.keys->prev = nullptr;
    }
    OneUser(const OneUser&) = delete;

    // Also taken by forget(), since it guards the contents of the clocks too. It isn't recursive:
    // a thread that has a OneUser must not create a second one or call forget().
    static inline std::mutex s_mutex;

private:
    enginetime* engine() const { return search_enginetime_list(m_user.keys->engineID, m_user.keys->engineIDLen); }

    // The first member, so the lock is taken before the tables are filled and released after they
    // are emptied.
    const std::lock_guard<std::mutex> m_lock{s_mutex};
    V3User& m_user;
    const bool m_learnsTime;
};

template <class T> T* copied(const T* from, std::size_t count) { // the library frees the copy
    // At least one byte, because malloc(0) may return null. An empty source may be null and isn't
    // read.
    auto* copy = static_cast<T*>(std::malloc(std::max<std::size_t>(1, count * sizeof(T))));
    if (count) std::memcpy(copy, from, count * sizeof(T));
    return copy;
}

// The name points to the library's own constant. masterKey relies on this when it compares
// protocols by pointer.
struct Protocol {
    const oid* name = nullptr;
    std::size_t length = 0;
};

// Before a key is generated, the length is the room available; afterwards it is the size of the
// key.
struct Key {
    u_char bytes[USM_AUTH_KU_LEN]{};
    std::size_t length = sizeof bytes;
};

// Deriving a key from a pass phrase takes milliseconds, and thousands of devices use the same one.
bool masterKey(const Protocol& hash, const OctetStr& passPhrase, Key& key) {
    // Finished keys are kept until the process ends, under the protocol and a SHA-256 of the pass
    // phrase, so the map doesn't hold the pass phrase itself. Failures aren't kept.
    static std::mutex mutex;
    static std::map<std::pair<const oid*, std::array<u_char, SHA256_DIGEST_LENGTH>>, Key> known;
    std::pair<const oid*, std::array<u_char, SHA256_DIGEST_LENGTH>> id{hash.name, {}};
    const auto* text = reinterpret_cast<const u_char*>(passPhrase.data());
    SHA256(text, passPhrase.size(), id.second.data());
    {
        const std::lock_guard lock(mutex);
        if (const auto found = known.find(id); found != known.end()) {
            key = found->second;
            return true;
        }
    }
    // Not locked, so that other threads needn't wait for milliseconds. Two threads may derive the
    // same key at once; emplace then keeps the first, which is equal.
    if (generate_Ku(hash.name, hash.length, text, passPhrase.size(), key.bytes, &key.length)) return false;
    const std::lock_guard lock(mutex);
    known.emplace(id, key);
    return true;
}

// Turns the master key into one that is valid for a single engine, so user.engineID must already
// be set. The new key belongs to the user; on failure, key and length stay as they were.
bool makeKey(const Protocol& hash, const OctetStr& passPhrase, const usmUser& user, u_char*& key, std::size_t& length) {
    Key master, local;
    if (!masterKey(hash, passPhrase, master) || generate_kul(hash.name, hash.length, user.engineID, user.engineIDLen,
                                                             master.bytes, master.length, local.bytes, &local.length))
        return false;
    // With its full size, because usm_extend_user_kul extends it in place.
    key = copied(local.bytes, sizeof local.bytes);
    length = local.length;
    return true;
}

} // namespace

// Resets the shared object itself, so that everyone who holds this clock sees the change. The lock
// makes it wait until a message in progress is finished.
void forget(EngineClock& clock) {
    const std::lock_guard lock(OneUser::s_mutex);
    clock = {};
}

std::shared_ptr<V3User> makeUser(std::shared_ptr<EngineClock> clock, std::string_view engineId, std::string_view name,
                                 int authProtocol, const OctetStr& authPassword, int privProtocol,
                                 const OctetStr& privPassword) {
    start();
    // Numbers that aren't listed are refused: for 3, cipher.name stays null and makeUser returns
    // null.
    static const std::map<int, int> ciphers{{1, USM_CREATE_USER_PRIV_NONE},
                                            {2, USM_CREATE_USER_PRIV_DES},
                                            {4, USM_CREATE_USER_PRIV_AES},
                                            {20, USM_CREATE_USER_PRIV_AES192},
                                            {21, USM_CREATE_USER_PRIV_AES256}};
    const auto cipherType = ciphers.find(privProtocol);
    Protocol hash, cipher;
    hash.name = sc_get_auth_oid(authProtocol, &hash.length); // the library uses the same numbers
    if (cipherType != ciphers.end()) cipher.name = sc_get_priv_oid(cipherType->second, &cipher.length);
    const bool authenticates = authProtocol != 1, encrypts = privProtocol != 1;
    // SNMPv3 has no encryption without authentication. The privacy key is also derived with the
    // authentication hash.
    if (!hash.name || !cipher.name || (encrypts && !authenticates)) return nullptr;

    auto user = std::make_shared<V3User>();
    user->clock = std::move(clock);
    usmUser& keys = *user->keys;
    // From here on, the structure owns what is stored in it. If a later step fails, the destructor
    // of V3User frees the unfinished user.
    keys.engineID = copied(reinterpret_cast<const u_char*>(engineId.data()), keys.engineIDLen = engineId.size());
    keys.name = strdup(std::string(name).c_str());
    keys.secName = strdup(std::string(name).c_str());
    std::free(keys.authProtocol); // both were set to "none"
    std::free(keys.privProtocol);
    keys.authProtocol = copied(hash.name, keys.authProtocolLen = hash.length);
    keys.privProtocol = copied(cipher.name, keys.privProtocolLen = cipher.length);
    keys.userStatus = RS_ACTIVE;
    if (authenticates && !makeKey(hash, authPassword, keys, keys.authKey, keys.authKeyLen)) return nullptr;
    // Some ciphers need more key than the hash delivers: MD5 gives 16 bytes, AES-256 takes 32. The
    // missing part is added here.
    if (encrypts && (!makeKey(hash, privPassword, keys, keys.privKey, keys.privKeyLen) ||
                     usm_extend_user_kul(&keys, USM_PRIV_KU_LEN) != SNMPERR_SUCCESS))
        return nullptr;
    return user;
}

// 1 is neither, 2 is authentication only, 3 is both. This works because makeUser refuses privacy
// without authentication.
int securityLevel(const V3User& user) { return 1 + (user.keys->authKeyLen > 0) + (user.keys->privKeyLen > 0); }

// The view points into the user and is valid only as long as the user is.
std::string_view engineId(const V3User& user) {
    return {reinterpret_cast<const char*>(user.keys->engineID), user.keys->engineIDLen};
}

std::shared_ptr<EngineClock> clockOf(const V3User& user) { return user.clock; }

// Returns an empty string if the message can't be built or is larger than maxSent. A Pdu with
// security level 0 gets the highest level the user has keys for; a higher level than that is
// refused.
std::string encode(const Envelope& envelope, int type, const Pdu& pdu, V3User& user) {
    const int level = pdu.get_security_level() ? pdu.get_security_level() : securityLevel(user);
    ber::Writer writer;
    if (level > securityLevel(user) || !write(writer, envelope.id, type, pdu) || writer.overflown()) return {};
    const auto text = [](const OctetStr& octets) { return const_cast<char*>(octets.data()); };
    const auto bytes = [](const char* octets) { return reinterpret_cast<u_char*>(const_cast<char*>(octets)); };

    // Its pointers only borrow memory from the user and the Pdu, so it must not be passed to
    // snmp_free_pdu.
    netsnmp_pdu message{};
    message.version = SNMP_VERSION_3;
    message.command = type;
    message.reqid = message.msgid = envelope.id;
    message.securityModel = SNMP_SEC_MODEL_USM;
    message.securityLevel = level;
    message.securityName = user.keys->secName;
    message.securityNameLen = std::strlen(user.keys->secName);
    message.securityEngineID = user.keys->engineID;
    message.securityEngineIDLen = user.keys->engineIDLen;
    // Without a context engine id, the request is meant for the engine that receives it.
    const OctetStr& context = pdu.get_context_engine_id();
    message.contextEngineID = context.empty() ? user.keys->engineID : bytes(context.data());
    message.contextEngineIDLen = context.empty() ? user.keys->engineIDLen : context.size();
    message.contextName = text(pdu.get_context_name());
    message.contextNameLen = pdu.get_context_name().size();

    // Needed from here on, because the library looks up the keys, boots and time in its tables
    // while building.
    const OneUser guard(user);
    netsnmp_session session = anySession();
    std::size_t size = 4096, used = 0; // the library enlarges the buffer if necessary
    auto* buffer = static_cast<u_char*>(std::malloc(size));
    std::string encoded;
    // The call may replace the buffer and its size, so the start is computed afterwards: with size
    // 4096 and 120 bytes used, the message begins at 3976.
    if (snmpv3_packet_realloc_rbuild(&buffer, &size, &used, &session, &message, bytes(writer.begin()),
                                     writer.message().size()) == 0 &&
        used <= maxSent)
        encoded.assign(reinterpret_cast<char*>(buffer + size - used), used); // the message is at the end of the buffer
    std::free(buffer);
    return encoded;
}

// Returns the request id, or nothing if the message is malformed or the library rejects it; the
// Pdu is then unchanged. With isItsOwn false, the user's clock isn't updated.
std::optional<std::int32_t> decode(std::string message, Pdu& pdu, V3User& user, bool isItsOwn) {
    if (!ber::wellNested(message)) return {}; // the library doesn't check inner lengths
    const OneUser guard(user, isItsOwn);
    netsnmp_session session = anySession();
    // Allocated with calloc because snmp_free_pdu releases it with free.
    const std::unique_ptr<netsnmp_pdu, Free<snmp_free_pdu>> read(
        static_cast<netsnmp_pdu*>(std::calloc(1, sizeof(netsnmp_pdu))));
    if (snmp_parse(nullptr, &session, read.get(), reinterpret_cast<u_char*>(message.data()), message.size()) != 0)
        return {};
    pdu = {};
    pdu.set_type(read->command);
    pdu.set_error(static_cast<int>(read->errstat), static_cast<int>(read->errindex));
    for (const auto* variable = read->variables; variable; variable = variable->next_variable)
        pdu += binding(*variable);
    return static_cast<std::int32_t>(read->reqid);
}

// Expects the OID usmStats.N.0 in the first binding and returns N: 1.3.6.1.6.3.15.1.1.4.0 gives 4.
// Anything else gives 0. A Pdu without bindings needs no extra check, as get_vb then returns an
// empty one whose OID has no numbers.
int usmReport(const Pdu& pdu) {
    const auto numbers = pdu.get_vb(0).get_oid().numbers();
    constexpr std::size_t prefix = std::size(usmStats);
    if (numbers.size() != prefix + 2 || !std::equal(std::begin(usmStats), std::end(usmStats), numbers.begin()) ||
        numbers[prefix] > DecryptionError || numbers[prefix + 1] != 0)
        return 0;
    return static_cast<int>(numbers[prefix]);
}

} // namespace snmp
