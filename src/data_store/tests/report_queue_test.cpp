/*
 * Exercises a bounded queue that collects records by group and hands them out as reports, with at
 * most one writer per group at a time. Two tests run it with a pool of writer threads whose store
 * can fail on demand. The others call getReqFromDataQueue and releaseReport by hand, and use
 * futures that time out after 20 ms to show that a call is blocked.
 */
#include "data_store/store/report_queue.h"
#include "data_store/store/writer_pool.h"
#include "tracelog/log_capture.h"
#include <algorithm>
#include <array>
#include <atomic>
#include <future>
#include <gtest/gtest.h>
#include <stdexcept>

using namespace std::chrono_literals;

namespace {

struct Record {
    int group = 0, number = 0;
};
struct Group {
    int number = 0;
    Group() = default;
    explicit Group(const Record& record) : number(record.group) {}
    friend auto operator<=>(const Group&, const Group&) = default;
};
using Queue = ReportQueue<Group, Record>;

class Pool : public WriterPool<Queue> {
public:
    enum Store { There, Away, Broken };
    Pool(Queue& queue, int threads) : WriterPool(queue) { activate(threads); }
    // The threads call taskResultProcess of this class, so they must end before its members are
    // destroyed; the base destructor would be too late.
    ~Pool() override { finish(); }

    // Atomic because the test changes it while the pool's threads read it.
    std::atomic<Store> store = There;
    // By group; only one thread at a time writes to each.
    std::array<std::vector<int>, 5> written;
    std::array<int, 5> refused{}; // how often the store was unavailable

protected:
    // Returning false leaves the records in the report for another attempt. On success they are
    // cleared, so that none is written twice.
    bool taskResultProcess(StDataResult& report) override {
        if (store == Broken) throw std::runtime_error("broken");
        if (store == Away) {
            ++refused[report.key.number];
            return false;
        }
        for (const auto& record : report.records) written[report.key.number].push_back(record->number);
        report.records.clear();
        return true;
    }
};

bool add(Queue& queue, int group, int number) {
    auto record = std::make_unique<Record>(Record{group, number});
    // True needs both: the queue accepted the record and also took ownership, which leaves the
    // pointer null.
    return queue.addReportToQueue(record) && !record;
}

} // namespace

TEST(ReportQueue, WritesEveryRecordOnceDespiteFailures) {
    constexpr int CALLERS = 4, EACH = 5000;
    // 200 is far below the 20000 records to come, so callers also run into the limit.
    Queue queue(200, {1ms, 10s});
    Pool pool(queue, 3);
    std::vector<std::thread> callers;
    for (int caller = 0; caller < CALLERS; ++caller)
        callers.emplace_back([&, caller] {
            // Numbers don't overlap between callers: caller 2 with i = 7 adds 10007 to group 2.
            for (int i = 0; i < EACH; ++i) EXPECT_TRUE(add(queue, i % 5, caller * EACH + i));
        });
    // The last state must be There, or the remaining records could not be written.
    for (const auto store : {Pool::Away, Pool::There, Pool::Broken, Pool::There}) {
        pool.store = store;
        std::this_thread::sleep_for(5ms);
    }
    for (auto& caller : callers) caller.join();
    EXPECT_TRUE(queue.waitUntilWritten());

    std::vector<int> all;
    for (const auto& numbers : pool.written) all.insert(all.end(), numbers.begin(), numbers.end());
    std::ranges::sort(all);
    // Stops here on a wrong size, as the loop below would read past the end.
    ASSERT_EQ(all.size(), std::size_t(CALLERS * EACH));
    for (int i = 0; i < CALLERS * EACH; ++i) ASSERT_EQ(all[i], i);
}

TEST(ReportQueue, CallersWaitWhileItIsFull) {
    Queue queue(2);
    EXPECT_TRUE(add(queue, 0, 1));
    EXPECT_TRUE(add(queue, 1, 2));
    auto held = std::async(std::launch::async, [&] { return add(queue, 0, 3); });
    EXPECT_EQ(held.wait_for(20ms), std::future_status::timeout);

    // Record 3 then takes the free place, so the queue is full again for the next caller.
    Queue::StDataResult report; // this makes room; the report grows until it is released
    ASSERT_TRUE(queue.getReqFromDataQueue(report));
    EXPECT_TRUE(held.get());

    auto late = std::make_unique<Record>();
    auto refused = std::async(std::launch::async, [&] { return queue.addReportToQueue(late); });
    EXPECT_EQ(refused.wait_for(20ms), std::future_status::timeout);
    queue.close();
    EXPECT_FALSE(refused.get());
    EXPECT_TRUE(late);

    Queue::StDataResult next;
    ASSERT_TRUE(queue.getReqFromDataQueue(next));
    EXPECT_EQ(next.key.number, 1); // group 0 already has a writer
    // Record 3 waits for the release of group 0. Until rest.get() returns, next belongs to the
    // other thread.
    auto rest = std::async(std::launch::async, [&] { return queue.getReqFromDataQueue(next); });
    EXPECT_EQ(rest.wait_for(20ms), std::future_status::timeout);
    queue.releaseReport(report.key);
    EXPECT_TRUE(rest.get());
    EXPECT_EQ(next.records.at(0)->number, 3);
    // Closed and empty: the call returns false at once instead of waiting.
    EXPECT_FALSE(queue.getReqFromDataQueue(next));
}

TEST(ReportQueue, WaitsOnlyForEarlierRecords) {
    Queue queue(10);
    EXPECT_TRUE(queue.waitUntilWritten());
    add(queue, 0, 1);
    Queue::StDataResult report;
    queue.getReqFromDataQueue(report);
    auto first = std::async(std::launch::async, [&] { return queue.waitUntilWritten(); });
    // The pause also lets the first waiter start before record 2 is added; otherwise it might wait
    // for that one too.
    EXPECT_EQ(first.wait_for(20ms), std::future_status::timeout);
    add(queue, 0, 2);
    auto second = std::async(std::launch::async, [&] { return queue.waitUntilWritten(); });
    queue.releaseReport(report.key);
    EXPECT_TRUE(first.get());
    EXPECT_EQ(second.wait_for(20ms), std::future_status::timeout);
    queue.getReqFromDataQueue(report);
    queue.releaseReport(report.key);
    EXPECT_TRUE(second.get());
}

TEST(ReportQueue, GivesUpIfTheStoreIsUnavailableDuringShutdown) {
    LogCapture log;
    Queue queue(10, {1ms, 30ms});
    // With a single thread, exactly one of the five groups is tried before it gives up.
    Pool pool(queue, 1);
    pool.store = Pool::Away;
    for (int i = 0; i < 5; ++i) add(queue, i, i);
    // The destructor calls finish again, so a second call has to be harmless.
    pool.finish();
    EXPECT_EQ(std::ranges::count(pool.refused, 0), 4) << "the other reports are not tried";
    EXPECT_TRUE(log.has("Records lost"));
    EXPECT_FALSE(queue.waitUntilWritten());
}
