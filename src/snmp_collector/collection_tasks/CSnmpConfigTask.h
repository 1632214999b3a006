#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

// Handles notifications of other services: templates, schedules, MIB indexes and limits have changed, devices and
// resources were deleted, NEs have moved.
class CSnmpConfigTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
    static std::span<const CommandHandler<CSnmpConfigTask>> commands();

private:
    // templates, schedules, indexes, limits
    void deleteSchedulePolicy(const ZarvoCmdMSG&);
    void deleteTemplate(const ZarvoCmdMSG&);
    void updateSchedulePolicy(const ZarvoCmdMSG&);
    void updateMonitorTemplate(const ZarvoCmdMSG&);
    void updateMibIndex(const ZarvoCmdMSG&);
    void handleModifyHaapTrafficLimit(const ZarvoCmdMSG&);
    void getQorvaneTCAConn(const ZarvoCmdMSG&);

    // removed_devices.cpp
    void handleDeleteDeviceNotification(const ZarvoCmdMSG&);
    void handleDelDevRequest(const ZarvoCmdMSG&);
    void handledelResNotfnFrmTopo(const ZarvoCmdMSG&);
    void handledeleteResourceNotfn(const ZarvoCmdMSG&);
    void migrateNEs(const ZarvoCmdMSG&);
};
