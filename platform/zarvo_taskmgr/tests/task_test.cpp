/*
 * Runs ZarvoTask objects inside this process, without any peer. The tests fill a ZarvoTaskMgr with
 * static tasks or register rows from which tasks are made on demand, and queue messages through
 * ZarvoOutSendMsg. These wait until a RunningLoop starts the event loop. Latches and semaphores
 * tell a test when its work is done, so a broken guarantee can also appear as a test that never
 * ends.
 */
#include "zarvo_taskmgr/task_creator.h"

#include <condition_variable>
#include <gmock/gmock.h>
#include <latch>
#include <mutex>
#include <semaphore>
#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

// Ends the event loop, and therefore every task, before the objects that the tasks use are destroyed.
class RunningLoop {
public:
    ~RunningLoop() {
        // Without the exit flag the loop wouldn't return, and join would block.
        ZarvoSetExitFlag();
        m_thread.join();
        ZarvoAppMgr::Destroy();
    }

private:
    std::jthread m_thread{ZarvoRunEventLoop};
};

class Tasks : public testing::Test {
protected:
    ~Tasks() override { ZarvoAppMgr::Destroy(); }
    ZarvoTaskMgr* makeManager(u16 id, int threads) {
        // The application manager takes ownership, so the returned pointer is only valid until
        // Destroy.
        app->TMInsertTaskMgr(std::make_unique<ZarvoTaskMgr>(id, threads));
        return app->FindTaskMgrByID(id);
    }
    // A staticTask of 0 addresses no static task; the tests use it for commands that go to tasks
    // made from the registered rows.
    static CmdMSG message(u32 code, u16 staticTask, std::string body = {}) {
        CmdMSG msg(code, {}, std::move(body));
        msg.header.dstCmdHandle = staticTask;
        return msg;
    }

    ZarvoAppMgr* app = ZarvoAppMgr::Instance();
};

// A task whose behaviour the test defines.
struct TestTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    // Both functions have to be set before a message or tick arrives, because calling an empty
    // std::function throws.
    std::function<void(CmdMSG&)> onMessage;
    std::function<void(long)> onTick;
    void ZarvoTaskCmdResp(ZarvoErrorCode, CmdMSG* msg) override { onMessage(*msg); }
    void ZarvoTaskTimeInterval(long id) override { onTick(id); }
};

TEST_F(Tasks, StaticTaskHandlesOneMessageAtATimeInOrder) {
    constexpr int kSenders = 4, kMessages = 500;
    auto* manager = makeManager(112, 4);
    auto task = std::make_shared<TestTask>(manager, "task");
    std::atomic<int> inside = 0, overlaps = 0, ticks = 0;
    std::vector<std::vector<int>> received(kSenders);
    // 4 * 500 messages and the first tick make 2001.
    std::latch done(kSenders * kMessages + 1);
    const auto alone = [&](auto work) {
        // Counts the calls that find another one still inside. The lists in received have no lock
        // of their own, so they rely on the guarantee that is tested here.
        if (++inside != 1) ++overlaps;
        work();
        --inside;
    };
    task->onMessage = [&](CmdMSG& msg) {
        alone([&] { received[msg.header.cmdCode].push_back(std::stoi(msg.body)); });
        done.count_down();
    };
    task->onTick = [&](long) {
        alone([] { std::this_thread::sleep_for(20ms); });
        // Later ticks must not count down, since a latch can't go below zero.
        if (++ticks == 1) done.count_down();
    };
    ASSERT_TRUE(manager->TMInsertStaticTask(task, 1));
    EXPECT_FALSE(manager->TMInsertStaticTask(task, 1)) << "the number is taken";
    EXPECT_EQ(manager->FindTaskByName("task"), task);
    ASSERT_GT(task->SetTaskTimeInterval(0), 0);
    const RunningLoop loop;

    std::vector<std::jthread> senders;
    for (u32 sender = 0; sender < kSenders; ++sender)
        senders.emplace_back([&, sender] {
            // The command code is the number of the sender, because order is only expected among
            // the messages of one thread.
            for (int i = 0; i < kMessages; ++i) app->ZarvoOutSendMsg(message(sender, 1, std::to_string(i)), 112);
        });
    done.wait();
    EXPECT_EQ(overlaps, 0);
    for (const auto& list : received) EXPECT_TRUE(std::ranges::is_sorted(list));
}

// Four commands that wait for one another can only finish if four threads run them at once.
std::latch* g_together;
struct WaitingTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdRecv(CmdMSG*) override {
        EXPECT_EQ(ZarvoGetCurrentTask(), this);
        g_together->arrive_and_wait();
    }
};

TEST_F(Tasks, CommandsRunInParallel) {
    // Four tasks and the test itself.
    std::latch together(5);
    g_together = &together;
    makeManager(111, 4);
    const ZarvoTaskRow rows[] = {{111, "WaitingTask", createTask<WaitingTask>, {7}}};
    ZarvoTaskCreator::Instance()->registerTable(rows);
    for (int i = 0; i < 4; ++i) EXPECT_TRUE(app->ZarvoOutSendMsg(message(7, 0), 250));
    const RunningLoop loop;
    together.arrive_and_wait();
}

// Repeatedly sends a short command directly after a long one from the same sender.
std::vector<std::string>* g_served;
struct OrderedTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdRecv(CmdMSG* msg) override {
        if (msg->body.ends_with("0")) std::this_thread::sleep_for(5ms);
        g_served->push_back(msg->body);
        g_together->count_down();
    }
};

TEST_F(Tasks, CommandsOfOneSenderCanRunInOrder) {
    std::vector<std::string> served;
    std::latch together(20);
    g_served = &served;
    g_together = &together;
    makeManager(111, 4);
    // The last value makes the commands of one sender run in order. Without it, the four threads
    // could let "11" overtake "10", which sleeps for 5 ms.
    const ZarvoTaskRow rows[] = {{111, "OrderedTask", createTask<OrderedTask>, {8}, CmdSource::anyone, true}};
    ZarvoTaskCreator::Instance()->registerTable(rows);
    for (u16 i = 10; i < 30; ++i) {
        CmdMSG command = message(8, 0, std::to_string(i));
        command.header.srcProcId = i; // the header doesn't matter
        EXPECT_TRUE(app->ZarvoOutSendMsg(std::move(command), 250));
    }
    const RunningLoop loop;
    together.wait();
    // All bodies have two digits, so the order of the strings is the order of the numbers.
    EXPECT_TRUE(std::ranges::is_sorted(served));
}

TEST_F(Tasks, EventLoopStartsTasksAndExitFlagEndsWaits) {
    auto* manager = makeManager(1, 1);
    auto task = std::make_shared<TestTask>(manager, "task");
    std::atomic<int> calls = 0;
    std::binary_semaphore called{0};
    task->onMessage = [&](CmdMSG&) { ++calls, called.release(); };
    task->onTick = [&](long) { ++calls, called.release(); };
    manager->TMInsertStaticTask(task, 1);
    task->SetTaskTimeInterval(0);
    app->ZarvoOutSendMsg(message(1, 1), 1);
    // A message and a timer are waiting by now, yet nothing may run before the loop does.
    std::this_thread::sleep_for(50ms);
    EXPECT_EQ(calls, 0);

    const RunningLoop loop;
    called.acquire();
    std::jthread worker([] {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        // The predicate is never true and nobody notifies, so only the exit token can end this
        // wait.
        std::condition_variable_any().wait(lock, ZarvoExitToken(), [] { return false; });
    });
    EXPECT_FALSE(ZarvoIsExit());
    app->ExitThreads();
    EXPECT_TRUE(ZarvoIsExit());
    worker.join();
    EXPECT_FALSE(app->ZarvoOutSendMsg(message(1, 1), 1)) << "it would never be handled";
}

TEST_F(Tasks, TimersCanStopThemselvesAndSkipMissedTicks) {
    auto* manager = makeManager(1, 2);
    auto task = std::make_shared<TestTask>(manager, "task");
    long current = 0;
    std::vector<long> ticks;
    std::binary_semaphore done{0};
    task->onTick = [&](long id) { // re-arms itself twice
        ticks.push_back(id);
        EXPECT_EQ(id, current);
        // Each tick deletes its own timer and the first two set a new one, so the next tick has to
        // carry the new id.
        task->DelTaskTimeInterval(id);
        if (ticks.size() == 3) return done.release();
        current = task->SetTaskTimeInterval(0);
    };
    EXPECT_EQ(task->SetTaskTimeInterval(-1), -1);
    EXPECT_EQ(TestTask(nullptr, "no manager").SetTaskTimeInterval(1), -1);
    current = task->SetTaskTimeInterval(0);
    const RunningLoop loop;
    done.acquire();
    EXPECT_EQ(std::set(ticks.begin(), ticks.end()).size(), 3u) << "ids are never used twice";

    // Three intervals pass during the first tick; only one tick follows immediately. Later ticks keep to their times.
    std::vector<std::chrono::steady_clock::time_point> starts;
    task->onTick = [&](long) {
        starts.push_back(std::chrono::steady_clock::now());
        if (starts.size() == 1) std::this_thread::sleep_for(3500ms);
        if (starts.size() == 3) done.release();
    };
    task->SetTaskTimeInterval(0);
    done.acquire();
    // Intervals last 1 s. The first tick starts at 0 s and sleeps until 3.5 s, the second follows
    // at once, and the third is due at 4 s, which is 500 ms later. Counting from the second tick
    // would give 1 s, and making up for each missed tick almost nothing.
    EXPECT_GT(starts[2] - starts[1], 300ms);
    EXPECT_LT(starts[2] - starts[1], 800ms);

    std::weak_ptr<ZarvoTask> owner = task;
    task.reset();
    while (!owner.expired()) std::this_thread::yield(); // a timer does not keep its task alive
}

TEST_F(Tasks, KeptTaskEndsWithItsState) {
    auto* manager = makeManager(33, 1);
    std::weak_ptr<ZarvoTask> owner;
    {
        auto task = std::make_shared<ZarvoTask>(manager, "CommonZarvoTask");
        owner = task;
        manager->TMInitInsertTask(std::move(task));
    }
    // Only the manager keeps the task now.
    ASSERT_FALSE(owner.expired());
    EXPECT_NE(manager->AllocReqID(nullptr), manager->AllocReqID(nullptr));
    // State 5 leaves the task with the manager, while 3 below makes the manager let go of it. The
    // result of lock() keeps the task alive during the call, so it is destroyed at the end of that
    // statement.
    owner.lock()->ZarvoSetTaskState(5);
    ASSERT_FALSE(owner.expired());
    owner.lock()->ZarvoSetTaskState(3);
    EXPECT_TRUE(owner.expired());
}

} // namespace
