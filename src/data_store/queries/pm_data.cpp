/*
 * Collects performance values of resources for requested indicators and a time range. The
 * overloads for several indicator groups first check whether data is stored in files, which then
 * supply the rows alone. Otherwise splitByGroup sorts the indicators into groups, askGroups runs a
 * query for each group on one session, and join puts the results side by side, each group in its
 * own block of columns. The overloads for a single group go straight to readRows. Rows from the
 * database are appended to the caller's lists.
 */
#include "data_store/queries/pm_data.h"
#include "data_store/queries/data_file_reader.h"
#include "data_store/query.h"
#include "data_store/resources/logic_ids.h"
#include "data_store/resources/lookups.h"
#include "data_store/store/data_processor.h"
#include "pm_common/database.h"
#include <algorithm>
#include <functional>
#include <map>
#include <string_view>
#include <utility>

namespace {

using Formulas = std::list<structIndiFormulaInfo>;
using Groups = std::vector<std::pair<u32, Formulas>>; // indicator groups with the requested indicators

// The order is a precedence: if both tables have a row for the same resource and time, the second
// only fills gaps in the first. With aggregated set, a granularity of 60 gives Aggregated and then
// Raw, while 15 gives only Raw.
std::vector<TableType> tablesOf(int granularity, bool aggregated) {
    if (granularity < 0) return {TableType::Negative};
    if (granularity >= 60 && aggregated) return {TableType::Aggregated, TableType::Raw};
    return {TableType::Raw};
}

// The groups are in the order of their first indicators.
u32 splitByGroup(const Formulas& formulas, dao::CSqlSession& session, Groups& groups) {
    std::list<u32> indicators, order;
    for (const auto& formula : formulas) indicators.push_back(formula.indicatorId);
    std::map<u32, std::list<u32>> byGroup;
    const u32 code = CDBCollectionTableInterface::getIndiGroupAndIndiMap(indicators, byGroup, session, order);
    if (code != rc::Ok) {
        LogProcess::Warn("Get the map of IndicatorGroup and IndicatorID failed ");
        return code;
    }
    for (const u32 group : order) {
        // The inner loop runs over the request, not over the members, so a group's columns keep
        // the requested order, and an indicator that was requested twice gets two columns.
        const auto& members = byGroup[group];
        Formulas& own = groups.emplace_back(group, Formulas()).second;
        for (const auto& formula : formulas)
            if (std::ranges::find(members, formula.indicatorId) != members.end()) own.push_back(formula);
    }
    return rc::Ok;
}

// Queries each group and combines the values in one row. Values of a failed group are empty. The result is a failure if
// all groups failed and there are no rows, or if the database became unavailable.
u32 askGroups(dao::CSqlSession& session, PMQuestion question, const Groups& groups, std::size_t valuesEach, PMRows& out,
              const std::function<u32(dao::CSqlSession&, const PMQuestion&, PMRows&)>& read) {
    // Each group has a fixed block of columns in the combined row. With valuesEach 2 and groups of
    // 3 and 1 indicators, columns is 8, and the blocks start at 0 and 6.
    std::size_t columns = 0, firstColumn = 0;
    for (const auto& [group, formulas] : groups) columns += valuesEach * formulas.size();
    PMRows all;
    u32 failure = rc::Ok;
    bool anyAnswered = false;
    for (const auto& [group, formulas] : groups) {
        question.indiGroupId = group;
        question.columns.assign(formulas.begin(), formulas.end());
        PMRows rows;
        const u32 code = read(session, question, rows);
        // The rows of earlier groups are still in the local list and are dropped here, so out is
        // unchanged.
        if (code == rc::NoConnection) return code;
        // After a failure the next line must run too, or the values of later groups would move
        // into this group's columns.
        CDBCollectionTableInterface::join(all, std::move(rows), firstColumn, columns);
        firstColumn += valuesEach * formulas.size();
        if (code == rc::Ok || code == rc::NoRows) anyAnswered = true;
        if (code == rc::Ok) continue;
        failure = code;
        LogProcess::Warn("CDBCollectionTableInterface::getPMData query data from DB failed according to IndiGroupID, "
                         "indicator group id: " +
                         std::to_string(group) + ", Error code: " + std::to_string(code));
    }
    // Rows count as an answer even if their group reported a failure. An empty list of groups
    // gives rc::Ok, because failure was never set.
    anyAnswered = anyAnswered || !all.empty();
    out.splice(out.end(), all);
    return anyAnswered ? rc::Ok : failure;
}

// Reads stored extremes: each value is followed by its time.
u32 getPMDataMaxAndMinWithPool(dao::CSqlSession& session, PMQuestion question, TableType type, PMRows& rows) {
    // The old columns are moved out first, because the loop appends to the same member. A column P
    // becomes the pair P and P_T, which is why the caller counts two values for each indicator.
    for (const auto& value : std::exchange(question.columns, {})) {
        question.columns.push_back(value);
        structIndiFormulaInfo& time = question.columns.emplace_back(value);
        time.columnName += "_T";
        time.valueType = 6;
    }
    question.tables = {type};
    return CDBCollectionTableInterface::readRows(session, question, Fold::None, rows);
}

// Selects the whole time range in one statement, without the steps of readRows. It reads the raw
// tables, whatever question.tables contains.
u32 createTrendTempCollTable(dao::CSqlSession& session, const PMQuestion& question, const std::string& table) {
    std::vector<DataTable> sources;
    std::string select;
    u32 code = CDBCollectionTableInterface::getPMDataTableNames(session, question.indiGroupId, question.granularity,
                                                                TableType::Raw, question.begin, question.end, sources);
    if (code == rc::Ok) code = CDBCollectionTableInterface::getPMDataWithPoolSql(session, question, sources, select);
    if (code != rc::Ok) {
        LogProcess::Warn("CDBCollectionTableInterface::getPMTrendData : Failed to get collection table names");
        return code;
    }
    const auto status = session.ExecSql_OnlyForFrame(
        dao::AutoAssembleSqlID("CDBCollectionTableInterface", "createTrendTempCollTable", 1), dao::SQL_ANY,
        "CREATE TEMPORARY TABLE " + table + " AS " + select,
        {{"logicIds", question.logicIds}, {"begin", question.begin}, {"end", question.end}});
    if (status.GetErrCode() != 0)
        LogProcess::Warn("CDBCollectionTableInterface::getPMTrendData : Failed to create temp table: " +
                         status.GetErrText());
    return codeOf(status);
}

// The columns are those of the select, so GetPMDataAddtoReport can read them as usual. The order
// has to be given again, because a table doesn't guarantee one, and only adjacent rows are merged.
u32 readFromTrendTempTbl(dao::CSqlSession& session, const PMQuestion& question, const std::string& table,
                         PMRows& rows) {
    dao::CCursorTable cursor;
    // Not repeated after an outage, because the table is deleted with its connection.
    const auto status = session.ExecSql_OnlyForFrame(
        dao::AutoAssembleSqlID("CDBCollectionTableInterface", "readFromTrendTempTbl__WrapSql", 1), dao::SQL_ANY,
        "SELECT * FROM " + table + " ORDER BY COLLECT_TIME, LOGIC_ID, PLACE", dao::no_param, &cursor);
    if (status.GetErrCode() != 0)
        LogProcess::Warn("CDBCollectionTableInterface::getPMTrendData : Failed to read data from temp table: " +
                         status.GetErrText());
    CDBCollectionTableInterface::GetPMDataAddtoReport(cursor, question, Fold::None, rows);
    return codeOf(status);
}

// Copies the rows to a temporary table, so that the data tables are only in use for one statement. The table is always
// deleted when the session's connection ends.
u32 getPMTrendData(dao::CSqlSession& session, PMQuestion question, PMRows& rows) {
    // With type 0, readValue returns the text of the column and doesn't round it to the precision.
    // The question is a copy, so other groups aren't affected.
    for (auto& column : question.columns)
        if (column.valueType == 3) column.valueType = 0; // the stored form
    std::string table;
    CPMSCommonFunctions::generateTmpTableName(table, "trendTbl_");
    u32 code = createTrendTempCollTable(session, question, table);
    if (code == rc::Ok) code = readFromTrendTempTbl(session, question, table, rows);
    // Runs after failures too. The session is shared by all groups, so their tables would
    // otherwise remain until it ends.
    CDBCollectionTableInterface::dropTable(table, session);
    return code;
}

u32 readKind(dao::CSqlSession& session, const PMQuestion& question, EnPerfDataQueryType kind, PMRows& rows) {
    using enum EnPerfDataQueryType;
    using CDBCollectionTableInterface::readRows;
    switch (kind) {
    case Raw: return readRows(session, question, Fold::None, rows);
    case Sum: return readRows(session, question, Fold::Sum, rows);
    case Average: return readRows(session, question, Fold::Average, rows);
    case Maximum: return readRows(session, question, Fold::Maximum, rows);
    case Minimum: return readRows(session, question, Fold::Minimum, rows);
    case Trend:
    case ActiveTrend: return getPMTrendData(session, question, rows);
    }
    return rc::Ok; // other types have no rows
}

// The files are looked up by resource id, so the logic ids are translated first. If that fails, no
// file is read.
u32 getPMDataFromFiles(const std::list<long>& logicIds, const refl::CDateTime& begin, const refl::CDateTime& end,
                       int granularity, EnumLogicType logicType, const Formulas& formulas, PMRows& rows) {
    std::list<std::string> resIds;
    if (const u32 code = CDBUtility::getResIdListByLogicIds(logicIds, resIds); code != rc::Ok) return code;
    return CFlatFileDataMgrInterFace::getPMData(resIds, begin, end, granularity, logicType, formulas, rows);
}

} // namespace

namespace CDBCollectionTableInterface {

u32 getPMData(const std::list<std::string>& resIds, refl::CDateTime begin, refl::CDateTime end, int indiGroupId,
              int granularity, EnumLogicType logicType, const Formulas& formulas, PMRows& rows,
              dao::CSqlSession& session, bool aggregated) {
    long resTypeId = 0;
    std::vector<long> found;
    const std::vector<std::string_view> wanted(resIds.begin(), resIds.end());
    CLogicIdInfo& ids = CLogicIdInfo::getInstance();
    if (const u32 code = ids.getResTypeIDByIndiGroupID(u32(indiGroupId), resTypeId); code != rc::Ok) return code;
    if (const u32 code = ids.getPresentLogicIds(wanted, resTypeId, found); code != rc::Ok) return code;
    std::list<long> logicIds(found.begin(), found.end());
    logicIds.remove(-1);
    return getPMData(logicIds, begin, end, indiGroupId, granularity, logicType, formulas, rows, session, aggregated);
}

// The logic type has no name because it isn't used: thresholds in the formulas don't filter the
// rows here. The values are in the order of formulas, as there is only one group.
u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int indiGroupId,
              int granularity, EnumLogicType, const Formulas& formulas, PMRows& rows, dao::CSqlSession& session,
              bool aggregated) {
    PMQuestion question{logicIds, begin, end, u32(indiGroupId), granularity, {}, tablesOf(granularity, aggregated)};
    question.columns.assign(formulas.begin(), formulas.end());
    return readRows(session, question, Fold::None, rows);
}

u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType logicType, const Formulas& formulas, PMRows& rows, bool aggregated,
              EnPerfDataQueryType kind) {
    if (CDataProcessorInterface::mode() == CDataProcessorInterface::Files)
        return getPMDataFromFiles(logicIds, begin, end, granularity, logicType, formulas, rows);
    dao::CSqlSession session;
    Groups groups;
    if (const u32 code = splitByGroup(formulas, session, groups); code != rc::Ok) return code;
    const PMQuestion question{logicIds, begin, end, 0, granularity, {}, tablesOf(granularity, aggregated)};
    return askGroups(session, question, groups, 1, rows,
                     [kind](dao::CSqlSession& session, const PMQuestion& question, PMRows& rows) {
                         return readKind(session, question, kind, rows);
                     });
}

// If data comes from files, only rows is passed on. The extremes also stay as they were for a
// granularity below 60 or without aggregated.
u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType logicType, const Formulas& formulas, PMRows& rows, PMRows& maxima, PMRows& minima,
              bool aggregated) {
    if (CDataProcessorInterface::mode() == CDataProcessorInterface::Files)
        return getPMDataFromFiles(logicIds, begin, end, granularity, logicType, formulas, rows);
    dao::CSqlSession session;
    Groups groups;
    if (const u32 code = splitByGroup(formulas, session, groups); code != rc::Ok) return code;
    const PMQuestion question{logicIds, begin, end, 0, granularity, {}, tablesOf(granularity, aggregated)};
    // Each indicator has two columns in these lists, the extreme and its time. The result codes
    // aren't used, so the call can succeed without extremes, and the conditions below don't filter
    // them.
    if (granularity >= 60 && aggregated) {
        for (const auto& [type, extremes] :
             {std::pair(TableType::Maximum, &maxima), std::pair(TableType::Minimum, &minima)})
            askGroups(session, question, groups, 2, *extremes,
                      [type = type](dao::CSqlSession& session, const PMQuestion& question, PMRows& rows) {
                          return getPMDataMaxAndMinWithPool(session, question, type, rows);
                      });
    }
    PMRows found;
    const u32 code = askGroups(session, question, groups, 1, found,
                               [](dao::CSqlSession& session, const PMQuestion& question, PMRows& rows) {
                                   return readRows(session, question, Fold::None, rows);
                               });
    // The order of formulas can't be used, because the values are ordered by group. If A and C
    // share a group and B has another, a request for A, B, C gives the values A, C, B.
    Formulas conditions; // in the same order as the values
    for (auto& [group, own] : groups) conditions.splice(conditions.end(), own);
    keepMatching(found, conditions, int(logicType));
    rows.splice(rows.end(), found);
    return code;
}

// Adds to the list without clearing it. A type without templates gives rc::NoRows and is logged as
// an error, not treated as an empty success.
u32 getTrendTmplIDList(int resTypeId, std::list<int>& templateIds) {
    return query("CDBCollectionTableInterfaceDAO::getTrendTmplIDList__WrapSql", {{"nresTypeId", resTypeId}},
                 [&](int id) { templateIds.push_back(id); },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Error, " NO rows read from the DB"}});
}

} // namespace CDBCollectionTableInterface
