#pragma once

#include "zarvo_taskmgr/task.h"

#include <string>

struct AsnSendTrapStrc;

// Handles traps of devices that have uploaded a file. The fault service forwards them.
class CTrapNotificationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    static void handleTrapNotification(const AsnSendTrapStrc&);
    static void parseDLMBulkFile(const std::string& trapInfo);
    static void parseKZDLMBulkFile(const std::string& trapInfo, const std::string& clientFiles);
};
