#pragma once

#include "data_store/queries/pm_rows.h"

enum class EnumLogicType : int { Or = 0, And = 1, OrWithCondition = 2 }; // how conditions combine
enum class EnPerfDataQueryType : int { Raw = 0, Sum, Average, Maximum, Minimum, Trend = 7, ActiveTrend = 8 };

// Values of a time range, added to the caller's lists: one row for each resource and collect time.
namespace ZARVO_API CDBCollectionTableInterface {

// Of one indicator group, from the database alone
extern "C" u32 getPMData(const std::list<std::string>& resIds, refl::CDateTime begin, refl::CDateTime end,
                         int indiGroupId, int granularity, EnumLogicType, const std::list<structIndiFormulaInfo>&,
                         PMRows&, dao::CSqlSession&, bool aggregated);
u32 getPMData(const std::list<long>& logicIds, refl::CDateTime begin, refl::CDateTime end, int indiGroupId,
              int granularity, EnumLogicType, const std::list<structIndiFormulaInfo>&, PMRows&, dao::CSqlSession&,
              bool aggregated);

// Of the groups that the indicators belong to, joined; from files where data are kept in them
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
