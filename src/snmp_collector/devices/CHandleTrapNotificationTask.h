#pragma once

#include "zarvo_taskmgr/task.h"

#include <string>

// Checks and logs traps about bulk-file transfers, which the fault service forwards.
class CHandleTrapNotificationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    static void handleTrapNotification(const std::string& trapPdu);
};
