#pragma once

#include "common/collection_records.h"
#include "data_store/queries/pm_rows.h"
#include "dbgate/dbgate.h"
#include <list>
#include <map>
#include <string>
#include <tuple>

struct _stAggResInstKeyInfo { // an aggregated resource instance; the other values take no part in the order
    std::string strKey;
    u32 ulKeyValue = 0;
    int nValue1 = 0, nParentInstID = 0, nValue2 = 0;
    friend bool operator<(const _stAggResInstKeyInfo& a, const _stAggResInstKeyInfo& b) {
        return std::tie(a.strKey, a.ulKeyValue) < std::tie(b.strKey, b.ulKeyValue);
    }
};
struct stAggFormulaInfo {
    u32 ulIndicatorID = 0;
    std::string strFormula;
    int nValue = 0;
};
struct _stLogicResDataAggregator { // how the data of member resources become those of the whole
    std::string strKey, strText;
    int nKeyValue = 0, nValue1 = 0, nValue2 = 0, nGroup = 0, nValue3 = 0;
    refl::CDateTime varStartTime, varEndTime;
    std::list<long> lstMemberLogicID;
    std::list<structIndiFormulaInfo> lstIndiFormula;
    std::list<stAggFormulaInfo> lstAggFormula;
};
using AggregatorMap = std::map<_stAggResInstKeyInfo, std::list<_stLogicResDataAggregator>>;

// Properties of templates, the collectors, attributes of resources, and aggregation rules.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getTemplateResStylefromDB(dao::CSqlSession&, int resTypeId, EnPerfResStyle&);
u32 getDefaultTmplSupportStyle(int resTypeId, int& style, dao::CSqlSession&);
u32 getTemplateInfoByTmplName(dao::CSqlSession&, const std::string& name, int resTypeId, int& first, int templateType,
                              int& second);
void getGenerationPolicy(dao::CSqlSession&, std::map<u32, int>& policies);
u32 getTestPathTypebyResTypeID(int resTypeId, int& testPathType, dao::CSqlSession&);
u32 getCollectorList(std::list<int>& collectorIds);

int getAttrID(const std::string& oid, const std::list<std::string>& candidates); // -1: none
u32 getAttrValueByAttrName(const std::list<long>& resIds, long resTypeId, const std::string& attrName,
                           std::map<int, std::string>& values);

u32 getLogicResAggregatorInfo(AggregatorMap&, dao::CSqlSession&); // with the members' logic ids
u32 getLogicResAggregatorInfoForTmplID(std::list<_stLogicResDataAggregator>&, int templateId, dao::CSqlSession&);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getAttrValueByAttrName;
using CDBStaticInfoInterfaceMgr::getDefaultTmplSupportStyle;
using CDBStaticInfoInterfaceMgr::getLogicResAggregatorInfo;
using CDBStaticInfoInterfaceMgr::getLogicResAggregatorInfoForTmplID;
using CDBStaticInfoInterfaceMgr::getTemplateInfoByTmplName;
using CDBStaticInfoInterfaceMgr::getTemplateResStylefromDB;
using CDBStaticInfoInterfaceMgr::getTestPathTypebyResTypeID;
