#pragma once

#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <string>
#include <vector>

// The tables of collected data: their names and columns, and which one covers a time. The policy table is read in every
// call, so changes by other processes take effect immediately. rc::NoConnection: may work later.

enum class TableType : int { Raw = 1, Peak, Aggregated, Maximum, Minimum, Negative, MendReason = 9, Alarm };
inline constexpr int FIRST_TABLE = 20000; // the first sequence number
struct DataTable {
    std::string name, database;
    refl::CDateTime begin, end;
};

const dao::CColumn* findColumn(const std::vector<dao::CColumn>&, const std::string& name); // ignores case; null: none

namespace ZARVO_API CDBCollectionTableInterface {

// Adds the tables that cover a part of the time, oldest first; rc::NoRows: there are none.
u32 getPMDataTableNames(dao::CSqlSession&, u32 indiGroupId, int granularity, TableType, refl::CDateTime from,
                        refl::CDateTime to, std::vector<DataTable>& tables);
// The raw table in use.
extern "C" u32 getCurrentTable(u32 indiGroupId, u32 granularity, std::string& table);

// Adds columns for indicators that are new in the group. `columns` contains those of the table, before and after.
Result addNewColumns(dao::CSqlSession&, u32 indiGroupId, TableType, const DataTable&,
                     std::vector<dao::CColumn>& columns);

bool isCollectionTableExists(u32 indiGroupId, int granularity, int tableType, dao::CSqlSession&);

// Creates a table and, for some periods, related ones. The first table of its kind covers any time; a later one
// replaces the one in use. An existing table is added to the policy as `name`, with `begin`.
Result createCollectionTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession&,
                             bool mainTableOnly, const std::string& name, refl::CDateTime begin);
Result createPeakTable(u32 indiGroupId, int granularity, int tableType, int sequence, dao::CSqlSession&,
                       const std::string& name, refl::CDateTime begin);
void InitMendReasonTable();
void dropTable(const std::string& table, dao::CSqlSession&);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::createCollectionTable;
using CDBCollectionTableInterface::createPeakTable;
using CDBCollectionTableInterface::getCurrentTable;
using CDBCollectionTableInterface::isCollectionTableExists;
