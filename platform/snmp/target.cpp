/*
 * Builds and prints device addresses and clears communities from memory. IPv4 addresses are kept
 * in IPv6-mapped form, so that one socket address type serves both families. The family field is
 * set last in the constructor and alone decides whether an address counts as valid.
 */
#include "snmp/target.h"
#include <arpa/inet.h>
#include <string.h>

namespace {

// A plain memset may be optimized away when the memory is not read again; explicit_bzero may not.
void wipe(OctetStr& secret) { explicit_bzero(secret.data(), secret.size()); }

} // namespace

UdpAddress::UdpAddress(std::string_view ip, std::uint16_t port) {
    const std::string text(ip);
    if (text.find('\0') != std::string::npos) return;
    in_addr v4;
    if (inet_pton(AF_INET, text.c_str(), &v4) == 1) {
        m_address.sin6_addr.s6_addr[10] = m_address.sin6_addr.s6_addr[11] = 0xff;
        memcpy(&m_address.sin6_addr.s6_addr[12], &v4, sizeof v4);
    } else if (inet_pton(AF_INET6, text.c_str(), &m_address.sin6_addr) != 1) {
        return;
    }
    m_address.sin6_family = AF_INET6;
    m_address.sin6_port = htons(port);
}

std::string UdpAddress::get_printable() const {
    if (!valid()) return {};
    char text[INET6_ADDRSTRLEN] = "";
    if (IN6_IS_ADDR_V4MAPPED(&m_address.sin6_addr))
        inet_ntop(AF_INET, &m_address.sin6_addr.s6_addr[12], text, sizeof text);
    else
        inet_ntop(AF_INET6, &m_address.sin6_addr, text, sizeof text);
    return text + ("/" + std::to_string(ntohs(m_address.sin6_port)));
}

SnmpTarget::~SnmpTarget() {
    wipe(m_readCommunity);
    wipe(m_writeCommunity);
}

bool SnmpTarget::valid() const {
    return m_address.valid() && (m_version == version1 || m_version == version2c || m_version == version3);
}

void SnmpTarget::set_readcommunity(OctetStr community) {
    // After the swap, the parameter holds the previous community, which is then overwritten before
    // its memory is released.
    m_readCommunity.swap(community);
    wipe(community);
}

void SnmpTarget::set_writecommunity(OctetStr community) {
    m_writeCommunity.swap(community);
    wipe(community);
}
