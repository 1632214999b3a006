#pragma once

#include "snmp_collector/collect_task.h"

#include <array>
#include <chrono>
#include <span>
#include <string>

// One evaluation for scheduled and for real-time rounds.

struct StFormulaValues {
    std::array<long double, 10> ldValues{};
    std::size_t ulCount = 0;
};
long double anotherCompute(std::span<const CItem>, const StFormulaValues&, bool conditional);

struct IndicatorResult {
    enum Kind { Number, Text, Invalid, Backwards } kind = Invalid;
    long double value = FORMULA_INVALID_VALUE;
    std::string text; // as read from the device
};
// The value of 17021 comes from the record instead.
IndicatorResult evaluate(const CollectPlan::Indicator&, const StBaseRes&, std::chrono::milliseconds interval);

std::string fixedText(long double, int decimals); // what "%.*Lf" writes, six times as fast
