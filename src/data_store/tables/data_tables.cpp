/*
 * Creates the tables that hold collected data and maintains the policy, which records the time
 * that each table covers. A DataTableKey supplies both the name of a table and the parameters of
 * its statements, and makeTable is the common path that creates the table and enters it in the
 * policy in one transaction. Lookups by time read the policy, while IsTableExistsInDataDB asks the
 * data database. A table that already exists comes back from makeTable as AlreadyExists, and the
 * callers decide what that means for them.
 */
#include "data_store/tables/data_tables.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "data_store/query.h"
#include "dbgate/outage_watch.h"
#include "pm_common/capabilities.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include <algorithm>
#include <cstdlib>
#include <strings.h>
#include <utility>

namespace {

constexpr int CLOCK_PERIOD = 15; // in minutes; clock measurements have no other period

struct DataTableKey { // the four numbers that identify a table
    u32 ulIndiGroupID = 0;
    int nGranularity = 0, nTableType = 0, nTabSeqNum = FIRST_TABLE;

    TableType type() const { return TableType(nTableType); }
    // Group 5 with period 15, type Raw and the first sequence number gives PMS_5_15_R_20000. The
    // type is an index into kinds, so it must not exceed Negative (6); makeTable checks this
    // before it uses the name. MendReason (9) is outside the array and returns earlier.
    std::string name() const {
        static constexpr const char* kinds[] = {"", "_R_", "_PEAK_", "_A_", "_MAX_", "_MIN_", "_N_"};
        const std::string sequence = std::to_string(nTabSeqNum);
        if (type() == TableType::MendReason) return "PMS_MEND_REASON_" + sequence;
        return "PMS_" + std::to_string(ulIndiGroupID) + "_" + std::to_string(std::abs(long{nGranularity})) +
               kinds[nTableType] + sequence;
    }
};
// The name is PMS_MEND_REASON_20000; the group and the period of -1 don't appear in it.
constexpr DataTableKey MEND_REASONS{0, -1, int(TableType::MendReason)};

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

// Returns a column for each indicator of the group. Extremes have a second one for their time.
dao::CExecStatus columnsOf(const DataTableKey& table, dao::CSqlSession& session, std::vector<dao::CColumn>& columns) {
    const bool isExtreme = table.type() == TableType::Maximum || table.type() == TableType::Minimum;
    dao::CCursorTable rows;
    const auto status =
        session.Select("CDBCollectionTableInterfaceDAO::createCollectionTable__WrapSql", {{"table", table}}, rows);
    while (rows.FetchNextRow()) {
        std::string name;
        int valueType = 0;
        rows >> name >> valueType;
        // createDataTable puts the names into its statement as SQL text, so a name that IsName
        // rejects is left out.
        if (!dao::IsName(name)) continue;
        columns.push_back({name, sqlType(valueType)});
        if (isExtreme) columns.push_back({name + "_T", "TIMESTAMP"});
    }
    // A successful query without a usable column becomes a failure, so that no table is created
    // with only its fixed columns.
    if (status.GetErrCode() != 0 || !columns.empty()) return status;
    return {dao::CExecStatus::Failed, dao::CExecStatus::Other, "an indicator group without indicators"};
}

// Reads the columns, creates the table and then its index. The first failure skips the remaining
// steps and is returned, which is how AlreadyExists reaches makeTable.
dao::CExecStatus createDataTable(const DataTableKey& table, dao::CSqlSession& session) {
    std::string definitions, fourth = "NE_COLLECT_TIME TIMESTAMP", key = "LOGIC_ID, COLLECT_TIME";
    // These tables have an offset in place of NE_COLLECT_TIME. It is part of the key, so the same
    // LOGIC_ID and COLLECT_TIME can occur with several offsets. The quotes are there because
    // OFFSET is an SQL keyword.
    if (CBitsConfigInterface::getInstance()->isCreateBITSTable(table.ulIndiGroupID)) {
        fourth = "\"offset\" DOUBLE PRECISION NOT NULL";
        key += ", \"offset\"";
    }
    std::vector<dao::CColumn> columns;
    auto status = columnsOf(table, session, columns);
    for (const auto& [name, type] : columns) definitions += (definitions.empty() ? "" : ", ") + name + " " + type;
    if (status.GetErrCode() == 0)
        status = session.ExecAnySql_Impl("CDBCollectionTableInterfaceDAO::createCollectionTable__ExecSql_2",
                                         {{"name", table.name()},
                                          {"fourth", dao::SqlText{fourth}},
                                          {"columns", dao::SqlText{definitions}},
                                          {"key", dao::SqlText{key}}});
    if (status.GetErrCode() == 0)
        status = session.ExecAnySql_Impl("CDBCollectionTableInterfaceDAO::createCollectionTable__ExecSql_2_index",
                                         {{"name", table.name()}});
    return status;
}

// Adds a table to the policy, unless it is already there. The previous table ends where this one begins.
dao::CExecStatus enter(const DataTableKey& table, const std::string& name, refl::CDateTime begin,
                       dao::CSqlSession& session) {
    const auto status = session.Insert("CDBCollectionTableInterfaceDAO::checkTableEntry__WrapSql_3",
                                       {{"table", table}, {"name", name}, {"begin", begin}, {"open", OPEN_TABLE_END}});
    if (status.GetErrCode() == 0 && status.GetRowsDone() == 0) LogProcess::Info("Table exists alreay");
    return status;
}

// Returns a code, not a bool: rc::Ok, which is zero, means that the table exists, and rc::NoRows
// that it doesn't. With isPattern, the name may be anywhere within a table name.
u32 IsTableExistsInDataDB(dao::CSqlSession& session, const std::string& name, bool isPattern) {
    return query(session, "CDBCollectionTableInterfaceDAO::IsTableExistsInDataDB__WrapSql",
                 {{"name", isPattern ? "%" + name + "%" : name}}, [](std::string) {},
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Info, "Table not found " + name}});
}

u32 checkTableEntry(const DataTableKey& table, const std::string& name, refl::CDateTime begin,
                    dao::CSqlSession& session) {
    // The policy must not get an entry for a table that the data database lacks, so this is
    // checked first.
    if (const u32 code = IsTableExistsInDataDB(session, name, false); code != rc::Ok)
        return failure(code, "Can not get " + name + " from dataDB.");
    return enter(table, name, begin, session).GetErrCode() == 0 ? rc::Ok : rc::QueryFailed;
}

// Creates the table and its entry in the policy. If the table already exists, this fails with AlreadyExists, but adds
// the missing entry: the two databases are two files, and after a power failure one of them may be incomplete.
dao::CExecStatus makeTable(const DataTableKey& table, dao::CSqlSession& session) {
    if (table.type() != TableType::MendReason && (table.type() < TableType::Raw || table.type() > TableType::Negative))
        return {dao::CExecStatus::Failed, dao::CExecStatus::Other, "no such table type"};
    dao::CTransaction transaction(session);
    // This has to be read before enter adds the entry for this table, or it would find that entry.
    // The first table begins at MIN_VARDBDATE and so covers old data too; a later one begins now.
    const bool isFirst = !isCollectionTableExists(table.ulIndiGroupID, table.nGranularity, table.nTableType, session);
    const auto made = table.type() != TableType::MendReason
                          ? createDataTable(table, session)
                          : session.ExecAnySql_Impl("CDBCollectionTableInterfaceDAO::createCollectionTable__ExecSql",
                                                    {{"name", table.name()}});
    // AlreadyExists goes on to enter, because the entry may be missing. The function still returns
    // `made` at the end, so callers see AlreadyExists although the transaction was committed.
    // Other failures return here without a commit.
    if (made.GetErrCode() != 0 && made.GetDBMSErrCode() != dao::CExecStatus::AlreadyExists) return made;
    auto done = enter(table, table.name(), isFirst ? MIN_VARDBDATE : refl::CDateTime::Now(), session);
    if (done.GetErrCode() == 0) done = transaction.Commit();
    return done.GetErrCode() != 0 ? done : made;
}

Result createBITSCollectionTable(const DataTableKey& table, dao::CSqlSession& session) {
    if (table.nGranularity != CLOCK_PERIOD) {
        LogProcess::Info("Granularity for BITS is 15 min only, CDBCollectionTableInterface::createBITSCollectionTable "
                         "DBEngine : CGrxDBConnPoolMgr");
        return rc::ClockPeriodOnly;
    }
    const auto status = makeTable(table, session);
    if (status.GetErrCode() != 0) LogProcess::Info("DB operator fail, SQL: " + status.GetErrText());
    return codeOf(status);
}

// The tables that are created together with the one for a period.
std::vector<std::pair<int, TableType>> companions(int granularity) {
    using enum TableType;
    // A 5-minute table brings the raw table for 15 minutes with it. For an hour (60), a day (1440)
    // and 30 days (43200), the period stays the same and only the table type differs. Other
    // periods, such as 15, have no companions.
    switch (granularity) {
    case 5: return {{15, Raw}};
    case 60:
    case 1440:
    case 43200: return {{granularity, Aggregated}, {granularity, Maximum}, {granularity, Minimum}};
    default: return {};
    }
}

} // namespace

// The pointer leads into the vector that was passed in and is valid only until that vector
// changes.
const dao::CColumn* findColumn(const std::vector<dao::CColumn>& columns, const std::string& name) {
    const auto found = std::ranges::find_if(
        columns, [&](const dao::CColumn& column) { return ::strcasecmp(column.name.c_str(), name.c_str()) == 0; });
    return found == columns.end() ? nullptr : &*found;
}

namespace CDBCollectionTableInterface {

u32 getPMDataTableNames(dao::CSqlSession& session, u32 indiGroupId, int granularity, TableType type,
                        refl::CDateTime from, refl::CDateTime to, std::vector<DataTable>& tables) {
    // A separate vector shows whether this call found something, because `tables` may already
    // contain entries of the caller.
    std::vector<DataTable> found;
    const auto status = session.Select("CDBCollectionTableInterfaceDAO::getPMDataWithPool__WrapSql",
                                       {{"nIndiGroupID", indiGroupId},
                                        {"nGranularity", granularity},
                                        {"enTableType", type},
                                        {"sqlseg_varStartTime", from},
                                        {"sqlseg_varEndTime", to}},
                                       found);
    tables.insert(tables.end(), found.begin(), found.end());
    return status.GetErrCode() == 0 && found.empty() ? rc::NoRows : codeOf(status);
}

Result addNewColumns(dao::CSqlSession& session, u32 indiGroupId, TableType type, const DataTable& table,
                     std::vector<dao::CColumn>& columns) {
    const std::string name = table.database + "." + table.name;
    std::vector<dao::CColumn> wanted;
    const u32 code = codeOf(columnsOf({.ulIndiGroupID = indiGroupId, .nTableType = int(type)}, session, wanted));
    // What remains is missing in the table: if it has A and B and the group has A, B and C, only C
    // is added. For extremes, C and C_T are checked separately.
    std::erase_if(wanted, [&](const dao::CColumn& column) { return findColumn(columns, column.name) != nullptr; });
    for (const dao::CColumn& column : wanted) {
        const auto status =
            session.ExecAnySql_Impl("CDBCollectionTableInterfaceDAO::createCollectionTable__ExecSql_2_column",
                                    {{"table", name}, {"column", column.name}, {"type", dao::SqlText{column.type}}});
        LogProcess::Info("New column " + column.name + " of " + name + " " + status.GetErrText());
        // Without a connection the remaining columns would fail too. Other failures are only
        // logged, and the columns that are read back below show what the table really has.
        if (codeOf(status) == rc::NoConnection) return rc::NoConnection;
    }
    if (!wanted.empty()) columns = dao::TableColumns(session, name); // another writer may have created it
    return columns.empty() ? rc::NoConnection : code;
}

u32 getCurrentTable(u32 indiGroupId, u32 granularity, std::string& table) {
    dao::CSqlSession session;
    std::vector<DataTable> tables;
    // The table in use has an open end, so it still covers the second before OPEN_TABLE_END. With
    // that instant as both ends of the range, tables that ended earlier are left out.
    const refl::CDateTime last = OPEN_TABLE_END - std::chrono::seconds(1);
    const u32 code = getPMDataTableNames(session, indiGroupId, int(granularity), TableType::Raw, last, last, tables);
    if (code == rc::Ok) table = tables.back().name;
    return code;
}

// Asks the policy, not the data database. A failed query also gives false.
bool isCollectionTableExists(u32 indiGroupId, int granularity, int tableType, dao::CSqlSession& session) {
    std::vector<DataTable> tables;
    return getPMDataTableNames(session, indiGroupId, granularity, TableType(tableType), MIN_VARDBDATE, MAX_VARDBDATE,
                               tables) == rc::Ok;
}

Result createCollectionTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession& session,
                             bool mainTableOnly, const std::string& name, refl::CDateTime begin) {
    const DataTableKey table{indiGroupId, granularity, tableType, sequence};
    // This must exist before the lookup below to notice an outage during it. Otherwise a failed
    // lookup could pass for type 0, which means a group that isn't for clocks.
    const dao::OutageWatch watch;
    if (CBitsConfigInterface::getInstance()->getBITSType(indiGroupId) != 0)
        return createBITSCollectionTable(table, session);
    if (watch.sawOutage()) return rc::NoConnection; // it could be a table for clocks
    // If a name is given, a failure leads to a check for an existing table of that name, which is
    // then entered with `begin`. In both cases the function ends here and creates no companions.
    if (const auto status = makeTable(table, session); status.GetErrCode() != 0)
        return name.empty() ? codeOf(status) : checkTableEntry(table, name, begin, session);
    if (mainTableOnly) return rc::Ok;
    // For group 5, period 60 and sequence 20000, this adds PMS_5_60_A_20000, PMS_5_60_MAX_20000
    // and PMS_5_60_MIN_20000. Each has its own transaction, so a failure doesn't undo the tables
    // made before it.
    for (const auto& [period, type] : companions(granularity)) {
        const auto status = makeTable({indiGroupId, period, int(type), sequence}, session);
        if (status.GetDBMSErrCode() == dao::CExecStatus::AlreadyExists)
            LogProcess::Info("Table is there!!");
        else if (status.GetErrCode() != 0)
            return codeOf(status);
    }
    return rc::Ok;
}

Result createPeakTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession& session,
                       const std::string& name, refl::CDateTime begin) {
    // Only an hour and a day have peak tables. Other periods succeed without one, so callers
    // needn't check the period.
    if (granularity != 60 && granularity != 1440) return rc::Ok;
    const DataTableKey table{indiGroupId, granularity, tableType, sequence};
    const auto status = makeTable(table, session);
    // Unlike in createCollectionTable, an existing main table is a success here, with or without a
    // name. makeTable has already added its policy entry if that was missing.
    if (status.GetDBMSErrCode() == dao::CExecStatus::AlreadyExists) {
        LogProcess::Info("Table is there!!");
        return rc::Ok;
    }
    return status.GetErrCode() == 0 || name.empty() ? codeOf(status) : checkTableEntry(table, name, begin, session);
}

// Creates the first table only if there is no mend reason table of any sequence. If the first one
// exists, a missing policy entry is added instead; if only a later one exists, nothing is done.
// Errors are only logged.
void InitMendReasonTable() {
    dao::CSqlSession session;
    const std::string name = MEND_REASONS.name();
    if (IsTableExistsInDataDB(session, "PMS_MEND_REASON_", true) == rc::NoRows) {
        if (const u32 code = codeOf(makeTable(MEND_REASONS, session)))
            LogProcess::Error(code, "Fail to init MeandReason table whern create mend reason table.");
    } else if (IsTableExistsInDataDB(session, name, false) == rc::Ok) {
        if (const u32 code = checkTableEntry(MEND_REASONS, name, refl::CDateTime::Now(), session))
            LogProcess::Error(code, "Fail to init MeandReason table when check mend reason in policy.");
    }
}

void dropTable(const std::string& table, dao::CSqlSession& session) {
    LogProcess::Info("dropTable called for table : " + table);
    // The qualified name is needed, because a plain dropTable would call this function again.
    if (CPMSCommonFunctions::dropTable(table, session) != 0)
        LogProcess::Debug("Droptable failed CDBCollectionTableInterface::dropTable() method");
}

} // namespace CDBCollectionTableInterface
