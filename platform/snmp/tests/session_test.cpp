/*
 * Runs sessions against agents in the same process and checks answers, refusals, timeouts and the
 * life of callbacks. A synchronous get() or set() puts the answer into the caller's Pdu, while a
 * get() with a callback needs SNMPProcessEvents() to deliver the answer or the timeout. Tests that
 * count callbacks therefore keep calling it, in their own thread or in event threads, until
 * nothing is open. The later tests put load on one session, from several threads or for many
 * devices.
 */
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp/testing/agent.h"
#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

const std::string table = "1.3.6.1.4.1.32473.1.";

// The timeout is in hundredths of a second and applies to each attempt, so the defaults give two
// attempts of one second each.
CTarget targetOf(std::uint16_t port, int hundredths = 100, int retries = 1, const char* ip = "127.0.0.1") {
    CTarget target(UdpAddress(ip, port));
    target.set_readcommunity("public");
    target.set_writecommunity("private");
    target.set_timeout(hundredths);
    target.set_retry(retries);
    return target;
}

Pdu asking(const std::string& oid) {
    Pdu pdu;
    pdu += Vb(Oid(oid));
    return pdu;
}

struct SnmpSession : testing::Test {
    // Must stay before `session`: members are initialised in this order, and the constructor
    // reports its result through this reference. As it starts at -1, SetUp() passes only if the
    // constructor wrote 0.
    int status = -1;
    Snmp session{status};
    SnmpAgent agent;
    void SetUp() override { ASSERT_EQ(status, 0); }
};

TEST_F(SnmpSession, AnswersReplaceTheRequest) {
    agent.put({Oid(table + "1"), 5});
    agent.put({Oid(table + "2"), "text"});
    const auto target = targetOf(agent.port());

    Pdu pdu = asking(table + "1");
    // From .1 the agent goes on to .2, so `pdu` then holds the name and value of .2, and that is
    // what the get() below asks for.
    EXPECT_EQ(session.get_next(pdu, target), snmp::Ok);
    EXPECT_EQ(pdu.get_vb(0).get_printable_value(), "text");
    EXPECT_EQ(session.get(pdu, target), snmp::Ok); // an answer can be sent again as it is
    EXPECT_EQ(pdu.get_vb(0).get_printable_oid(), table + "2");
    EXPECT_FALSE(agent.requests().back().get_vb(0).has_value());

    Pdu change;
    change += Vb(Oid(table + "1"), 6);
    EXPECT_EQ(session.set(change, target), snmp::Ok);
    EXPECT_EQ(agent.at(Oid(table + "1")).get_printable_value(), "6");
    // The returned number becomes the error status of the answer. set() still gives Ok, which only
    // tells that an answer came, so callers must look at get_error_status() too.
    agent.onSet = [](const Pdu&) { return 0x41FB0007; };
    EXPECT_EQ(session.set(change, target), snmp::Ok);
    EXPECT_EQ(change.get_error_status(), 0x41FB0007);
}

TEST_F(SnmpSession, SendsManyRequestsTogether) {
    int otherStatus = -1;
    Snmp other(otherStatus);
    agent.put({Oid(table + "1"), 5});
    const auto target = targetOf(agent.port());
    std::atomic<int> answered = 0;
    const auto ask = [&](Snmp& from) {
        EXPECT_EQ(
            from.get(asking(table + "1"), target,
                     [&](int reason, Snmp&, const Pdu&, const SnmpTarget&) { answered += reason == snmp::Answered; }),
            snmp::Ok);
    };
    {
        // 40 and 3 requests from `session`, one from `other` and the synchronous one make 45
        // messages, 44 of them with a callback. 40 is also more than one batch of gathered
        // messages holds.
        const SnmpSendsTogether together;
        for (int i = 0; i < 40; ++i) ask(session);
        ask(other);
        Pdu pdu = asking(table + "1");
        EXPECT_EQ(session.get(pdu, target), snmp::Ok); // waits, so all messages have been sent
        for (int i = 0; i < 3; ++i) ask(session);
    }
    while (session.SNMPProcessEvents() + other.SNMPProcessEvents() > 0) {
    }
    EXPECT_EQ(answered, 44);
    EXPECT_EQ(agent.requests().size(), 45u); // none had to be repeated
}

TEST_F(SnmpSession, RejectsInvalidRequests) {
    const auto target = targetOf(agent.port());
    auto wrongVersion = target;
    wrongVersion.set_version(2);
    Pdu noAddress, badOid = asking("1.3.x"), tooLong;
    noAddress += Vb(Oid(table + "1"), IpAddress("10.0.0.256"));
    // The value alone has snmp::maxSent bytes, so the message around it is longer than that.
    tooLong += Vb(Oid(table + "1"), OctetStr(snmp::maxSent, 'x'));

    Pdu pdu = asking(table + "1");
    EXPECT_EQ(session.get(pdu, wrongVersion), snmp::NoTarget);
    EXPECT_EQ(session.get(pdu, CTarget(UdpAddress("router1"))), snmp::NoTarget);
    EXPECT_EQ(session.set(noAddress, target), snmp::Failed);
    EXPECT_EQ(session.get(badOid, target), snmp::Failed);
    EXPECT_EQ(session.set(tooLong, target), snmp::Failed);

    const auto token = std::make_shared<int>();
    EXPECT_EQ(session.get(static_cast<const Pdu&>(badOid), target, [token](auto&&...) { FAIL(); }), snmp::Failed);
    // A count of 2 would mean that the session still holds the callback of the refused request.
    EXPECT_EQ(token.use_count(), 1);
    EXPECT_EQ(session.SNMPProcessEvents(), 0);
    EXPECT_TRUE(agent.requests().empty());

    // Starts at 0, so the check passes only if the constructor reports that the port is already in
    // use by the agent.
    int taken = 0;
    const Snmp second(taken, agent.port());
    EXPECT_NE(taken, 0);
}

TEST_F(SnmpSession, SupportsIpv6) {
    std::unique_ptr<SnmpAgent> v6;
    try {
        v6 = std::make_unique<SnmpAgent>("::1");
    } catch (const std::runtime_error&) {
        GTEST_SKIP() << "this machine has no IPv6";
    }
    v6->put({Oid(table + "1"), 6});
    Pdu pdu = asking(table + "1");
    EXPECT_EQ(session.get(pdu, targetOf(v6->port(), 100, 1, "::1")), snmp::Ok);
    EXPECT_EQ(pdu.get_vb(0).get_printable_value(), "6");
}

TEST_F(SnmpSession, SupportsLongMessages) {
    Pdu pdu;
    // The values alone take 900 * 40 = 36000 bytes. The last one consists of 'p', as 899 % 26 is
    // 15, and shows that the end of the message arrived too.
    for (int i = 0; i < 900; ++i) pdu += Vb(Oid(table + std::to_string(i)), OctetStr(40, 'a' + i % 26));
    EXPECT_EQ(session.set(pdu, targetOf(agent.port())), snmp::Ok);
    EXPECT_EQ(pdu.get_vb_count(), 900);
    EXPECT_EQ(agent.at(Oid(table + "899")).get_printable_value(), OctetStr(40, 'a' + 899 % 26));
}

TEST_F(SnmpSession, SilentAgentsTimeOut) {
    agent.beSilent(true);
    Pdu pdu = asking(table + "1");
    const auto start = std::chrono::steady_clock::now();
    // Two retries make three attempts of 50 ms each, hence at least 150 ms and three requests at
    // the agent. The upper limit leaves room for a slow machine.
    EXPECT_EQ(session.get(pdu, targetOf(agent.port(), 5, 2)), snmp::Timeout);
    const auto taken = std::chrono::steady_clock::now() - start;
    EXPECT_GE(taken, 150ms);
    EXPECT_LT(taken, 2s);
    EXPECT_EQ(agent.requests().size(), 3u);
    EXPECT_EQ(pdu.get_vb(0).get_printable_oid(), table + "1");
}

TEST_F(SnmpSession, WaitsForEventsOnlyWithALimit) {
    EXPECT_EQ(session.SNMPProcessEvents(), 0);
    const auto start = std::chrono::steady_clock::now();
    // With a limit, the call waits for the full time even though no request is open.
    EXPECT_EQ(session.SNMPProcessEvents(30ms), 0);
    EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);

    // A request made while a thread already waits moves its deadline forward.
    agent.beSilent(true);
    std::atomic<int> reason = 0;
    std::jthread events([&] { session.SNMPProcessEvents(60s); });
    std::this_thread::sleep_for(10ms);
    const Pdu pdu = asking(table + "1");
    // If this didn't wake the waiting thread, the deadline after 20 ms would go unnoticed until
    // the 60 s are over, and join() would take that long.
    ASSERT_EQ(session.get(pdu, targetOf(agent.port(), 2, 0), [&](int code, auto&&...) { reason = code; }), 0);
    events.join();
    EXPECT_EQ(reason, snmp::Timeout);
}

// The thread that reads the answers may have been busy.
TEST_F(SnmpSession, AcceptsAnswersThatAreReadLate) {
    SnmpAgent silent;
    silent.beSilent(true);
    agent.put({Oid(table + "1"), 5});
    // Needs no lock, because the callbacks run in SNMPProcessEvents(), which only this thread
    // calls.
    std::map<int, int> reasons;
    // Each request has one attempt of 50 ms, and the sleep below outlasts it. The answers of
    // `agent` are then still unread although their deadlines have passed, and must be read before
    // the requests are given up.
    for (int i = 0; i < 50; ++i)
        for (const SnmpAgent* asked : {&silent, &agent})
            ASSERT_EQ(session.get(static_cast<const Pdu&>(asking(table + "1")), targetOf(asked->port(), 5, 0),
                                  [&](int reason, auto&&...) { ++reasons[reason]; }),
                      snmp::Ok);
    std::this_thread::sleep_for(200ms);
    while (session.SNMPProcessEvents() > 0) {
    }
    EXPECT_EQ(reasons, (std::map<int, int>{{snmp::Timeout, 50}, {snmp::Answered, 50}}));
}

// Requests in flight end without a callback, and their callbacks are destroyed.
TEST(SnmpSessionEnd, ReleasesCallbacks) {
    SnmpAgent agent;
    agent.beSilent(true);
    const auto token = std::make_shared<int>();
    {
        int status;
        Snmp session(status);
        const Pdu pdu = asking(table + "1");
        ASSERT_EQ(session.get(pdu, targetOf(agent.port()), [token](auto&&...) { FAIL(); }), 0);
        // One owner is the variable here, the other is the callback kept by the session.
        EXPECT_EQ(token.use_count(), 2);
    }
    EXPECT_EQ(token.use_count(), 1);
}

// Several senders and event threads use one session. The agent loses, repeats and delays messages.
TEST_F(SnmpSession, CallsBackOnceForEachRequest) {
    constexpr int senders = 4, each = 5000, inFlight = 500;
    for (int i = 0; i < senders * each; ++i) agent.put({Oid(table + std::to_string(i)), i});
    agent.lose(100);
    agent.repeat(100);
    agent.answerAfter(1ms);

    std::vector<std::atomic<int>> calls(senders * each);
    std::atomic<int> open = 0, wrong = 0, timeouts = 0;
    std::atomic<bool> sent = false;
    const auto answered = [&](int i, int reason, const Pdu& pdu) {
        ++calls[i];
        int value = -1;
        if (pdu.get_vb(0).get_printable_oid() != table + std::to_string(i)) ++wrong;
        if (reason == snmp::Timeout)
            ++timeouts;
        else if (reason != snmp::Answered || pdu.get_vb(0).get_value(value) != 0 || value != i)
            ++wrong;
        // Comes last, so once the count is back at 0, the checks above are done for the requests
        // counted so far.
        --open;
    };
    {
        std::vector<std::jthread> events, threads;
        for (int i = 0; i < 2; ++i)
            events.emplace_back([&] {
                while (!sent || open > 0) session.SNMPProcessEvents(20ms);
            });
        for (int sender = 0; sender < senders; ++sender)
            threads.emplace_back([&, sender] {
                const auto target = targetOf(agent.port(), 10, 1);
                for (int i = sender * each; i < (sender + 1) * each; ++i) {
                    while (open > inFlight) std::this_thread::sleep_for(100us);
                    // Counted before get(), because an event thread may run the callback before
                    // get() returns. The limit above is checked without a lock, so four senders
                    // that all see 500 can bring the count to 504.
                    ++open;
                    const Pdu pdu = asking(table + std::to_string(i));
                    const auto done = [&answered, i](int reason, Snmp&, const Pdu& answer, const SnmpTarget&) {
                        answered(i, reason, answer);
                    };
                    // A refused request gets no callback, so its count is taken back here.
                    if (session.get(pdu, target, done) != 0) ++wrong, --open;
                }
            });
        // Joins the senders before `sent` is set. Otherwise the event threads could find `open` at
        // 0 between two requests and leave, and later requests would have no thread to finish
        // them. The event threads are joined at the end of the block, once `open` is 0.
        threads.clear();
        sent = true;
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_TRUE(std::ranges::all_of(calls, [](int count) { return count == 1; }));
    // Shows that some requests failed on both attempts, so the timeout path was tested as well.
    EXPECT_GT(timeouts, 0);
}

// Two thousand devices on one session. The agent answers for all of them, always from the same address.
TEST(SnmpSessionDevices, ShareOneSession) {
    SnmpAgent agent("0.0.0.0");
    int status, open = 0, right = 0;
    Snmp session(status);
    for (int i = 0; i < 2000; ++i) {
        agent.put({Oid(table + std::to_string(i)), i});
        const std::string ip = "127." + std::to_string(1 + i / 250) + ".0." + std::to_string(1 + i % 250);
        const Pdu pdu = asking(table + std::to_string(i));
        const auto done = [&, i, ip](int, Snmp&, const Pdu& answer, const SnmpTarget& target) {
            --open;
            right += answer.get_vb(0).get_printable_value() == std::to_string(i) &&
                     target.get_address().get_printable().starts_with(ip + "/");
        };
        ++open;
        ASSERT_EQ(session.get(pdu, targetOf(agent.port(), 500, 1, ip.c_str()), done), 0);
    }
    while (open > 0) session.SNMPProcessEvents();
    EXPECT_EQ(right, 2000);
}

// The caller gets its answer even if the event thread reads it.
TEST_F(SnmpSession, SynchronousCallsWorkNextToAnEventThread) {
    for (int i = 0; i < 4; ++i) agent.put({Oid(table + std::to_string(i)), i});
    std::atomic<bool> ended = false;
    std::atomic<int> right = 0;
    std::jthread events([&] {
        while (!ended) session.SNMPProcessEvents(20ms);
    });
    {
        std::vector<std::jthread> callers;
        for (int i = 0; i < 4; ++i)
            callers.emplace_back([&, i] {
                // Each caller asks for its own number, so an answer handed to the wrong caller
                // isn't counted in `right`.
                for (int round = 0; round < 500; ++round) {
                    Pdu pdu = asking(table + std::to_string(i));
                    if (session.get(pdu, targetOf(agent.port(), 500)) == 0)
                        right += pdu.get_vb(0).get_printable_value() == std::to_string(i);
                }
            });
    }
    // Set after the block above has joined the callers, so the event thread runs next to all 2000
    // calls.
    ended = true;
    EXPECT_EQ(right, 2000);
}

} // namespace
