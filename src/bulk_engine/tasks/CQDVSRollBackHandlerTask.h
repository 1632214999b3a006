#pragma once

#include "zarvo_taskmgr/task.h"

// Collections of some NEs come back from the remote PM system QDVS.
class CQDVSRollBackHandlerTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
};
