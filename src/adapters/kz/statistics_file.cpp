/*
 * Splits statistics files into rows of text values, finds the measured groups behind a row number,
 * and turns counters into indicator values. getDoubleAdjValue() and getValueForCounterType() map a
 * missing counter to kNoCounterValue. computeIndiValue() then works on plain doubles and treats
 * that marker like any other number, so a caller has to sort it out beforehand.
 */
#include "adapters/kz/statistics_file.h"

#include "data_store/config/indicator_groups.h"
#include "pm_common/failure.h"
#include "pm_common/whole_number.h"

#include <algorithm>
#include <cmath>

namespace kz {

using namespace bulk_file;

// The pool is the first member, so it is constructed before the line and the list that allocate
// from it, and destroyed after them.
CKZBulkDataFileParser::CKZBulkDataFileParser(const std::string& path, bulk_file::MemPoolPtr pool)
    : m_pool(std::move(pool)),
      m_file(path),
      m_line(m_pool.get()),
      m_values(m_pool.get()) {}

// The old values are cleared first because they point into m_line, which the next read overwrites.
bool CKZBulkDataFileParser::getLine(std::size_t maxValues) {
    m_values.clear();
    if (!std::getline(m_file, m_line)) return false;
    // Removes up to two carriage returns, so "1,2\r\r" becomes "1,2".
    for (int i = 0; i < 2 && m_line.ends_with('\r'); ++i) m_line.pop_back();
    // A row has one value more than it has commas. With maxValues 3, "1,2,3" has two commas and
    // passes, while "1,2,3,4" has three and is refused.
    if (std::ranges::count(m_line, ',') >= static_cast<std::ptrdiff_t>(maxValues)) {
        LogProcess::Error(rc::Failed,
                          "Data row contains more indicator values than expected, this file parsing aborted..!!");
        // Reading from the closed file fails, so later calls return false too and one bad row ends
        // the whole file.
        m_file.close();
        return false;
    }
    forEachPiece(m_line, ",", [&](std::string_view value) { m_values.push_back(value); });
    return true;
}

// The key is the task's row number on the device. It is a multimap because a row can serve several
// groups.
std::multimap<int, StMeasuredGroup> loadIndiGroupAndIndi(const CollectTaskSet& tasks, const NormalTaskAdapter& adapter,
                                                         const CDevInfoMgmt& onDevices) {
    std::multimap<int, StMeasuredGroup> groups;
    for (const CollectTaskPtr& task : tasks) {
        const TaskPtr made = onDevices.find(adapter.keyOf(*task));
        if (!made) continue;
        StMeasuredGroup measured{{.ulGroupID = task->ulIndiGroupID}, task->vecIndicator};
        getIndiGroupInfoByIndiGroupID(task->ulIndiGroupID, measured.group);
        groups.emplace(made->iDevTaskIndex, std::move(measured));
    }
    return groups;
}

namespace {

// Each type has its own value for "missing".
bool isMissing(const StCounterValue& value) {
    // The integer markers are the 32-bit maxima, although the counters are held in 64 bits.
    struct {
        bool operator()(std::monostate) const { return true; }
        bool operator()(std::uint64_t v) const { return v == 0xFFFFFFFF; }
        bool operator()(std::int64_t v) const { return v == 0x7FFFFFFF; }
        // Doubles of this size are about 4.8e-7 apart, so the tolerance only accepts the exact
        // value.
        bool operator()(double v) const { return std::abs(v - 4294967295.0) < 1e-8; }
    } constexpr missing;
    return std::visit(missing, value);
}

// Both must hold the same type, or std::get throws; getValueForCounterType() checks this first.
double difference(const StCounterValue& a, const StCounterValue& b) {
    return std::visit(
        [&b](auto value) -> double {
            if constexpr (std::same_as<decltype(value), std::monostate>)
                return 0;
            else
                return static_cast<double>(value - std::get<decltype(value)>(b));
        },
        a);
}

} // namespace

double getDoubleAdjValue(const StCounterValue& value) {
    if (isMissing(value)) return kNoCounterValue;
    return std::visit(
        [](auto v) -> double {
            // The other branch is only there to compile, because an empty value has already been
            // returned as missing.
            if constexpr (std::is_arithmetic_v<decltype(v)>)
                return static_cast<double>(v);
            else
                return 0;
        },
        value);
}

// A change of type counts as missing: unsigned 150 after unsigned 100 gives 50, but after signed
// 100 it gives kNoCounterValue.
double getValueForCounterType(const StCounterValue& now, const StCounterValue& before) {
    return now.index() != before.index() || isMissing(now) || isMissing(before) ? kNoCounterValue
                                                                                : difference(now, before);
}

bool getIfOverTurn(const StCounterValue& now, const StCounterValue& before) {
    // A variant's < compares the types before the values, so without the first check a change of
    // type could look like a reset.
    if (now.index() != before.index() || !(now < before)) return false;
    LogProcess::Warn("overturn, the before value is " + std::to_string(getDoubleAdjValue(before)) + ", now value is " +
                     std::to_string(getDoubleAdjValue(now)));
    return true;
}

// Operands are pushed, and an operator replaces the top two with its result. With the values 10
// and 4, "[1]" "[2]" "-" "{8}" "*" gives 6 and then 48. `result` is only written on success.
Result computeIndiValue(const std::vector<std::string>& tokens, std::span<const double> values, double& result) {
    std::vector<double> stack;
    for (const std::string& token : tokens) {
        // An empty token becomes '\0', which is no operator and ends as FormulaMalformed.
        const char kind = token.empty() ? '\0' : token.front();
        if (kind == '[' || kind == '{') {
            const std::string inner = token.substr(1, token.size() - 2);
            if (kind == '{') {
                stack.push_back(std::strtod(inner.c_str(), nullptr));
                continue;
            }
            const auto number = wholeNumber<std::size_t>(inner);
            // Operands count from 1, so 0 is refused before the subtraction below could wrap
            // around.
            if (!number || *number < 1 || *number > values.size()) return rc::NoSuchOperand;
            stack.push_back(values[*number - 1]);
            continue;
        }
        if (std::string_view("+-*/").find(kind) == std::string_view::npos) return rc::FormulaMalformed;
        if (stack.size() < 2) return rc::FormulaEmpty;
        const double right = stack.back();
        stack.pop_back();
        // Refers to the new top of the stack, so the result is stored in place and needs no push.
        double& left = stack.back();
        switch (kind) {
        case '+': left += right; break;
        // 3 - 5 gives 0.
        case '-': left = std::max(left - right, 0.0); break;
        case '*': left *= right; break;
        default: left /= right;
        }
    }
    // Exactly one number must remain: "[1]" "[2]" leaves two and is malformed, and no tokens at
    // all is an empty formula.
    if (stack.size() != 1) return stack.empty() ? rc::FormulaEmpty : rc::FormulaMalformed;
    result = stack.front();
    return rc::Ok;
}

} // namespace kz
