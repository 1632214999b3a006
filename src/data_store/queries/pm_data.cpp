#include "data_store/queries/pm_data.h"
#include "data_store/queries/data_file_reader.h"
#include "data_store/query.h"
#include "data_store/resources/logic_ids.h"
#include "data_store/resources/lookups.h"
#include "data_store/store/data_processor.h"
#include "pm_common/database.h"
#include <algorithm>
#include <map>
#include <string_view>

namespace {

using Formulas = std::list<structIndiFormulaInfo>;

std::vector<TableType> tablesOf(int granularity, bool aggregated) {
    if (granularity < 0) return {TableType::Negative};
    if (granularity >= 60 && aggregated) return {TableType::Aggregated, TableType::Raw};
    return {TableType::Raw};
}

// The indicators by their groups. The groups stand in the order of their first indicators.
u32 splitByGroup(const Formulas& formulas, dao::CSqlSession& session, std::vector<std::pair<u32, Formulas>>& groups) {
    std::list<u32> indicators, order;
    for (const auto& formula : formulas) indicators.push_back(formula.indicatorId);
    std::map<u32, std::list<u32>> byGroup;
    const u32 code = CDBCollectionTableInterface::getIndiGroupAndIndiMap(indicators, byGroup, session, order);
    if (code != rc::Ok) {
        LogProcess::Warn("Get the map of IndicatorGroup and IndicatorID failed ");
        return code;
    }
    for (const u32 group : order) {
        const auto& members = byGroup[group];
        Formulas& own = groups.emplace_back(group, Formulas()).second;
        for (const auto& formula : formulas)
            if (std::ranges::find(members, formula.indicatorId) != members.end()) own.push_back(formula);
    }
    return rc::Ok;
}

// The same question to each group. A group that fails has no values; it is a failure when all do.
template <class Ask> u32 askGroups(dao::CSqlSession& session, PMQuestion question,
                                   const std::vector<std::pair<u32, Formulas>>& groups, const Ask& ask) {
    std::size_t columns = 0, firstColumn = 0;
    for (const auto& [group, formulas] : groups) columns += formulas.size();
    u32 failure = rc::Ok;
    bool anyAnswered = groups.empty();
    for (const auto& [group, formulas] : groups) {
        question.indiGroupId = group;
        question.columns.assign(formulas.begin(), formulas.end());
        const u32 code = ask(session, question, firstColumn, columns);
        firstColumn += formulas.size();
        if (code == rc::Ok || code == rc::NoRows) anyAnswered = true;
        if (code == rc::Ok) continue;
        failure = code;
        LogProcess::Warn("CDBCollectionTableInterface::getPMData query data from DB failed according to IndiGroupID, "
                         "indicator group id: " +
                         std::to_string(group) + ", Error code: " + std::to_string(code));
    }
    return anyAnswered ? rc::Ok : failure;
}

// Extremes: each value is followed by its time.
void readExtremes(dao::CSqlSession& session, PMQuestion question, TableType type, PMRows& rows) {
    std::vector<structIndiFormulaInfo> columns;
    for (const auto& column : question.columns) {
        columns.push_back(column);
        columns.push_back(column);
        columns.back().columnName += "_T";
        columns.back().valueType = 6;
    }
    question.columns = std::move(columns);
    question.tables = {type};
    CDBCollectionTableInterface::readRows(session, question, Fold::None, rows);
}

u32 createTrendTempCollTable(dao::CSqlSession& session, const PMQuestion& question, const std::string& table) {
    std::vector<DataTable> sources;
    const u32 code = CDBCollectionTableInterface::getPMDataTableNames(
        session, question.indiGroupId, question.granularity, TableType::Raw, question.begin, question.end, sources);
    if (code != rc::Ok) {
        LogProcess::Warn("CDBCollectionTableInterface::getPMTrendData : Failed to get collection table names");
        return code;
    }
    const auto status = session.ExecSql_OnlyForFrame(
        dao::AutoAssembleSqlID("CDBCollectionTableInterface", "createTrendTempCollTable", 1), dao::SQL_ANY,
        "CREATE TABLE " + table + " AS " +
            CDBCollectionTableInterface::getPMDataWithPoolSql(session, question, sources),
        {{"logicIds", question.logicIds}, {"begin", question.begin}, {"end", question.end}});
    if (status.GetErrCode() != 0)
        LogProcess::Warn("CDBCollectionTableInterface::getPMTrendData : Failed to create temp table: " +
                         status.GetErrText());
    return codeOf(status);
}

u32 readFromTrendTempTbl(dao::CSqlSession& session, const PMQuestion& question, const std::string& table,
                         PMRows& rows) {
    dao::CCursorTable cursor;
    const auto status = session.ExecSql_OnlyForFrame(
        dao::AutoAssembleSqlID("CDBCollectionTableInterface", "readFromTrendTempTbl__WrapSql", 1), dao::SQL_SELECT,
        "SELECT * FROM " + table + " ORDER BY COLLECT_TIME, LOGIC_ID", dao::no_param, &cursor);
    if (status.GetErrCode() != 0)
        LogProcess::Warn("CDBCollectionTableInterface::getPMTrendData : Failed to read data from temp table: " +
                         status.GetErrText());
    CDBCollectionTableInterface::GetPMDataAddtoReport(cursor, question, Fold::None, rows);
    return status.GetErrCode() == 0 ? rc::Ok : rc::QueryFailed;
}

// Gathers the rows in a table of its own, so that the database holds its data tables for one statement only.
u32 getPMTrendData(dao::CSqlSession& session, PMQuestion question, PMRows& rows) {
    for (auto& column : question.columns)
        if (column.valueType == 3) column.valueType = 0; // as it is stored
    std::string table;
    CPMSCommonFunctions::generateTmpTableName(table, "trendTbl_");
    table = CPMSCommonFunctions::GetPMSDBName() + "." + table;
    u32 code = createTrendTempCollTable(session, question, table);
    if (code == rc::Ok) code = readFromTrendTempTbl(session, question, table, rows);
    CDBCollectionTableInterface::dropTable(table, session);
    return code;
}

u32 readKind(dao::CSqlSession& session, const PMQuestion& question, EnPerfDataQueryType kind, PMRows& rows) {
    const auto read = [&](Fold fold) { return CDBCollectionTableInterface::readRows(session, question, fold, rows); };
    switch (kind) {
    case EnPerfDataQueryType::Raw: return read(Fold::None);
    case EnPerfDataQueryType::Sum: return read(Fold::Sum);
    case EnPerfDataQueryType::Average: return read(Fold::Average);
    case EnPerfDataQueryType::Maximum: return read(Fold::Maximum);
    case EnPerfDataQueryType::Minimum: return read(Fold::Minimum);
    case EnPerfDataQueryType::Trend:
    case EnPerfDataQueryType::ActiveTrend: return getPMTrendData(session, question, rows);
    }
    return rc::Ok; // any other kind has no rows
}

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
    if (const u32 code = ids.getResTypeIDByIndiGroupID(u32(indiGroupId), resTypeId); code == rc::Ok)
        ids.getLogicIds(wanted, resTypeId, found);
    std::list<long> logicIds(found.begin(), found.end());
    logicIds.remove(-1);
    return getPMData(logicIds, begin, end, indiGroupId, granularity, logicType, formulas, rows, session, aggregated);
}

u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int indiGroupId,
              int granularity, EnumLogicType, const Formulas& formulas, PMRows& rows, dao::CSqlSession& session,
              bool aggregated) {
    return readRows(session,
                    {logicIds,
                     begin,
                     end,
                     u32(indiGroupId),
                     granularity,
                     {formulas.begin(), formulas.end()},
                     tablesOf(granularity, aggregated)},
                    Fold::None, rows);
}

u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType logicType, const Formulas& formulas, PMRows& rows, bool aggregated,
              EnPerfDataQueryType kind) {
    if (CDataProcessorInterface::mode() == CDataProcessorInterface::Files)
        return getPMDataFromFiles(logicIds, begin, end, granularity, logicType, formulas, rows);
    dao::CSqlSession session;
    std::vector<std::pair<u32, Formulas>> groups;
    if (const u32 code = splitByGroup(formulas, session, groups); code != rc::Ok) return code;
    PMRows all;
    const u32 code = askGroups(
        session, {logicIds, begin, end, 0, granularity, {}, tablesOf(granularity, aggregated)}, groups,
        [&](dao::CSqlSession& session, const PMQuestion& question, std::size_t firstColumn, std::size_t columns) {
            PMRows group;
            const u32 code = readKind(session, question, kind, group);
            if (kind >= EnPerfDataQueryType::Sum && kind <= EnPerfDataQueryType::Minimum)
                for (auto& row : group) row.logicId = logicIds.front(); // it stands for all, in each group
            join(all, std::move(group), firstColumn, columns);
            return code;
        });
    const bool hasRows = !all.empty();
    rows.splice(rows.end(), all);
    return hasRows ? rc::Ok : code;
}

u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType logicType, const Formulas& formulas, PMRows& rows, PMRows& maxima, PMRows& minima,
              bool aggregated) {
    if (CDataProcessorInterface::mode() == CDataProcessorInterface::Files)
        return getPMDataFromFiles(logicIds, begin, end, granularity, logicType, formulas, rows);
    dao::CSqlSession session;
    std::vector<std::pair<u32, Formulas>> groups;
    if (const u32 code = splitByGroup(formulas, session, groups); code != rc::Ok) return code;
    PMRows all, highest, lowest;
    const u32 code = askGroups(
        session, {logicIds, begin, end, 0, granularity, {}, tablesOf(granularity, aggregated)}, groups,
        [&](dao::CSqlSession& session, const PMQuestion& question, std::size_t firstColumn, std::size_t columns) {
            if (granularity >= 60 && aggregated) {
                for (const auto& [type, extremes] :
                     {std::pair(TableType::Maximum, &highest), std::pair(TableType::Minimum, &lowest)}) {
                    PMRows group;
                    readExtremes(session, question, type, group);
                    join(*extremes, std::move(group), 2 * firstColumn, 2 * columns);
                }
            }
            PMRows group;
            const u32 code = readRows(session, question, Fold::None, group);
            join(all, std::move(group), firstColumn, columns);
            return code;
        });
    const bool hasRows = !all.empty();
    Formulas conditions; // in the order of the values
    for (auto& [group, own] : groups) conditions.splice(conditions.end(), own);
    keepMatching(all, conditions, int(logicType));
    rows.splice(rows.end(), all);
    maxima.splice(maxima.end(), highest);
    minima.splice(minima.end(), lowest);
    return hasRows ? rc::Ok : code;
}

u32 getTrendTmplIDList(int resTypeId, std::list<int>& templateIds) {
    return query("CDBCollectionTableInterfaceDAO::getTrendTmplIDList__WrapSql", {{"nresTypeId", resTypeId}},
                 [&](int id) { templateIds.push_back(id); },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Error, " NO rows read from the DB"}});
}

} // namespace CDBCollectionTableInterface
