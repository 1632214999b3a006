/*
 * Stores records as rows of a data table, inserting new rows and completing existing ones. The
 * constructor assigns a source to each column and builds the statement once. For each row, run()
 * lets a ValueReader fetch the values in the order of the columns, collects them by column and
 * executes the statement in portions. Values that can't be converted are stored as missing, and
 * are logged afterwards like indicators without a column.
 */
#include "data_store/store/data_rows.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

namespace {

using Column = DataInsert::Column;

// The rows of one execution: 12000 rows are written as 4999, 4999 and 2002.
constexpr std::size_t STATEMENT_ROWS = 4999;
constexpr std::size_t EXACT_DIGITS = 15; // a double can always represent these
constexpr u32 MENDED = 2;                // the type of report
constexpr double NO_OFFSET = -1;         // for clock measurements; it is part of the key, so it can't be null

refl::CValue textIn(const std::string& text) { return text; }

// Null: not a finite number. As in SQL, blanks around it and a plus sign are ignored.
refl::CValue numberIn(const std::string& text) {
    // " +12.5 " gives begin 2 and size 6. If there are just blanks, the second search finds
    // nothing and adding 1 wraps to 0, so the next line returns null.
    const std::size_t begin = text.find_first_not_of(" \t+"), size = text.find_last_not_of(" \t") + 1;
    if (begin >= size) return {};
    double number = 0;
    const char* const last = text.data() + size;
    // from_chars accepts neither leading blanks nor a plus sign, which is why they are skipped
    // above. It stops at the first character that doesn't fit, so "12abc" is rejected by comparing
    // the end, and "inf" or "nan" by isfinite().
    const auto [end, error] = std::from_chars(text.data() + begin, last, number);
    if (error != std::errc() || end != last || !std::isfinite(number)) return {};
    // Longer numbers are passed on as text, because a double could change their last digits. Sign,
    // point and exponent count too, so some go as text that would have fit.
    return size - begin > EXACT_DIGITS ? refl::CValue(text.substr(begin, size - begin)) : refl::CValue(number);
}

// Parses "2026-01-31 10:15:00+02:00". Null: invalid.
refl::CValue timeIn(const std::string& text) {
    // The length of the part without a zone, and so the position of the sign.
    constexpr std::size_t zone = 19;
    auto time = refl::CValue(text.substr(0, zone)).as<refl::CDateTime>();
    int hours = 0, minutes = 0;
    if (text.size() > zone && std::sscanf(text.c_str() + zone + 1, "%2d:%2d", &hours, &minutes) == 2)
        time -= std::chrono::minutes((hours * 60 + minutes) * (text[zone] == '-' ? -1 : 1));
    return time.isValid() ? refl::CValue(time) : refl::CValue();
}

Column columnOf(const dao::CColumn& column) {
    static constexpr std::pair<std::string_view, Column::Source> fixed[] = {{"LOGIC_ID", Column::LogicId},
                                                                            {"NET_ID", Column::Device},
                                                                            {"COLLECT_TIME", Column::Time},
                                                                            {"NE_COLLECT_TIME", Column::NeTime},
                                                                            {"MEND_REASON", Column::MendReason}};
    for (const auto& [name, source] : fixed)
        if (name == column.name) return {source, column.name};
    // OFFSET is a keyword in SQL, so the name needs quotes. Its value is the one with indicator id
    // 0. It must be handled before the code below, which takes the digits after the first letter
    // for an id.
    if (column.name == "OFFSET") return {Column::Offset, "\"offset\"", 0, numberIn};
    // "I1001", and "I1001_T" for the time of an extreme
    const u32 id = u32(std::strtoul(column.name.c_str() + 1, nullptr, 10));
    // Checked before the type, because this column gets the time of the value and not its text.
    if (column.name.ends_with("_T")) return {Column::ValueTime, column.name, id};
    const bool isTime = column.type.starts_with("TIMESTAMP");
    return {Column::Value, column.name, id, isTime ? timeIn : column.type == "TEXT" ? textIn : numberIn};
}

// Finds the values of a record. They are usually in the order of the columns, so the search continues from the last
// one.
class ValueReader {
public:
    // Needed anew for each row, because it remembers its position and what it found. It refers to
    // the row and its record, so both must outlive it.
    explicit ValueReader(const DataRow& row) : m_row(row), m_record(*row.record) {}

    refl::CValue operator()(const Column& column) {
        switch (column.source) {
        case Column::LogicId: return m_row.logicId;
        case Column::Device: return m_record.uDevID;
        case Column::Time: return m_record.varMonitorTime;
        // The two times have different marks for "not set": the latest date here, the earliest for
        // the time of a value. Both become null.
        case Column::NeTime: return timeUnless(MAX_VARDBDATE, m_record.varNEMonitorTime);
        case Column::MendReason: return m_record.uReportKind == MENDED ? 1 : 0;
        case Column::ValueTime: {
            const StIndicatorValue* value = find(column.indicatorId);
            return value ? timeUnless(MIN_VARDBDATE, value->varTime) : refl::CValue();
        }
        case Column::Offset:
        case Column::Value: break;
        }
        const StIndicatorValue* value = find(column.indicatorId);
        refl::CValue result;
        // Counts a value even if its text is empty or unreadable, since it does have a column.
        // ValueTime doesn't count, or an extreme would count twice and hide an indicator without a
        // column.
        if (value) ++m_found;
        if (value && value->strValue && !value->strValue->empty()) {
            result = column.convert(*value->strValue);
            // The two texts for missing values also give null, but need no warning. Of several
            // unreadable values, the last one is kept.
            if (result.isNull() && *value->strValue != EMPTY_VALUE_TEXT && *value->strValue != EMPTY_TIME_VALUE)
                m_unreadable = value;
        }
        return result.isNull() && column.isKey() ? refl::CValue(NO_OFFSET) : result;
    }

    const StIndicatorValue* unreadable() const { return m_unreadable; }
    // With values for 1001 and 1002 but just the columns I1001 and I1001_T, one value is found of
    // two, so this is false.
    bool hasReadAll() const { return m_found == m_record.lstIndiValue.size(); }

private:
    static refl::CValue timeUnless(refl::CDateTime unset, refl::CDateTime time) {
        return time == unset ? refl::CValue() : refl::CValue(time);
    }

    // Stays on the value it found, so I1001_T succeeds at once after I1001. At the end it
    // continues from the start: after 1002, the search for 1001 in 1001, 1002, 1003 passes 1002
    // and 1003 first. It ends after one round if the indicator is missing.
    const StIndicatorValue* find(u32 indicatorId) {
        const auto& values = m_record.lstIndiValue;
        for (std::size_t tried = 0; tried < values.size(); ++tried, ++m_last) {
            if (m_last >= values.size()) m_last = 0;
            if (values[m_last].uIndiID == indicatorId) return &values[m_last];
        }
        return nullptr;
    }

    const DataRow& m_row;
    const StructResourceData& m_record;
    std::size_t m_last = 0, m_found = 0;
    const StIndicatorValue* m_unreadable = nullptr;
};

// The constructor puts these names into the statement and run() binds the values to them, so both
// must number the columns alike.
std::string parameter(std::size_t column) { return "c" + std::to_string(column); }

} // namespace

DataInsert::DataInsert(const DataTable& table, const std::vector<dao::CColumn>& columns)
    : m_table(table.database + "." + table.name) {
    std::string names, values, keys, changes;
    const auto add = [](std::string& list, const std::string& item) { (list += list.empty() ? "" : ", ") += item; };
    for (const dao::CColumn& one : columns) {
        const Column& column = m_columns.emplace_back(columnOf(one));
        add(names, column.name);
        add(values, ":" + parameter(m_columns.size() - 1));
        // The key columns identify an existing row. Of the others, those from Value on in the
        // order of Source are updated, and the rest keep what is stored; so the order of these
        // enumerators matters.
        if (column.isKey())
            add(keys, column.name);
        else if (column.source >= Column::Value)
            add(changes, column.name + " = COALESCE(excluded." + column.name + ", T." + column.name + ")");
    }
    m_statement = "INSERT INTO " + m_table + " AS T (" + names + ") VALUES (" + values + ") ON CONFLICT (" + keys +
                  ") DO UPDATE SET " + changes;
}

// Stops at the first portion that fails and returns its status; earlier portions have been
// executed by then. Without rows, nothing is executed.
dao::CExecStatus DataInsert::run(std::span<const DataRow> rows, dao::CSqlSession& session) const {
    std::string unreadable, withoutColumn; // an example of each
    for (std::size_t done = 0; done < rows.size(); done += STATEMENT_ROWS) {
        const auto part = rows.subspan(done, std::min(rows.size() - done, STATEMENT_ROWS));
        std::vector<dao::ValueColumn> values(m_columns.size(), dao::ValueColumn(dao::ColumnType::Unknown));
        for (const DataRow& row : part) {
            ValueReader valueOf(row);
            // Adds one entry to each column, null included, so that the same position belongs to
            // the same row in all of them.
            for (std::size_t i = 0; i < m_columns.size(); ++i) values[i].add(valueOf(m_columns[i]));
            if (const auto* value = valueOf.unreadable())
                unreadable = row.record->strResID + ", " + std::to_string(value->uIndiID) + "=" + *value->strValue;
            if (!valueOf.hasReadAll()) withoutColumn = row.record->strResID;
        }
        refl::CGnlClass params;
        for (std::size_t i = 0; i < m_columns.size(); ++i) params.emplace_back(parameter(i), std::move(values[i]));
        const auto status = session.ExecSql_OnlyForFrame("DataInsert", dao::SQL_ANY, m_statement, params);
        if (status.GetErrCode() != 0) return status;
    }
    // Logged once for the whole call, with the last example found, so that a faulty source doesn't
    // fill the log with a line per row.
    if (!unreadable.empty())
        LogProcess::Warn(m_table + ": stored as missing, because it is not a valid value: " + unreadable);
    if (!withoutColumn.empty()) LogProcess::Warn(m_table + " has no column for some indicators of " + withoutColumn);
    return {};
}
