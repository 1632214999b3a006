#pragma once

#include "common/report_records.h"
#include "data_store/tables/data_tables.h"
#include <map>
#include <span>
#include <vector>

// Writes collected data of one indicator group and period into the tables that hold their times. A record that is
// written again changes nothing, and a value that it lacks leaves the one that is there.
class TableWriter {
public:
    TableWriter(u32 indiGroupId, u32 granularity);
    ~TableWriter();

    dao::CExecStatus prepare(std::span<const ReportPtr>); // finds the records' tables, and makes those that are missing
    dao::CExecStatus write(std::span<const ReportPtr>);   // some or all of them: everything or nothing

private:
    struct Table;
    Table& tableOf(const StructResourceData&);
    dao::CExecStatus findTables(TableType, dao::CSqlSession&);
    dao::CExecStatus readColumns(Table&, TableType, dao::CSqlSession&);
    u32 getLogicIds(std::span<const ReportPtr>, std::vector<long>& logicIds) const;
    u32 addResources(std::span<const ReportPtr>, const std::vector<long>& logicIds) const;

    const u32 m_indiGroupId;
    const int m_granularity;
    long m_resTypeId = 0;
    std::map<TableType, std::vector<Table>> m_tables; // oldest first
};
