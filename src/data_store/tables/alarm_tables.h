#pragma once

#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <string>

// The table of threshold alarms in use, and its change: make the new one and its indexes; then, in one transaction,
// enter it in the policy and move the open alarms. All of it can be repeated, for alarms that were on their way to the
// old one. Nothing in the service begins such a change: it is for outside callers.
namespace CDBTCATableInterface {

u32 getActualTableForTCAlarm(dao::CSqlSession&, std::string& table); // leaves the name alone when none is in use

u32 getSizeofTCATable(dao::CSqlSession&, const std::string& table, u32& rows);
ZARVO_API Result createTCATable(dao::CSqlSession&, const std::string& table);
Result createIndexonTCATable(dao::CSqlSession&, const std::string& table);
Result moveNotClearedTCAAlarm(dao::CSqlSession&, const std::string& oldTable, const std::string& newTable);
Result updateTCAPartitionPolicyTable(dao::CSqlSession&, const std::string& oldTable, const std::string& newTable);
Result dropTable(const std::string& table, dao::CSqlSession&);

// The open alarms of a resource for an indicator.
void IsActiveAlarm__ExecSql(dao::CCursorTable& alarms, u32 indicatorId, long logicId, const std::string& activeTable,
                            dao::CSqlSession&);

} // namespace CDBTCATableInterface
