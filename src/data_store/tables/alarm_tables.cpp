/*
 * Runs the statements with which threshold alarm tables are found, measured, created, filled,
 * registered and dropped. Each function does one step on the caller's session and keeps nothing
 * between calls, so the caller is responsible for the order and for passing the same table names
 * throughout. Most steps report a result code; the search for open alarms fills a cursor table
 * instead.
 */
#include "data_store/tables/alarm_tables.h"
#include "common/constants.h"
#include "data_store/query.h"
#include "data_store/tables/data_tables.h"
#include "pm_common/database.h"

namespace CDBTCATableInterface {

// The name is set only when a row arrives. A caller that has to notice that no table is in use
// should pass an empty string and test it afterwards.
u32 getActualTableForTCAlarm(dao::CSqlSession& session, std::string& table) {
    return query(session, "CDBTCATableInterfaceDAO::getActualTableForTCAlarm__WrapSql",
                 {{"type", TableType::Alarm}, {"open", OPEN_TABLE_END}},
                 [&](std::string name) { table = std::move(name); }, {.failed = {rc::StatementFailed, Say::Error}});
}

// The count, too, is set only from a row, so after an error rows still holds what the caller put
// there.
u32 getSizeofTCATable(dao::CSqlSession& session, const std::string& table, u32& rows) {
    return query(session, "CDBTCATableInterfaceDAO::getSizeofTCATable__ExecSql", {{"table", table}},
                 [&](u32 count) { rows = count; }, {.failed = {rc::StatementFailed, Say::Error}});
}

Result createTCATable(dao::CSqlSession& session, const std::string& table) {
    return codeOfWrite(
        session.ExecAnySql_Impl("CDBTCATableInterfaceDAO::createTCATable__ExecSql", {dao::CParam(table)}));
}

// The table has to exist, so this follows createTCATable().
Result createIndexonTCATable(dao::CSqlSession& session, const std::string& table) {
    return codeOfWrite(
        session.ExecAnySql_Impl("CDBTCATableInterfaceDAO::createIndexonTCATable__ExecSql", {dao::CParam(table)}));
}

Result moveNotClearedTCAAlarm(dao::CSqlSession& session, const std::string& oldTable, const std::string& newTable) {
    // With the same name twice there is nothing to move, and the statement would read and write
    // one table.
    if (oldTable == newTable) return rc::Ok;
    return codeOfWrite(session.ExecAnySql_Impl("CDBTCATableInterfaceDAO::moveNotClearedTCAAlarm__ExecSql",
                                               {{"old", oldTable}, {"new", newTable}}));
}

Result updateTCAPartitionPolicyTable(dao::CSqlSession& session, const std::string& oldTable,
                                     const std::string& newTable) {
    // Both statements share these parameters, so they get the same instant as the current time.
    // Separate calls of Now() could differ. The open end is the value by which
    // getActualTableForTCAlarm() searches, so both places must use the same constant.
    const refl::CGnlClass params{{"old", oldTable},
                                 {"new", newTable},
                                 {"type", TableType::Alarm},
                                 {"now", refl::CDateTime::Now()},
                                 {"open", OPEN_TABLE_END}};
    // The update and the insert take effect together. If either fails, the function returns before
    // Commit(), and the policy is not left with only one of the two changes.
    dao::CTransaction transaction(session);
    if (const u32 code = codeOfWrite(
            session.Update("CDBTCATableInterfaceDAO::updateTCAPartitionPolicyTable__WrapSql", params), rc::QueryFailed))
        return code;
    if (const u32 code =
            codeOfWrite(session.Insert("CDBTCATableInterfaceDAO::updateTCAPartitionPolicyTable__WrapSql_2", params)))
        return code;
    return codeOfWrite(transaction.Commit());
}

Result dropTable(const std::string& table, dao::CSqlSession& session) {
    // The database name is added here, so the caller passes the bare table name. Whatever the
    // cause of a failure, the result is QueryFailed.
    return CPMSCommonFunctions::dropTable("PMDataDB." + table, session) == 0 ? rc::Ok : rc::QueryFailed;
}

// The three conditions select by table, resource and indicator. The matching rows are handed over
// in alarms, as there is no return value.
void IsActiveAlarm__ExecSql(dao::CCursorTable& alarms, u32 indicatorId, long logicId, const std::string& activeTable,
                            dao::CSqlSession& session) {
    session.Select("CDBTCATableInterfaceDAO::IsActiveAlarm__ExecSql",
                   {{"strActiveTable", activeTable}, {"lResLogicID", logicId}, {"ulIndicator", indicatorId}}, alarms);
}

} // namespace CDBTCATableInterface
