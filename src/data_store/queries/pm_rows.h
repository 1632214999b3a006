#pragma once

#include "data_store/tables/data_tables.h"
#include <list>
#include <optional>
#include <string>
#include <vector>

struct structIndiFormulaInfo { // a requested indicator
    u32 indicatorId = 0;
    std::string columnName;                   // column in the data tables: COLUMN_NAME of TDT_INDICATOR
    std::optional<std::string> thresholdText; // the value for the condition
    u32 valueType = 0;                        // 2 and 3: a number with `precision` decimals; 6: a time
    u16 precision = 0;
    u32 compareOp = 6; // 0 =, 1 <, 2 >, 3 <=, 4 >=, 5 not equal, 6 no condition
    std::string extraText;
    u32 extraValue = 0;
};
struct structPMDataReport { // a row; maxima and minima have two values for each indicator, the second one is its time
    std::string resId, resName; // only from data files; rows from the database have only the logicId
    refl::CDateTime collectTime;
    long logicId = 0;
    std::string offsetText; // only for clock groups
    u32 mergeCount = 0;     // number of rows in an average
    std::vector<std::string> valueList;
};
using structPMMaxReport = structPMDataReport;
using structPMMinReport = structPMDataReport;
using PMRows = std::list<structPMDataReport>;

struct PMQuestion { // a query on one indicator group
    const std::list<long>& logicIds;
    refl::CDateTime begin, end; // both are included
    u32 indiGroupId = 0;
    int granularity = 0;
    std::vector<structIndiFormulaInfo> columns;
    std::vector<TableType> tables;
};
enum class Fold { None, Average, Sum, Maximum, Minimum }; // combines all resources with the same collect time

// Reads collected data, for all kinds of queries.
namespace CDBCollectionTableInterface {

// Looks up the tables and appends their rows, sorted by time; clock measurements are sorted by resource, time and
// offset. If there is aggregated data for a resource and time, collected data is ignored.
// If a column is missing in a table, its values are missing. rc::Failed: the name of a column is invalid.
u32 readRows(dao::CSqlSession&, const PMQuestion&, Fold, PMRows& out);

// The two steps of readRows. The select has the parameters logicIds, begin and end; "": none of the tables exists.
u32 getPMDataWithPoolSql(dao::CSqlSession&, const PMQuestion&, const std::vector<DataTable>&, std::string& select);
void GetPMDataAddtoReport(dao::CCursorTable&, const PMQuestion&, Fold, PMRows& out);

// Adds the values of a group to the rows of the others, beginning at `firstColumn`, unless there are values already.
// All rows get `columns` values.
void join(PMRows& all, PMRows&& group, std::size_t firstColumn, std::size_t columns);
bool holds(double value, u32 compareOp, double threshold);
// The conditions are in the order of the values.
void keepMatching(PMRows&, const std::list<structIndiFormulaInfo>& conditions, int logicType);

} // namespace CDBCollectionTableInterface
