/*
 * Turns a template's indicators into one entry for each column of a history line. Without exactly
 * two measured ends, they keep their order. With two, the list gets 21 places, and groups of three
 * are moved to the columns that the types of the ends require.
 */
#include "adapters/pw/history_columns.h"

#include <algorithm>

namespace pw {

namespace {

constexpr std::size_t kColumns = 21, kLongestName = 19;

struct Range {
    std::size_t first, count;
};
struct Move {
    std::size_t to;
    Range from;
};
struct EndTypes { // the types of a measurement's two ends
    int first, second;
    std::vector<Move> moves;
    std::vector<Range> emptied;
};

const EndTypes& arrangementFor(int first, int second) {
    // For types 2 and 1, indicators 0 to 2 move to columns 12 to 14, and 3 to 5 move to 9 to 11.
    // Columns 0 to 5 and 15 to 17 are then skipped, while 6 to 8 and 18 to 20 stay.
    static const EndTypes known[] = {
        {2, 1, {{12, {0, 3}}, {9, {3, 3}}}, {{0, 6}, {15, 3}}},
        {2, 2, {{12, {0, 6}}, {18, {9, 3}}}, {{0, 6}, {9, 3}}},
        {1, 2, {{18, {9, 3}}}, {{9, 3}}},
    };
    static const EndTypes others{0, 0, {{9, {15, 3}}}, {{15, 3}}};
    const auto found =
        std::ranges::find_if(known, [&](const EndTypes& ends) { return ends.first == first && ends.second == second; });
    return found != std::end(known) ? *found : others;
}

} // namespace

std::vector<HistoryColumn> updateIndiListForServiceOAM(IndicatorList indicators,
                                                       const std::vector<std::pair<int, int>>& measured) {
    if (measured.size() == 2) {
        // A shorter list is filled up with null pointers, which become skipped columns, and a
        // longer one is cut.
        indicators.resize(kColumns);
        // Moves read from this copy, because their sources have been emptied by then.
        const IndicatorList before = indicators;
        const EndTypes& ends = arrangementFor(measured[0].second, measured[1].second);
        for (const auto& [first, count] : ends.emptied)
            std::fill_n(indicators.begin() + std::ptrdiff_t(first), count, nullptr);
        for (const auto& [to, from] : ends.moves)
            std::copy_n(before.begin() + std::ptrdiff_t(from.first), from.count,
                        indicators.begin() + std::ptrdiff_t(to));
    }
    std::vector<HistoryColumn> columns;
    for (const IndicatorPtr& indicator : indicators) {
        // The column is added even without an indicator, otherwise all later values would shift to
        // the wrong one.
        HistoryColumn& column = columns.emplace_back();
        if (!indicator) continue;
        column.indicator = {.uIndiID = indicator->ulIndicatorID,
                            .uValueType = u32(indicator->nValueType),
                            .usPrecision = indicator->usPrecision,
                            .strIndiName = indicator->strIndiName.substr(0, kLongestName)};
        column.isPercentage = indicator->strUnit == "%";
    }
    return columns;
}

} // namespace pw
