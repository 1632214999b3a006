#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

// Brings the engine into service, and takes over or gives up the collections of NEs that migrate. Its commands come
// from this process alone.
class CFWInitTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<CFWInitTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    void init(const ZarvoCmdMSG&);
    static void loadAllBulkTaskInfo();
    static void setUpArrivals();
    void initBulkDevicePollingStatus(const ZarvoCmdMSG&);
    void NEMigragtionInInternal(const ZarvoCmdMSG&);
    void NEMigragtionOutInternal(const ZarvoCmdMSG&);
};
