#pragma once

#include "snmp/codec.h"
#include "snmp/target.h"
#include <map>
#include <mutex>

namespace snmp {

// The SNMPv3 engines that this process has found: their addresses, clocks and users. Several devices may have the same
// engine id, by mistake or on purpose, so each address has its own clock and keys.
class Engines {
public:
    static Engines& instance();

    OctetStr at(const UdpAddress&) const;                // empty: unknown
    void found(const UdpAddress&, const V3User& reader); // `reader` is from the report that contained the engine

    bool addUser(const OctetStr& engineId, const OctetStr& name, int authProtocol, const OctetStr& authPassword,
                 int privProtocol, const OctetStr& privPassword, const UdpAddress& at);
    using Users = std::map<std::string, std::shared_ptr<V3User>>; // by address
    Users users(std::string_view engineId, std::string_view name) const;
    // The user at this address, or else one with this engine id and name at another address. Null: not registered.
    std::shared_ptr<V3User> user(std::string_view engineId, std::string_view name, const UdpAddress& at) const;
    // For reports. Their engines are not stored, because a device could send thousands of them in answer to one
    // request.
    std::shared_ptr<V3User> keylessUser(std::string_view engineId, std::string_view name, const UdpAddress& at) const;

    void remove(const OctetStr& engineId); // its clocks and addresses; its users are kept

private:
    struct Engine {
        OctetStr id;
        std::shared_ptr<EngineClock> clock;
    };
    std::shared_ptr<EngineClock> clock(std::string_view engineId, const UdpAddress& at) const;

    mutable std::mutex m_mutex;
    std::map<std::string, Engine> m_engines; // by address
    std::map<std::pair<OctetStr, OctetStr>, Users> m_users;
};

} // namespace snmp
