#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/indicator_cfg.h"
#include "adapters/ksl8/records.h"

#include <span>

namespace ksl8 {

// Thresholds that devices check themselves: those of a task's indicators, and those of TWAMP sessions.
class CKSL8ThresholdMibTable final : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;
    using Thresholds = std::span<const StTaskThreshold>;

    // The device takes all or none. Gives its result.
    int changeThresholdOnDevice(const std::string& task, u32 objectType, Thresholds, EnThresholdChange,
                                const IndicatorCfgMap& byIndicator);

    // Upper thresholds of the three indicators that sessions have, for the session of each collection.
    Result getIdAndValueAndSetOnDevice(Thresholds, const CollectionList&, EnThresholdChange);
    static u32 getSessionIDForTwamp(const std::string& resId); // 0: it has none

private:
    struct SessionRow {
        std::string columns; // of its table
        u32 session;
        std::int32_t upper, lower;
    };
    bool writeSessions(std::span<const SessionRow>, int rowStatus); // 0: they stand
    int sendSessions(std::span<const SessionRow>, int rowStatus);
    void fillVBList(const std::string& task, u32 objectType, Thresholds, EnThresholdChange,
                    const IndicatorCfgMap& byIndicator);
    int writeKSL8ThresholdInfo();
};

} // namespace ksl8
