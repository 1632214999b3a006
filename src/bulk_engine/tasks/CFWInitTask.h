#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

// Initialises the engine, and handles the collections of NEs that move between collectors. It only accepts commands
// from this process.
class CFWInitTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<CFWInitTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    void init(const ZarvoCmdMSG&);
    static void loadAllBulkTaskInfo();
    static void findFormerTasks();
    static void setUpArrivals();
    void initBulkDevicePollingStatus(const ZarvoCmdMSG&);
    void NEMigragtionInInternal(const ZarvoCmdMSG&);
    void NEMigragtionOutInternal(const ZarvoCmdMSG&);
};
