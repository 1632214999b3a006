#pragma once

#include "common/report_records.h"
#include "data_store/tables/data_tables.h"
#include <span>
#include <string>
#include <vector>

struct DataRow {
    long logicId;
    const StructResourceData* record;
};

// Writes records to a data table, with the columns that it has. Existing rows are updated, but keep values that are
// missing in the record.
class DataInsert {
public:
    DataInsert(const DataTable&, const std::vector<dao::CColumn>& columns);
    dao::CExecStatus run(std::span<const DataRow>, dao::CSqlSession&) const;

    struct Column { // and the source of its value in a record
        enum Source { LogicId, Device, Time, NeTime, MendReason, Offset, Value, ValueTime } source;
        std::string name;
        u32 indicatorId = 0;
        refl::CValue (*convert)(const std::string&) = nullptr;

        bool isKey() const { return source == LogicId || source == Time || source == Offset; }
    };

private:
    std::string m_table, m_statement;
    std::vector<Column> m_columns;
};
