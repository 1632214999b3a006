#pragma once

#include "pm_common/threads.h"

#include <list>
#include <map>
#include <string>
#include <thread>
#include <vector>

struct StDataReliabilityInfo {
    std::uint32_t ulIndicatorId = 0;
    std::string strResId;
    long double ldValue = 0;
    std::list<std::string> lstExtraInfo; // stands in the warning, a line each
};

// Warns of values that differ from the first value of their resource and indicator by more than a percentage. The
// collector itself gives it none.
class CAnalyzeDataReliability {
public:
    static CAnalyzeDataReliability& getInstance();
    CAnalyzeDataReliability();
    ~CAnalyzeDataReliability();

    void addDataToQ(StDataReliabilityInfo info) { m_queue.push(std::move(info)); }
    bool msgProcess(const StDataReliabilityInfo&); // false: it differs too much

private:
    const int m_maxVariation; // per cent
    std::mutex m_lock;
    std::map<std::pair<std::string, std::uint32_t>, long double> m_references;
    WorkQueue<StDataReliabilityInfo> m_queue;
    std::vector<std::thread> m_threads;
};
