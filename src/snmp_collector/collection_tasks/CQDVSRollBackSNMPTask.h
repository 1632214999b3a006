#pragma once

#include "common/collection_records.h"
#include "zarvo_taskmgr/task.h"

#include <list>

// Collections of some NEs come back from the remote PM system QDVS.
class CQDVSRollBackSNMPTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    void handleQDVSRollBack(const ZarvoCmdMSG&);
};
