#pragma once

#include "pm_common/threads.h"

#include <list>
#include <map>
#include <string>

struct StDataReliabilityInfo {
    std::uint32_t ulIndicatorId = 0;
    std::string strResId;
    long double ldValue = 0;
    std::list<std::string> lstExtraInfo; // included in the warning, one per line
};

// Logs a warning if a value differs from the first value of the same resource and indicator by more than a percentage.
// The collector itself doesn't pass it any values.
class CAnalyzeDataReliability : private RequestWorkers<StDataReliabilityInfo> {
public:
    static CAnalyzeDataReliability& getInstance();
    CAnalyzeDataReliability();
    ~CAnalyzeDataReliability() override { stop(); }

    void addDataToQ(StDataReliabilityInfo info) { addMsgToQueue(std::move(info)); }
    bool msgProcess(const StDataReliabilityInfo&); // false: the difference is too large

private:
    void processMsg(StDataReliabilityInfo& info) override { msgProcess(info); }

    const int m_maxVariation; // percentage
    std::mutex m_lock;
    std::map<std::pair<std::string, std::uint32_t>, long double> m_references;
};
