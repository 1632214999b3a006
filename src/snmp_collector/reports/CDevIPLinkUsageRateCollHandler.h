#pragma once

#include "snmp_collector/collect_task.h"

#include <optional>
#include <span>
#include <string>
#include <unordered_map>

class CDataCollectionHandler;

// Queries the usage rates of a batch of resources from the NE managers or from process 3023, and reports them.
class CDevIPLinkUsageRateCollHandler {
public:
    explicit CDevIPLinkUsageRateCollHandler(CDataCollectionHandler& reports);

    // One group, one process to query, one period. A round ends when its last reference is released.
    void handleDataCollectionReq(u32 answeringProcess, std::span<const RoundPtr>);

private:
    // By resource, or by NE for groups that measure whole NEs. Nullopt: there was no valid answer.
    using Rates = std::unordered_map<std::string, std::string>;
    std::optional<Rates> processCollectionRequest(u32 answeringProcess, std::span<const RoundPtr>,
                                                  std::string& reason) const;

    CDataCollectionHandler& m_reports;
    const std::chrono::seconds m_uTimeout;
};
