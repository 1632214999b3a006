#include "data_store/config/indicators.h"
#include "data_store/query.h"

namespace CDBStaticInfoInterfaceMgr {

u32 getIndiListByIndiGroupID(u32 indiGroupId, std::list<StructIndicatorInfo>& indicators, int supportType) {
    const std::string text = "Fail to get indi list by indiGrpID - " + std::to_string(indiGroupId);
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiListByIndiGroupID__WrapSqlExt",
                 {{"ulIndiGroupID", indiGroupId}, {"nSupportType", supportType}},
                 [&](u32 id, std::string name, std::string unit, int valueType, int precision, int attr) {
                     StructIndicatorInfo& indicator = indicators.emplace_back();
                     indicator.ulIndicatorID = id;
                     indicator.strIndiName = std::move(name);
                     indicator.strUnit = std::move(unit);
                     indicator.nValueType = valueType;
                     indicator.usPrecision = u16(std::max(precision, 0));
                     indicator.nAttr = attr;
                 },
                 {.failed = {rc::StatementFailed, Say::Error, text}, .empty = {rc::NoRows, Say::Error, text}});
}

} // namespace CDBStaticInfoInterfaceMgr
