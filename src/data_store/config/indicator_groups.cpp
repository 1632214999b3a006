#include "data_store/config/indicator_groups.h"
#include "data_store/query.h"

namespace CDBStaticInfoInterfaceMgr {

u32 getIndiGroupInfoByIndiGroupID(u32 indiGroupId, StIndicatorGroupInfo& group) {
    return query(
        "CDBStaticInfoInterfaceMgrDAO::getIndiGroupInfoByIndiGroupID__WrapSql", {{"nIndiGroupID", indiGroupId}},
        [&](u32 id, std::string name, std::string description, int type, bool isIndexedByPeriod, bool setPeriod) {
            group.ulGroupID = id;
            group.strGroupText1 = std::move(name);
            group.strGroupText3 = std::move(description);
            group.nIndiGroupType = type;
            group.bHistoryBase = isIndexedByPeriod;
            group.bSetPeriod |= setPeriod;
        },
        {.failed = {rc::StatementFailed}, .empty = {rc::NoRows}});
}

} // namespace CDBStaticInfoInterfaceMgr
