#pragma once

#include "zarvo_taskmgr/task.h"

// NEs move to this collector or leave it. The sender learns that the change is on its way; CFWInitTask makes it.
class CBulkNEMigrationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
};
