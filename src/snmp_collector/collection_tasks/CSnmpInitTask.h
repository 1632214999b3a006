#pragma once

#include "zarvo_taskmgr/task.h"

// Loads the collector's state after start-up, on internal commands of the schedule: each load is a task of its own.
class CSnmpInitTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

private:
    static void initializeSnmpCollectionMap();
    static void initializeAlarmMap();
    static void initDevicePollingStatus();
    static void loadMaxMinInfo();
};
