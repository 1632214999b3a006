/*
 * Keeps a table of KPI values for each resource type and adds, resets, reads and removes the
 * values of resources in it. The first call for an installation loads the resource type of each
 * indicator group, creates the tables that are missing and caches the result. The other functions
 * take the table name from this cache, so a type without a cached table is refused before a
 * statement is run. Functions that need the columns read them from the database, since they depend
 * on the indicators of the type.
 */
#include "data_store/tables/kpi_tables.h"
#include "common/cache.h"
#include "data_store/query.h"
#include "data_store/tables/data_tables.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include <map>
#include <set>

namespace {

struct KpiTables {
    std::map<u32, u32> resTypes;       // by indicator group
    // Each key here is also a value in resTypes, but not the reverse: a group can be known
    // although its type has no table.
    std::map<u32, std::string> tables; // by resource type; without those that could not be created
};

// Integers are numeric too, because an int ends at 2^31 - 1.
std::string sqlType(int valueType, int decimals) {
    switch (valueType) {
    case 2: return "float";
    case 6: return "datetime";
    case 7:
    case 11:
    case 12:
    case 13: return "text";
    // With 2 decimals this gives numeric(23,2), which leaves 21 digits before the point.
    default: return "numeric(23," + std::to_string(decimals) + ")";
    }
}

Result initMapIndiGrpToResType(dao::CSqlSession& session, std::map<u32, u32>& resTypes) {
    // If a group occurs twice, emplace keeps its first resource type.
    return query(session, "CKPIIndicatorMgrInterfaceDAO::initMapIndiGrpToResType__WrapSql", {},
                 [&](u32 group, u32 resTypeId) { resTypes.emplace(group, resTypeId); },
                 {.failed = {rc::StatementFailed, Say::Error, "fail in initMapIndiGrpToResType__WrapSql."}});
}

u32 getIndiFieldSQLForResType(dao::CSqlSession& session, u32 resTypeId, std::string& columns) {
    const std::string text =
        "Get Indicator Column info Sql string failed. Resource-Type-ID: " + std::to_string(resTypeId);
    return query(session, "CKPIIndicatorMgrInterfaceDAO::getIndiFieldSQLForResType__WrapSql",
                 {{"ulResTypeID", resTypeId}},
                 [&](std::string name, int valueType, int decimals) {
                     // Each column ends in a comma, as in "A numeric(23,2) null,", so the
                     // statement has to continue after the list.
                     if (dao::IsName(name)) columns += name + " " + sqlType(valueType, decimals) + " null,";
                 },
                 {.failed = {rc::StatementFailed, Say::Error, text}, .empty = {rc::NoRows, Say::Error, text}});
}

// The table and its rows have to appear together. createKPIIndiDataTable leaves an existing table
// alone, so one that was committed without its resources would not be filled later.
dao::CExecStatus makeAndFill(dao::CSqlSession& session, const std::string& table, const std::string& columns,
                             u32 resTypeId) {
    dao::CTransaction transaction(session);
    auto status = session.ExecAnySql_Impl("CKPIIndicatorMgrInterfaceDAO::createKPIIndiDataTable__JoinSql_2",
                                          {{"strKPIIndiTblName", table}, {"strIndiFieldSql", dao::SqlText{columns}}});
    if (status.GetErrCode() == 0)
        status =
            session.Insert("CKPIIndicatorMgrInterfaceDAO::createKPIIndiDataTable__JoinSql_3",
                           {{"strKPIIndiTblName", table}, {"ulResTypeID", resTypeId}, {"now", refl::CDateTime::Now()}});
    return status.GetErrCode() == 0 ? transaction.Commit() : status;
}

// An existing table is not changed; another process may have just created it.
Result createKPIIndiDataTable(dao::CSqlSession& session, const std::string& table, const std::string& columns,
                              u32 resTypeId) {
    const auto exists = [&] { return !dao::TableColumns(session, "PMSDB." + table).empty(); };
    if (exists()) return rc::Ok;
    const auto status = makeAndFill(session, table, columns, resTypeId);
    // Creation also fails if another process made the table after the first check. The second
    // check turns this case into a success.
    if (status.GetErrCode() == 0 || exists()) return rc::Ok;
    return failure(codeOf(status),
                   "Create KPI Indicator Data Table failed. Table-Name: " + table + " " + status.GetErrText());
}

// If the table of a type can't be created, the others still are, unless the database is unavailable.
Result initMapResTypeToKPIIndiDataTBLName(dao::CSqlSession& session, KpiTables& kpi) {
    // Several groups can share a type. If groups 1 and 2 have type 7 and group 3 has type 9, two
    // tables result: PMS_7_KPI_DATA and PMS_9_KPI_DATA.
    std::set<u32> resTypes;
    for (const auto& [group, resTypeId] : kpi.resTypes) resTypes.insert(resTypeId);
    for (const u32 resTypeId : resTypes) {
        const std::string table = "PMS_" + std::to_string(resTypeId) + "_KPI_DATA";
        std::string columns;
        u32 code = getIndiFieldSQLForResType(session, resTypeId, columns);
        if (code == rc::Ok) code = createKPIIndiDataTable(session, table, columns, resTypeId);
        if (code == rc::NoConnection) return code;
        if (code == rc::Ok) kpi.tables.emplace(resTypeId, table);
    }
    return rc::Ok;
}

u32 load(KpiTables& kpi) {
    dao::CSqlSession session;
    const u32 code = initMapIndiGrpToResType(session, kpi.resTypes);
    return code != rc::Ok ? code : u32(initMapResTypeToKPIIndiDataTBLName(session, kpi));
}

// Never null. After a failure, the next call queries the database again.
std::shared_ptr<const KpiTables> kpiTables(u32* code = nullptr) {
    // The cache is never destroyed, so calls during the shutdown of the program can still use it.
    static auto& cache = *new Cache<const void*, KpiTables>; // by installation
    std::shared_ptr<const KpiTables> kpi;
    const u32 result = cache.get(currentInstallation(), kpi, load);
    if (code) *code = result;
    // With empty maps, callers need no null check; after a failed load they simply find no group
    // and no table.
    return kpi ? kpi : std::make_shared<const KpiTables>();
}

} // namespace

namespace CKPIIndicatorMgrInterface {

// The other functions also load the tables on first use. Calling this earlier moves the work
// forward and gives the caller the code of a failure.
u32 init() {
    u32 code = rc::Ok;
    kpiTables(&code);
    if (code != rc::Ok) LogProcess::Error(code, "Init CKPIIndicatorMgrInterface failed.");
    return code;
}

bool isKPIIndiSupportedByResType(u32 resTypeId) { return kpiTables()->tables.contains(resTypeId); }

// This is true for a known group even if the table of its type could not be created, while
// isKPIIndiSupportedByResType is false for that type.
bool IsKPISupportForIndiGroup(u32 indiGroupId) { return kpiTables()->resTypes.contains(indiGroupId); }

u32 getKPIIndiDataTableName(std::string& table, u32 resTypeId) {
    // The local pointer keeps the maps alive while `known` points into one of them.
    const auto kpi = kpiTables();
    const std::string* known = entryOf(kpi->tables, resTypeId);
    if (!known) {
        LogProcess::Warn("No KPI Indicator Data table exists.Resource-Type-ID: " + std::to_string(resTypeId));
        return rc::Failed;
    }
    table = *known;
    return rc::Ok;
}

Result addResToKPIIndiDataTable(const std::list<structKPIData>& resources, u32 resTypeId) {
    std::string table;
    if (const u32 code = getKPIIndiDataTableName(table, resTypeId)) return code;
    dao::CSqlSession session;
    // This list is not passed on: callers learn that something failed, but not which resources.
    std::list<structKPIData> failed;
    return writeAll(resources, failed, rc::StatementFailed, [&](const std::list<structKPIData>& part) {
        return session.Insert("CKPIIndicatorMgrInterfaceDAO::insertResToKPIIndiDataTblBulk__WrapSql",
                              {{"strKPIIndiTblName", table}, {"rows", part}, {"now", refl::CDateTime::Now()}});
    });
}

Result removeResFromKPIIndiDataTable(const std::list<structKPIData>& resources, u32 resTypeId) {
    if (resources.empty())
        return failure(rc::EmptyInput, "Empty list of logic-id found when removeResFromKPIIndiDataTable.");
    std::string table;
    if (const u32 code = getKPIIndiDataTableName(table, resTypeId)) return code;
    dao::CSqlSession session;
    std::list<structKPIData> failed;
    return writeAll(resources, failed, rc::DeleteFailed, [&](const std::list<structKPIData>& part) {
        return session.Delete("CKPIIndicatorMgrInterfaceDAO::deleleResFromKPIIndiDataTbl__ExecSql__branch_0",
                              {{"strKPIIndiTblName", table}, {"rows", part}});
    });
}

Result resetKPIIndiValueForResource(const std::list<structKPIData>& resources, u32 resTypeId) {
    if (resources.empty())
        return failure(rc::EmptyInput, "Empty list of logic-id found when resetKPIIndiValueForResource.");
    std::string table;
    if (const u32 code = getKPIIndiDataTableName(table, resTypeId)) return code;
    dao::CSqlSession session;
    std::string values;
    // Builds assignments such as ", A = NULL, B = NULL". They start with a comma, so the statement
    // has to set something else before them. The three excluded columns are not KPI values and
    // must not be cleared with them.
    for (const dao::CColumn& column : dao::TableColumns(session, "PMSDB." + table))
        if (column.name != "LOGIC_ID" && column.name != "MONITOR_TMPL_ID" && column.name != "COLLECT_TIME")
            values += ", " + column.name + " = NULL";
    if (values.empty()) return failure(rc::StatementFailed, "Failed to get the schema of tables");
    const auto status = session.Update("CKPIIndicatorMgrInterfaceDAO::resetKPIIndiValueForResource__WrapSql",
                                       {{"strKPIIndiTblName", table},
                                        {"rows", resources},
                                        {"now", refl::CDateTime::Now()},
                                        {"columnValueList", dao::SqlText{values}}});
    if (status.GetErrCode() == 0) return rc::Ok;
    // The specific code goes only to the log; callers get StatementFailed even for a lost
    // connection.
    LogProcess::Error(codeOf(status), status.GetErrText());
    return rc::StatementFailed;
}

u32 getKPIDataForCustKPIColumns(std::list<structKPIIndicatorInfo>& values,
                                const std::list<structKPIIndicatorColumnInfo>& columns, u32 logicId) {
    if (columns.empty()) {
        LogProcess::Error(rc::EmptyInput, "Empty list of KPI Indicator Column Info.");
        return rc::Failed;
    }
    std::string table;
    // The first entry decides the table, so the columns of one call should all belong to the same
    // resource type.
    if (const u32 code = getKPIIndiDataTableName(table, columns.front().ulPMSResTypeID)) return code;
    dao::CSqlSession session;
    const std::vector<dao::CColumn> known = dao::TableColumns(session, "PMSDB." + table);
    u32 code = rc::Ok;
    std::list<structKPIIndicatorInfo> found;
    std::string selected;
    for (const structKPIIndicatorColumnInfo& column : columns) {
        // The statement gets the stored spelling of the name, so text from the request doesn't
        // enter it. The result keeps the spelling of the request.
        const dao::CColumn* const stored = findColumn(known, column.strIndiTBLColName);
        if (!stored) {
            LogProcess::Error(rc::StatementFailed, table + " has no column " + column.strIndiTBLColName);
            // An unknown column doesn't stop the others. If A, X and B are requested and X is
            // missing, A and B are returned together with StatementFailed.
            code = rc::StatementFailed;
            continue;
        }
        // `selected` and `found` must grow together, because the values are assigned by position
        // below.
        selected += (selected.empty() ? "" : ", ") + stored->name;
        found.push_back({column.strIndiTBLColName, ""});
    }
    if (found.empty()) return code;
    dao::CCursorTable row;
    const auto status = session.Select(
        "CKPIIndicatorMgrInterfaceDAO::getKPIDataForCustKPIColumns__ExecSql",
        {{"strKPIIndiTblName", table}, {"columns", dao::SqlText{selected}}, {"ulLogicID", logicId}}, row);
    if (status.GetErrCode() != 0) {
        LogProcess::Error(codeOf(status), status.GetErrText());
        return rc::StatementFailed;
    }
    // If the resource has no row, the entries are still returned, with empty values.
    if (row.FetchNextRow())
        for (structKPIIndicatorInfo& value : found) row >> value.strIndiValue;
    // `values` is changed only here, so after a failed select it is as the caller left it.
    values.splice(values.end(), found);
    return code;
}

} // namespace CKPIIndicatorMgrInterface
