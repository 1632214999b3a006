#pragma once

#include "zarvo_taskmgr/task.h"

// The remote PM system QDVS hands back the collections of some NEs.
class CQDVSRollBackSNMPTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
};
