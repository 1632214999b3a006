#pragma once

#include "snmp_collector/collect_task.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <span>
#include <string>
#include <string_view>

// Evaluates indicators, for scheduled and for real-time rounds.

struct StFormulaValues {
    std::array<long double, 10> ldValues{};
    std::size_t ulCount = 0;
};
long double anotherCompute(std::span<const CItem>, const StFormulaValues&, bool conditional);

struct IndicatorResult {
    enum Kind { Number, Text, Invalid, Backwards } kind = Invalid;
    long double value = FORMULA_INVALID_VALUE;
    std::string text; // as returned by the device; also set for numbers that were sent as text
};
// Interval 0: there is only one sample, as in tests, and counters are used directly. A Number may be
// FORMULA_INVALID_VALUE if the formula has no result.
IndicatorResult evaluate(const CollectPlan::Indicator&, const StBaseRes&, std::chrono::milliseconds interval);

// Indicator 17021 has no formula. It is the larger one of the two directions, which come before it in a record.
inline constexpr u32 kMaximumBandwidthUse = 17021;
struct StBandwidthUse {
    long double in = 0, out = 0;                         // 0: not in the record
    void add(u32 indicatorId, const std::string& value); // call it for each value of the record
    long double calculateMaxBWUtilization() const { return std::max(in, out); }
};

// Converts a date and time in the device's format, in hexadecimal digits, to "2026-1-31 10:15:00+01:00"; "--": it is
// invalid.
std::string ConverHexStringToDataTimeString(std::string_view hex);

std::string fixedText(long double, int decimals); // the same result as "%.*Lf", but six times as fast
// The format in records: the text for "no value", an integer without a fraction, or six decimals.
std::string valueText(long double, bool isWhole);
