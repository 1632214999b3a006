#pragma once

#include "bulk_engine/operations/CCommonUtility.h"
#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

// Real-time collections on devices, which are created for a client's session and deleted when it ends.
class CBulkRTPTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<CBulkRTPTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    void handleRTPCollectionReq(const ZarvoCmdMSG&);
    static u32 createRTPCollection(CollectionList&, CollectionErrorSet&);
    void handleDeleteRTPCollectionReq(const ZarvoCmdMSG&);
};
