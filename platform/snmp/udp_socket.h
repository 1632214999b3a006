#pragma once

#include "snmp/target.h"
#include <cstring>
#include <span>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace snmp {

// An unconnected socket for IPv4 and IPv6, or only for IPv4 on machines without IPv6.
class UdpSocket {
public:
    explicit UdpSocket(std::uint16_t port) : m_family(AF_INET6), m_fd(open(AF_INET6)) {
        if (m_fd < 0) m_fd = open(m_family = AF_INET);
        const int no = 0, bufferSize = 16 << 20;
        setsockopt(m_fd, IPPROTO_IPV6, IPV6_V6ONLY, &no, sizeof no);
        if (setsockopt(m_fd, SOL_SOCKET, SO_RCVBUFFORCE, &bufferSize, sizeof bufferSize) != 0)
            setsockopt(m_fd, SOL_SOCKET, SO_RCVBUF, &bufferSize, sizeof bufferSize); // the system may limit this
        sockaddr_in6 any{};
        any.sin6_family = AF_INET6;
        any.sin6_port = htons(port);
        const Address address(any, m_family);
        m_bound = bind(m_fd, address, address.length) == 0;
    }
    ~UdpSocket() {
        if (m_fd >= 0) close(m_fd);
    }
    UdpSocket(const UdpSocket&) = delete;

    bool usable() const { return m_bound; }
    int fd() const { return m_fd; }

    // Messages that can't be sent are treated like lost ones: the request times out.
    void send(std::string message, const UdpAddress& to) const;
    static void sendGathered(); // sends the messages of this thread that SnmpSendsTogether has collected

    ssize_t receive(std::span<char> buffer) const { return recv(m_fd, buffer.data(), buffer.size(), MSG_DONTWAIT); }

    struct Address { // in the form that the socket's family needs
        sockaddr_in6 v6{};
        sockaddr_in v4{};
        socklen_t length = sizeof v6;

        Address() = default;
        Address(const sockaddr_in6& address, int family) : v6(address) {
            if (family == AF_INET6) return;
            length = sizeof v4;
            v4.sin_family = AF_INET;
            v4.sin_port = address.sin6_port;
            std::memcpy(&v4.sin_addr, &address.sin6_addr.s6_addr[12], sizeof v4.sin_addr);
        }
        void* data() { return length == sizeof v6 ? static_cast<void*>(&v6) : &v4; }
        operator const sockaddr*() const { return static_cast<const sockaddr*>(const_cast<Address*>(this)->data()); }
    };

private:
    static int open(int family) { return socket(family, SOCK_DGRAM | SOCK_CLOEXEC, 0); }

    int m_family, m_fd;
    bool m_bound = false;
};

} // namespace snmp
