#include "data_store/tables/data_tables.h"
#include "common/constants.h"
#include "data_store/query.h"
#include "pm_common/capabilities.h"
#include "pm_common/database.h"
#include <cstdlib>
#include <utility>

namespace {

constexpr int CLOCK_PERIOD = 15; // minutes, the only one of clock measurements

std::string id(const char* name) { return std::string("CDBCollectionTableInterfaceDAO::") + name; }

std::string tableName(u32 indiGroupId, int granularity, TableType type, int sequence) {
    static constexpr const char* kinds[] = {"", "_R_", "_PEAK_", "_A_", "_MAX_", "_MIN_", "_N_"};
    if (type == TableType::MendReason) return "PMS_MEND_REASON_" + std::to_string(sequence);
    return "PMS_" + std::to_string(indiGroupId) + "_" + std::to_string(std::abs(granularity)) + kinds[int(type)] +
           std::to_string(sequence);
}

std::string sqlType(int valueType) {
    switch (valueType) {
    case 6: return "TIMESTAMP";
    case 7:
    case 11:
    case 12:
    case 13: return "TEXT";
    default: return "NUMERIC";
    }
}

// A column for each indicator of the group; an extreme has a second one, for its time.
dao::CExecStatus columnsOf(u32 indiGroupId, TableType type, dao::CSqlSession& session, std::string& columns) {
    dao::CCursorTable rows;
    const auto status = session.Select(id("createCollectionTable__WrapSql"), {{"ulIndiGroupID", indiGroupId}}, rows);
    while (rows.FetchNextRow()) {
        std::string name;
        int valueType = 0;
        rows >> name >> valueType;
        if (!dao::IsName(name)) continue;
        columns += (columns.empty() ? "" : ", ") + name + " " + sqlType(valueType);
        if (type == TableType::Maximum || type == TableType::Minimum) columns += ", " + name + "_T TIMESTAMP";
    }
    if (status.GetErrCode() == 0 && columns.empty())
        return {dao::CExecStatus::Failed, dao::CExecStatus::Other,
                "Indicator group without indicators: " + std::to_string(indiGroupId)};
    return status;
}

// Enters a table in the policy, unless it is there. The one in use until then ends where this one begins.
dao::CExecStatus enter(const std::string& name, u32 indiGroupId, int granularity, int tableType,
                       dao::CSqlSession& session, refl::CDateTime begin) {
    const auto status = session.Insert(id("checkTableEntry__WrapSql_3"), {{"sqlseg_varTableName", name},
                                                                          {"ulIndiGroupID", indiGroupId},
                                                                          {"nGranularity", granularity},
                                                                          {"nTableType", tableType},
                                                                          {"sqlseg_varBegTime", begin},
                                                                          {"sqlseg_varEndTime", OPEN_TABLE_END}});
    if (status.GetErrCode() == 0 && status.GetRowsDone() == 0) LogProcess::Info("Table exists alreay");
    return status;
}

u32 IsTableExistsInDataDB(dao::CSqlSession& session, const std::string& name, bool isPattern) {
    dao::CCursorTable rows;
    const std::string pattern = isPattern ? "%" + name + "%" : name;
    if (session.Select(id("IsTableExistsInDataDB__WrapSql"), {{"sqlseg_varTableName", pattern}}, rows).GetErrCode() !=
        0)
        return rc::QueryFailed;
    if (rows.GetRowNum() > 0) return rc::Ok;
    LogProcess::Info("Table not found " + name);
    return rc::NoRows;
}

u32 checkTableEntry(const std::string& name, u32 indiGroupId, int granularity, int tableType, dao::CSqlSession& session,
                    refl::CDateTime begin) {
    if (const u32 code = IsTableExistsInDataDB(session, name, false); code != rc::Ok) {
        LogProcess::Error(code, "Can not get " + name + " from dataDB.");
        return code;
    }
    return enter(name, indiGroupId, granularity, tableType, session, begin).GetErrCode() == 0 ? rc::Ok
                                                                                              : rc::QueryFailed;
}

dao::CExecStatus createDataTable(const std::string& name, u32 indiGroupId, TableType type, dao::CSqlSession& session) {
    std::string columns;
    if (const auto status = columnsOf(indiGroupId, type, session, columns); status.GetErrCode() != 0) return status;
    std::string fourth = "NE_COLLECT_TIME TIMESTAMP", key = "LOGIC_ID, COLLECT_TIME";
    if (CBitsConfigInterface::getInstance()->isCreateBITSTable(indiGroupId)) {
        fourth = "\"offset\" DOUBLE PRECISION NOT NULL";
        key += ", \"offset\"";
    }
    const auto status =
        session.ExecAnySql_Impl(id("createCollectionTable__ExecSql_2"), {{"table", name},
                                                                         {"fourth", dao::SqlText{fourth}},
                                                                         {"columns", dao::SqlText{columns}},
                                                                         {"key", dao::SqlText{key}}});
    return status.GetErrCode() != 0
               ? status
               : session.ExecAnySql_Impl(id("createCollectionTable__ExecSql_2_index"), {{"table", name}});
}

// Makes the table and its entry in the policy. A table that is there fails with AlreadyExists, but has its entry then:
// the two databases are two files, and a power cut may have left one without the other.
dao::CExecStatus makeTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession& session) {
    const auto type = TableType(tableType);
    if (type != TableType::MendReason && (type < TableType::Raw || type > TableType::Negative))
        return {dao::CExecStatus::Failed, dao::CExecStatus::Other, "No such table type"};
    const std::string name = tableName(indiGroupId, granularity, type, sequence);
    const bool isFirst =
        !CDBCollectionTableInterface::isCollectionTableExists(indiGroupId, granularity, tableType, session);
    dao::CTransaction transaction(session);
    const auto made = type == TableType::MendReason
                          ? session.ExecAnySql_Impl(id("createCollectionTable__ExecSql"), {{"table", name}})
                          : createDataTable(name, indiGroupId, type, session);
    if (made.GetErrCode() != 0 && made.GetDBMSErrCode() != dao::CExecStatus::AlreadyExists) return made;
    auto done =
        enter(name, indiGroupId, granularity, tableType, session, isFirst ? MIN_VARDBDATE : refl::CDateTime::Now());
    if (done.GetErrCode() == 0) done = transaction.Commit();
    return done.GetErrCode() != 0 ? done : made;
}

u32 createBITSCollectionTable(u32 indiGroupId, int granularity, int tableType, int sequence,
                              dao::CSqlSession& session) {
    if (granularity != CLOCK_PERIOD) {
        LogProcess::Info("Granularity for BITS is 15 min only, CDBCollectionTableInterface::createBITSCollectionTable "
                         "DBEngine : CGrxDBConnPoolMgr");
        return rc::ClockPeriodOnly;
    }
    const auto status = makeTable(indiGroupId, granularity, tableType, sequence, session);
    if (status.GetErrCode() != 0) LogProcess::Info("DB operator fail: " + status.GetErrText());
    return codeOf(status);
}

// Tables that come with the one of a period.
std::vector<std::pair<int, TableType>> companions(int granularity) {
    using enum TableType;
    switch (granularity) {
    case 5: return {{15, Raw}};
    case 60:
    case 1440:
    case 43200: return {{granularity, Aggregated}, {granularity, Maximum}, {granularity, Minimum}};
    default: return {};
    }
}

} // namespace

namespace CDBCollectionTableInterface {

u32 getPMDataTableNames(dao::CSqlSession& session, u32 indiGroupId, int granularity, TableType type,
                        refl::CDateTime from, refl::CDateTime to, std::vector<DataTable>& tables) {
    std::vector<DataTable> found;
    const auto status = session.Select(id("getPMDataWithPool__WrapSql"),
                                       {{"nIndiGroupID", indiGroupId},
                                        {"nGranularity", granularity},
                                        {"enTableType", type},
                                        {"sqlseg_varStartTime", from},
                                        {"sqlseg_varEndTime", to}},
                                       found);
    tables.insert(tables.end(), found.begin(), found.end());
    return status.GetErrCode() == 0 && found.empty() ? rc::NoRows : codeOf(status);
}

u32 getCurrentTable(u32 indiGroupId, u32 granularity, std::string& table) {
    dao::CSqlSession session;
    std::vector<DataTable> tables;
    const refl::CDateTime last = OPEN_TABLE_END - std::chrono::seconds(1);
    const u32 code = getPMDataTableNames(session, indiGroupId, int(granularity), TableType::Raw, last, last, tables);
    if (code == rc::Ok) table = tables.back().name;
    return code;
}

bool isCollectionTableExists(u32 indiGroupId, int granularity, int tableType, dao::CSqlSession& session) {
    std::vector<DataTable> tables;
    return getPMDataTableNames(session, indiGroupId, granularity, TableType(tableType), MIN_VARDBDATE, MAX_VARDBDATE,
                               tables) == rc::Ok;
}

u32 createCollectionTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession& session,
                          bool mainTableOnly, const std::string& name, refl::CDateTime begin) {
    if (CBitsConfigInterface::getInstance()->getBITSType(indiGroupId) != 0)
        return createBITSCollectionTable(indiGroupId, granularity, tableType, sequence, session);
    const auto status = makeTable(indiGroupId, granularity, tableType, sequence, session);
    if (status.GetErrCode() != 0)
        return name.empty() ? codeOf(status)
                            : checkTableEntry(name, indiGroupId, granularity, tableType, session, begin);
    if (mainTableOnly) return rc::Ok;
    for (const auto& [period, type] : companions(granularity)) {
        const auto companion = makeTable(indiGroupId, period, int(type), sequence, session);
        if (companion.GetDBMSErrCode() == dao::CExecStatus::AlreadyExists)
            LogProcess::Info("Table is there!!");
        else if (companion.GetErrCode() != 0)
            return codeOf(companion);
    }
    return rc::Ok;
}

u32 createPeakTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession& session,
                    const std::string& name, refl::CDateTime begin) {
    if (granularity != 60 && granularity != 1440) return rc::Ok;
    const auto status = makeTable(indiGroupId, granularity, tableType, sequence, session);
    if (status.GetDBMSErrCode() == dao::CExecStatus::AlreadyExists) {
        LogProcess::Info("Table is there!!");
        return rc::Ok;
    }
    return status.GetErrCode() == 0 || name.empty()
               ? codeOf(status)
               : checkTableEntry(name, indiGroupId, granularity, tableType, session, begin);
}

void InitMendReasonTable() {
    dao::CSqlSession session;
    constexpr int type = int(TableType::MendReason);
    const std::string name = tableName(0, -1, TableType::MendReason, FIRST_TABLE);
    const refl::CDateTime now = refl::CDateTime::Now();
    if (IsTableExistsInDataDB(session, "PMS_MEND_REASON_", true) == rc::NoRows) {
        if (const u32 code = createCollectionTable(0, -1, type, FIRST_TABLE, session, true, name, now))
            LogProcess::Error(code, "Fail to init MeandReason table whern create mend reason table.");
    } else if (IsTableExistsInDataDB(session, name, false) == rc::Ok) {
        if (const u32 code = checkTableEntry(name, 0, -1, type, session, now))
            LogProcess::Error(code, "Fail to init MeandReason table when check mend reason in policy.");
    }
}

void dropTable(const std::string& table, dao::CSqlSession& session) {
    LogProcess::Info("dropTable called for table : " + table);
    if (CPMSCommonFunctions::dropTable(table, session) != 0)
        LogProcess::Debug("Droptable failed CDBCollectionTableInterface::dropTable() method");
}

} // namespace CDBCollectionTableInterface
