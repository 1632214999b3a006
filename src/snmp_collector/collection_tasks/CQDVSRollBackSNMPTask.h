#pragma once

#include "zarvo_taskmgr/task.h"

// Collections of some NEs come back from the remote PM system QDVS.
class CQDVSRollBackSNMPTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
};
