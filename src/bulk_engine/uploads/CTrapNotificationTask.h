#pragma once

#include "zarvo_taskmgr/task.h"

#include <string>

struct AsnSendTrapStrc;

// A device tells that it has uploaded a file. The fault service passes its trap on.
class CTrapNotificationTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    static void handleTrapNotification(const AsnSendTrapStrc&);
    static void parseDLMBulkFile(const std::string& trapInfo);
    static void parseKZDLMBulkFile(const std::string& trapInfo, const std::string& clientFiles);
};
