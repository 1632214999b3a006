#pragma once

#include "common/indicator_records.h"
#include "common/report_records.h"

#include <optional>
#include <utility>
#include <vector>

// The meaning of the values in a history file's lines.
namespace pw {

struct HistoryColumn {
    std::optional<StIndicatorValue> indicator; // without its value; nullopt: the column is skipped
    bool isPercentage = false;                 // the device sends a fraction of 1
};

// With service OAM, a device measures between two ends, and its lines have 21 columns. The types of these ends
// determine which columns belong to the indicators. Otherwise these are the first columns. `measured` is from the
// template.
std::vector<HistoryColumn> updateIndiListForServiceOAM(IndicatorList, const std::vector<std::pair<int, int>>& measured);

} // namespace pw
