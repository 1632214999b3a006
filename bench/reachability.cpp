// Polls the status of 5,000 devices once, with default threads and settings. A fifth of them use SNMPv3, and a tenth
// are silent. At the start, all stored states are wrong. Silent devices time out after 6 s. `answering`, the time until
// the states of all others are correct, shows whether they are delayed. At the same time, another thread looks up
// states.
#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/polling/poll_processor.h"
#include "device_info/tests/rest_server.h"
#include "snmp_devices.h"
#include "tracelog/tracelog.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <arpa/inet.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <thread>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr int kDevices = 5000, kSilent = 100; // permille

std::string stored(const char* secret) {
    std::string text;
    CPMSCommonFunctions::encryptPassword(secret, text);
    return text;
}

void enterDevices(const TestInstallation& installation, std::uint16_t port) {
    const std::string v2c = "1,'" + stored("public") + "','',1,'',1,'')";
    const auto& user = SimulatedDevices::user;
    const std::string v3 = std::string("3,'','") + user.name + "'," + std::to_string(user.authentication) + ",'" +
                           stored(user.authPassword) + "'," + std::to_string(user.privacy) + ",'" +
                           stored(user.privPassword) + "')";
    std::string devices = "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR) VALUES ";
    std::string paras = "INSERT INTO INV_SNMP_PARA (DEV_ID, PORT, VERSION, GET_COMMUNITY, USER_NAME, AUTH_PROTOCOL, "
                        "AUTH_PWD, PRIV_PROTOCOL, PRIV_PWD) VALUES ";
    for (int i = 0; i < kDevices; ++i) {
        const std::string id = std::to_string(1000 + i), comma = i ? "," : "";
        devices += comma + "(" + id + ",100,'','" + SimulatedDevices::address(i) + "')";
        paras += comma + "(" + id + "," + std::to_string(port) + "," + (i % 5 ? v2c : v3);
    }
    installation.run(devices);
    installation.run(paras);
}

int expectedStatus(int device) {
    const bool silent = SimulatedDevices::isSilent(inet_addr(SimulatedDevices::address(device).c_str()), kSilent);
    return silent ? DEV_POLL_STATUS_OFFLINE : DEV_POLL_STATUS_ONLINE;
}

void onePass(benchmark::State& state) {
    RestServer::instance();
    const TestInstallation installation;
    LogProcess::Init("bench_reachability");
    const SimulatedDevices devices({"silent=" + std::to_string(kSilent)});
    enterDevices(installation, devices.port());
    CPMSnmpDeviceMgmt& polls = *CPMSnmpDeviceMgmt::getInstance();
    CSnmpDevPollProcessor processor(100);
    processor.activate(5);
    std::vector<int> expected(kDevices);
    std::set<u32> devIds;
    for (int i = 0; i < kDevices; ++i) {
        expected[i] = expectedStatus(i);
        devIds.insert(1000 + i);
    }
    const auto wrong = [&](int status) {
        int count = 0;
        for (int i = 0; i < kDevices; ++i)
            count += expected[i] == status && polls.getDevPollingStatus(1000 + i, false) != status;
        return count;
    };
    std::vector<double> lookups;
    for (auto _ : state) {
        for (int i = 0; i < kDevices; ++i)
            polls.addDevPollingStatus(1000 + i, expected[i] == DEV_POLL_STATUS_ONLINE ? DEV_POLL_STATUS_OFFLINE
                                                                                      : DEV_POLL_STATUS_ONLINE);
        std::jthread reader([&](const std::stop_token& end) {
            for (u32 i = 0; !end.stop_requested(); ++i, std::this_thread::sleep_for(100us)) {
                const auto start = Clock::now();
                polls.getDevPollingStatus(1000 + i * 7919 % kDevices, false);
                lookups.push_back(std::chrono::duration<double, std::micro>(Clock::now() - start).count());
            }
        });
        const auto start = Clock::now();
        const auto waitFor = [&](int status) {
            while (wrong(status) > 0 && Clock::now() < start + 30s) std::this_thread::sleep_for(10ms);
            return std::chrono::duration<double>(Clock::now() - start).count();
        };
        processor.addDevToPollQueue(devIds);
        state.counters["answering"] = waitFor(DEV_POLL_STATUS_ONLINE);
        state.counters["all"] = waitFor(DEV_POLL_STATUS_OFFLINE);
        state.counters["wrong"] = wrong(DEV_POLL_STATUS_ONLINE) + wrong(DEV_POLL_STATUS_OFFLINE);
    }
    std::ranges::sort(lookups);
    state.counters["lookup50%/us"] = lookups[lookups.size() / 2];
    state.counters["lookup99%/us"] = lookups[lookups.size() * 99 / 100];
    LogProcess::Destroy();
}
BENCHMARK(onePass)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
