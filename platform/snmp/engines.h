#pragma once

#include "snmp/codec.h"
#include "snmp/target.h"
#include <map>
#include <mutex>

namespace snmp {

// What this process knows of SNMPv3 engines: where they answer, their clocks and their users. Devices may name one and
// the same engine id, by mistake or on purpose: each address has a clock and keys of its own.
class Engines {
public:
    static Engines& instance();

    OctetStr at(const UdpAddress&) const;                // empty: never found
    void found(const UdpAddress&, const V3User& reader); // of the report that told it

    bool addUser(const OctetStr& engineId, const OctetStr& name, int authProtocol, const OctetStr& authPassword,
                 int privProtocol, const OctetStr& privPassword, const UdpAddress& at);
    using Users = std::map<std::string, std::shared_ptr<V3User>>; // by address
    Users users(std::string_view engineId, std::string_view name) const;
    // The one at this address, else another one of that name. Null: not registered.
    std::shared_ptr<V3User> user(std::string_view engineId, std::string_view name, const UdpAddress& at) const;
    // For reports. Their engines are not remembered: a device could name thousands in answer to one question.
    std::shared_ptr<V3User> keylessUser(std::string_view engineId, std::string_view name, const UdpAddress& at) const;

    void remove(const OctetStr& engineId); // its clocks and addresses; its users stay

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
