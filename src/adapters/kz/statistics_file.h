#pragma once

#include "adapters/bulk_file/CBulkMemPool.h"
#include "adapters/bulk_file/task_adapter.h"

#include <fstream>
#include <span>
#include <variant>

// What stands in the statistics files that KZ devices upload: rows of counters. Idle but for getOidFromString: those
// who want the files read them themselves.
namespace kz {

class CKZBulkDataFileParser {
public:
    CKZBulkDataFileParser(const std::string& path, bulk_file::MemPoolPtr);
    // False: the file has ended, or the row has more values than that.
    bool getLine(std::size_t maxValues);
    const std::pmr::vector<std::string_view>& values() const { return m_values; } // until the next line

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
// What the files of these tasks tell of, by the rows on the device. Tasks that it doesn't have are left out.
std::multimap<int, StMeasuredGroup> loadIndiGroupAndIndi(const CollectTaskSet&, const bulk_file::NormalTaskAdapter&,
                                                         const bulk_file::CDevInfoMgmt&);

// An indicator's operand: "5.1@a formula".
inline std::string getOidFromString(const std::string& operand) { return operand.substr(0, operand.find('@')); }
inline std::string getFormulaFromString(const std::string& operand) {
    const std::size_t at = operand.find('@');
    return at == std::string::npos ? "" : operand.substr(at + 1);
}

// A counter's value, as its type says: none, unsigned, signed or decimal.
using StCounterValue = std::variant<std::monostate, std::uint64_t, std::int64_t, double>;

inline constexpr double kNoCounterValue = 2147483647;
double getDoubleAdjValue(const StCounterValue&); // kNoCounterValue: it is missing
double getValueForCounterType(const StCounterValue& now, const StCounterValue& before); // the increase
bool getIfOverTurn(const StCounterValue& now, const StCounterValue& before);            // it has begun anew

// Postfix tokens: "[1]" the first value, "{8}" a constant, and + - * /. No difference is negative.
Result computeIndiValue(const std::vector<std::string>& tokens, std::span<const double> values, double& result);

} // namespace kz
