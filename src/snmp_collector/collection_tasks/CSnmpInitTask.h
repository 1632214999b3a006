#pragma once

#include "zarvo_taskmgr/task.h"

// Loads the collector's state after start-up. The schedule sends an internal command for each part, which gets its own
// task.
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
