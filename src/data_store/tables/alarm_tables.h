#pragma once

#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <string>

// The table of threshold alarms in use, and its change: make the new one and its indexes; then, in one transaction,
// enter it in the policy and move the open alarms. All of it can be repeated, for alarms that were on their way to the
// old one.
namespace CDBTCATableInterface {

u32 getActualTableForTCAlarm(dao::CSqlSession&, std::string& table); // leaves the name alone when none is in use

u32 getSizeofTCATable(dao::CSqlSession&, const std::string& table, u32& rows);
ZARVO_API u32 createTCATable(dao::CSqlSession&, const std::string& table);
u32 createIndexonTCATable(dao::CSqlSession&, const std::string& table);
u32 moveNotClearedTCAAlarm(dao::CSqlSession&, const std::string& oldTable, const std::string& newTable);
u32 updateTCAPartitionPolicyTable(dao::CSqlSession&, const std::string& oldTable, const std::string& newTable);
u32 dropTable(const std::string& table, dao::CSqlSession&);

// The open alarms of a resource for an indicator.
void IsActiveAlarm__ExecSql(dao::CCursorTable& alarms, u32 indicatorId, long logicId, const std::string& activeTable,
                            dao::CSqlSession&);

} // namespace CDBTCATableInterface
