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

// Writes records into one data table, with the columns that it has. A row that is there takes the new values and keeps
// those that the record lacks.
class DataInsert {
public:
    DataInsert(const DataTable&, const std::vector<dao::CColumn>& columns);
    dao::CExecStatus run(std::span<const DataRow>, dao::CSqlSession&) const;

    struct Column { // and what a record has for it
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
