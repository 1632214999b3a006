#pragma once

#include "zarvo_taskmgr/task.h"

// NEs move to this collector or leave it. This task confirms the request; CFWInitTask does the work.
class CBulkNEMigrationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
};
