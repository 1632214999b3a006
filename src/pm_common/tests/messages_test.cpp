/*
 * Checks how messages travel between tasks of one process and between processes. The fixture runs
 * an event loop for process 3011 in a thread and puts a message bus beside it that acts as process
 * 3010. Whatever task receives a message calls one common handler, which the test sets before
 * sending; promises carry the results back to the test's thread. Objects are handed over inside
 * the process through tokens, and their lifetime is observed from outside.
 */
#include "pm_common/messages.h"

#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task_creator.h"

#include <filesystem>
#include <future>
#include <gmock/gmock.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr u16 kTasks = 111, kStatics = 112;

// Called by all receivers of messages; set by the tests.
using Handler = std::function<void(const char* receiver, ZarvoTask*, CmdMSG*)>;
std::mutex g_mutex;
Handler g_handler;
void onMessage(Handler handler) {
    const std::lock_guard lock(g_mutex);
    g_handler = std::move(handler);
}
// Copies the handler and releases the lock before calling it, so a handler that runs for long or
// sets another one doesn't block on the mutex.
void handle(const char* receiver, ZarvoTask* task, CmdMSG* msg) {
    std::unique_lock lock(g_mutex);
    const Handler handler = g_handler;
    lock.unlock();
    handler(receiver, task, msg);
}

struct CommandTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdRecv(CmdMSG* msg) override { handle("command", this, msg); }
};
// Gets its messages through ZarvoTaskCmdResp, unlike a CommandTask, so the name passed on also
// shows which way a message took.
struct StaticTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdResp(ZarvoErrorCode, CmdMSG* msg) override { handle("static", this, msg); }
};

// Maps command codes to the tasks created for them. Codes with CmdSource::ownProcess are not
// accepted from other processes.
const ZarvoTaskRow kRows[] = {
    {kTasks, "CRealTimeMonitoringTask", createTask<CommandTask>, {0xB00617}},
    {kTasks, "CSnmpConfigTask", createTask<CommandTask>, {0x7F9E}, CmdSource::ownProcess},
    {1, "ReceivePushFileTask", createTask<CommandTask>, {0x7F61}, CmdSource::ownProcess}, // this manager doesn't exist
};

// A collector process, and the PM server as another process.
class Messages : public testing::Test {
protected:
    Messages() {
        // An array and not a literal, because mkdtemp writes the final name into it.
        char path[] = "/tmp/msgXXXXXX";
        directory = ::mkdtemp(path);
        ::setenv("PM_BUS_DIR", directory.c_str(), 1);
        app->InitProcessEnv(3011);
        ZarvoCreateGnlTaskmgrFromDesc({{kTasks, 2}, {kStatics, 1}});
        auto* statics = app->FindTaskMgrByID(kStatics);
        // The 4 is the number by which messages address this task.
        statics->TMInsertStaticTask(std::make_shared<StaticTask>(statics, "CRTPScheduleTask"), 4);
        ZarvoTaskCreator::Instance()->registerTable(kRows);
        // A promise can be set once, so a test may let at most one message reach this callback.
        // Answers to `ask` don't come this way.
        server =
            std::make_unique<MessageBus>(CProcID{3010, 0}, [this](CmdMSG msg) { atServer.set_value(std::move(msg)); });
        loop = std::thread(ZarvoRunEventLoop);
    }
    ~Messages() override {
        // The loop must be told to end before it is joined, and the manager is destroyed once no
        // loop uses it. The server is closed before its directory is removed.
        app->ExitThreads();
        loop.join();
        ZarvoAppMgr::Destroy();
        server.reset();
        ::unsetenv("PM_BUS_DIR");
        std::filesystem::remove_all(directory);
    }
    // Returns the name of the receiver that `send` reaches, or "nobody" if `send` returns false.
    static std::string receiverOf(const std::function<bool()>& send) {
        std::promise<std::string> reached;
        // The promise is a local variable captured by reference. Waiting for it below keeps it
        // alive until the handler has set it.
        onMessage([&](const char* receiver, ZarvoTask*, CmdMSG*) { reached.set_value(receiver); });
        return send() ? reached.get_future().get() : "nobody";
    }

    ZarvoAppMgr* app = ZarvoAppMgr::Instance();
    std::string directory;
    std::promise<CmdMSG> atServer;
    std::unique_ptr<MessageBus> server;
    std::thread loop;
};

TEST_F(Messages, ReachTheirReceiver) {
    // Receiver 4 is the static task. Receiver 0 means that a task is created from the table by the
    // command code; the manager given doesn't matter then, so 250 works, and so does the row that
    // names a missing manager. Unknown codes, receivers and managers reach nobody.
    const struct {
        u16 receiver;
        u32 code;
        u16 manager;
        const char* expected;
    } internal[] = {
        {4, 0xB00617, kStatics, "static"},
        {0, 0xB00617, kStatics, "command"},
        {0, 0x7F9E, 0, "command"},
        {0, 0x7F61, 250, "command"},
        {3, 4000, 1, "nobody"},
        {0, 4000, kTasks, "nobody"},
        {5, 0xB00617, kStatics, "nobody"},
        {4, 0xB00617, 9, "nobody"},
    };
    for (const auto& [receiver, code, manager, expected] : internal)
        EXPECT_EQ(receiverOf([&] { return CPMSCommonFunctions::sendInternalMsg("x", receiver, code, manager); }),
                  expected)
            << code << " to " << receiver << " of " << manager;

    CmdMSG fromServer(0xB00617, {3011, 0}, "x");
    fromServer.header.dstCmdHandle = 4; // has no effect
    EXPECT_EQ(receiverOf([&] { return server->send(fromServer); }), "command");
    CmdMSG answer;
    // This code is reserved for the own process, so the server's request remains without an
    // answer.
    EXPECT_EQ(server->ask(CmdMSG(0x7F9E, {3011, 0}, "x"), answer, 600s), MessageBus::Outcome::noAnswer);
}

TEST_F(Messages, ObjectsAreReceivedOnceAndNeverLeak) {
    using Ids = std::list<u32>;
    // Shows whether the object still exists without keeping it alive.
    std::weak_ptr<Ids> owner;
    const auto send = [&](u32 code, const std::function<void(CmdMSG&)>& handler) {
        std::promise<void> done;
        // The promise is set after the handler has finished, so the caller may then use what the
        // handler stored.
        onMessage([&](const char*, ZarvoTask*, CmdMSG* msg) { handler(*msg), done.set_value(); });
        auto ids = std::make_shared<Ids>(Ids{7});
        owner = ids;
        // Moved, so the test keeps no reference of its own. If nothing was sent, there is nothing
        // to wait for, and the handler isn't called.
        const bool isSent = sendInternalObject(std::move(ids), 0, code, 0);
        if (isSent) done.get_future().wait();
        return isSent;
    };
    const auto isGone = [&] {
        // Polls, because the receiving thread may still be releasing the message after the handler
        // has returned.
        eventually([&] { return owner.expired(); });
        return owner.expired();
    };

    std::shared_ptr<Ids> taken;
    EXPECT_TRUE(send(0x7F9E, [&](CmdMSG& msg) {
        // Asking for the wrong type doesn't use up the object: the next line still gets it, and
        // after that the token is spent.
        EXPECT_FALSE(takeObject<std::list<int>>(msg)) << "another type";
        taken = takeObject<Ids>(msg);
        EXPECT_FALSE(takeObject<Ids>(msg)) << "already received";
        msg.body = "0x0123456789abcdef";
        EXPECT_FALSE(takeObject<Ids>(msg)) << "no such token";
    }));
    // The receiver gets the same object, not a copy.
    EXPECT_EQ(taken, owner.lock());
    taken.reset();
    EXPECT_TRUE(isGone());

    EXPECT_TRUE(send(0x7F9E, [](CmdMSG&) {})) << "the handler ignores the object";
    EXPECT_TRUE(isGone());
    // No task is registered for this code. The object is released at once, so there is no polling
    // here.
    EXPECT_FALSE(send(4000, {}));
    EXPECT_TRUE(owner.expired());

    // Tokens from other processes are ignored.
    const auto secret = std::make_shared<Ids>();
    // A valid token of this process, which the server sends back as the body of an ordinary
    // command. The handler must not get the object for it, and the last check takes it out of the
    // table again.
    const std::string token = HandOverTable::put(secret, typeid(Ids));
    std::promise<bool> found;
    onMessage([&](const char*, ZarvoTask*, CmdMSG* msg) { found.set_value(takeObject<Ids>(*msg) != nullptr); });
    server->send(CmdMSG(0xB00617, {3011, 0}, token));
    EXPECT_FALSE(found.get_future().get());
    EXPECT_TRUE(HandOverTable::take(token, typeid(Ids))) << "the object still exists";
}

TEST_F(Messages, CommandsAreAnsweredAndFollowedByReports) {
    using AsnIds = AsnSeqOf<AsnInt>;
    // Carries the address of the requester out of the handler, so that a report can follow after
    // the answer.
    std::promise<StReceiverIdentity> asker;
    onMessage([&](const char*, ZarvoTask* task, CmdMSG* msg) {
        EXPECT_TRUE(CPMSCommonFunctions::checkUserRightAndTrustDomain(msg));
        EXPECT_FALSE(CPMSCommonFunctions::checkUserRightAndTrustDomain(nullptr));
        asker.set_value(replyAddress(*msg, 65597));
        // Without a task or without a message nothing is sent. The answer that arrives contains 7
        // and not 1, so it came from the third call.
        CPMSCommonFunctions::sendResponseMsg(nullptr, AsnIds{1}, msg);
        CPMSCommonFunctions::sendResponseMsg(task, AsnIds{1}, nullptr);
        CPMSCommonFunctions::sendResponseMsg(task, AsnIds{7}, msg);
    });
    CmdMSG request(0xB00617, {3011, 0}, "x"), answer;
    request.header.srcProcId = 3010;
    // Returned as the destination in the answer and in the report, so both find the desk that
    // asked.
    request.header.srcDeskId = 5;
    ASSERT_EQ(server->ask(request, answer, 60s), MessageBus::Outcome::answered);
    AsnIds ids;
    EXPECT_TRUE(AsnDecode(ids, answer.body));
    EXPECT_EQ(ids, AsnIds{7});
    EXPECT_EQ(answer.header.dstDeskId, 5);

    EXPECT_EQ(
        CPMSCommonFunctions::sendExternalReqMsg(AsnIds{8}, asker.get_future().get(), {.procId = 3011, .taskMgrId = 1}),
        0);
    // The report isn't an answer, so it arrives at the server's callback, under the code given to
    // replyAddress.
    const CmdMSG report = atServer.get_future().get();
    EXPECT_EQ(report.header.cmdCode, 65597u);
    EXPECT_EQ(report.header.srcProcId, 3011);
    EXPECT_EQ(report.header.dstDeskId, 5);
    EXPECT_NE(CPMSCommonFunctions::sendExternalReqMsg(AsnIds{8}, {.cmdCode = 1, .procId = 3015}, {}), 0)
        << "this process isn't running";
}

TEST_F(Messages, SynchronousSendDistinguishesSilentFromMissingProcesses) {
    auto* communicator = CPMSCommunicator::getInstance();
    auto answer = std::make_unique<CmdMSG>();
    // There is no process 3015, so sending fails, although the time limit is long.
    EXPECT_FALSE(communicator->sendSyncMsg(CmdMSG(1, {3015, 0}, ""), answer, 600s));
    EXPECT_FALSE(answer);
    // The server never answers, so the call waits until the process is stopped.
    std::jthread end([&] {
        // Waits until the request has arrived, so the process isn't stopped before it has been
        // sent.
        atServer.get_future().wait();
        app->ExitThreads();
    });
    // True without an answer means that the request was delivered but not answered. Callers must
    // therefore check the pointer as well as the result.
    EXPECT_TRUE(communicator->sendSyncMsg(CmdMSG(1, {3010, 0}, ""), answer, 600s));
    EXPECT_FALSE(answer);
}

} // namespace
