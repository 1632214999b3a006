#include "data_store/store/table_writer.h"
#include "data_store/query.h"
#include "data_store/resources/logic_ids.h"
#include "pm_common/database.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <string_view>
#include <utility>

namespace {

constexpr std::size_t STATEMENT_ROWS = 4999;
constexpr std::size_t EXACT_DIGITS = 15; // that a double always keeps
constexpr u32 MENDED = 2;                // kind of report

TableType tableType(const StructResourceData& record) {
    switch (record.uReportKind) {
    case 3: return TableType::Aggregated;
    case 4: return TableType::Maximum;
    case 5: return TableType::Minimum;
    default: return TableType::Raw;
    }
}

dao::CExecStatus failure(u32 code, const std::string& text) {
    return {code == rc::NoConnection ? dao::CExecStatus::MayWorkLater : dao::CExecStatus::Failed,
            dao::CExecStatus::Other, text};
}

// Null: no finite number.
refl::CValue numberIn(const std::string& text) {
    double number = 0;
    const char* const last = text.data() + text.size();
    const auto [end, error] = std::from_chars(text.data(), last, number);
    if (error != std::errc() || end != last || !std::isfinite(number)) return {};
    return text.size() > EXACT_DIGITS ? refl::CValue(text) : refl::CValue(number);
}

// "2026-01-31 10:15:00+02:00". Null: no such time.
refl::CValue timeIn(const std::string& text) {
    constexpr std::size_t zone = 19;
    auto time = refl::CValue(text.substr(0, zone)).as<refl::CDateTime>();
    int hours = 0, minutes = 0;
    if (text.size() > zone && std::sscanf(text.c_str() + zone + 1, "%2d:%2d", &hours, &minutes) == 2)
        time -= std::chrono::minutes((hours * 60 + minutes) * (text[zone] == '-' ? -1 : 1));
    return time.isValid() ? refl::CValue(time) : refl::CValue();
}

struct Row {
    long logicId;
    const StructResourceData* record;
};

struct Column { // of a data table, and what a record has for it
    enum Source { LogicId, Device, Time, NeTime, MendReason, Value, ValueTime } source;
    std::string name;
    refl::CValue (*convert)(const std::string&) = nullptr;
    u32 indicatorId = 0; // 0: the offset of a clock measurement, a part of the key

    bool isKey() const { return source == LogicId || source == Time || (source == Value && indicatorId == 0); }
};

Column columnOf(const dao::CColumn& column) {
    static constexpr std::pair<std::string_view, Column::Source> fixed[] = {{"LOGIC_ID", Column::LogicId},
                                                                            {"NET_ID", Column::Device},
                                                                            {"COLLECT_TIME", Column::Time},
                                                                            {"NE_COLLECT_TIME", Column::NeTime},
                                                                            {"MEND_REASON", Column::MendReason}};
    for (const auto& [name, source] : fixed)
        if (name == column.name) return {source, column.name};
    if (column.name == "OFFSET") return {Column::Value, "\"offset\"", numberIn};
    // "I1001", and "I1001_T" for the time of an extreme
    const u32 id = u32(std::strtoul(column.name.c_str() + 1, nullptr, 10));
    if (column.name.ends_with("_T")) return {Column::ValueTime, column.name, nullptr, id};
    if (column.type.starts_with("TIMESTAMP")) return {Column::Value, column.name, timeIn, id};
    if (column.type == "TEXT")
        return {Column::Value, column.name, [](const std::string& text) { return refl::CValue(text); }, id};
    return {Column::Value, column.name, numberIn, id};
}

// Reads the values of one record. They stand mostly in the order of the columns, so the search goes on from the last.
class ValueReader {
public:
    explicit ValueReader(const Row& row) : m_row(row) {}

    refl::CValue operator()(const Column& column, std::string& unreadable) {
        const StructResourceData& record = *m_row.record;
        switch (column.source) {
        case Column::LogicId: return m_row.logicId;
        case Column::Device: return record.uDevID;
        case Column::Time: return record.varMonitorTime;
        case Column::NeTime:
            return record.varNEMonitorTime == MAX_VARDBDATE ? refl::CValue() : refl::CValue(record.varNEMonitorTime);
        case Column::MendReason: return record.uReportKind == MENDED ? 1 : 0;
        case Column::ValueTime: {
            const StIndicatorValue* value = find(column.indicatorId);
            return value && value->varTime != MIN_VARDBDATE ? refl::CValue(value->varTime) : refl::CValue();
        }
        case Column::Value: break;
        }
        const StIndicatorValue* value = find(column.indicatorId);
        m_found += value != nullptr;
        refl::CValue result;
        if (value && value->strValue && !value->strValue->empty() && *value->strValue != EMPTY_VALUE_TEXT) {
            result = column.convert(*value->strValue);
            if (result.isNull()) unreadable = record.strResID + ", " + column.name + "=" + *value->strValue;
        }
        return result.isNull() && column.isKey() ? refl::CValue(0) : result;
    }

    bool hasReadAll() const { return m_found == m_row.record->lstIndiValue.size(); }

private:
    const StIndicatorValue* find(u32 indicatorId) {
        const auto& values = m_row.record->lstIndiValue;
        for (std::size_t tried = 0; tried < values.size(); ++tried, ++m_last) {
            if (m_last >= values.size()) m_last = 0;
            if (values[m_last].uIndiID == indicatorId) return &values[m_last];
        }
        return nullptr;
    }

    const Row& m_row;
    std::size_t m_last = 0, m_found = 0;
};

} // namespace

struct TableWriter::Table {
    DataTable place;
    std::vector<Column> columns = {}; // none: not needed so far
    std::string insert = {};

    void setColumns(const std::vector<dao::CColumn>& all) {
        std::string names, values, keys, changes;
        const auto add = [](std::string& list, const std::string& item) { (list += list.empty() ? "" : ", ") += item; };
        for (const dao::CColumn& one : all) {
            const Column& column = columns.emplace_back(columnOf(one));
            add(names, column.name);
            add(values, ":" + parameter(columns.size() - 1));
            if (column.isKey())
                add(keys, column.name);
            else if (column.source >= Column::Value)
                add(changes, column.name + " = COALESCE(excluded." + column.name + ", T." + column.name + ")");
        }
        insert = "INSERT INTO " + place.database + "." + place.name + " AS T (" + names + ") VALUES (" + values +
                 ") ON CONFLICT (" + keys + ") DO UPDATE SET " + changes;
    }

    dao::CExecStatus write(std::span<const Row> rows, dao::CSqlSession& session) const {
        std::string unreadable, homeless;
        for (std::size_t done = 0; done < rows.size(); done += STATEMENT_ROWS) {
            const auto part = rows.subspan(done, std::min(rows.size() - done, STATEMENT_ROWS));
            std::vector<std::vector<refl::CValue>> values(columns.size());
            for (auto& column : values) column.reserve(part.size());
            for (const Row& row : part) {
                ValueReader read(row);
                for (std::size_t i = 0; i < columns.size(); ++i) values[i].push_back(read(columns[i], unreadable));
                if (!read.hasReadAll()) homeless = row.record->strResID;
            }
            refl::CGnlClass params;
            for (std::size_t i = 0; i < columns.size(); ++i) params.emplace_back(parameter(i), values[i]);
            const auto status = session.ExecSql_OnlyForFrame("CDataReportPool::insert", dao::SQL_ANY, insert, params);
            if (status.GetErrCode() != 0) return status;
        }
        if (!unreadable.empty()) LogProcess::Warn("Stored as missing, since it is no value of its type: " + unreadable);
        if (!homeless.empty()) LogProcess::Warn(place.name + " has no column for some indicators of " + homeless);
        return {};
    }

    static std::string parameter(std::size_t column) { return "c" + std::to_string(column); }
};

TableWriter::TableWriter(u32 indiGroupId, u32 granularity)
    : m_indiGroupId(indiGroupId),
      m_granularity(int(granularity)) {}

TableWriter::~TableWriter() = default;

dao::CExecStatus TableWriter::prepare(std::span<const ReportPtr> records) {
    const u32 code = CLogicIdInfo::getInstance().getResTypeIDByIndiGroupID(m_indiGroupId, m_resTypeId);
    if (code != rc::Ok) return failure(code, "no such indicator group");
    dao::CSqlSession session;
    for (const ReportPtr& record : records) {
        const TableType type = tableType(*record);
        dao::CExecStatus status;
        if (!m_tables.contains(type)) status = findTables(type, session);
        if (status.GetErrCode() != 0) return status;
        if (Table& table = tableOf(*record); table.columns.empty()) status = readColumns(table, type, session);
        if (status.GetErrCode() != 0) return status;
    }
    return {};
}

dao::CExecStatus TableWriter::findTables(TableType type, dao::CSqlSession& session) {
    std::vector<DataTable> tables;
    const auto find = [&] {
        return CDBCollectionTableInterface::getPMDataTableNames(session, m_indiGroupId, m_granularity, type,
                                                                MIN_VARDBDATE, MAX_VARDBDATE, tables);
    };
    u32 code = find();
    if (code == rc::NoRows) {
        const u32 made = createCollectionTable(m_indiGroupId, m_granularity, int(type), FIRST_TABLE, session,
                                               type != TableType::Raw, "", MIN_VARDBDATE);
        code = find(); // another writer may have been quicker
        if (code == rc::NoRows && made != rc::Ok) code = made;
    }
    if (code != rc::Ok) return failure(code, "no data table");
    for (DataTable& table : tables) m_tables[type].push_back({std::move(table)});
    return {};
}

dao::CExecStatus TableWriter::readColumns(Table& table, TableType type, dao::CSqlSession& session) {
    const std::string name = table.place.database + "." + table.place.name;
    std::vector<dao::CColumn> columns = dao::TableColumns(session, name);
    if (columns.empty()) { // gone, but for its entry in the policy
        const int sequence = std::atoi(table.place.name.c_str() + table.place.name.rfind('_') + 1);
        const u32 code =
            createCollectionTable(m_indiGroupId, m_granularity, int(type), sequence, session, true, "", MIN_VARDBDATE);
        columns = dao::TableColumns(session, name);
        if (columns.empty()) return failure(code, "no table " + name);
    }
    table.setColumns(columns);
    return {};
}

// The one that holds the record's time.
TableWriter::Table& TableWriter::tableOf(const StructResourceData& record) {
    std::vector<Table>& tables = m_tables.at(tableType(record));
    const auto next = std::ranges::upper_bound(tables, record.varMonitorTime, {},
                                               [](const Table& table) { return table.place.begin; });
    return next == tables.begin() ? tables.front() : *std::prev(next);
}

dao::CExecStatus TableWriter::write(std::span<const ReportPtr> records) {
    std::vector<long> logicIds;
    u32 code = getLogicIds(records, logicIds);
    if (code == rc::Ok && std::ranges::count(logicIds, -1) > 0) {
        code = addResources(records, logicIds);
        if (code == rc::Ok) code = getLogicIds(records, logicIds); // another writer may have been quicker
        if (code == rc::Ok && std::ranges::count(logicIds, -1) > 0) code = rc::Failed;
    }
    if (code != rc::Ok) return failure(code, "resources cannot be entered");

    std::map<Table*, std::vector<Row>> rows;
    for (std::size_t i = 0; i < records.size(); ++i)
        rows[&tableOf(*records[i])].push_back({logicIds[i], records[i].get()});

    dao::CSqlSession session;
    dao::CTransaction transaction(session);
    for (auto& [table, part] : rows) {
        std::ranges::stable_sort(part, {}, &Row::logicId); // in the order of the key they take half the time
        if (const auto status = table->write(part, session); status.GetErrCode() != 0) return status;
    }
    return transaction.Commit();
}

u32 TableWriter::getLogicIds(std::span<const ReportPtr> records, std::vector<long>& logicIds) const {
    std::vector<std::string_view> resIds;
    resIds.reserve(records.size());
    for (const ReportPtr& record : records) resIds.push_back(record->strResID);
    return CLogicIdInfo::getInstance().getLogicIds(resIds, m_resTypeId, logicIds);
}

// Enters those without a logic id.
u32 TableWriter::addResources(std::span<const ReportPtr> records, const std::vector<long>& logicIds) const {
    std::map<std::string_view, const StructResourceData*> resources;
    for (std::size_t i = 0; i < records.size(); ++i)
        if (logicIds[i] == -1) resources.emplace(records[i]->strResID, records[i].get());
    dao::CSqlSession session;
    u32 id = 0;
    if (const u32 code = CCommonDBInterface::getMaxId("LogicID", id, int(resources.size()), session); code != rc::Ok)
        return code;

    std::vector<u32> ids, devices;
    std::vector<std::string_view> resIds, names;
    for (const auto& [resId, record] : resources) {
        ids.push_back(id--);
        resIds.push_back(resId);
        names.push_back(record->strResName);
        devices.push_back(record->uDevID);
    }
    return codeOf(session.Insert("CDataReportPoolDAO::addResources", {{"logicIds", ids},
                                                                      {"resIds", resIds},
                                                                      {"names", names},
                                                                      {"neIds", devices},
                                                                      {"resTypeId", m_resTypeId},
                                                                      {"indiGroupId", m_indiGroupId}}));
}
