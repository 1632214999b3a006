/*
 * Reads stored values into rows, and folds, joins and filters them. readRows finds the tables, has
 * getPMDataWithPoolSql build one statement for all of them, and runs it for one span of time after
 * another. GetPMDataAddtoReport merges rows of the same resource and time, which depends on the
 * order of the statement's rows and columns. join puts the rows of another indicator group beside
 * those already read, and keepMatching removes rows that don't meet the thresholds. An empty text
 * is a missing value throughout.
 */
#include "data_store/queries/pm_rows.h"
#include "common/constants.h"
#include "data_store/query.h"
#include "dbgate/outage_watch.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include <algorithm>
#include <boost/functional/hash.hpp>
#include <charconv>
#include <cmath>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr auto DAY = 24h; // read at a time, because a thousand resources have a hundred thousand rows
constexpr long FEW_ROWS = 20000;

// Clock tables have an additional offset column after the time. The code that builds the statement
// and the code that reads its result must get the same answer here, or the columns would shift.
bool isClockGroup(u32 indiGroupId) { return CBitsConfigInterface::getInstance()->isCreateBITSTable(indiGroupId); }

std::string textOf(double value, std::chars_format format, int precision) {
    char text[400]; // the largest number has 309 digits
    return {text, std::to_chars(text, std::end(text), value, format, precision).ptr};
}

// With at most 15 decimals, the longest text has a sign, 309 digits and a point, 326 characters in
// all, and fits the buffer of textOf.
std::string setPrecisionString(double value, int precision) {
    return textOf(value, std::chars_format::fixed, std::min(precision, 15));
}

std::string readValue(dao::CCursorTable& rows, const structIndiFormulaInfo& column) {
    switch (column.valueType) {
    case 2:
    case 3: {
        std::optional<double> number;
        rows >> number;
        return number ? setPrecisionString(*number, column.precision) : "";
    }
    case 6: {
        refl::CDateTime time;
        rows >> time;
        return time.AsString("%Y-%m-%d %H:%M:%S", true);
    }
    default: {
        std::string text;
        rows >> text;
        return text;
    }
    }
}

std::optional<double> numberIn(const std::string& text) { // nullopt: a missing value or another text
    double number = 0;
    const char* const last = text.data() + text.size();
    const auto [end, error] = std::from_chars(text.data(), last, number);
    if (error != std::errc() || end != last || isInvalidValue(number)) return std::nullopt;
    return number;
}

struct FoldedValue {
    long double number = 0; // a double would lose decimals of large sums
    u32 count = 0;

    // The first number isn't compared with the initial 0, so the maximum of -5 and -7 is -5. For
    // Average this is the sum, which text divides.
    void add(Fold fold, long double next) {
        if (++count == 1)
            number = next;
        else if (fold == Fold::Maximum || fold == Fold::Minimum)
            number = fold == Fold::Maximum ? std::max(number, next) : std::min(number, next);
        else
            number += next;
    }
    // Extremes have up to six significant digits and the others six decimals: for 1.5 and 2.25,
    // the maximum is 2.25 and the sum is 3.750000.
    std::string text(Fold fold) const {
        const bool isExtreme = fold == Fold::Maximum || fold == Fold::Minimum;
        return textOf(fold == Fold::Average ? number / count : number,
                      isExtreme ? std::chars_format::general : std::chars_format::fixed, 6);
    }
};

// Combines the rows of a collect time into one. Missing values are ignored, and a single value is not changed.
void foldRows(PMRows& rows, Fold fold) {
    struct Time {
        // Points into the list, whose elements stay in place while other rows are erased.
        structPMDataReport* row = nullptr;
        std::vector<FoldedValue> values;
    };
    std::unordered_map<std::int64_t, Time> times;
    for (auto row = rows.begin(); row != rows.end();) {
        auto& [first, values] = times[row->collectTime.msecs()];
        const bool isFirst = !first;
        if (isFirst) first = &*row;
        values.resize(row->valueList.size());
        for (std::size_t i = 0; i < values.size(); ++i) {
            std::string& text = row->valueList[i];
            const auto number = numberIn(text);
            if (number) values[i].add(fold, *number);
            // The first row takes over the original text of the column's first number. For an
            // empty text, 7.10 and 3, it gets 7.10, which the sum 10.100000 replaces at the end,
            // because the count is 2.
            if (!isFirst && (number ? values[i].count == 1 : first->valueList[i].empty()))
                first->valueList[i] = std::move(text);
        }
        if (fold == Fold::Average) ++first->mergeCount;
        row = isFirst ? std::next(row) : rows.erase(row);
    }
    for (auto& [time, folded] : times)
        for (std::size_t i = 0; i < folded.values.size(); ++i)
            if (folded.values[i].count > 1) folded.row->valueList[i] = folded.values[i].text(fold);
}

struct SameRow { // the same resource and time, and for clock measurements also the same offset
    static auto key(const structPMDataReport& row) {
        return std::tie(row.logicId, row.resId, row.collectTime, row.offsetText);
    }
    bool operator()(PMRows::iterator a, PMRows::iterator b) const { return key(*a) == key(*b); }
    std::size_t operator()(PMRows::iterator row) const {
        std::size_t hash = boost::hash_value(row->logicId);
        boost::hash_combine(hash, row->collectTime.msecs());
        boost::hash_combine(hash, row->offsetText);
        boost::hash_combine(hash, row->resId);
        return hash;
    }
};

// Values go to the columns from firstColumn on, and a value that is already there stays. The row
// must already have these columns.
void addMissing(std::vector<std::string>& from, structPMDataReport& row, std::size_t firstColumn) {
    for (std::string& value : from)
        if (std::string& place = row.valueList[firstColumn++]; place.empty()) place = std::move(value);
}

struct Condition {
    u32 compareOp = 6;
    double threshold = 0;
};

// A missing value meets any condition. An indicator without a condition counts as met, except for
// type 2, where it would otherwise let each row through.
bool isValueMatchThreshold(const std::string& value, const Condition& condition, int logicType) {
    if (value.empty()) return true;
    if (condition.compareOp == 6) return logicType != 2;
    return CDBCollectionTableInterface::holds(refl::CValue(value).as<double>(), condition.compareOp,
                                              condition.threshold);
}

} // namespace

namespace CDBCollectionTableInterface {

u32 getPMDataWithPoolSql(dao::CSqlSession& session, const PMQuestion& question, const std::vector<DataTable>& tables,
                         std::string& text) {
    std::vector<std::pair<std::string, std::vector<dao::CColumn>>> found;
    for (const DataTable& table : tables) {
        const std::string name = table.database + "." + table.name;
        dao::CExecStatus status;
        if (auto columns = dao::TableColumns(session, name, &status); !columns.empty())
            found.emplace_back(name, std::move(columns));
        else if (status.GetErrCode() != 0)
            return codeOf(status);
        else
            LogProcess::Warn("Table does not exist, " + name);
    }
    // Needed because PostgreSQL has no untyped columns.
    const auto typeOf = [&](const std::string& name) -> std::string {
        // If the first table lacks a column that the second has as VARCHAR, the first selects
        // CAST(NULL AS VARCHAR), so that both parts of the union match.
        for (const auto& [table, columns] : found)
            if (const dao::CColumn* column = findColumn(columns, name)) return column->type;
        return "NUMERIC";
    };

    const bool isClock = isClockGroup(question.indiGroupId);
    text.clear();
    for (std::size_t place = 0; const auto& [table, columns] : found) {
        text += text.empty() ? "SELECT LOGIC_ID, COLLECT_TIME" : " UNION ALL SELECT LOGIC_ID, COLLECT_TIME";
        if (isClock) text += ", \"offset\"";
        for (std::size_t i = 0; i < question.columns.size(); ++i) {
            const std::string& name = question.columns[i].columnName;
            const dao::CColumn* const column = findColumn(columns, name);
            // The numbered names keep a column that was requested twice apart, which a table
            // created from this statement requires.
            text += ", " + (column ? column->name : "CAST(NULL AS " + typeOf(name) + ")") + " AS C" + std::to_string(i);
        }
        text += ", " + std::to_string(place++) + " AS PLACE";
        text += " FROM " + table + " WHERE LOGIC_ID IN (:logicIds...) AND COLLECT_TIME BETWEEN :begin AND :end";
    }
    // Sorts the whole union. Rows of the same resource and time come next to each other, the
    // preferred table first, as GetPMDataAddtoReport needs.
    if (!text.empty())
        text +=
            isClock ? " ORDER BY LOGIC_ID, COLLECT_TIME, \"offset\", PLACE" : " ORDER BY COLLECT_TIME, LOGIC_ID, PLACE";
    return rc::Ok;
}

void GetPMDataAddtoReport(dao::CCursorTable& rows, const PMQuestion& question, Fold fold, PMRows& out) {
    const bool isClock = isClockGroup(question.indiGroupId);
    PMRows read;
    while (rows.FetchNextRow()) {
        structPMDataReport row;
        rows >> row.logicId >> row.collectTime;
        if (isClock) {
            double offset = 0;
            rows >> offset;
            row.offsetText = setPrecisionString(offset, 6);
        }
        row.valueList.reserve(question.columns.size());
        for (const auto& column : question.columns) row.valueList.push_back(readValue(rows, column));
        if (read.empty() || SameRow::key(read.back()) != SameRow::key(row))
            read.push_back(std::move(row));
        else
            addMissing(row.valueList, read.back(), 0); // the first table takes precedence
    }
    // Must come after the merge above, or a value that is in two tables would count twice in a
    // sum.
    if (fold != Fold::None) {
        foldRows(read, fold);
        // This id represents all resources, in every group.
        for (auto& row : read) row.logicId = question.logicIds.front();
    }
    out.splice(out.end(), read);
}

u32 readRows(dao::CSqlSession& session, const PMQuestion& question, Fold fold, PMRows& out) {
    // Names become part of the statement's text and can't be bound like the ids and times, so they
    // must be plain names without a table.
    const auto isName = [](const structIndiFormulaInfo& column) {
        return dao::IsName(column.columnName) && column.columnName.find('.') == std::string::npos;
    };
    if (!std::ranges::all_of(question.columns, isName)) return rc::Failed;
    // Has to exist before the group is checked, so that it notices an outage during that check.
    const dao::OutageWatch watch;
    const bool isClock = isClockGroup(question.indiGroupId);
    if (!isClock && watch.sawOutage()) return rc::NoConnection; // the type could not be determined

    std::vector<DataTable> tables;
    for (const TableType type : question.tables) {
        const u32 code = getPMDataTableNames(session, question.indiGroupId, question.granularity, type, question.begin,
                                             question.end, tables);
        if (code == rc::Ok || code == rc::NoRows) continue;
        return failure(code, "Get table name failed.");
    }
    if (tables.empty()) return failure(rc::NoRows, "Get table name failed.");

    std::string text;
    if (const u32 code = getPMDataWithPoolSql(session, question, tables, text); code != rc::Ok) return code;
    PMRows all;
    std::chrono::milliseconds step = DAY; // longer if there are few rows
    // BETWEEN includes both ends, so the spans mustn't share a second: a day from 00:00:00 ends at
    // 23:59:59. Each collect time is then in one span, which folding needs.
    for (refl::CDateTime from = question.begin, to; from.isValid() && from <= question.end; from = to + 1s) {
        to = from + step - 1s;
        if (!to.isValid() || to > question.end) to = question.end;
        dao::CCursorTable rows;
        const auto status = session.ExecSql_OnlyForFrame(
            dao::AutoAssembleSqlID("CDBCollectionTableInterface", "getPMDataWithPool", 1), dao::SQL_SELECT, text,
            {{"logicIds", question.logicIds}, {"begin", from}, {"end", to}}, &rows);
        if (status.GetErrCode() != 0) // a partial result would look complete
            return failure(codeOf(status), "Execute strQuery failed:" + text + ": " + status.GetErrText());
        GetPMDataAddtoReport(rows, question, fold, all);
        // With few rows the spans are 1, 2, 4 days and so on; one with 20000 rows or more sets the
        // next back to a day.
        step = rows.GetRowNum() < FEW_ROWS ? step * 2 : DAY;
    }
    // Each span is sorted by resource on its own, so they have to be brought together. list::sort
    // is stable and keeps a resource's times in order.
    if (isClock) all.sort([](const auto& a, const auto& b) { return a.logicId < b.logicId; });
    out.splice(out.end(), all);
    return rc::Ok;
}

void join(PMRows& all, PMRows&& group, std::size_t firstColumn, std::size_t columns) {
    std::unordered_set<PMRows::iterator, SameRow, SameRow> known(all.size());
    for (auto row = all.begin(); row != all.end(); ++row) known.insert(row);
    while (!group.empty()) {
        const auto row = group.begin();
        std::vector<std::string> values = std::exchange(row->valueList, {});
        if (const auto found = known.find(row); found != known.end()) {
            addMissing(values, **found, firstColumn);
            group.pop_front();
        } else {
            // The other groups' columns start empty: with 3 columns and firstColumn 2, a value 5
            // gives two empty texts and 5.
            row->valueList.resize(columns);
            addMissing(values, *row, firstColumn);
            all.splice(all.end(), group, row);
        }
    }
}

// The tolerance only applies to 0 and 5, so 0.1 + 0.2 equals 0.3 there; 1 to 4 compare exactly.
bool holds(double value, u32 compareOp, double threshold) {
    const bool isEqual = std::abs(value - threshold) <= 1e-8;
    switch (compareOp) {
    case 0: return isEqual;
    case 1: return value < threshold;
    case 2: return value > threshold;
    case 3: return value <= threshold;
    case 4: return value >= threshold;
    case 5: return !isEqual;
    default: return true;
    }
}

void keepMatching(PMRows& rows, const std::list<structIndiFormulaInfo>& conditions, int logicType) {
    const bool isAnd = logicType == 1; // all conditions must be met; for other types, one of them
    std::vector<Condition> tests;
    for (const auto& one : conditions)
        tests.push_back(one.thresholdText ? Condition{one.compareOp, refl::CValue(*one.thresholdText).as<double>()}
                                          : Condition());
    // Without any condition all rows stay. This matters for type 2, where no present value would
    // count as met.
    const bool hasNone = std::ranges::all_of(tests, [](const Condition& test) { return test.compareOp == 6; });

    // For type 1 the first unmet condition removes the row; otherwise the first one that is met
    // keeps it. With values 5 and 10 and the conditions above 3 and below 8, type 1 removes the
    // row and type 0 keeps it.
    rows.remove_if([&](const structPMDataReport& row) {
        for (std::size_t i = 0; i < std::min(tests.size(), row.valueList.size()); ++i)
            if (isValueMatchThreshold(row.valueList[i], tests[i], logicType) != isAnd) return isAnd; // this one decides
        return !isAnd && !hasNone;
    });
}

} // namespace CDBCollectionTableInterface
