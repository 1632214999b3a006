#pragma once

#include "common/indicator_records.h"
#include "common/report_records.h"

#include <optional>
#include <utility>
#include <vector>

// What the values of a history file's lines mean.
namespace pw {

struct HistoryColumn {
    std::optional<StIndicatorValue> indicator; // without its value; none: the column is left out
    bool isPercentage = false;                 // the device tells a share of 1
};

// With service OAM a device measures between two ends, and its lines have 21 columns: which of them the indicators
// stand for depends on the types of these ends. Else they are the first columns. `measured` is what the template says.
std::vector<HistoryColumn> updateIndiListForServiceOAM(IndicatorList, const std::vector<std::pair<int, int>>& measured);

} // namespace pw
