// Linked into the collector's program for tests, so that they don't wait for its timer.
#include "bulk-collector/testing/due_now.h"

#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "messages/topology.h"
#include "pm_common/messages.h"
#include "zarvo_taskmgr/task_creator.h"

namespace {

class DueNow : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    // Calls the timer's handler directly and answers only after it has returned, so a test that
    // has the answer knows that this call is over. The empty list carries no data.
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* message) override {
        CCollFWTaskMgr::getInstance()->getScheduleTask()->ZarvoTaskTimeInterval(0);
        CPMSCommonFunctions::sendResponseMsg(this, AsnResDNList(), message);
        ZarvoSetTaskState(3);
    }
};

constexpr u16 kCommandTasks = 111;
const ZarvoTaskRow kRow[] = {{kCommandTasks, "DueNow", createTask<DueNow>, {kHandleDue}}};
// Linking this file in is enough, since initialising the constant registers the command.
[[maybe_unused]] const bool isRegistered = (ZarvoTaskCreator::Instance()->registerTable(kRow), true);

} // namespace
