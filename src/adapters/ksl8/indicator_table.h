#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/indicator_cfg.h"

namespace ksl8 {

// The indicators that a task on a device measures, with a row for each.
class CKSL8IndicatorMibTable final : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;

    // kCreateAndGo or kDestroy. Returns 0, or the position of the row that the device rejected, starting at 1: then
    // nothing has changed. `number` is the second part of a row's index.
    u32 changeIndicatorsOnDevice(const std::string& task, u32 number, const IndicatorList&, int rowStatus,
                                 const IndicatorCfgMap& byIndicator);
};

} // namespace ksl8
