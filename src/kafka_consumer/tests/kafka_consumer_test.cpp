/*
 * Runs the consumer manager against a Kafka broker on this machine and checks order, limits,
 * regrouping and the restart after a kill. The JSON that a test sends steers its handler: "n"
 * identifies the event, and "then" makes the handler wait, throw, fail or take time. While a
 * handler waits, further events pile up, and the manager's "fetchEvent topic" log lines show how
 * many it has fetched. Tests that start the manager in this process finish with
 * LogoutKafkaConsumer and WaitForEnd, so that no run reaches into the next test.
 */
#include "kafka_access/testing/kafka_cluster.h"
#include "kafka_consumer/kafka_consumer_mgr.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_sdk/testing/test_root.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <algorithm>
#include <csignal>
#include <fstream>
#include <gmock/gmock.h>
#include <mutex>
#include <semaphore>
#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

// An installation whose events come from a broker on this machine. A process reads its address once.
struct Installation {
    Installation() {
        std::filesystem::create_directories(root / "etc");
        // Kafka gives a killed consumer's partitions away only after the session timeout, so 6
        // seconds keep the restart after a kill short.
        std::ofstream(root / "etc/platform.json")
            << R"({"kafka": {"session.timeout.ms": 6000, "bootstrap.servers": ")" << cluster.servers() << "\"}}";
    }
    // Declared before the cluster, so it is constructed first and destroyed last. Both exist when
    // the constructor's body asks for the servers.
    const TestRoot root;
    KafkaCluster cluster;
};

class KafkaConsumer : public testing::Test {
protected:
    // One installation serves all tests of a process, because the address cannot change once it
    // has been read. Events of earlier tests stay in the broker, so each test uses topics of its
    // own.
    static KafkaCluster& makeCluster() {
        static Installation installation;
        return installation.cluster;
    }
    KafkaCluster& cluster = makeCluster();
};

class Handler : public CPMSKafkaConsumerInterface {
public:
    // Records the event before acting on it, so hasSeen can succeed while the handler is still
    // running.
    int HandleEvent(const std::string& topic, const Json::Value& body) override {
        {
            // The lock ends before the wait below; otherwise seen() would block the test that has
            // to release goOn.
            const std::lock_guard lock(m_lock);
            m_seen.push_back(topic + body["n"].asString());
        }
        if (body["then"] == "wait") goOn.acquire();
        // Not a std::exception, so the manager has to survive arbitrary thrown types.
        if (body["then"] == "throw") throw 1;
        if (body["then"] == "take time") std::this_thread::sleep_for(400ms);
        return body["then"] == "fail";
    }
    std::vector<std::string> seen() {
        const std::lock_guard lock(m_lock);
        return m_seen;
    }
    bool hasSeen(std::size_t events) {
        return eventually([&] { return seen().size() >= events; });
    }
    std::binary_semaphore goOn{0};

private:
    std::mutex m_lock;
    std::vector<std::string> m_seen;
};

TEST_F(KafkaConsumer, DeliversEventsInOrder) {
    namespace Mgr = CPMSKafkaConsumerMgr;
    const LogCapture log;
    const auto handler = std::make_shared<Handler>();
    cluster.createTopic("a", 2);
    for (const char* const topic : {"b", "first"}) cluster.createTopic(topic);

    // Without a group and handlers, this only logs an error, and the later Start must still work.
    Mgr::Start();
    EXPECT_TRUE(log.has("groupName or handler empty error"));
    Mgr::RegisterGroupName("pms");
    Mgr::Register("", handler);
    for (const char* const topic : {"a", "b", "first"}) Mgr::Register(topic, handler);
    Mgr::PushSyncTopics({"b", "unused"});
    cluster.send("first", R"({"n": 0, "then": "wait"})");
    Mgr::Start();
    // A second Start during a run must not deliver events twice.
    Mgr::Start();

    // Events that arrive while a handler is running are one batch.
    ASSERT_TRUE(handler->hasSeen(1));
    for (const char* const text : {R"({"n": 1})", R"({"n": 2})", R"({"n": 3})"}) cluster.send("b", text);
    // Sent before events 5 and 6, but to partition 1, so it is delivered after those of partition
    // 0.
    cluster.send("a", R"({"n": 4, "then": "throw"})", 1);
    for (const char* const text : {R"({"n": 5, "then": "fail"})", "no JSON", R"({"n": 6})"}) cluster.send("a", text);
    // The eight are first0, three events of "b", a4, and three messages of "a", including the one
    // that is no JSON.
    EXPECT_TRUE(eventually([&] {
        return std::ranges::count_if(log.lines(), [](const LogLine& line) {
                   return line.text.find("fetchEvent topic: ") != std::string::npos;
               }) == 8;
    }));
    handler->goOn.release();
    EXPECT_TRUE(handler->hasSeen(5));
    // Topic "a" comes before "b". Events 1 and 2 are dropped because "b" is a sync topic, and
    // neither the failure of a5 nor the exception of a4 stops the rest.
    EXPECT_THAT(handler->seen(), ElementsAre("first0", "a5", "a6", "a4", "b3"));

    // Events that were not delivered before the end are delivered after the next start.
    cluster.send("b", R"({"n": 7, "then": "wait"})");
    ASSERT_TRUE(handler->hasSeen(6));
    cluster.send("b", R"({"n": 8})");
    Mgr::LogoutKafkaConsumer();
    EXPECT_FALSE(Mgr::WaitForEnd(100ms));
    // Must precede Start, which waits for the earlier run and so for this handler.
    handler->goOn.release();
    Mgr::Start();
    EXPECT_TRUE(handler->hasSeen(7));
    Mgr::LogoutKafkaConsumer();
    EXPECT_TRUE(Mgr::WaitForEnd(60s));
    EXPECT_THAT(handler->seen(), ElementsAre("first0", "a5", "a6", "a4", "b3", "b7", "b8"));
}

TEST_F(KafkaConsumer, LimitsTheNumberOfWaitingEvents) {
    namespace Mgr = CPMSKafkaConsumerMgr;
    // 100 more than the 10000 events that may wait.
    constexpr int events = 10100;
    const LogCapture log;
    const auto fetched = [&] {
        return std::ranges::count_if(log.lines(), [](const LogLine& line) {
            return line.text.find("fetchEvent topic: many") != std::string::npos;
        });
    };
    const auto handler = std::make_shared<Handler>();
    cluster.createTopic("many");
    cluster.send("many", R"({"n": 0, "then": "wait"})");
    Mgr::RegisterGroupName("pms");
    Mgr::Register("many", handler);
    Mgr::PushSyncTopics({"many"});
    Mgr::Start();
    ASSERT_TRUE(handler->hasSeen(1));
    std::vector<std::string> texts;
    for (int i = 1; i <= events; ++i) texts.push_back("{\"n\": " + std::to_string(i) + "}");
    cluster.send("many", texts);
    EXPECT_TRUE(eventually([&] { return fetched() > 10000; }));
    // Leaves time for fetching too much: the count must stay at event 0, which is in progress,
    // plus 10000 waiting ones.
    std::this_thread::sleep_for(1s);
    EXPECT_EQ(fetched(), 10001);
    handler->goOn.release();
    EXPECT_TRUE(eventually([&] { return handler->seen().back() == "many" + std::to_string(events); }));
    // Fetching resumed after the release, and no event was fetched twice: 10100 and event 0.
    EXPECT_EQ(fetched(), events + 1);
    Mgr::LogoutKafkaConsumer();
    EXPECT_TRUE(Mgr::WaitForEnd(60s));
}

TEST_F(KafkaConsumer, LimitsTheSizeOfWaitingEvents) {
    namespace Mgr = CPMSKafkaConsumerMgr;
    constexpr int events = 40, partitions = 10;
    const LogCapture log;
    const auto handler = std::make_shared<Handler>();
    cluster.createTopic("long", partitions);
    cluster.send("long", R"({"n": 0, "then": "wait"})");
    Mgr::RegisterGroupName("pms");
    Mgr::Register("long", handler);
    Mgr::Start();
    ASSERT_TRUE(handler->hasSeen(1));
    std::vector<std::string> expected{"long0"};
    // Completes the JSON begun with the number. 900,000 characters stay below Kafka's default
    // limit of about 1 MB per message.
    const std::string text = ", \"text\": \"" + std::string(900'000, 'x') + "\"}";
    for (int i = 1; i <= events; ++i) {
        cluster.send("long", "{\"n\": " + std::to_string(i) + text, i % partitions);
        expected.push_back("long" + std::to_string(i));
    }
    std::this_thread::sleep_for(1s);
    // All 40 events would be 36 MB. At most 24 lines, one of them for event 0, mean that no more
    // than about 21 MB are waiting.
    EXPECT_LT(std::ranges::count_if(
                  log.lines(),
                  [](const LogLine& line) { return line.text.find("fetchEvent topic: long") != std::string::npos; }),
              25);
    handler->goOn.release();
    EXPECT_TRUE(handler->hasSeen(events + 1));
    // Unordered, because the events are spread over ten partitions and sorted by partition first.
    EXPECT_THAT(handler->seen(), testing::UnorderedElementsAreArray(expected));
    Mgr::LogoutKafkaConsumer();
    EXPECT_TRUE(Mgr::WaitForEnd(60s));
}

// A consumer in a process of its own, which can join the group "pms" as another member or be
// killed.
struct Program : ChildProcess {
    explicit Program(const char* topic = "events")
        : ChildProcess(PM_BINARY_DIR "/bin/kafka-consumer", {"pms", topic}) {}
    // The number stays -1 if the line doesn't match, as at the end of the output.
    int next() { // the event's number; -1: the program has ended
        int number = -1;
        std::sscanf(readLine().c_str(), "events {\"n\":%d", &number);
        return number;
    }
    int end() {
        signal(SIGTERM);
        return wait();
    }
};

// When a consumer joins or leaves, the group reassigns its partitions, and waiting events are fetched again.
TEST_F(KafkaConsumer, DeliversNothingTwiceWhenTheGroupChanges) {
    namespace Mgr = CPMSKafkaConsumerMgr;
    // At 400 ms each, these take 10 seconds, so the other consumer joins while events are waiting.
    constexpr int events = 25;
    const auto handler = std::make_shared<Handler>();
    std::vector<std::string> expected;
    for (const char* const topic : {"slow", "other"}) cluster.createTopic(topic);
    for (int i = 0; i < events; ++i) {
        cluster.send("slow", "{\"n\": " + std::to_string(i) + ", \"then\": \"take time\"}");
        expected.push_back("slow" + std::to_string(i));
    }
    Mgr::RegisterGroupName("pms");
    Mgr::Register("slow", handler);
    Mgr::Start();
    ASSERT_TRUE(handler->hasSeen(2));
    Program other("other");
    EXPECT_TRUE(handler->hasSeen(events));
    Mgr::LogoutKafkaConsumer();
    EXPECT_TRUE(Mgr::WaitForEnd(60s));
    EXPECT_EQ(handler->seen(), expected);
}

TEST_F(KafkaConsumer, DeliversAtMostOneEventAgainAfterAKill) {
    constexpr int events = 300;
    cluster.createTopic("events");
    const std::string text(2000, 'x'); // long enough that the program has to wait for its reader
    for (int i = 0; i < events; ++i)
        cluster.send("events", "{\"n\": " + std::to_string(i) + ", \"text\": \"" + text + "\"}");
    int expected = 0;
    {
        Program program;
        while (expected < events / 2) ASSERT_EQ(program.next(), expected++);
        program.signal(SIGKILL);
        // Lines written before the kill can still be read, and must continue without a gap.
        for (int number; (number = program.next()) != -1;) ASSERT_EQ(number, expected++);
        EXPECT_LT(expected, events);
    }
    {
        Program program;
        const int first = program.next();
        // The last event read may have been in progress when the program died, so it may come once
        // more.
        EXPECT_TRUE(first == expected - 1 || first == expected) << first << " after " << expected - 1;
        for (int number = first; number < events - 1;) ASSERT_EQ(program.next(), ++number);
        EXPECT_EQ(program.end(), 0);
    }
    // The next program only gets new events, and ends even if its output is not read.
    cluster.send("events", "{\"n\": 1000}");
    Program program;
    EXPECT_EQ(program.next(), 1000);
    // More than a Linux pipe holds by default, so the program is stuck writing when SIGTERM
    // arrives.
    cluster.send("events", "{\"text\": \"" + std::string(200000, 'x') + "\"}");
    std::this_thread::sleep_for(6s);
    EXPECT_EQ(program.end(), 0);
}

} // namespace
