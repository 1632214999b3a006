#include "data_store/resources/lookups.h"
#include "data_store/query.h"
#include <cstdlib>

using enum Say;

namespace CDBCollectionTableInterface {

u32 getTDTNameByDeviceTypeID(u32 devTypeId, std::string& tdtName, dao::CSqlSession& session) {
    return query(session, "CDBCollectionTableInterfaceDAO::getTDTNameByDeviceTypeIDwithPool__WrapSql",
                 {{"ulDevTypeID", devTypeId}}, [&](std::string name) { tdtName = std::move(name); },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Error, "No rows read."}});
}

u32 getTDTNameByDeviceTypeIDList(const std::list<u16>& devTypeIds, dao::CSqlSession& session,
                                 std::map<u16, std::string>& names) {
    names.clear();
    return query(session, "CDBCollectionTableInterfaceDAO::getTDTNameByDeviceTypeIDList__WrapSql",
                 {{"zlstDevTypeID", devTypeIds}},
                 [&](u16 type, std::string name) { names.emplace(type, std::move(name)); },
                 {.failed = {rc::QueryFailed}});
}

u32 getIndiGroupAndIndiMap(const std::list<u32>& indiIds, std::map<u32, std::list<u32>>& byGroup,
                           dao::CSqlSession& session, std::list<u32>& indiGroupIds) {
    indiGroupIds.clear();
    std::map<u32, u32> groups; // by indicator
    const u32 code =
        query(session, "CDBCollectionTableInterfaceDAO::getIndiGroupAndIndiMap__WrapSql", {{"indicatorIds", indiIds}},
              [&](u32 group, u32 indicator) { groups.emplace(indicator, group); },
              {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Info, "No row read"}});
    for (const u32 indicator : indiIds) {
        const auto found = groups.find(indicator);
        if (found == groups.end()) continue;
        const auto [group, isNew] = byGroup.try_emplace(found->second);
        if (isNew) indiGroupIds.push_back(group->first);
        group->second.push_back(indicator);
    }
    return code;
}

u32 GetPMStaticData(std::list<qpfmpms::QAsnPMStaticData>& all) {
    return query("CDBCollectionTableInterfaceDAO::GetPMStaticData__WrapSql", {},
                 [&](u32 id, u32 group, std::string name, std::string unit, int location, std::string parameter,
                     std::string fbType) {
                     qpfmpms::QAsnPMStaticData& one = all.emplace_back();
                     one.indicatorID = id;
                     one.indicatorGroupID = group;
                     one.indicatorName = std::move(name);
                     one.unit = std::move(unit);
                     one.pmLocation = location;
                     one.pmParameter = std::move(parameter);
                     one.fbType = fbType.size() > 3 ? std::atoi(fbType.c_str() + 3) : 0; // after three letters
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 getTemplateIdBasedOnResID(const StInstResIDInfo& key, long& templateId) {
    templateId = -1;
    return query("CDBCollectionTableInterfaceDAO::getTemplateIdBasedOnResID__WrapSql", {{"key", key}},
                 [&](long id) { templateId = id; },
                 {.failed = {rc::StatementFailed, Error},
                  .empty = {rc::Failed, Error, "No template for resource id " + key.strResID}});
}

void loadResIdToTemplateIdMapFromDB(std::map<StInstResIDInfo, long>& templateIds) {
    query("CDBCollectionTableInterfaceDAO::loadResIdToTemplateIdMapFromDB__WrapSql", {},
          [&](std::string resId, long resTypeId, int granularity, long templateId, long indiGroupId) {
              templateIds.emplace(StInstResIDInfo{std::move(resId), resTypeId, granularity, indiGroupId}, templateId);
          },
          {.failed = {rc::StatementFailed, Error},
           .empty = {rc::Ok, Warn, "No Template ID info found in PMS-Monitor-Instance table"}});
}

} // namespace CDBCollectionTableInterface

namespace CDBUtility {

u32 getResIdListByLogicIds(const std::list<long>& logicIds, std::list<std::string>& resIds) {
    if (logicIds.empty()) {
        LogProcess::Info("CDBUtility::getResIdListByLogicIds, LogicId list is empty.");
        return rc::Ok;
    }
    return query("CDBUtilityDAO::getResIdListByLogicIds__WrapSql_2", {{"logicIds", logicIds}},
                 [&](std::string resId) { resIds.push_back(std::move(resId)); }, {.failed = {rc::QueryFailed}});
}

u32 getDeviceIdsandResourceIdMap(const std::list<std::string>& resIds,
                                 std::map<u32, std::list<std::string>>& byDevice) {
    return query("CDBUtilityDAO::getDeviceIdsandResourceIdMap__WrapSql", {{"resIds", resIds}},
                 [&](std::string resId, u32 device) { byDevice[device].push_back(std::move(resId)); },
                 {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Error, "No rows read."}});
}

} // namespace CDBUtility
