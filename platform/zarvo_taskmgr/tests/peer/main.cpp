// The other process in the bus tests: peer <process> <handle>
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task_creator.h"

#include <cstdio>
#include <cstdlib>

namespace {

struct EchoTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* msg) override { ZarvoCmdSendAnsFrameCB(msg->answer(msg->body, GetTaskID())); }
};

struct SilentTask : ZarvoTask { // prints what it receives, and never answers
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* msg) override {
        std::puts(msg->body.c_str());
        // Output that doesn't go to a terminal is buffered, so without this the parent would keep
        // waiting for the line.
        std::fflush(stdout);
    }
};

// Tells the sender whether it is allowed to give this command. Of the codes 5 and 6 that arrive
// here, the settings in the remote tests grant only 5.
struct RightsTask : ZarvoTask {
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* msg) override {
        ZarvoCmdSendAnsFrameCB(msg->answer(MessageBus::mayCommand(*msg) ? "may" : "may not", GetTaskID()));
    }
};

// A row names the manager, the task to create and its command codes. Code 4 is left out, because
// the bus tests need one that no task handles.
const ZarvoTaskRow kRows[] = {
    {1, "EchoTask", createTask<EchoTask>, {1}},
    {1, "SilentTask", createTask<SilentTask>, {2}},
    {1, "OwnTask", createTask<EchoTask>, {3}, CmdSource::ownProcess},
    {1, "RightsTask", createTask<RightsTask>, {5, 6}},
};

} // namespace

int main(int, char** argv) {
    auto* app = ZarvoAppMgr::Instance();
    ZarvoTaskCreator::Instance()->registerTable(kRows);
    const bool isRegistered =
        app->InitProcessEnv(static_cast<u16>(std::atoi(argv[1])), static_cast<u16>(std::atoi(argv[2])));
    std::puts(isRegistered ? "ready" : "refused");
    std::fflush(stdout);
    if (!isRegistered) return 1;
    ZarvoRunEventLoop();
}
