/*
 * Keeps the users and engines of the process in two tables behind one mutex, implements the public
 * SNMPv3 functions on top of them, and stores boot counters in a text file. An engine entry, filed
 * under the printable address, holds an id and a clock. A user added for an address shares the
 * clock of the engine known there, so what one message learns about boots and time serves the
 * next. Lookups return copies or shared pointers, which stay valid after the lock is released. The
 * boot counters use neither table.
 */
#include "snmp/v3.h"
#include "snmp/engines.h"
#include <algorithm>
#include <charconv>
#include <filesystem>
#include <fstream>

namespace snmp {
namespace {

constexpr std::size_t maxEngineId = 32, maxUserName = 32, minPassPhrase = 8;

} // namespace

Engines& Engines::instance() {
    static Engines engines;
    return engines;
}

OctetStr Engines::at(const UdpAddress& address) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_engines.find(address.get_printable());
    return found == m_engines.end() ? OctetStr() : found->second.id;
}

// Replaces whatever engine was known at this address. The clock is shared with the reader, not
// copied, so times that this user learns later show up in the entry too.
void Engines::found(const UdpAddress& address, const V3User& reader) {
    const std::lock_guard lock(m_mutex);
    m_engines[address.get_printable()] = {OctetStr(engineId(reader)), clockOf(reader)};
}

bool Engines::addUser(const OctetStr& engineId, const OctetStr& name, int authProtocol, const OctetStr& authPassword,
                      int privProtocol, const OctetStr& privPassword, const UdpAddress& at) {
    // A pass phrase is only checked if its protocol isn't 1 (none). A name with a NUL is refused
    // because makeUser copies it as a C string, which would end there.
    if (engineId.empty() || engineId.size() > maxEngineId || name.empty() || name.size() > maxUserName ||
        name.find('\0') != name.npos || (authProtocol != 1 && authPassword.size() < minPassPhrase) ||
        (privProtocol != 1 && privPassword.size() < minPassPhrase))
        return false;
    // Done before locking: deriving keys is slow, and clock() locks m_mutex itself.
    auto user = makeUser(clock(engineId, at), engineId, name, authProtocol, authPassword, privProtocol, privPassword);
    if (!user) return false;
    const std::lock_guard lock(m_mutex);
    // Replaces only the user for the same address; the same name can have other keys at another
    // address. Whoever still holds the old user keeps it alive.
    m_users[{engineId, name}][at.get_printable()] = std::move(user);
    return true;
}

Engines::Users Engines::users(std::string_view engineId, std::string_view name) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_users.find({OctetStr(engineId), OctetStr(name)});
    return found == m_users.end() ? Users() : found->second;
}

// Without a user for this very address, the first one in address order is taken. There is always a
// first one, because addUser creates the inner map together with an entry.
std::shared_ptr<V3User> Engines::user(std::string_view engineId, std::string_view name, const UdpAddress& at) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_users.find({OctetStr(engineId), OctetStr(name)});
    if (found == m_users.end()) return nullptr;
    const auto here = found->second.find(at.get_printable());
    return (here != found->second.end() ? here : found->second.begin())->second;
}

// The result isn't entered in m_users, but it shares the clock of the engine if that is known
// here.
std::shared_ptr<V3User> Engines::keylessUser(std::string_view engineId, std::string_view name,
                                             const UdpAddress& at) const {
    return makeUser(clock(engineId, at), engineId, name);
}

// The users stay, with their keys. Their clocks are reset in place, because other holders share
// them. An empty name sorts first, so lower_bound finds the engine's first user, and the loop ends
// at the next engine id. forget() takes the codec's lock while m_mutex is held, so code that holds
// the codec's lock must not call Engines.
void Engines::remove(const OctetStr& engineId) {
    const std::lock_guard lock(m_mutex);
    std::erase_if(m_engines, [&](const auto& entry) { return entry.second.id == engineId; });
    for (auto users = m_users.lower_bound({engineId, {}}); users != m_users.end() && users->first.first == engineId;
         ++users)
        for (const auto& [address, user] : users->second) forget(*clockOf(*user));
}

// Returns a new one if that engine is not known at this address.
std::shared_ptr<EngineClock> Engines::clock(std::string_view engineId, const UdpAddress& at) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_engines.find(at.get_printable());
    // The id must match too: another device may have got this address, and its boots and time
    // would be wrong for this engine.
    return found != m_engines.end() && found->second.id == engineId ? found->second.clock
                                                                    : std::make_shared<EngineClock>();
}

} // namespace snmp

// Both codes differ from zero, so callers have to compare the result with SNMPv3_USM_OK.
int USM::add_usm_user(const OctetStr& engineId, const OctetStr& user, int authProtocol, const OctetStr& authPassword,
                      int privProtocol, const OctetStr& privPassword, const UdpAddress& at) {
    return snmp::Engines::instance().addUser(engineId, user, authProtocol, authPassword, privProtocol, privPassword, at)
               ? SNMPv3_USM_OK
               : SNMPv3_USM_ERROR;
}

v3MP::v3MP(const OctetStr& ownEngineId, unsigned /* a manager's messages carry the agents' boots */, int& status) {
    status = ownEngineId.empty() || ownEngineId.size() > snmp::maxEngineId ? SNMPv3_MP_ERROR : SNMPv3_MP_OK;
}

v3MP* v3MP::instance() {
    static int status;
    static v3MP handle("manager", 0, status);
    return &handle;
}

USM* v3MP::get_usm() {
    static USM usm;
    return &usm;
}

int v3MP::remove_engine_id(const OctetStr& engineId) {
    snmp::Engines::instance().remove(engineId);
    return SNMPv3_MP_OK;
}

// A report number of 3 gives 0x39000A05. Zero means that the Pdu has none of the known reports.
int snmp::reportCode(const Pdu& pdu) {
    constexpr int before = 0x39000A02;
    const int report = usmReport(pdu);
    return report ? before + report : Failed;
}

OctetStr snmp::lastEngineAt(const UdpAddress& address) { return Engines::instance().at(address); }

namespace {

UTarget engineAt(const UdpAddress& address) {
    UTarget target(address); // without a user, the engine's first report is the answer
    target.set_timeout(200);
    target.set_retry(1);
    return target;
}

} // namespace

// The result of get carries no id, so the id is looked up by address afterwards.
int ZARVOGetEngineID(const UdpAddress& address, OctetStr& engineId, Snmp& session) {
    engineId.clear();
    Pdu pdu;
    const int result = session.get(pdu, engineAt(address));
    if (result == snmp::Ok) engineId = snmp::Engines::instance().at(address);
    return result;
}

int ZARVOGetEngineID(const UdpAddress& address, Snmp& session, std::function<void(const OctetStr&)> found) {
    // The callback uses the target's address, because the reference passed to this function may be
    // gone by then.
    return session.get(Pdu(), engineAt(address),
                       [found = std::move(found)](int reason, Snmp&, const Pdu&, const SnmpTarget& target) {
                           found(reason == snmp::Answered ? snmp::Engines::instance().at(target.get_address()) : "");
                       });
}

// ---- boot counters

namespace {

// The octets 80 1f give "801f ". The blank at the end keeps an id from matching a longer one that
// begins alike.
std::string lineStart(const OctetStr& engineId) {
    std::string text;
    for (const unsigned char byte : engineId) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text + ' ';
}

struct Counters { // a line for each engine
    explicit Counters(const std::string& file) {
        if (std::ifstream in(file); in)
            text.emplace(std::istreambuf_iterator<char>(in), std::istreambuf_iterator<char>());
    }
    // Returns the begin and end of the counter in the line that starts like this; nullopt: there is no such line.
    std::optional<std::pair<std::size_t, std::size_t>> find(const std::string& start) const {
        // A hit inside a line belongs to a longer id: "01 " is found at position 2 of "8001 5",
        // but no line starts there, so the search goes on.
        std::size_t at = text ? text->find(start) : std::string::npos;
        while (at != std::string::npos && at > 0 && (*text)[at - 1] != '\n') at = text->find(start, at + 1);
        if (at == std::string::npos) return {};
        // The last line may lack a line break; then the counter ends with the text. In "8001 12"
        // the result is 5 and 7.
        return std::pair(at + start.size(), std::min(text->find('\n', at), text->size()));
    }
    std::optional<std::string> text; // nullopt: there is no file
};

} // namespace

// The whole rest of the line must be a number that fits. With "12x" the result is -3, although
// boots is already 12.
int getBootCounter(const std::string& file, const OctetStr& engineId, unsigned& boots) {
    const Counters counters(file);
    if (!counters.text) return -2;
    const auto count = counters.find(lineStart(engineId));
    if (!count) return -1;
    const char *const begin = counters.text->data() + count->first, *const end = counters.text->data() + count->second;
    const auto [read, error] = std::from_chars(begin, end, boots);
    return error == std::errc{} && read == end ? 0 : -3;
}

int saveBootCounter(const std::string& file, const OctetStr& engineId, unsigned boots) {
    static std::mutex mutex; // otherwise two engines could overwrite each other's lines
    const std::lock_guard lock(mutex);
    const std::string start = lineStart(engineId), number = std::to_string(boots), fresh = file + ".new";
    Counters counters(file);
    std::string& text = counters.text ? *counters.text : counters.text.emplace();
    if (const auto count = counters.find(start)) {
        // Replaced in place, because the file is long if there are thousands of engines.
        if (count->second - count->first == number.size()) {
            // Opened for reading as well, since opening only for writing would empty the file.
            // From 12 to 13 the length stays the same; from 9 to 10 it grows, and the file is
            // written anew below.
            std::fstream out(file, std::ios::in | std::ios::out);
            out.seekp(std::streamoff(count->first));
            return out.write(number.data(), std::streamsize(number.size())).flush() ? 0 : -1;
        }
        text.replace(count->first, count->second - count->first, number);
    } else {
        text += start + number + '\n';
    }
    // The flush reveals write errors before the rename replaces the old file. Readers therefore
    // find either the old file or the complete new one.
    if (!(std::ofstream(fresh) << text).flush()) return -1;
    std::error_code error;
    std::filesystem::rename(fresh, file, error);
    return error ? -1 : 0;
}
