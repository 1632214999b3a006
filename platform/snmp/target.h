#pragma once

#include "snmp/values.h"
#include <netinet/in.h>

enum snmp_version { version1 = 0, version2c = 1, version3 = 3 };

class ZARVO_API UdpAddress {
public:
    UdpAddress() = default; // invalid
    // Numeric IPv4 or IPv6 address; host names are not resolved.
    explicit UdpAddress(std::string_view ip, std::uint16_t port = 161);
    explicit UdpAddress(const sockaddr_in6& address) : m_address(address) {}
    bool valid() const { return m_address.sin6_family == AF_INET6; }
    std::string get_printable() const; // "10.0.0.1/161"
    const sockaddr_in6& socketAddress() const { return m_address; }

private:
    sockaddr_in6 m_address{}; // IPv4 as ::ffff:a.b.c.d
};

// A device and how to query it. It has value semantics: copy it to change it. Sessions need plain communities, but
// device records contain encrypted ones; PPSnmp decrypts them in a copy.
class ZARVO_API SnmpTarget {
public:
    ~SnmpTarget(); // overwrites the communities
    SnmpTarget(const SnmpTarget&) = default;
    SnmpTarget& operator=(const SnmpTarget&) = default;
    bool valid() const; // address valid, version 0, 1 or 3

    void set_timeout(int hundredths) { m_timeout = hundredths; } // for each attempt; 0: 100
    void set_retry(int retries) { m_retry = retries; }           // the total time is time-out × (retries + 1)
    void set_version(int version) { m_version = version; } // as stored; an invalid version makes the target invalid
    void set_readcommunity(OctetStr);
    void set_writecommunity(OctetStr);

    // SNMPv3: the user, and the engine that its keys belong to. Without an engine id, the last one found at this
    // address is used, or else discovered. Without a user, only the engine is discovered: its report is the answer.
    void set_security_name(OctetStr name) { m_securityName = std::move(name); }
    void set_engine_id(OctetStr id) { m_engineId = std::move(id); }

    const UdpAddress& get_address() const { return m_address; }
    int get_timeout() const { return m_timeout; }
    int get_retry() const { return m_retry; }
    int get_version() const { return m_version; }
    const OctetStr& get_readcommunity() const { return m_readCommunity; }
    const OctetStr& get_writecommunity() const { return m_writeCommunity; }
    const OctetStr& get_security_name() const { return m_securityName; }
    const OctetStr& get_engine_id() const { return m_engineId; }

protected:
    SnmpTarget(UdpAddress address, snmp_version version) : m_address(address), m_version(version) {}

private:
    UdpAddress m_address;
    int m_timeout = 100, m_retry = 1, m_version;
    OctetStr m_readCommunity, m_writeCommunity, m_securityName, m_engineId;
};
struct CTarget : SnmpTarget {
    explicit CTarget(UdpAddress address) : SnmpTarget(address, version2c) {}
};
struct UTarget : SnmpTarget {
    explicit UTarget(UdpAddress address) : SnmpTarget(address, version3) {}
};
