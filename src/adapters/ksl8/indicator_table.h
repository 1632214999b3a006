#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/indicator_cfg.h"

namespace ksl8 {

// Which indicators a task on a device measures, a row for each.
class CKSL8IndicatorMibTable final : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;

    // kCreateAndGo or kDestroy. 0, or which row the device refused, from 1 on: then nothing has changed. `number` is
    // the second part of a row's index.
    u32 changeIndicatorsOnDevice(const std::string& task, u32 number, const IndicatorList&, int rowStatus,
                                 const IndicatorCfgMap& byIndicator);
};

} // namespace ksl8
