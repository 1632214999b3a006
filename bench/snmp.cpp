// Answered GETs of 64 objects a second: sessions against a bare loop of the message library on one socket. Both work in
// one thread, a session in one of its own, and keep 100 requests on their way. They are measured in turn, so that a
// busy machine slows both. The goal for one session is a ratio of 0.8, rising with the number of sessions.
#include "snmp/session.h"
#include "snmp_devices.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <thread>

#include <net-snmp/net-snmp-config.h>

#include <net-snmp/net-snmp-includes.h>

namespace {

constexpr int objects = 64, requests = 5000, inFlight = 100;
constexpr std::uint32_t column[] = {1, 3, 6, 1, 2, 1, 2, 2, 1, 10};

void bareLoop(std::uint16_t port) {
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

void oneSession(std::uint16_t port, int number) {
    int status, open = 0, sent = 0;
    Snmp session(status);
    CTarget target(UdpAddress(SimulatedDevices::address(number), port));
    target.set_readcommunity("public");
    target.set_timeout(1000);
    std::vector<Oid> oids;
    for (std::uint32_t i = 1; i <= objects; ++i) {
        std::vector<std::uint32_t> name(std::begin(column), std::end(column));
        name.push_back(i);
        oids.emplace_back(std::move(name));
    }
    std::uint64_t sum = 0;
    const auto answered = [&](int reason, Snmp&, const Pdu& pdu, const SnmpTarget&) {
        if (reason != snmp::Answered) throw std::runtime_error("no answer");
        std::uint32_t value = 0;
        for (const Vb& vb : pdu) sum += vb.get_value(value) == 0 ? value : 0;
        --open;
    };
    while (sent < requests || open > 0) {
        while (sent < requests && open < inFlight) {
            Pdu pdu;
            for (const Oid& oid : oids) pdu += Vb(oid);
            session.get(static_cast<const Pdu&>(pdu), target, answered);
            ++sent, ++open;
        }
        session.SNMPProcessEvents();
    }
    benchmark::DoNotOptimize(sum);
}

double secondsOf(auto work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void sessions(benchmark::State& state) {
    const SimulatedDevices devices({"threads=2"});
    const int count = static_cast<int>(state.range(0));
    std::vector<double> bare, ours, ratios;
    for (auto _ : state) {
        bare.push_back(requests / secondsOf([&] { bareLoop(devices.port()); }));
        ours.push_back(count * requests / secondsOf([&] {
                           std::vector<std::jthread> threads;
                           for (int i = 0; i < count; ++i)
                               threads.emplace_back([&, i] { oneSession(devices.port(), i); });
                       }));
        ratios.push_back(ours.back() / bare.back());
    }
    const auto median = [](std::vector<double>& values) {
        std::ranges::nth_element(values, values.begin() + values.size() / 2);
        return values[values.size() / 2];
    };
    state.counters["bare/s"] = median(bare);
    state.counters["sessions/s"] = median(ours);
    state.counters["ratio"] = median(ratios);
}
BENCHMARK(sessions)->Arg(1)->Arg(2)->Arg(4)->Iterations(9)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
