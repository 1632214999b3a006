#pragma once

#include "common/result_codes.h"
#include "data_store/store/data_rows.h"
#include <map>
#include <optional>
#include <span>
#include <vector>

// Stores collected data of an indicator group and period in the tables for their time.
class TableWriter {
public:
    TableWriter(u32 indiGroupId, u32 granularity) : m_indiGroupId(indiGroupId), m_granularity(int(granularity)) {}

    dao::CExecStatus prepare(std::span<const ReportPtr>); // finds the records' tables, and creates missing ones
    dao::CExecStatus write(std::span<const ReportPtr>);   // some or all of them; in one transaction

private:
    struct Table {
        DataTable place;
        std::optional<DataInsert> insert = {}; // created when records need it
    };
    Table& tableOf(const StructResourceData&);
    dao::CExecStatus findTables(TableType, dao::CSqlSession&);
    dao::CExecStatus open(Table&, TableType, dao::CSqlSession&);
    u32 getLogicIds(std::span<const ReportPtr>, std::vector<long>& logicIds) const;
    Result addResources(std::span<const ReportPtr>, const std::vector<long>& logicIds) const;

    const u32 m_indiGroupId;
    const int m_granularity;
    long m_resTypeId = 0;
    std::map<TableType, std::vector<Table>> m_tables; // oldest first
};
