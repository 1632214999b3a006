#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/indicator_cfg.h"
#include "adapters/ksl8/records.h"

#include <span>

namespace ksl8 {

// Thresholds that devices check themselves: for the indicators of a task, and for TWAMP sessions.
class CKSL8ThresholdMibTable final : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;
    using Thresholds = std::span<const StTaskThreshold>;

    // The device accepts either all of them or none. Returns its result.
    int changeThresholdOnDevice(const std::string& task, u32 objectType, Thresholds, EnThresholdChange,
                                const IndicatorCfgMap& byIndicator);

    // Sets the upper thresholds of the three indicators of sessions, for the session of each collection.
    Result getIdAndValueAndSetOnDevice(Thresholds, const CollectionList&, EnThresholdChange);
    static u32 getSessionIDForTwamp(const std::string& resId); // 0: it has none

private:
    struct SessionRow {
        std::string columns; // the table's columns
        u32 session;
        std::int32_t upper, lower;
    };
    // Returns how many rows the device has accepted. Row status 0: the rows exist now.
    std::size_t writeSessions(std::span<const SessionRow>, int rowStatus);
    int sendSessions(std::span<const SessionRow>, int rowStatus);
    void fillVBList(const std::string& task, u32 objectType, Thresholds, EnThresholdChange,
                    const IndicatorCfgMap& byIndicator);
    int writeKSL8ThresholdInfo();

    bool m_isSilent = false; // whether the device has stopped responding
};

} // namespace ksl8
