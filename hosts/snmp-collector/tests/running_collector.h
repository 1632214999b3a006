#pragma once

#include "dbgate/testing/installation.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/clock.h"
#include "zarvo_taskmgr/message_bus.h"

#include <asnkit/asnkit.h>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <thread>

// The whole collector in the test program, with a device, a database, a PM server that gives it commands, and a clock
// that the tests move. One for the program.
class RunningCollector {
public:
    static RunningCollector& instance();
    RunningCollector();
    ~RunningCollector();

    // Sends a command as the PM server, and reads the answer.
    template <class Response, class Request> Response ask(u32 command, const Request& request) {
        ZarvoCmdMSG answer;
        const auto outcome =
            m_server.ask(command_(command, AsnType(request).encoded()), answer, std::chrono::seconds(20));
        EXPECT_EQ(outcome, MessageBus::Outcome::answered);
        Response response;
        EXPECT_TRUE(AsnDecode(response, answer.body));
        return response;
    }
    template <class Request> void tell(u32 command, const Request& request) {
        tellBytes(command, AsnType(request).encoded());
    }
    void tellBytes(u32 command, std::string body) {
        EXPECT_TRUE(m_server.send(command_(command, std::move(body))));
    }
    ZarvoCmdMSG nextRequest(std::chrono::seconds patience = std::chrono::seconds(30)); // that the PM server gets

    void moveClockTo(int minutes, int second); // of the hour; onwards
    void moveClock(std::chrono::seconds by) { m_clock.offset = m_clock.offset.load() + by; }
    static bool eventually(const std::function<bool()>&, std::chrono::seconds patience = std::chrono::seconds(30));

    TestInstallation installation;
    SnmpAgent agent;

private:
    static ZarvoCmdMSG command_(u32 code, std::string body);

    struct Clock : CollectClock {
        refl::CDateTime now() const override { return CollectClock::now() + offset.load(); }
        std::chrono::steady_clock::time_point steady() const override { return CollectClock::steady() + offset.load(); }
        std::atomic<std::chrono::milliseconds> offset{};
    } m_clock;
    std::mutex m_lock;
    std::condition_variable m_arrived;
    std::list<ZarvoCmdMSG> m_requests;
    MessageBus m_server;
    std::thread m_eventLoop;
};
