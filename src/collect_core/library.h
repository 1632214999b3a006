#pragma once

#include "collect_core/interface_manager.h"
#include "collect_core/push/ftp_account.h"
#include "collect_core/templates/trends.h"
#include "typereflect/DateTime.h"

// Start and end of the library, and the functions that reach its caches. The others stand with what they do:
// collections/, templates/, indicators/ and formula/.

ZARVO_API u32 InitCollectorLib(u32 isRemoteCollector, u32 taskMgrId);
ZARVO_API void finalizeCollectorLib(); // returns when all data handed in are stored
ZARVO_API u32 insertCollectorInfoToDB(int procId, int procHandle, const std::string& collectorName);
extern "C" ZARVO_API u32 Initialize(std::list<u32>&); // this and the next do nothing, for callers that expect them
ZARVO_API u32 initAlarmMap(const std::list<int>&);

// templates
ZARVO_API u32 getTemplateInfoByTmplID(u32 tmplId, TemplatePtr&);
ZARVO_API u32 updateTempateInfo(u32 tmplId);
ZARVO_API u32 delMonitoringTemplate(const std::list<u32>& tmplIds);
ZARVO_API u32 isTemplateTrendOrNot(u32 tmplId, bool& isTrend);
ZARVO_API u32 getHaapTrafficLimitByTemplateId(u32 tmplId, long double& limit);
ZARVO_API u32 updateHaapTrafficLimitByTemplateId(u32 tmplId, long double limit);
ZARVO_API u32 updateActiveTrendSet(const std::list<StActiveTrendStatusSetItem>&, EnTrendOperateType);

// schedules
ZARVO_API u32 getSchedulePolicyByID(u32 policyId, std::shared_ptr<const stSchedulePolicyInfo>&);
ZARVO_API u32 addMonitorPlan(const stSchedulePolicyInfo&);
ZARVO_API u32 updateMonitorPlan(const stSchedulePolicyInfo&);
ZARVO_API u32 delSchedulePolicy(const std::list<u32>& policyIds);

// indicators
ZARVO_API u32 getIndicatorGroupDetailByID(u32 indiGrpId, std::shared_ptr<const StIndicatorGroupInfo>&);
ZARVO_API u32 getIndiListByIndiGrpID(u32 indiGrpId, std::list<StructIndicatorInfo>&, int supportType);
ZARVO_API u32 getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion&, IndicatorList&,
                                        const std::string& mibIndex, int mainType, int subType);
// Those of one or two templates that the device delivers. Partial: a template has more.
ZARVO_API u32 getIndiInfoLst(const _stDevVersion&, u32 tmplId, u32 indiGrpId, IndicatorList&, bool& partial,
                             const std::string& mibIndex, int mainType, int subType, u32 secondTmplId = 0,
                             std::vector<StructResIndicatorInfo>* byTemplate = nullptr);
ZARVO_API u32 getResEnableInfo(const _stDevVersion&, _stPMCollectionResource&);

// the data store
ZARVO_API u32 insertResTypeIDForIGID(const CollectionList&);
ZARVO_API u32 deleteLogicIDByColl(const CollectionList&);
ZARVO_API void noifyDataCollectionComplete(const refl::CDateTime& period);

ZARVO_API u32 GetFTPConfig(_stFTPParam&, const std::string& purpose);
