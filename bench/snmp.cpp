// Compares sessions with a bare loop of the message library: answered GETs of 64 objects per second. The loop and each
// session have one thread and up to 100 requests in flight. They are measured alternately, so that a busy machine slows
// both. The goal for one session is a ratio of 0.8; it should grow with the number of sessions.
#include "bare_loop.h"
#include "measure.h"
#include "snmp/session.h"
#include "snmp_devices.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <thread>

namespace {

constexpr int objects = 64, requests = 5000, inFlight = 100;
constexpr std::uint32_t column[] = {1, 3, 6, 1, 2, 1, 2, 2, 1, 10};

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
        bare.push_back(requests / secondsOf([&] { bareLoop(devices.port(), requests, objects, inFlight); }));
        ours.push_back(count * requests / secondsOf([&] {
                           std::vector<std::jthread> threads;
                           for (int i = 0; i < count; ++i)
                               threads.emplace_back([&, i] { oneSession(devices.port(), i); });
                       }));
        ratios.push_back(ours.back() / bare.back());
    }
    state.counters["bare/s"] = median(bare);
    state.counters["sessions/s"] = median(ours);
    state.counters["ratio"] = median(ratios);
}
BENCHMARK(sessions)->Arg(1)->Arg(2)->Arg(4)->Iterations(9)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
