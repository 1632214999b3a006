/*
 * Sends UDP messages, either at once or gathered per thread. While a SnmpSendsTogether exists,
 * send() only stores messages, and sendGathered() passes up to 32 of them to the kernel when the
 * batch is full, the socket changes or the object is destroyed. The state is thread_local, so it
 * needs no lock, but the object must be destroyed in the thread that created it.
 */
#include "snmp/udp_socket.h"
#include "snmp/session.h"
#include <array>

namespace snmp {
namespace {

struct Gathered {
    static constexpr unsigned most = 32;
    bool isOpen = false;
    int fd = -1; // the socket for all of them
    unsigned count = 0;
    std::array<std::string, most> messages;
    std::array<UdpSocket::Address, most> addresses;
};
thread_local Gathered t_gathered;

} // namespace

void UdpSocket::send(std::string message, const UdpAddress& to) const {
    // An IPv4 socket can't reach a real IPv6 address, so such a message is dropped silently.
    if (m_family == AF_INET && !IN6_IS_ADDR_V4MAPPED(&to.socketAddress().sin6_addr)) return;
    const Address address(to.socketAddress(), m_family);
    Gathered& gathered = t_gathered;
    if (!gathered.isOpen) {
        sendto(m_fd, message.data(), message.size(), 0, address, address.length);
        return;
    }
    // One sendmmsg() call serves one socket, so a message for another socket first sends the
    // batch.
    if (gathered.count == Gathered::most || gathered.fd != m_fd) sendGathered();
    gathered.fd = m_fd;
    gathered.messages[gathered.count] = std::move(message);
    gathered.addresses[gathered.count++] = address;
}

void UdpSocket::sendGathered() {
    Gathered& gathered = t_gathered;
    std::array<iovec, Gathered::most> contents;
    std::array<mmsghdr, Gathered::most> headers;
    for (unsigned i = 0; i < gathered.count; ++i) {
        contents[i] = {gathered.messages[i].data(), gathered.messages[i].size()};
        headers[i].msg_hdr = {.msg_name = gathered.addresses[i].data(),
                              .msg_namelen = gathered.addresses[i].length,
                              .msg_iov = &contents[i],
                              .msg_iovlen = 1};
    }
    for (unsigned done = 0; done < gathered.count;) {
        const int sent = sendmmsg(gathered.fd, &headers[done], gathered.count - done, 0);
        // If 3 of 5 are sent and the next call returns -1, the fourth is skipped and the fifth
        // still tried.
        done += sent > 0 ? sent : 1; // the first of them can't be sent
    }
    gathered.count = 0;
}

} // namespace snmp

SnmpSendsTogether::SnmpSendsTogether() { snmp::t_gathered.isOpen = true; }
SnmpSendsTogether::~SnmpSendsTogether() {
    snmp::t_gathered.isOpen = false;
    snmp::UdpSocket::sendGathered();
}
