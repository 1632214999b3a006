#include "pm_common/threads.h"

#include "pm_common/clock.h"
#include "pm_common/daily_timer.h"
#include "server_zone.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/task.h"

#include <gmock/gmock.h>

#include <atomic>
#include <future>

using namespace std::chrono_literals;

namespace {

class Workers : public LF_ThreadPool {
public:
    ~Workers() override { wait(); }
    int svc() override {
        while (become_leader()) {
            leaders.push_back(std::this_thread::get_id()); // only the leader does this, so no lock is needed
            const bool hasWork = work.acquireOne();
            elect_new_leader();
            elect_new_leader(); // a second call does no harm
            if (!hasWork) break;
            ++done;
        }
        return 0;
    }
    CReqSemaphore work;
    std::vector<std::thread::id> leaders;
    std::atomic<int> done = 0;
};

} // namespace

TEST(Threads, HaveOneLeaderAtATime) {
    Workers pool;
    EXPECT_EQ(pool.activate(4), 0);
    EXPECT_EQ(pool.activate(4), 0);
    for (int i = 0; i < 1000; ++i) pool.work.releaseOne();
    EXPECT_TRUE(eventually([&] { return pool.done == 1000; }));
    ZarvoSetExitFlag();
    pool.wait();
    ZarvoAppMgr::Destroy(); // so that the next test doesn't run in a stopping process
}

TEST(Threads, ProcessRequestsInOrderDespiteExceptions) {
    struct Requests : RequestWorkers<int, 2> {
        ~Requests() override { stop(); }
        void processMsg(int& request) override {
            if (request < 0) throw std::runtime_error("no");
            done.push_back(request);
            ++count;
        }
        std::vector<int> done;
        std::atomic<int> count = 0;
    } requests;
    requests.addMsgToQueue(9, 1);
    for (const int request : {-1, 2, 3}) requests.addMsgToQueue(request);
    requests.addMsgToQueue(1, 0, true);
    requests.addMsgToQueue(4, 1);
    requests.activate(1);
    EXPECT_TRUE(eventually([&] { return requests.count == 5; }));
    EXPECT_THAT(requests.done, testing::ElementsAre(1, 2, 3, 9, 4));
}

TEST(Threads, AnExceptionOnlyAffectsItsItem) {
    struct Items : ItemPool<int*> {
        ~Items() override { wait(); }
        void process(int*& item) override {
            if (*item == 7) throw 1;
            *item *= 2;
        }
        void failed(int*& item) override { *item = -1; }
    } pool;
    std::vector<int> results{1, 7, 3};
    pool.open({&results[0], &results[1], &results[2]}, 2);
    pool.wait();
    EXPECT_THAT(results, testing::ElementsAre(2, -1, 6));
}

TEST(Threads, EveryWaitEndsWithTheProcess) {
    Workers pool;
    pool.activate(3);
    CReqSemaphore units;
    auto unit = std::async(std::launch::async, [&] { return units.acquireOne(); });
    auto ready = std::async(std::launch::async, [&] { return units.waitFor(1h, [] { return false; }); });
    std::this_thread::sleep_for(20ms);
    ZarvoSetExitFlag();
    pool.wait();
    EXPECT_FALSE(unit.get());
    EXPECT_FALSE(ready.get());
    ZarvoAppMgr::Destroy(); // so that the next test doesn't run in a stopping process
}

// Tests do this, and then start a new process environment.
TEST(Threads, EndEvenIfTheProcessIsDestroyedImmediately) {
    struct Idle : RequestWorkers<std::string> {
        ~Idle() override { stop(); }
        void processMsg(std::string&) override {}
    };
    for (int i = 0; i < 20; ++i) {
        Idle idle;
        idle.activate(10);
        std::this_thread::sleep_for(1ms);
        ZarvoSetExitFlag();
        ZarvoAppMgr::Destroy();
    }
}

TEST(Threads, SemaphoreCanSignalWithoutAUnit) {
    CReqSemaphore semaphore(1);
    EXPECT_TRUE(semaphore.acquireOne());
    std::atomic<bool> arrived = false;
    auto waiter =
        std::async(std::launch::async, [&] { return semaphore.waitFor(1min, [&] { return arrived.load(); }); });
    std::this_thread::sleep_for(20ms);
    semaphore.signal(); // it checks the condition again, and continues to wait
    arrived = true;
    semaphore.signal();
    EXPECT_TRUE(waiter.get());
    EXPECT_FALSE(semaphore.waitFor(1ms, [] { return false; }));
}

TEST(Threads, Timers) {
    auto* timers = CTimerHandlerTask::instance();
    std::atomic<int> early = 0;
    const auto waiting = timers->registerForTimer([&] { ++early; }, 0, 0);
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(early, 0); // timers only start with activate
    timers->activate(1);
    EXPECT_TRUE(eventually([&] { return early == 1; }));

    // A slow call doesn't delay others. A negative delay is increased by whole intervals, here to 0.
    std::promise<void> release;
    std::atomic<int> slow = 0, quick = 0;
    auto blocked = timers->registerForTimer(
        [&, done = release.get_future().share()] {
            ++slow;
            done.wait();
        },
        0, 1);
    const auto other = timers->registerForTimer(
        [&] {
            ++quick;
            throw std::runtime_error("lost");
        },
        -3600, 3600);
    EXPECT_TRUE(eventually([&] { return slow == 1 && quick == 1; }));

    // Destroying the registration waits for the call in progress. There are no more calls.
    auto dropped = std::async(std::launch::async, [&] { blocked.reset(); });
    EXPECT_EQ(dropped.wait_for(50ms), std::future_status::timeout);
    release.set_value();
    dropped.get();
    EXPECT_EQ(slow, 1);

    // The registration is destroyed inside its own call, which may end after this test.
    struct Own {
        std::mutex lock;
        CTimerHandlerTask::Registration timer;
        std::promise<void> isReset;
    };
    const auto own = std::make_shared<Own>();
    {
        std::lock_guard guard(own->lock);
        own->timer = timers->registerForTimer(
            [own] {
                std::lock_guard guard(own->lock);
                own->timer.reset();
                own->isReset.set_value();
            },
            0, 1);
    }
    EXPECT_EQ(own->isReset.get_future().wait_for(30s), std::future_status::ready);
}

TEST(Threads, DailyTimersKeepTheHourOfTheLocalDay) {
    const ServerZone zone(kBerlin);
    const auto next = [](int hour, refl::CDateTime now) { return nextAt(hour, now).AsString("%m-%d %H:%M"); };
    EXPECT_EQ(next(4, {2026, 5, 4, 3, 59, 59}), "05-04 04:00");
    EXPECT_EQ(next(4, {2026, 5, 4, 4, 0, 0}), "05-04 04:00");
    EXPECT_EQ(next(4, {2026, 5, 4, 4, 0, 1}), "05-05 04:00");
    EXPECT_EQ(next(0, {2026, 12, 31, 12}), "01-01 00:00");
    EXPECT_EQ(next(4, {2026, 3, 28, 5}), "03-29 04:00");  // after 23 hours
    EXPECT_EQ(next(4, {2026, 10, 24, 5}), "10-25 04:00"); // after 25
    EXPECT_EQ(daysBefore({2026, 3, 30, 0, 30}, 1).AsString("%m-%d"), "03-29");
    EXPECT_EQ(daysBefore({2026, 10, 25, 23, 30}, 1).AsString("%m-%d"), "10-24");
}

TEST(Threads, DailyTimersCall) {
    struct Clock : CollectClock {
        Clock() { replace(this); }
        ~Clock() override { replace(nullptr); }
        refl::CDateTime now() const override { return {2026, 5, 4, 4}; }
    } const clock;
    std::promise<void> called;
    const auto timer = everyDayAt(4, [&] { called.set_value(); });
    EXPECT_EQ(called.get_future().wait_for(30s), std::future_status::ready);
}

TEST(Threads, Ports) {
    CPortPoolMgr ports;
    EXPECT_EQ(ports.createPortPool("3011", 7001, 7002), 0);
    uint16_t first = 0, second = 0, third = 9;
    EXPECT_EQ(ports.getAvailablePort("3011", first), 0);
    EXPECT_EQ(ports.getAvailablePort("3011", second), 0);
    EXPECT_THAT((std::vector{first, second}), testing::UnorderedElementsAre(7001, 7002));
    EXPECT_EQ(ports.getAvailablePort("3011", third), 1);
    ports.releasePort("3011", second);
    ports.releasePort("3011", second); // released twice, but available only once
    EXPECT_EQ(ports.getAvailablePort("3011", third), 0);
    EXPECT_EQ(third, second);
    EXPECT_EQ(ports.getAvailablePort("3011", third), 1);

    // Another process uses 7003.
    EXPECT_EQ(ports.createPortPool("3013", 7003, 7004), 0);
    const auto open = [&](uint16_t port) {
        if (port == 7004) return true;
        ports.releasePort("3013", port);
        return false;
    };
    EXPECT_TRUE(ports.openOnAvailablePort("3013", open));
    EXPECT_FALSE(ports.openOnAvailablePort("3013", open));
    EXPECT_EQ(ports.getAvailablePort("3013", third), 0) << "it may be free later";

    EXPECT_EQ(ports.createPortPool("3012", 0, 0), 0);
    for (const char* pool : {"3012", "nobody's"}) {
        EXPECT_EQ(ports.getAvailablePort(pool, third), 0);
        EXPECT_EQ(third, 0);
    }
}
