#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

#include <map>
#include <mutex>

// Devices and resources have changed or are gone, or an NE moves to another collector.
class CConfigTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<CConfigTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    void handleDeleteDeviceNotification(const ZarvoCmdMSG&);
    void handleDeleteTransDevice(const ZarvoCmdMSG&); // the same, and is answered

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

// A device whose attributes change is looked at once in ten minutes.
class CNotificationTimes {
public:
    bool isDuplicateNotification(u32 devId); // no: it counts from now on
    void removeDeviceNotificationTime(u32 devId);

private:
    std::mutex m_lock;
    std::map<u32, std::chrono::steady_clock::time_point> m_accepted;
};
