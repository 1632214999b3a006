#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateCollHandler.h"

// Usage rates of NEs and links are not polled. Their rounds are collected for a few seconds, and then queried from the
// NE management in batches.
class CDevIPLinkUsageRateProcessor : public LF_ThreadPool {
public:
    static constexpr u32 kFixedProcess = 3023;
    static bool isAnsweredByNEManager(u32 indiGroupId); // 850, 60031, 690850
    static bool isLinkUsageGroup(u32 indiGroupId); // these, and 851, 7519 and 690851, for which process 3023 is queried

    explicit CDevIPLinkUsageRateProcessor(CDataCollectionHandler& reports);
    ~CDevIPLinkUsageRateProcessor() override;

    void addMsgToQueue(RoundPtr);
    void msgProcess(const std::vector<RoundPtr>&); // does one pass; also called by tests
    int svc() override;

private:
    CDevIPLinkUsageRateCollHandler m_collHandler;
    std::mutex m_lock;
    std::vector<RoundPtr> m_lstCollectRes;
    CReqSemaphore m_stop;
    std::atomic<bool> m_bRunning = true;
};
