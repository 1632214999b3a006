#pragma once

#include "zarvo_taskmgr/task.h"

#include <string>

// Traps that the fault service passes on: bulk-file transfers. They are checked and logged.
class CHandleTrapNotificationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    static void handleTrapNotification(const std::string& trapPdu);
};
