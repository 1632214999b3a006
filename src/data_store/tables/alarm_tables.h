#pragma once

#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <string>

// The table of threshold alarms in use, and how it is replaced: create the new table and its indexes; then, in one
// transaction, add it to the policy and move the open alarms. All steps can be repeated, for alarms that were still
// written to the old table. Nothing in the service starts this: it is for outside callers.
namespace CDBTCATableInterface {

u32 getActualTableForTCAlarm(dao::CSqlSession&, std::string& table); // the name is not changed if there is none in use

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
