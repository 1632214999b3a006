#include "bare_loop.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

#include <net-snmp/net-snmp-config.h>

#include <net-snmp/net-snmp-includes.h>

void bareLoop(std::uint16_t port, int requests, int objects, int inFlight) {
    constexpr oid column[] = {1, 3, 6, 1, 2, 1, 2, 2, 1, 10};
    const int fd = socket(AF_INET, SOCK_DGRAM, 0);
    const int buffer = 4 << 20;
    const timeval patience{.tv_sec = 5};
    setsockopt(fd, SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
    setsockopt(fd, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    sockaddr_in device{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    netsnmp_ds_set_boolean(NETSNMP_DS_LIBRARY_ID, NETSNMP_DS_LIB_REVERSE_ENCODE, 1);
    netsnmp_session session{};
    session.version = SNMP_VERSION_2c;
    const auto send = [&](int id) {
        netsnmp_pdu* pdu = snmp_pdu_create(SNMP_MSG_GET);
        pdu->version = SNMP_VERSION_2c;
        pdu->reqid = id;
        pdu->community = reinterpret_cast<u_char*>(strdup("public"));
        pdu->community_len = 6;
        oid name[std::size(column) + 1];
        std::ranges::copy(column, name);
        for (int i = 0; i < objects; ++i) {
            name[std::size(column)] = i + 1;
            snmp_add_null_var(pdu, name, std::size(name));
        }
        std::size_t size = 4096, used = 0;
        auto* bytes = static_cast<u_char*>(std::malloc(size));
        snmp_build(&bytes, &size, &used, &session, pdu);
        sendto(fd, bytes + size - used, used, 0, reinterpret_cast<sockaddr*>(&device), sizeof device);
        std::free(bytes);
        snmp_free_pdu(pdu);
    };
    std::uint64_t sum = 0;
    for (int sent = 0, answered = 0; answered < requests; ++answered) {
        while (sent < requests && sent - answered < inFlight) send(++sent);
        u_char bytes[65536];
        const ssize_t size = recv(fd, bytes, sizeof bytes, 0);
        auto* pdu = static_cast<netsnmp_pdu*>(std::calloc(1, sizeof(netsnmp_pdu)));
        if (size < 0 || snmp_parse(nullptr, &session, pdu, bytes, size) != 0) throw std::runtime_error("no answer");
        for (const auto* value = pdu->variables; value; value = value->next_variable) sum += *value->val.integer;
        snmp_free_pdu(pdu);
    }
    benchmark::DoNotOptimize(sum);
    close(fd);
}
