#pragma once

#include "snmp_collector/collect_task.h"

#include <span>

class CAsnCmd;
class CDataCollectionHandler;

// Asks the NE managers, or the fixed process 3023, for the usage rates of a batch of resources, and reports them.
class CDevIPLinkUsageRateCollHandler {
public:
    explicit CDevIPLinkUsageRateCollHandler(CDataCollectionHandler& reports);

    // One group, one answering process, one period. A round ends when its last pointer goes.
    void handleDataCollectionReq(u32 answeringProcess, std::span<const RoundPtr>);

private:
    void processCollectionRequest(CAsnCmd&, std::list<RoundPtr> open);
    CDataCollectionHandler& m_reports;
    const std::chrono::seconds m_uTimeout;
};
