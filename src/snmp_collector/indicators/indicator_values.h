#pragma once

#include "snmp_collector/collect_task.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <span>
#include <string>
#include <string_view>

// One evaluation for scheduled and for real-time rounds.

struct StFormulaValues {
    std::array<long double, 10> ldValues{};
    std::size_t ulCount = 0;
};
long double anotherCompute(std::span<const CItem>, const StFormulaValues&, bool conditional);

struct IndicatorResult {
    enum Kind { Number, Text, Invalid, Backwards } kind = Invalid;
    long double value = FORMULA_INVALID_VALUE;
    std::string text; // as read from the device; a number may have come as one, too
};
// An interval of 0: there is one sample only, a test's, and counters count as they stand. Number may still be
// FORMULA_INVALID_VALUE, when the formula has no result.
IndicatorResult evaluate(const CollectPlan::Indicator&, const StBaseRes&, std::chrono::milliseconds interval);

// Indicator 17021 has no formula: it is the larger of the two directions that stand before it in a record.
inline constexpr u32 kMaximumBandwidthUse = 17021;
struct StBandwidthUse {
    long double in = 0, out = 0;                         // 0: the record doesn't have it
    void add(u32 indicatorId, const std::string& value); // each value of the record
    long double calculateMaxBWUtilization() const { return std::max(in, out); }
};

// A date and time as the device gives it, in hexadecimal digits, as "2026-1-31 10:15:00+01:00"; "--": it is none.
std::string ConverHexStringToDataTimeString(std::string_view hex);

std::string fixedText(long double, int decimals); // what "%.*Lf" writes, six times as fast
// As records hold it: the mark for no value, a whole number without its fraction, else six decimals.
std::string valueText(long double, bool isWhole);
