#pragma once

#include "collect_core/interface_manager.h"
#include "collect_core/push/ftp_account.h"
#include "collect_core/templates/trends.h"
#include "common/result_codes.h"
#include "data_store/config/indicators.h"
#include "data_store/library.h"

// Start and shutdown of the library, and the functions that use its caches. The other functions are declared with their
// subject: collections/, templates/, indicators/ and formula/.

// Finished files are only moved after this call. Every process that stores data must call it; files that are left are
// moved by the next process.
ZARVO_API Result InitCollectorLib(u32 isRemoteCollector, u32 taskMgrId);
ZARVO_API void finalizeCollectorLib(); // returns when all data that was passed in has been stored
ZARVO_API Result insertCollectorInfoToDB(int procId, int procHandle, const std::string& collectorName);

// These two do nothing; some callers expect them.
extern "C" ZARVO_API u32 Initialize(std::list<u32>&);
inline u32 initAlarmMap(const std::list<int>&) { return rc::Ok; }

inline CCollectorLibInterfaceMgr& collectorLib() { return CCollectorLibInterfaceMgr::getInstance(); }

// templates
inline u32 getTemplateInfoByTmplID(u32 tmplId, TemplatePtr& info) {
    return collectorLib().getTemplateInfoByTmplID(tmplId, info);
}
inline Result updateTempateInfo(u32 tmplId) { return collectorLib().updateTempateInfo(tmplId); }
inline Result delMonitoringTemplate(const std::list<u32>& tmplIds) {
    return collectorLib().delMonitoringTemplate(tmplIds);
}
inline u32 isTemplateTrendOrNot(u32 tmplId, bool& isTrend) {
    return collectorLib().isTemplateTrendOrNot(tmplId, isTrend);
}
inline u32 getHaapTrafficLimitByTemplateId(u32 tmplId, long double& limit) {
    return collectorLib().getHaapTrafficLimitByTemplateId(tmplId, limit);
}
inline u32 updateHaapTrafficLimitByTemplateId(u32 tmplId, long double limit) {
    return collectorLib().updateHaapTrafficLimitByTemplateId(tmplId, limit);
}
inline u32 updateActiveTrendSet(const std::list<StActiveTrendStatusSetItem>& items, EnTrendOperateType operation) {
    return CActiveTrendStatusSet::getInstance().updateTrendStatus(items, operation);
}

// schedules
inline u32 getSchedulePolicyByID(u32 policyId, CCollectorLibInterfaceMgr::PolicyPtr& policy) {
    return collectorLib().getSchedulePolicyByID(policyId, policy);
}
inline Result addMonitorPlan(const stSchedulePolicyInfo& policy) { return collectorLib().addMonitorPlan(policy); }
inline Result updateMonitorPlan(const stSchedulePolicyInfo& policy) { return collectorLib().updateMonitorPlan(policy); }
inline Result delSchedulePolicy(const std::list<u32>& policyIds) { return collectorLib().delSchedulePolicy(policyIds); }

// indicators
inline u32 getIndicatorGroupDetailByID(u32 indiGrpId, CCollectorLibInterfaceMgr::GroupPtr& group) {
    return collectorLib().getIndicatorGroupDetailByID(indiGrpId, group);
}
inline u32 getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion& device, IndicatorList& indicators,
                                     const std::string& mibIndex, int mainType, int subType) {
    return collectorLib().getIndiInfoLstByIndiGrpID(indiGrpId, device, indicators, mibIndex, mainType, subType);
}
// The indicators of one or two templates that the device delivers. Partial: a template has more.
inline u32 getIndiInfoLst(const _stDevVersion& device, u32 tmplId, u32 indiGrpId, IndicatorList& indicators,
                          bool& partial, const std::string& mibIndex, int mainType, int subType, u32 secondTmplId = 0,
                          std::vector<StructResIndicatorInfo>* byTemplate = nullptr) {
    return collectorLib().getIndiInfoLst(device, tmplId, indiGrpId, indicators, partial, mibIndex, mainType, subType,
                                         secondTmplId, byTemplate);
}
inline u32 getResEnableInfo(const _stDevVersion& device, _stPMCollectionResource& resource) {
    return collectorLib().getResEnableInfo(device, resource);
}

// functions of the data store, under the names that collectors use
inline constexpr auto& getIndiListByIndiGrpID = getIndiListByIndiGroupID;
inline constexpr auto& insertResTypeIDForIGID = insertResTypeIDForIndiGroupID;
inline constexpr auto& deleteLogicIDByColl = deleteLogicIDByCollectioList;
inline constexpr auto& noifyDataCollectionComplete = notifyDataCompletion;

using CxFtpConfig::GetFTPConfig;
