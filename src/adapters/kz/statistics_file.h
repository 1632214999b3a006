#pragma once

#include "adapters/bulk_file/CBulkMemPool.h"
#include "adapters/bulk_file/task_adapter.h"

#include <fstream>
#include <span>
#include <variant>

// Reads the statistics files that KZ devices upload, which contain rows of counters. Only getOidFromString is used so
// far: external systems read the files themselves.
namespace kz {

class CKZBulkDataFileParser {
public:
    CKZBulkDataFileParser(const std::string& path, bulk_file::MemPoolPtr);
    // False: the end of the file was reached, or the row has too many values.
    bool getLine(std::size_t maxValues);
    const std::pmr::vector<std::string_view>& values() const { return m_values; } // valid until the next line is read

private:
    const bulk_file::MemPoolPtr m_pool;
    std::ifstream m_file;
    std::pmr::string m_line;
    std::pmr::vector<std::string_view> m_values;
};

struct StMeasuredGroup {
    StIndicatorGroupInfo group;
    IndicatorList indicators;
};
// Finds the tasks whose data the files contain, by their rows on the device. Tasks that the device doesn't have are
// skipped.
std::multimap<int, StMeasuredGroup> loadIndiGroupAndIndi(const CollectTaskSet&, const bulk_file::NormalTaskAdapter&,
                                                         const bulk_file::CDevInfoMgmt&);

// An indicator's operand: "5.1@a formula".
inline std::string getOidFromString(const std::string& operand) { return operand.substr(0, operand.find('@')); }
inline std::string getFormulaFromString(const std::string& operand) {
    const std::size_t at = operand.find('@');
    return at == std::string::npos ? "" : operand.substr(at + 1);
}

// A counter's value, depending on its type: none, unsigned, signed or decimal.
using StCounterValue = std::variant<std::monostate, std::uint64_t, std::int64_t, double>;

inline constexpr double kNoCounterValue = 2147483647;
double getDoubleAdjValue(const StCounterValue&); // kNoCounterValue if it is missing
double getValueForCounterType(const StCounterValue& now, const StCounterValue& before); // the increase
bool getIfOverTurn(const StCounterValue& now, const StCounterValue& before);            // whether the counter was reset

// Evaluates postfix tokens: "[1]" is the first value, "{8}" a constant; + - * /. Differences are never negative.
Result computeIndiValue(const std::vector<std::string>& tokens, std::span<const double> values, double& result);

} // namespace kz
