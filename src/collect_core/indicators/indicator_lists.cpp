// The indicators of a group that a device delivers, and those of them that templates request.
#include "collect_core/formula/indicator_formulas.h"
#include "collect_core/indicators/device_indicators.h"
#include "collect_core/interface_manager.h"
#include "common/result_codes.h"
#include "data_store/config/device_support.h"
#include "data_store/config/indicators.h"
#include "pm_common/failure.h"

#include <algorithm>

namespace {

// Failures are cached with their code only if the configuration itself causes them. Others are tried again: a failed
// statement, or a resource type that the group does not measure, which may be the caller's mistake.
u32 loadIndicators(u32 indiGrpId, const _stDevVersion& device, const std::string& mibIndex, int mainType, int subType,
                   StIndiInfoList& list) {
    const std::string group = std::to_string(indiGrpId);
    const auto keep = [&](u32 code) {
        list.ulResult = code;
        return u32{rc::Ok};
    };
    std::list<StructIndicatorInfo> rows;
    if (const u32 code = getIndiListByIndiGroupIDs(indiGrpId, rows, mainType, subType, device.usDevTypeID,
                                                   device.enCollectProtocol)) {
        failure(code, "Get Indi list from DB failed, indiGrp id:" + group);
        return rc::IndicatorListFailed;
    }
    std::vector<StructIndicatorInfo> indicators(std::make_move_iterator(rows.begin()),
                                                std::make_move_iterator(rows.end()));
    if (const u32 code = CDBConfigReaderInterface::fillDevIndicator(indicators, device)) {
        failure(code, "Fail to fill dev indicator for indiGrp : " + group);
        return code == rc::NoRows ? keep(rc::IndicatorListFailed) : code;
    }

    std::erase_if(indicators, [](const StructIndicatorInfo& info) { return !isDelivered(info.strFormula); });
    list.bModeFormula = std::ranges::any_of(indicators, [](const StructIndicatorInfo& info) {
        return info.strFormula.find("<MODE>") != std::string::npos;
    });
    if (updatePerfVarListForIndicator(indicators, mibIndex) != rc::Ok)
        return keep(failure(rc::FormulaNotPrepared, "Fail  to update perf var list for iniGrp : " + group));
    for (StructIndicatorInfo& info : indicators)
        list.lstIndicator.push_back(std::make_shared<const StructIndicatorInfo>(std::move(info)));
    return rc::Ok;
}

// Whether resources of this type are measured by a device inside the NE.
u32 findCast(int mainType, int subType, bool& isCast) {
    dao::CSqlSession session;
    u32 resTypeId = 0;
    u32 code = CDBConfigReaderInterface::getResTypeIDByTDTResTypeInfo({mainType, subType, "RouterQLT4400"}, resTypeId,
                                                                      session);
    if (code == rc::Ok) code = CDBConfigReaderInterface::checkIfResTypeIDTypeCasted(session, resTypeId, isCast);
    return code == rc::NoRows ? u32{rc::Ok} : code;
}

std::vector<u32> getDataTmplIndiLst(const _stTemplateInfo& tmpl, u32 indiGrpId) {
    std::vector<u32> ids;
    for (const structDataTmplIndiGrpInfo& group : tmpl.lstDataIndiGrp)
        if (group.ulIndiGroupID == indiGrpId) ids = group.lstIndicatorID;
    return ids;
}

std::vector<u32> getTCATmplIndiLst(const _stTemplateInfo& tmpl, u32 indiGrpId) {
    std::vector<u32> ids;
    for (const structTCATmplIndiGrpInfo& group : tmpl.lstTCAIndiGrp)
        if (group.ulIndiGroupID == indiGrpId)
            for (const structTCATmplIndiInfo& indicator : group.lstIndi) ids.push_back(indicator.ulIndicatorID);
    return ids;
}

struct Wanted { // what a template requests from a group
    bool isThreshold = false;
    std::vector<u32> ids;

    u32 read(const _stTemplateInfo& tmpl, u32 indiGrpId) {
        if (tmpl.nTmplType < 0 || tmpl.nTmplType > 2)
            return failure(rc::UnknownTemplateType, "Unkown tmpl type, template id:" + std::to_string(tmpl.ulTmplID));
        isThreshold = tmpl.nTmplType == 1;
        ids = isThreshold ? getTCATmplIndiLst(tmpl, indiGrpId) : getDataTmplIndiLst(tmpl, indiGrpId);
        return rc::Ok;
    }
};

u32 readTemplate(CCollectorLibInterfaceMgr& manager, u32 tmplId, u32 indiGrpId, Wanted& wanted) {
    TemplatePtr tmpl;
    if (manager.getTemplateInfoByTmplID(tmplId, tmpl) != rc::Ok)
        return failure(rc::UnknownTemplate, "Get template info failed, template id: " + std::to_string(tmplId));
    const u32 code = wanted.read(*tmpl, indiGrpId);
    if (code != rc::Ok || !wanted.ids.empty()) return code;
    if (const u32 again = manager.reloadTemplateInfo(tmplId, tmpl)) // the cached one may be outdated
        return failure(again, "Get template info failed, template id: " + std::to_string(tmplId));
    return wanted.read(*tmpl, indiGrpId);
}

// Groups and templates are sorted by id, and so are all lists created from them.
const IndicatorPtr* findIndicator(const IndicatorList& list, u32 id) {
    const auto found = std::ranges::lower_bound(list, id, {}, [](const IndicatorPtr& i) { return i->ulIndicatorID; });
    return found != list.end() && (*found)->ulIndicatorID == id ? &*found : nullptr;
}

IndicatorList filterIndiListByIdList(const std::vector<u32>& ids, const IndicatorList& indicators) {
    IndicatorList filtered;
    filtered.reserve(ids.size());
    for (const u32 id : ids)
        if (const IndicatorPtr* found = findIndicator(indicators, id)) filtered.push_back(*found);
    return filtered;
}

// Adds the indicators of a data template and a threshold template. Those that both request are added once.
void addIndicators(const IndicatorList& ofData, const IndicatorList& ofThresholds, IndicatorList& out,
                   std::vector<StructResIndicatorInfo>* byTemplate) {
    const auto add = [&](const IndicatorPtr& indicator, StructResIndicatorInfo::Template templates) {
        out.push_back(indicator);
        if (byTemplate) byTemplate->push_back({templates, indicator});
    };
    for (const IndicatorPtr& indicator : ofData)
        add(indicator, findIndicator(ofThresholds, indicator->ulIndicatorID) ? StructResIndicatorInfo::InBoth
                                                                             : StructResIndicatorInfo::InData);
    for (const IndicatorPtr& indicator : ofThresholds)
        if (!findIndicator(ofData, indicator->ulIndicatorID)) add(indicator, StructResIndicatorInfo::InTca);
}

} // namespace

u32 CCollectorLibInterfaceMgr::checkIfNeedToUpdateDeviceTypeID(int mainType, int subType, _stDevVersion& device) {
    std::shared_ptr<const bool> isCast;
    if (const u32 code = mapCastResType.get({mainType, subType}, isCast,
                                            [=](bool& fresh) { return findCast(mainType, subType, fresh); }))
        return code;
    if (!*isCast) return rc::Ok;
    std::shared_ptr<const StIndiListKey> inner;
    const u32 code = mapTypeCastIndiListKey.get(device.ulNeID, inner, [&](StIndiListKey& fresh) {
        dao::CSqlSession session;
        u32 devTypeId = 0;
        const u32 found = CDBConfigReaderInterface::getInternalDeviceInfo(session, device.ulNeID, devTypeId,
                                                                          fresh.strDevDetailVersion);
        fresh.usDevTypeID = static_cast<u16>(devTypeId);
        return found;
    });
    if (code != rc::Ok) return code == rc::NoRows ? u32{rc::Ok} : code;
    device.usDevTypeID = inner->usDevTypeID;
    device.strDevDetailVersion = inner->strDevDetailVersion;
    device.nDevVersionID = 0; // unknown
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion& device,
                                                         IndiInfoListPtr& list, const std::string& mibIndex,
                                                         int mainType, int subType) {
    _stDevVersion measuring = device;
    if (checkIfNeedToUpdateDeviceTypeID(mainType, subType, measuring) != rc::Ok) return rc::IndicatorListFailed;
    StIndiListKey key{indiGrpId, measuring.usDevTypeID, measuring.nDevVersionID, measuring.strDevDetailVersion,
                      measuring.enCollectProtocol};
    const auto load = [&](StIndiInfoList& fresh) {
        return loadIndicators(indiGrpId, measuring, key.nMode != 0 ? mibIndex : std::string(), mainType, subType,
                              fresh);
    };
    if (const u32 code = mapIndiInfoList.get(key, list, load)) return code;
    if (list->bModeFormula && (key.nMode = modeOfResource(mibIndex)) != 0)
        if (const u32 code = mapIndiInfoList.get(key, list, load)) return code;
    return list->ulResult;
}

u32 CCollectorLibInterfaceMgr::getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion& device, IndicatorList& out,
                                                         const std::string& mibIndex, int mainType, int subType) {
    IndiInfoListPtr list;
    const u32 code = getIndiInfoLstByIndiGrpID(indiGrpId, device, list, mibIndex, mainType, subType);
    if (code == rc::Ok) out.insert(out.end(), list->lstIndicator.begin(), list->lstIndicator.end());
    return code;
}

u32 CCollectorLibInterfaceMgr::getIndiInfoLst(const _stDevVersion& device, u32 tmplId, u32 indiGrpId,
                                              IndicatorList& out, bool& partial, const std::string& mibIndex,
                                              int mainType, int subType, u32 secondTmplId,
                                              std::vector<StructResIndicatorInfo>* byTemplate) {
    IndicatorList ofData, ofThresholds;
    partial = false;
    const auto fillIndiInfoLstByIndiGrpAndTmplID = [&](u32 id) -> u32 {
        Wanted wanted;
        if (const u32 code = readTemplate(*this, id, indiGrpId, wanted)) return code;
        if (wanted.ids.empty()) return rc::Ok; // it requests nothing from this group
        IndiInfoListPtr ofGroup;
        if (const u32 code = getIndiInfoLstByIndiGrpID(indiGrpId, device, ofGroup, mibIndex, mainType, subType))
            return failure(code, "getIndiInfoLstByIndiGrpID error. IndiGrp id:" + std::to_string(indiGrpId));
        IndicatorList delivered = filterIndiListByIdList(wanted.ids, ofGroup->lstIndicator);
        if (delivered.empty())
            return failure(rc::IndicatorNotSupported, "No matching indi info for tmpl:" + std::to_string(id) +
                                                          ", indiGrp id:" + std::to_string(indiGrpId));
        partial = partial || delivered.size() < wanted.ids.size();
        (wanted.isThreshold ? ofThresholds : ofData) = std::move(delivered);
        return rc::Ok;
    };
    u32 result = rc::Ok;
    for (const u32 id : {tmplId, secondTmplId != tmplId ? secondTmplId : 0}) {
        if (id == 0) continue;
        if (const u32 code = fillIndiInfoLstByIndiGrpAndTmplID(id)) {
            result = code; // the other template's indicators are still collected
            partial = true;
        }
    }

    addIndicators(ofData, ofThresholds, out, byTemplate);
    return ofData.empty() && ofThresholds.empty() ? result : u32{rc::Ok};
}

u32 CCollectorLibInterfaceMgr::getResEnableInfo(const _stDevVersion& device, _stPMCollectionResource& resource) {
    std::shared_ptr<const std::string> formula;
    const StResEnableKey key{resource.nMainType,   resource.nSubType,        device.usDevTypeID,
                             device.nDevVersionID, device.strDevVersionName, device.strDevDetailVersion};
    const u32 code = mapResEnableFormula.get(key, formula, [&](std::string& fresh) {
        _stPMCollectionResource asked;
        asked.nMainType = resource.nMainType;
        asked.nSubType = resource.nSubType;
        const u32 answer = getResouceEnableFormula(device, asked);
        fresh = asked.strEnableFormula;
        return answer == rc::NoRows ? u32{rc::Ok} : answer; // most resources don't need one
    });
    if (code != rc::Ok)
        return failure(code, "getResEnableFormula failed, Res MainType ID: " + std::to_string(resource.nMainType) +
                                 ", Res SubType ID: " + std::to_string(resource.nSubType));
    resource.strEnableFormula = *formula;
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::resolveTDTResTypeList(const std::list<StTDTResType>& types,
                                                     std::map<StTDTResType, u32>& resTypeIds) {
    dao::CSqlSession session;
    u32 code = rc::Failed;
    for (const StTDTResType& type : types) {
        u32 id = 0;
        if (resTypeIds.contains(type) ||
            CDBConfigReaderInterface::getResTypeIDByTDTResTypeInfo(type, id, session) != rc::Ok)
            continue;
        resTypeIds.emplace(type, id);
        code = rc::Ok;
    }
    return code;
}
