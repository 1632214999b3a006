/*
 * Gives each test a database, a simulated device, a clock and a PM server, and runs the collector
 * against them as a child process. Moving the clock makes the collector poll, the device advances
 * its counters by the same clock before it is read, and the resulting rates are counted in the
 * database. launch() returns at once, while start() also waits until commands are accepted. end()
 * must come before the next launch().
 */
#pragma once

#include "collection_requests.h"
#include "common/result_codes.h"
#include "dbgate/testing/installation.h"
#include "moved_clock.h"
#include "pm_server.h"
#include "seed_device.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <ranges>
#include <set>
#include <thread>

inline constexpr int kPorts = 3;

// A collector in a process of its own, with its device.
class RestartedCollector : public testing::TestWithParam<Database> {
protected:
    RestartedCollector() {
        pollAgent(installation, agent, storedCommunity());
        selectCollector(installation);
        // The counters follow the clock, so the expected rate stays the same however far a test
        // moves it.
        agent.beforeReads([this] { countOctets(agent, clock, kPorts); });
    }
    ~RestartedCollector() override {
        // The collector ends before the hook is removed. The hook uses the clock, which is
        // destroyed before the agent, so it must not stay installed.
        end(SIGKILL);
        agent.beforeReads({});
    }

    void launch() {
        // At 10:37 this gives minute 45, so the clock stands at 10:45:01.
        clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1); // so that the first poll is a whole period later
        m_process.emplace(PM_BINARY_DIR "/bin/collector_on_moved_clock", std::initializer_list<std::string>{});
    }
    void start() {
        launch();
        awaitCollections();
    }
    void awaitCollections() {
        ASSERT_TRUE(eventually([&] {
            // Names no collection, so it can be repeated without effect. No answer at all and
            // NotInitialised both mean trying again.
            const auto answer = server.tryToAsk<requests::QAsnUpdateCollectionStateRsp>(requests::kStatus,
                                                                                        requests::statusChange(2, {}));
            return answer && answer->response.result.asUnsigned() != rc::NotInitialised;
        }));
    }
    void end(int signal) {
        // Lets the destructor call this after a test has already ended its collector.
        if (!m_process) return;
        m_process->signal(signal);
        // SIGTERM must lead to an orderly exit with code 0. Another signal is reported as its
        // negative number, so SIGKILL gives -9.
        EXPECT_EQ(m_process->wait(), signal == SIGTERM ? 0 : -signal);
        m_process.reset();
    }

    // Moves the clock to the next period, and waits for this number of requests.
    bool nextPeriod(std::size_t requests = kPorts) {
        std::this_thread::sleep_for(
            std::chrono::milliseconds(200)); // so that the last answers arrive in their own period
        const std::size_t before = agent.requests().size();
        const std::tm now = clock.now().As_tm();
        // At 10:37:20 this is 8 * 60 + 1 - 20 = 461 seconds, which leads to 10:45:01. From there
        // the next step is exactly 900 seconds.
        const int ahead = (15 - now.tm_min % 15) * 60 + 1 - now.tm_sec;
        clock.move(std::chrono::seconds(ahead));
        return eventually([&] { return agent.requests().size() >= before + requests; }, std::chrono::seconds(5));
    }

    std::set<std::string> portsOfNextPeriod(std::size_t expected) {
        // Taken before the clock moves, so that requests of earlier periods are left out below.
        const std::size_t before = agent.requests().size();
        nextPeriod(expected);
        std::set<std::string> ports;
        eventually([&] { // the device may get a status poll first
            // The rest of the OID after this prefix is the MIB index: a request for
            // "1.3.6.1.2.1.2.2.1.10.2" adds "2". The set drops repeated requests and sorts the
            // indexes.
            const std::string octets = "1.3.6.1.2.1.2.2.1.10.";
            for (const Pdu& request : agent.requests() | std::views::drop(before))
                for (const Vb& binding : request)
                    if (const std::string oid = binding.get_printable_oid(); oid.starts_with(octets))
                        ports.insert(oid.substr(octets.size()));
            return ports.size() >= expected;
        });
        return ports;
    }

    // Continues to the next periods until each port has new values.
    void valuesArrive() {
        const int before = storedValues(kRight);
        // One period may not be enough, because a rate needs two readings and the first one after
        // a start has no predecessor.
        for (int period = 0; period < 8; ++period) {
            nextPeriod();
            if (eventually([&] { return storedValues(kRight) >= before + kPorts; }, std::chrono::seconds(2))) return;
        }
        ADD_FAILURE() << "no new values";
    }
    void expectNothingWrong() {
        EXPECT_EQ(storedValues(std::string("NOT (") + kRight + ")"), 0);
    } // NULL is not counted

    // Five percent on either side of 1000.
    static constexpr const char* kRight = "I1001 BETWEEN 950 AND 1050";
    // Comes first because the clock's path lies in its directory; it is therefore also destroyed
    // last.
    TestInstallation installation{GetParam()};
    SnmpAgent agent;
    MovedClock clock{installation.root / "clock"};
    PmServer server{{kSnmpCollectorProcess, 0}};

private:
    std::optional<ChildProcess> m_process;
};
