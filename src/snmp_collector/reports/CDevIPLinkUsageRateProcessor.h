#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateCollHandler.h"

// Usage rates of NEs and links are not polled: their rounds are gathered for a few seconds and asked of the NE
// management side, a batch at a time.
class CDevIPLinkUsageRateProcessor : public LF_ThreadPool {
public:
    static constexpr u32 kFixedProcess = 3023;
    static bool isAnsweredByNEManager(u32 indiGroupId); // 850, 60031, 690850
    static bool isLinkUsageGroup(u32 indiGroupId);      // these and 851, 7519, 690851, which the fixed process answers

    explicit CDevIPLinkUsageRateProcessor(CDataCollectionHandler& reports);
    ~CDevIPLinkUsageRateProcessor() override;

    void addMsgToQueue(RoundPtr);
    void msgProcess(const std::vector<RoundPtr>&); // one pass; tests call it themselves
    int svc() override;

private:
    CDevIPLinkUsageRateCollHandler m_collHandler;
    std::mutex m_lock;
    std::vector<RoundPtr> m_lstCollectRes;
    CReqSemaphore m_stop;
    std::atomic<bool> m_bRunning = true;
};
