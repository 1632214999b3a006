#pragma once

#include "common/collection_records.h"
#include "data_store/queries/pm_rows.h"
#include "dbgate/dbgate.h"
#include <list>
#include <map>
#include <string>
#include <tuple>

struct _stAggResInstKeyInfo { // an aggregated resource; the first two members are its key
    std::string strResID;
    u32 ulTmplID = 0;
    int nGranularity = 0, nParentInstID = 0, nResTypeID = 0;
    friend bool operator<(const _stAggResInstKeyInfo& a, const _stAggResInstKeyInfo& b) {
        return std::tie(a.strResID, a.ulTmplID) < std::tie(b.strResID, b.ulTmplID);
    }
};
struct stAggFormulaInfo {
    u32 ulIndicatorID = 0;
    std::string strFormula;
    u32 ulValueType = 0;
};
struct _stLogicResDataAggregator { // how the data of member resources is combined
    std::string strResID, strResName;
    u32 ulTmplID = 0;
    int nGranularity = 0, nResTypeID = 0, nAggGroup = 0, nIndiGroupID = 0;
    refl::CDateTime varStartTime, varEndTime;
    std::list<long> lstMemberLogicID;
    std::list<structIndiFormulaInfo> lstIndiFormula; // what to query
    std::list<stAggFormulaInfo> lstAggFormula;       // how to combine it; one for each
};
using AggregatorMap = std::map<_stAggResInstKeyInfo, std::list<_stLogicResDataAggregator>>;

// Properties of templates, collectors, attributes of resources, and aggregation rules.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getTemplateResStylefromDB(dao::CSqlSession&, int resTypeId, EnPerfResStyle&);    // rc::NoResourceStyle
u32 getDefaultTmplSupportStyle(int resTypeId, int& style, dao::CSqlSession&);        // not changed if there is none
u32 getTestPathTypebyResTypeID(int resTypeId, int& testPathType, dao::CSqlSession&); // 10000: EVPN
u32 getTemplateInfoByTmplName(dao::CSqlSession&, const std::string& name, int resTypeId, int& templateId,
                              int templateType, int& period); // rc::UnknownTemplate

// Values by logic id; resources without an id are skipped.
u32 getAttrValueByAttrName(const std::list<long>& logicIds, long resTypeId, const std::string& attrName,
                           std::map<int, std::string>& values);

u32 getLogicResAggregatorInfo(AggregatorMap&, dao::CSqlSession&); // including the members
u32 getMemLogicIDInfoForAggregator(AggregatorMap&, dao::CSqlSession&);
u32 getLogicResAggregatorInfoForTmplID(std::list<_stLogicResDataAggregator>&, int templateId, dao::CSqlSession&);

// For outside callers.
void getGenerationPolicy(dao::CSqlSession&, std::map<u32, int>& policies); // by resource type
u32 getCollectorList(std::list<int>& collectorIds);
int getAttrID(const std::string& oid, const std::list<std::string>& candidates); // -1: none

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getAttrValueByAttrName;
using CDBStaticInfoInterfaceMgr::getDefaultTmplSupportStyle;
using CDBStaticInfoInterfaceMgr::getLogicResAggregatorInfo;
using CDBStaticInfoInterfaceMgr::getLogicResAggregatorInfoForTmplID;
using CDBStaticInfoInterfaceMgr::getTemplateInfoByTmplName;
using CDBStaticInfoInterfaceMgr::getTemplateResStylefromDB;
using CDBStaticInfoInterfaceMgr::getTestPathTypebyResTypeID;
