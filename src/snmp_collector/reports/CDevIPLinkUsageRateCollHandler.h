#pragma once

#include "snmp_collector/collect_task.h"

#include <optional>
#include <span>
#include <string>
#include <unordered_map>

class CDataCollectionHandler;

// Asks the NE managers, or the fixed process 3023, for the usage rates of a batch of resources, and reports them.
class CDevIPLinkUsageRateCollHandler {
public:
    explicit CDevIPLinkUsageRateCollHandler(CDataCollectionHandler& reports);

    // One group, one answering process, one period. A round ends when its last pointer goes.
    void handleDataCollectionReq(u32 answeringProcess, std::span<const RoundPtr>);

private:
    // By the resource, or by the NE for groups of whole NEs. None: no answer that can be used.
    using Rates = std::unordered_map<std::string, std::string>;
    std::optional<Rates> processCollectionRequest(u32 answeringProcess, std::span<const RoundPtr>,
                                                  std::string& reason) const;

    CDataCollectionHandler& m_reports;
    const std::chrono::seconds m_uTimeout;
};
