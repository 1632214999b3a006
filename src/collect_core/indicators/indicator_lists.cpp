// The indicators of a group as a device delivers them, and those of them that a template asks for.
#include "collect_core/codes.h"
#include "collect_core/formula/indicator_formulas.h"
#include "collect_core/indicators/device_indicators.h"
#include "collect_core/interface_manager.h"
#include "data_store/config/device_support.h"
#include "data_store/config/indicators.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace {

bool isDelivered(const StructIndicatorInfo& indicator) {
    return !indicator.strFormula.empty() && indicator.strFormula != "no_support";
}

// Lists that a configuration makes impossible are kept with their code; a failed statement is not kept.
u32 loadIndicators(const StIndiListKey& key, const _stDevVersion& device, const std::string& mibIndex, int mainType,
                   int subType, StIndiInfoList& list) {
    const std::string group = std::to_string(key.ulIndiGroupID);
    const auto noList = [&](u32 code, const char* why) {
        LogProcess::Error(code, why + group);
        list.ulResult = code;
        return u32{rc::Ok};
    };
    std::list<StructIndicatorInfo> rows;
    const u32 code =
        getIndiListByIndiGroupIDs(key.ulIndiGroupID, rows, mainType, subType, key.usDevTypeID, key.enCollectProtocol);
    if (code == rc::NoRows) return noList(rc::IndicatorListFailed, "No matching indi info for indiGrp :");
    if (code != rc::Ok) {
        LogProcess::Error(code, "Get Indi list from DB failed, indiGrp id:" + group);
        return rc::IndicatorListFailed;
    }
    std::vector<StructIndicatorInfo> indicators(std::make_move_iterator(rows.begin()),
                                                std::make_move_iterator(rows.end()));
    _stDevVersion definedFor = device;
    definedFor.usDevTypeID = key.usDevTypeID;
    definedFor.strDevDetailVersion = key.strDevDetailVersion;
    const u32 filled = CDBConfigReaderInterface::fillDevIndicator(indicators, definedFor);
    if (filled == rc::NoRows) return noList(rc::IndicatorListFailed, "Fail to fill dev indicator for indiGrp : ");
    if (filled != rc::Ok) return filled;

    std::erase_if(indicators, [](const StructIndicatorInfo& indicator) { return !isDelivered(indicator); });
    list.bModeFormula = std::ranges::any_of(indicators, [](const StructIndicatorInfo& indicator) {
        return indicator.strFormula.find("<MODE>") != std::string::npos;
    });
    if (updatePerfVarListForIndicator(indicators, key.nMode != 0 ? mibIndex : std::string()) != rc::Ok)
        return noList(rc::FormulaNotPrepared, "Fail  to update perf var list for iniGrp : ");
    for (StructIndicatorInfo& indicator : indicators)
        list.lstIndicator.push_back(std::make_shared<const StructIndicatorInfo>(std::move(indicator)));
    return rc::Ok;
}

// Is a resource of this type measured by another device inside the NE?
bool isTypeCast(int mainType, int subType) {
    dao::CSqlSession session;
    u32 resTypeId = 0;
    bool isCast = false;
    return CDBConfigReaderInterface::getResTypeIDByTDTResTypeInfo({mainType, subType, "RouterQLT4400"}, resTypeId,
                                                                  session) == rc::Ok &&
           CDBConfigReaderInterface::checkIfResTypeIDTypeCasted(session, resTypeId, isCast) == rc::Ok && isCast;
}

std::vector<u32> idsOf(const _stTemplateInfo& tmpl, u32 indiGrpId) {
    std::vector<u32> ids;
    for (const structDataTmplIndiGrpInfo& group : tmpl.lstDataIndiGrp)
        if (group.ulIndiGroupID == indiGrpId)
            ids.insert(ids.end(), group.lstIndicatorID.begin(), group.lstIndicatorID.end());
    if (tmpl.nTmplType != 1) return ids;
    for (const structTCATmplIndiGrpInfo& group : tmpl.lstTCAIndiGrp)
        if (group.ulIndiGroupID == indiGrpId)
            for (const structTCATmplIndiInfo& indicator : group.lstIndi) ids.push_back(indicator.ulIndicatorID);
    return ids;
}

bool hasIndicator(const IndicatorList& list, u32 id) {
    return std::ranges::any_of(list, [=](const IndicatorPtr& indicator) { return indicator->ulIndicatorID == id; });
}

// Those with these ids, in their order.
IndicatorList filterIndiListByIdList(const std::vector<u32>& ids, const IndicatorList& ofGroup) {
    IndicatorList wanted;
    for (const u32 id : ids)
        if (const auto found =
                std::ranges::find_if(ofGroup, [=](const IndicatorPtr& info) { return info->ulIndicatorID == id; });
            found != ofGroup.end())
            wanted.push_back(*found);
    return wanted;
}

} // namespace

u32 CCollectorLibInterfaceMgr::getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion& device, IndicatorList& out,
                                                         const std::string& mibIndex, int mainType, int subType) {
    StIndiListKey key{indiGrpId, device.usDevTypeID, device.strDevDetailVersion, device.enCollectProtocol, 0};
    std::shared_ptr<const bool> cast;
    mapCastResType.get({mainType, subType}, cast, [=](bool& fresh) {
        fresh = isTypeCast(mainType, subType);
        return u32{rc::Ok};
    });
    std::shared_ptr<const StIndiListKey> inner;
    if (*cast && mapTypeCastIndiListKey.get({indiGrpId, device.ulNeID}, inner, [&](StIndiListKey& fresh) {
            dao::CSqlSession session;
            u32 devTypeId = 0;
            fresh = key;
            const u32 code = CDBConfigReaderInterface::getInternalDeviceInfo(session, device.ulNeID, devTypeId,
                                                                             fresh.strDevDetailVersion);
            fresh.usDevTypeID = static_cast<u16>(devTypeId);
            return code;
        }) == rc::Ok) {
        key.usDevTypeID = inner->usDevTypeID;
        key.strDevDetailVersion = inner->strDevDetailVersion;
    }

    std::shared_ptr<const StIndiInfoList> list;
    const auto load = [&](StIndiInfoList& fresh) {
        return loadIndicators(key, device, mibIndex, mainType, subType, fresh);
    };
    if (const u32 code = mapIndiInfoList.get(key, list, load)) return code;
    if (list->bModeFormula && (key.nMode = modeOfResource(mibIndex)) != 0)
        if (const u32 code = mapIndiInfoList.get(key, list, load)) return code;
    out.insert(out.end(), list->lstIndicator.begin(), list->lstIndicator.end());
    return list->ulResult;
}

u32 CCollectorLibInterfaceMgr::getIndiInfoLst(const _stDevVersion& device, u32 tmplId, u32 indiGrpId,
                                              IndicatorList& out, bool& partial, const std::string& mibIndex,
                                              int mainType, int subType, u32 secondTmplId,
                                              std::vector<StructResIndicatorInfo>* byTemplate) {
    std::vector<u32> tmplIds;
    for (const u32 id : {tmplId, secondTmplId})
        if (id != 0 && std::ranges::find(tmplIds, id) == tmplIds.end()) tmplIds.push_back(id);

    IndicatorList ofGroup;
    if (const u32 code = getIndiInfoLstByIndiGrpID(indiGrpId, device, ofGroup, mibIndex, mainType, subType)) {
        LogProcess::Error(code, "getIndiInfoLstByIndiGrpID error. IndiGrp id:" + std::to_string(indiGrpId));
        return code;
    }
    IndicatorList ofData, ofThresholds;
    u32 result = rc::Ok;
    for (const u32 id : tmplIds) {
        TemplatePtr tmpl;
        std::vector<u32> ids;
        if (getTemplateInfoByTmplID(id, tmpl) == rc::Ok) ids = idsOf(*tmpl, indiGrpId);
        if (tmpl && ids.empty() && reloadTemplateInfo(id, tmpl) == rc::Ok)
            ids = idsOf(*tmpl, indiGrpId); // it may be old
        if (!tmpl) {
            LogProcess::Error(rc::UnknownTemplate, "Get template info failed, template id: " + std::to_string(id));
            return rc::UnknownTemplate;
        }
        if (tmpl->nTmplType < 0 || tmpl->nTmplType > 2) {
            LogProcess::Error(rc::UnknownTemplateType, "Unkown tmpl type, template id:" + std::to_string(id));
            return rc::UnknownTemplateType;
        }
        if (ids.empty()) continue; // has nothing of this group
        IndicatorList wanted = filterIndiListByIdList(ids, ofGroup);
        if (wanted.empty()) {
            LogProcess::Error(rc::IndicatorNotSupported, "No matching indi info for tmpl:" + std::to_string(id) +
                                                             ", indiGrp id:" + std::to_string(indiGrpId));
            result = rc::IndicatorNotSupported;
        }
        partial = partial || wanted.size() < ids.size();
        (tmpl->nTmplType == 1 ? ofThresholds : ofData) = std::move(wanted);
    }

    const std::size_t before = out.size();
    for (const IndicatorPtr& indicator : ofData) {
        const bool inBoth = hasIndicator(ofThresholds, indicator->ulIndicatorID);
        out.push_back(indicator);
        if (byTemplate)
            byTemplate->push_back(
                {inBoth ? StructResIndicatorInfo::InBoth : StructResIndicatorInfo::InData, indicator});
    }
    for (const IndicatorPtr& indicator : ofThresholds) {
        if (hasIndicator(ofData, indicator->ulIndicatorID)) continue;
        out.push_back(indicator);
        if (byTemplate) byTemplate->push_back({StructResIndicatorInfo::InTca, indicator});
    }
    return out.size() > before ? u32{rc::Ok} : result;
}

u32 CCollectorLibInterfaceMgr::getResEnableInfo(const _stDevVersion& device, _stPMCollectionResource& resource) {
    std::shared_ptr<const std::string> formula;
    const StResEnableKey key{resource.nMainType, resource.nSubType, device.usDevTypeID, device.strDevVersionName,
                             device.strDevDetailVersion};
    const u32 code = mapResEnableFormula.get(key, formula, [&](std::string& fresh) {
        _stPMCollectionResource asked;
        asked.nMainType = resource.nMainType;
        asked.nSubType = resource.nSubType;
        const u32 answer = getResouceEnableFormula(device, asked);
        fresh = asked.strEnableFormula;
        return answer == rc::NoRows ? u32{rc::Ok} : answer; // most resources need none
    });
    if (code != rc::Ok) {
        LogProcess::Error(code, "getResEnableFormula failed, Res MainType ID: " + std::to_string(resource.nMainType) +
                                    ", Res SubType ID: " + std::to_string(resource.nSubType));
        return code;
    }
    resource.strEnableFormula = *formula;
    return rc::Ok;
}
