#pragma once

#include "snmp/codec.h"
#include "snmp/target.h"
#include <map>
#include <mutex>

namespace snmp {

// What this process knows of SNMPv3 engines: where they answer, their clocks and their users.
class Engines {
public:
    static Engines& instance();

    OctetStr at(const UdpAddress&) const;                // empty: never found
    void found(const UdpAddress&, const V3User& reader); // of the report that told it

    bool addUser(const OctetStr& engineId, const OctetStr& name, int authProtocol, const OctetStr& authPassword,
                 int privProtocol, const OctetStr& privPassword);
    std::shared_ptr<V3User> user(std::string_view engineId, std::string_view name) const; // null: not registered
    // For reports. Their engines are not remembered: a device could name thousands in answer to one question.
    std::shared_ptr<V3User> keylessUser(std::string_view engineId, std::string_view name) const;

    void remove(const OctetStr& engineId); // its clock and address; its users stay

private:
    std::shared_ptr<EngineClock> clock(std::string_view engineId);

    mutable std::mutex m_mutex;
    std::map<std::string, OctetStr> m_addresses;
    std::map<OctetStr, std::shared_ptr<EngineClock>, std::less<>> m_clocks;
    std::map<std::pair<OctetStr, OctetStr>, std::shared_ptr<V3User>> m_users;
};

} // namespace snmp
