#pragma once

#include "zarvo_taskmgr/task.h"

// NEs move to this collector or leave it. The sender learns that the change is on its way; the configuration task makes
// it.
class CSnmpNEMigrationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
};
