#pragma once

#include "zarvo_taskmgr/task.h"

#include <list>

// NEs move to this collector or leave it. The sender learns that the change is on its way; the configuration task makes
// it.
class CSnmpNEMigrationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    using NeList = std::list<u32>; // goes along with the internal commands

private:
    void NEMigration(const ZarvoCmdMSG&, u32 internalCommand);
};
