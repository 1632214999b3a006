/*
 * Checks the consumer against a mock broker that the fixture creates anew for each test. Committed
 * offsets are followed from one consumer of the group to the next, a partition is moved away from
 * a paused consumer and back, and fetching is timed without a consumer. Fetches are repeated up to
 * a limit, because joining or rebalancing a group takes time.
 */
#include "kafka_access/kafka_client.h"
#include "kafka_access/testing/kafka_cluster.h"

#include <gtest/gtest.h>

#include <chrono>

using namespace std::chrono_literals;

namespace {

struct Event {
    std::string topic, message;
    int partition = -1;
    long offset = -1;
};

class KafkaClient : public ::testing::Test {
protected:
    // A failed ASSERT only leaves this helper, so the calling test still runs on.
    void open(CKafkaClient& client) {
        ASSERT_EQ(client.initConsumer(
                      {{"group.id", "pms"}, {"bootstrap.servers", cluster.servers()}, {"session.timeout.ms", "6000"}}),
                  0);
        ASSERT_EQ(client.subscribe({"events"}), 0);
    }
    static Event next(CKafkaClient& client) {
        Event event;
        const auto end = std::chrono::steady_clock::now() + 60s; // the group needs some seconds to form
        // A fetch without a message waits by itself, so the loop needs no pause. The time limit is
        // only checked after such a fetch.
        while (client.fetchEvent(event.topic, event.message, event.partition, event.offset) != 0 &&
               std::chrono::steady_clock::now() < end) {
        }
        return event;
    }

    KafkaCluster cluster;
};

TEST_F(KafkaClient, GroupContinuesAfterTheCommittedMessage) {
    cluster.createTopic("events");
    for (const char* text : {"1", "2", "3", "4", "5"}) cluster.send("events", text);
    {
        CKafkaClient client;
        open(client);
        for (int i = 0; i < 5; ++i) {
            const Event event = next(client);
            EXPECT_EQ(event.topic, "events");
            EXPECT_EQ(event.message, std::to_string(i + 1));
            EXPECT_EQ(event.partition, 0);
            EXPECT_EQ(event.offset, i);
        }
        // Offset 2 holds message "3", so the group continues with "4". The refused commit of
        // offset 3 below must not change that; otherwise the next consumer would start with "5".
        EXPECT_EQ(client.commit("events", 0, 2), 0);
        cluster.failNextCommit();
        EXPECT_NE(client.commit("events", 0, 3), 0);
        EXPECT_EQ(client.closeConsumer(), 0);
        EXPECT_NE(client.commit("events", 0, 3), 0);
    }
    CKafkaClient again;
    open(again);
    EXPECT_EQ(next(again).message, "4");
}

TEST_F(KafkaClient, FetchesReturningPartitionsThatWereHeldBack) {
    cluster.createTopic("events", 2);
    for (const int partition : {0, 1}) cluster.send("events", "1", partition);
    CKafkaClient client, other;
    open(client);
    // Waits until the client has joined. As the only member it then has both partitions, and the
    // message it fetched stays uncommitted.
    next(client);
    EXPECT_EQ(client.holdBack(true), 0);

    Event event;
    const auto fetches = [&](CKafkaClient& from) {
        return from.fetchEvent(event.topic, event.message, event.partition, event.offset) == 0;
    };
    open(other);
    for (int i = 0; i < 10 && !fetches(other); ++i) fetches(client); // the group only changes if both fetch
    const int taken = event.partition;
    ASSERT_NE(taken, -1);
    EXPECT_EQ(client.holdBack(false), 0);
    EXPECT_EQ(other.closeConsumer(), 0);
    // Clears the partition that the other consumer reported, so that only a new fetch by the
    // client can end the loop. Nothing was committed, so the partition's message is delivered
    // again.
    event.partition = -1;
    for (int i = 0; i < 10 && event.partition != taken; ++i) fetches(client);
    EXPECT_EQ(event.partition, taken);
}

TEST_F(KafkaClient, FetchingWaitsWithoutAConsumer) {
    CKafkaClient client;
    EXPECT_NE(client.initConsumer({{"group.id", "pms"}}), 0); // no servers
    EXPECT_NE(client.initConsumer({{"group.id", "pms"}, {"bootstrap.servers", "x"}, {"no.such.setting", "1"}}), 0);
    EXPECT_NE(client.subscribe({"events"}), 0);

    const auto begin = std::chrono::steady_clock::now();
    Event event;
    EXPECT_NE(client.fetchEvent(event.topic, event.message, event.partition, event.offset), 0);
    // Slightly less than the 3 seconds of a fetch, to tolerate inexact timers. A fetch that
    // returned at once would make its callers spin.
    EXPECT_GE(std::chrono::steady_clock::now() - begin, 2900ms);
}

} // namespace
