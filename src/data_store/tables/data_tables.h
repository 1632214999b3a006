#pragma once

#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <string>
#include <vector>

// The tables of collected data: their names, what they are made of, and which one holds a time. The policy table is
// read for each call, so a change made by another process is seen at once. rc::NoConnection: may work later.

enum class TableType : int { Raw = 1, Peak, Aggregated, Maximum, Minimum, Negative, MendReason = 9, Alarm };
inline constexpr int FIRST_TABLE = 20000; // sequence number
struct DataTable {
    std::string name, database;
    refl::CDateTime begin, end;
};

namespace ZARVO_API CDBCollectionTableInterface {

// Adds those that hold a part of the time, oldest first; rc::NoRows: there is none.
u32 getPMDataTableNames(dao::CSqlSession&, u32 indiGroupId, int granularity, TableType, refl::CDateTime from,
                        refl::CDateTime to, std::vector<DataTable>& tables);
// The raw table in use.
extern "C" u32 getCurrentTable(u32 indiGroupId, u32 granularity, std::string& table);

// For indicators that the group has got since the table was made. `columns` are those of the table, before and after.
Result addNewColumns(dao::CSqlSession&, u32 indiGroupId, TableType, const DataTable&,
                     std::vector<dao::CColumn>& columns);

bool isCollectionTableExists(u32 indiGroupId, int granularity, int tableType, dao::CSqlSession&);

// Makes a table, and for some periods those that go with it. The first of its kind holds any time; a later one takes
// over from the one in use. A table that is there already is entered under `name`, from `begin` on.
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
