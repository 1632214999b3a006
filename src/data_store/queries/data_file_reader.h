#pragma once

#include "data_store/queries/pm_data.h"

// Queries on several groups, if collected data is stored in files.
namespace CFlatFileDataMgrInterFace {

u32 getPMData(const std::list<std::string>& resIds, refl::CDateTime begin, refl::CDateTime end, int granularity,
              EnumLogicType, const std::list<structIndiFormulaInfo>&, PMRows&);

} // namespace CFlatFileDataMgrInterFace
