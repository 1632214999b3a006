#include "collect_core/indicators/device_indicators.h"

#include "data_store/query.h"
#include "pm_common/loaded.h"
#include "pm_common/version_matching.h"

#include <map>
#include <unordered_map>

using enum Say;

namespace CDBConfigReaderInterface {
namespace {

struct DefinitionRow {
    std::string VERSION_IDS, OS_VERSION, FORMULA, TCA_VALUE_OID_1, TCA_VALUE_OID_2, TCA_ROW_OID_1, TCA_ROW_OID_2;
    u32 INDICATOR_ID = 0;
    int PRIORITY = 0, PROTOCOL = 0;
};

void takeUnlessEmpty(std::string& to, const std::string& from) {
    if (!from.empty()) to = from;
}

} // namespace

u32 fillDevIndicator(std::vector<StructIndicatorInfo>& indicators, const _stDevVersion& device) {
    if (indicators.empty()) {
        LogProcess::Warn("Empty indicator list found");
        return rc::Failed;
    }
    std::unordered_map<u32, StructIndicatorInfo*> byId;
    std::vector<u32> ids;
    for (StructIndicatorInfo& indicator : indicators) {
        byId.emplace(indicator.ulIndicatorID, &indicator);
        ids.push_back(indicator.ulIndicatorID);
    }
    bool anyFits = false;
    const u32 code =
        query("CDBConfigReaderInterfaceDAO::fillDevIndicator__WrapSql",
              {{"in_stDevVer_enCollectProtocol", static_cast<int>(device.enCollectProtocol)},
               {"in_stDevVer_usDevTypeID", device.usDevTypeID},
               {"indiIds", ids}},
              [&](DefinitionRow row) {
                  const auto found = byId.find(row.INDICATOR_ID);
                  if (found == byId.end() || row.PRIORITY <= found->second->nDevIndiPriority ||
                      !CVersionMatching::isIndiVersionMatching(device.strDevDetailVersion, device.nDevVersionID,
                                                               row.VERSION_IDS, row.OS_VERSION))
                      return;
                  StructIndicatorInfo& indicator = *found->second;
                  indicator.nDevIndiPriority = row.PRIORITY;
                  indicator.strFormula = row.FORMULA;
                  indicator.strDevVersionPattern = row.OS_VERSION;
                  indicator.collectProtocol = static_cast<EnCollectorType>(row.PROTOCOL);
                  takeUnlessEmpty(indicator.strTcaValueOid1, row.TCA_VALUE_OID_1);
                  takeUnlessEmpty(indicator.strTcaValueOid2, row.TCA_VALUE_OID_2);
                  takeUnlessEmpty(indicator.strTcaRowOid1, row.TCA_ROW_OID_1);
                  takeUnlessEmpty(indicator.strTcaRowOid2, row.TCA_ROW_OID_2);
                  anyFits = true;
              },
              {.failed = {rc::QueryFailed, Error}});
    if (code != rc::Ok || anyFits) return code;
    LogProcess::Warn("Device indicator info not found");
    return rc::NoRows;
}

u32 getPMsResTypebyMainTypeSubType(int& resType, int mainType, int subType) {
    return query("CDBConfigReaderInterfaceDAO::getPMsResTypebyMainTypeSubType__ExecSql",
                 {{"nMainType", mainType}, {"nSubType", subType}}, [&](int type) { resType = type; },
                 {.failed = {rc::StatementFailed, Error},
                  .empty = {rc::NoRows, Error, "No resource type of this main and sub type"}});
}

u32 getResTypeIDByTDTResTypeInfo(const StTDTResType& type, u32& resTypeId, dao::CSqlSession& session) {
    bool isFirst = true;
    return query(session, "CDBConfigReaderInterfaceDAO::getResTypeIDByTDTResTypeInfo__WrapSql",
                 {{"in_ostTDTResType_nMainTypeID", type.nMainTypeID},
                  {"in_ostTDTResType_nSubTypeID", type.nSubTypeID},
                  {"sqlseg_varTDTName", type.strTDTName}},
                 [&](u32 id) {
                     if (std::exchange(isFirst, false)) resTypeId = id;
                 },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows}});
}

u32 getResTypeIdbyIndiGrpID(u32 indiGrpId, u32& resTypeId) {
    static auto& types = *new Loaded<std::map<u32, u32>>;
    const auto add = [](std::map<u32, u32>& map, const Row& row) { map.emplace(row[0].as<u32>(), row[1].as<u32>()); };
    const auto* const known = types.read("CDBConfigReaderInterfaceDAO::getResTypeIdbyIndiGrpID__WrapSql", add);
    if (!known) return rc::QueryFailed;
    const u32* const type = entryOf(*known, indiGrpId);
    if (!type) return rc::NoRows;
    resTypeId = *type;
    return rc::Ok;
}

u32 getIndiGroupIdByIndiID(u32 indiId, u32& indiGrpId) {
    const std::string id = std::to_string(indiId);
    return query("CDBConfigReaderInterfaceDAO::getIndiGroupIdByIndiID__WrapSql", {{"ulIndiID", indiId}},
                 [&](u32 group) { indiGrpId = group; },
                 {.failed = {rc::StatementFailed, Error, "Fail to get indicator group ID by Indicator ID - " + id},
                  .empty = {rc::NoRows, Warn, "Not found indicator group ID by Indicator ID - " + id}});
}

bool isSupportNegativeIndicator(u32 indiId, u32 indiGrpId) {
    bool supported = false;
    query("CDBConfigReaderInterfaceDAO::isSupportNegativeIndicator__WrapSql",
          {{"in_zStIndicatorInfo_ulIndicatorGroupID", indiGrpId}, {"in_zStIndicatorInfo_ulIndicatorID", indiId}},
          [&](int valueType) { supported = valueType == 4 || valueType == 5; });
    return supported;
}

u32 loadIndiIDALarmIDMap(std::map<std::pair<u32, u32>, u32>& alarmIds) {
    constexpr u32 kind = 2;
    alarmIds.clear();
    return query("CDBConfigReaderInterfaceDAO::loadIndiIDALarmIDMap__WrapSql", dao::no_param,
                 [&](u32 indicator, u32 alarm) {
                     alarmIds.try_emplace({indicator, kind}, alarm);
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 checkIfResTypeIDTypeCasted(dao::CSqlSession& session, u32 resTypeId, bool& isCast) {
    isCast = false;
    return query(session, "CDBConfigReaderInterfaceDAO::checkIfResTypeIDTypeCasted__WrapSql",
                 {{"ulResTypeID", resTypeId}}, [&](u32) { isCast = true; },
                 {.failed = {rc::StatementFailed}, .empty = {rc::NoRows, Debug, "No rows read."}});
}

u32 getInternalDeviceInfo(dao::CSqlSession& session, u32 neId, u32& devTypeId, std::string& devVersion) {
    return query(session, "CDBConfigReaderInterfaceDAO::getInternalDeviceInfo__WrapSql", {{"ulNeID", neId}},
                 [&](u32 type, std::string version) {
                     devTypeId = type;
                     devVersion = std::move(version);
                 },
                 {.failed = {rc::StatementFailed, Warn}, .empty = {rc::NoRows}});
}

} // namespace CDBConfigReaderInterface
