#pragma once

#include "data_store/tables/data_tables.h"
#include <list>
#include <optional>
#include <string>
#include <vector>

struct structIndiFormulaInfo { // one requested indicator
    u32 indicatorId = 0;
    std::string columnName;                   // in the data tables: COLUMN_NAME of TDT_INDICATOR
    std::optional<std::string> thresholdText; // what a condition compares with
    u32 valueType = 0;                        // 2 and 3: a number with `precision` decimals; 6: a time
    u16 precision = 0;
    u32 compareOp = 6; // 0 =, 1 <, 2 >, 3 <=, 4 >=, 5 not equal, 6 no condition
    std::string extraText;
    u32 extraValue = 0;
};
struct structPMDataReport { // one row; extremes have two values for each indicator, the second its time
    std::string resId, resName;
    refl::CDateTime collectTime;
    long logicId = 0;
    std::string offsetText; // of clock groups
    u32 mergeCount = 0;     // rows in a running average
    std::vector<std::string> valueList;
};
using structPMMaxReport = structPMDataReport;
using structPMMinReport = structPMDataReport;
using PMRows = std::list<structPMDataReport>;

struct PMQuestion { // about one indicator group
    const std::list<long>& logicIds;
    refl::CDateTime begin, end; // both belong to it
    u32 indiGroupId = 0;
    int granularity = 0;
    std::vector<structIndiFormulaInfo> columns;
    std::vector<TableType> tables;
};
enum class Fold { None, Average, Sum, Maximum, Minimum }; // over the resources of one collect time

// The one reader of collected data, which every kind of question configures.
namespace CDBCollectionTableInterface {

// Looks up the tables and adds their rows, in the order of time; clock measurements by resource, time and offset. What
// aggregated data say of a resource and time, collected data do not say again.
// A column that a table lacks has no values there. rc::Failed: a column's name is none.
u32 readRows(dao::CSqlSession&, const PMQuestion&, Fold, PMRows& out);

// Its two halves. The select takes the parameters logicIds, begin and end; "": none of the tables exists.
u32 getPMDataWithPoolSql(dao::CSqlSession&, const PMQuestion&, const std::vector<DataTable>&, std::string& select);
void GetPMDataAddtoReport(dao::CCursorTable&, const PMQuestion&, Fold, PMRows& out);

// Puts the values of a group beside those of the others, from `firstColumn` on, where none stands yet. All rows get
// `columns` values.
void join(PMRows& all, PMRows&& group, std::size_t firstColumn, std::size_t columns);
bool holds(double value, u32 compareOp, double threshold);
// Conditions stand in the order of the values.
void keepMatching(PMRows&, const std::list<structIndiFormulaInfo>& conditions, int logicType);

} // namespace CDBCollectionTableInterface
