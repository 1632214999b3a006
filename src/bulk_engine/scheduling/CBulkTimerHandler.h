#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_taskmgr/task.h"

// Starts fetching the history files of PW and Y.1731 devices: first at minute 5, 20, 35 or 50, then every
// PW_BULK_COLLECT_PERIOD minutes.
class CBulkTimerHandler : public ZarvoGnlTask {
public:
    CBulkTimerHandler(ZarvoTaskMgr*, const char* name);

    void start(refl::CDateTime now);
    void ZarvoTaskTimeInterval(long timerId) override;
    void handle_timeout();

private:
    static u32 fillCollectionRequest(CollectTaskSet&);
    static u32 getSupportPWBulkDevID(std::list<u32>& devIds);

    bool m_bFirstTick = true;
};

long secondsToFirstTick(refl::CDateTime now);
