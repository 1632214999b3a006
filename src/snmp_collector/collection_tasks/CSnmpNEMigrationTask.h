#pragma once

#include "zarvo_taskmgr/task.h"

#include <list>

// NEs move to this collector or leave it. The sender learns that the change is on its way; the configuration task makes
// it.
class CSnmpNEMigrationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    enum : u32 { NEMigrationIn = 0x7F9E, NEMigrationOut = 0x7F9F }; // internal, with a NeList
    using NeList = std::list<u32>;

private:
    void NEMigration(const ZarvoCmdMSG&, u32 internalCommand);
};
