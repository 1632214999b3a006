#include "adapters/ksl8/database.h"
#include "data_store/query.h"
#include "pm_common/failure.h"

namespace ksl8 {

u32 CKSL8DBInterface::init() {
    m_byNumber.clear();
    m_byIndicator.clear();
    CParseIndicatorCfg::parseConfigFile(m_byNumber, m_byIndicator); // this file is optional
    if (const u32 code = loadIPOAMSupportedIndiGrps())
        return failure(code, "Failed to get OAMTYPE to Indicator group mapping :(");
    if (const u32 code = loadDiffInstTypeIndiGrpID()) return failure(code, "loadDiffInstTypeIndiGrpID failed.");
    return rc::Ok;
}

u32 CKSL8DBInterface::loadIPOAMSupportedIndiGrps() {
    return query("CKSL8DBInterfaceDAO::loadIPOAMSupportedIndiGrps__WrapSql", {}, [&](u32 indiGrpId, int enableType) {
        m_enabledGroups.insert({indiGrpId, enableType});
    });
}

u32 CKSL8DBInterface::loadDiffInstTypeIndiGrpID() {
    return query("CKSL8DBInterfaceDAO::loadDiffInstTypeIndiGrpID__WrapSql_1", {},
                 [&](u32 indiGrpId, u32 resTypeId) { m_ownTypes[indiGrpId] = resTypeId; });
}

u32 CKSL8DBInterface::getMutiInsTypeResTypeByIndiGrpID(u32 indiGrpId, u32& resTypeId) const {
    const auto found = m_ownTypes.find(indiGrpId);
    if (found == m_ownTypes.end()) return rc::OneResourceType;
    resTypeId = found->second;
    return rc::Ok;
}

u32 CKSL8DBInterface::getResTypeIDByIndiGroupID(u32 indiGrpId, u32& resTypeId) {
    if (m_ownTypes.contains(indiGrpId)) {
        resTypeId = indiGrpId;
        return rc::Ok;
    }
    {
        const std::shared_lock lock(m_lock);
        if (const auto found = m_resTypes.find(indiGrpId); found != m_resTypes.end()) {
            resTypeId = found->second;
            return rc::Ok;
        }
    }
    const std::string none =
        "No ResTypeID found for IndiGrpID " + std::to_string(indiGrpId) + " in TDT_INDICATOR_GROUP table";
    const u32 code = query("CKSL8DBInterfaceDAO::getResTypeIDByIndiGroupID__WrapSql", {{"indiGrpId", indiGrpId}},
                           [&](u32 found) { resTypeId = found; }, {.empty = {rc::Failed, Say::Error, none}});
    if (code != rc::Ok) return code;
    const std::lock_guard lock(m_lock);
    m_resTypes.emplace(indiGrpId, resTypeId);
    return rc::Ok;
}

u32 CKSL8DBInterface::isTmplTypeTCA(u32 tmplId, dao::CSqlSession& session, bool& isTca) {
    return query(session, "CKSL8DBInterfaceDAO::isTmplTypeTCA__WrapSql", {{"tmplId", tmplId}},
                 [&](int type) { isTca = type == 1; }, {.empty = {rc::NoRows, Say::Error, "No rows read."}});
}

u32 CKSL8DBInterface::getSupportedIndicators(const std::vector<u32>& indicatorIds, u16 devTypeId,
                                             std::vector<u32>& supported) {
    return query("CKSL8DBInterfaceDAO::getSupportedIndicators__WrapSql",
                 {{"indicatorIds", indicatorIds}, {"devTypeId", devTypeId}},
                 [&](u32 indicatorId) { supported.push_back(indicatorId); },
                 {.empty = {rc::Ok, Say::Error, "No rows read."}});
}

} // namespace ksl8
