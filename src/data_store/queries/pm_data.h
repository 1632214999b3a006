#pragma once

#include "data_store/queries/pm_rows.h"

enum class EnumLogicType : int { Or = 0, And = 1, OrWithCondition = 2 }; // how conditions are combined
enum class EnPerfDataQueryType : int { Raw = 0, Sum, Average, Maximum, Minimum, Trend = 7, ActiveTrend = 8 };

// Returns the values of a time range in the caller's lists, with a row for each resource and collect time.
namespace ZARVO_API CDBCollectionTableInterface {

// For one indicator group, always from the database
extern "C" u32 getPMData(const std::list<std::string>& resIds, refl::CDateTime begin, refl::CDateTime end,
                         int indiGroupId, int granularity, EnumLogicType, const std::list<structIndiFormulaInfo>&,
                         PMRows&, dao::CSqlSession&, bool aggregated);
u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int indiGroupId,
              int granularity, EnumLogicType, const std::list<structIndiFormulaInfo>&, PMRows&, dao::CSqlSession&,
              bool aggregated);

// For all groups of the indicators, joined; from files if data is stored there
u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType, const std::list<structIndiFormulaInfo>&, PMRows&, bool aggregated, EnPerfDataQueryType);
u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType, const std::list<structIndiFormulaInfo>&, PMRows&, PMRows& maxima, PMRows& minima,
              bool aggregated);

u32 getTrendTmplIDList(int resTypeId, std::list<int>& templateIds); // for outside callers

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::getPMData;

inline void freeDataReportBuffer(PMRows& rows) { rows.clear(); }
inline void freeDataReportMaxBuffer(PMRows& rows) { rows.clear(); }
inline void freeDataReportMinBuffer(PMRows& rows) { rows.clear(); }
