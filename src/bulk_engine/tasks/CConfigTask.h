#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

#include <map>
#include <mutex>

// Handles devices and resources that change or are deleted, and NEs that move to another collector.
class CConfigTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<CConfigTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    void handleDeleteDeviceNotification(const ZarvoCmdMSG&);
    void handleDeleteTransDevice(const ZarvoCmdMSG&); // the same, and sends an answer

private:
    void handleDeviceSNMPChanged(const ZarvoCmdMSG&);
    void handleUpdateAttribute(const ZarvoCmdMSG&);
    void handleUpdateResource(const ZarvoCmdMSG&);
    void handleGatewayUpdateNotification(const ZarvoCmdMSG&);
    void handleDeviceTypeUpdateNotification(const ZarvoCmdMSG&);
    void updateMibIndex(const ZarvoCmdMSG&);
    void modifyResource(const ZarvoCmdMSG&);
    void moveNEOut(const ZarvoCmdMSG&);
    void moveNEIn(const ZarvoCmdMSG&);
};

// Changes of a device's attributes are only handled once in ten minutes.
class CNotificationTimes {
public:
    bool isDuplicateNotification(u32 devId); // if false, the ten minutes start now
    void removeDeviceNotificationTime(u32 devId);

private:
    std::mutex m_lock;
    std::map<u32, std::chrono::steady_clock::time_point> m_accepted;
};
