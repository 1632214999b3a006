#pragma once

#include "collect_core/indicators/device_indicators.h"
#include "collect_core/template_records.h"
#include "common/cache.h"
#include "common/collection_records.h"
#include "common/indicator_records.h"
#include "common/result_codes.h"
#include "common/schedule.h"
#include "zarvo_sdk/export.h"
#include <atomic>
#include <list>
#include <mutex>
#include <string>
#include <tuple>
#include <utility>

struct StIndiListKey { // the indicators of a group as delivered by a device
    u32 ulIndiGroupID = 0;
    u16 usDevTypeID = 0;
    int nDevVersionID = 0; // devices of different versions may have no detailed version
    std::string strDevDetailVersion;
    EnCollectorType enCollectProtocol = EnCollectorType::Snmp;
    int nMode = 0; // of the resource, if a formula depends on it

    auto key() const {
        return std::tie(ulIndiGroupID, usDevTypeID, nDevVersionID, strDevDetailVersion, enCollectProtocol, nMode);
    }
    friend bool operator==(const StIndiListKey& a, const StIndiListKey& b) { return a.key() == b.key(); }
    friend std::size_t hash_value(const StIndiListKey& k) { return boost::hash_value(k.key()); }
};
struct StIndiInfoList {
    IndicatorList lstIndicator;
    u32 ulResult = 0;          // why the list is empty: no definition, or an invalid formula
    bool bModeFormula = false; // there is a separate list for each mode
};
struct StResEnableKey { // a resource type on a device
    int nMainType = 0, nSubType = 0;
    u16 usDevTypeID = 0;
    int nDevVersionID = 0;
    std::string strDevVersionName, strDevDetailVersion;

    auto key() const {
        return std::tie(nMainType, nSubType, usDevTypeID, nDevVersionID, strDevVersionName, strDevDetailVersion);
    }
    friend bool operator==(const StResEnableKey& a, const StResEnableKey& b) { return a.key() == b.key(); }
    friend std::size_t hash_value(const StResEnableKey& k) { return boost::hash_value(k.key()); }
};

// The caches of the library's functions. The result of a query is cached until a command reports a change. Records
// are shared and never change, so old ones can still be used.
class ZARVO_API CCollectorLibInterfaceMgr {
public:
    using GroupPtr = std::shared_ptr<const StIndicatorGroupInfo>;
    using PolicyPtr = std::shared_ptr<const stSchedulePolicyInfo>;

    static CCollectorLibInterfaceMgr& getInstance();
    Result InitCollectorLib(); // rc::NoTaskManager: one of the collector's task managers is missing
    bool isInitialised() const { return bInitialised; }
    void release(); // clears all caches

    // templates
    u32 getTemplateInfoByTmplID(u32 tmplId, TemplatePtr&);
    u32 reloadTemplateInfo(u32 tmplId, TemplatePtr&);
    Result updateTempateInfo(u32 tmplId); // reads the template again if it is cached
    Result delMonitoringTemplate(const std::list<u32>& tmplIds);
    u32 isTemplateTrendOrNot(u32 tmplId, bool& isTrend);
    u32 getHaapTrafficLimitByTemplateId(u32 tmplId, long double& limit);
    u32 updateHaapTrafficLimitByTemplateId(u32 tmplId, long double limit); // only here, not in the database

    // schedules
    u32 getSchedulePolicyByID(u32 policyId, PolicyPtr&);
    Result addMonitorPlan(const stSchedulePolicyInfo&);
    Result updateMonitorPlan(const stSchedulePolicyInfo&); // rc::PlanNotCached
    Result delSchedulePolicy(const std::list<u32>& policyIds);

    // indicators: in indicators/indicator_lists.cpp, except for the groups
    u32 getIndicatorGroupDetailByID(u32 indiGrpId, GroupPtr&);
    u32 getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion&, IndicatorList&, const std::string& mibIndex,
                                  int mainType, int subType);
    u32 getIndiInfoLst(const _stDevVersion&, u32 tmplId, u32 indiGrpId, IndicatorList&, bool& partial,
                       const std::string& mibIndex, int mainType, int subType, u32 secondTmplId,
                       std::vector<StructResIndicatorInfo>*);
    u32 getResEnableInfo(const _stDevVersion&, _stPMCollectionResource&);
    void forgetInternalDevice(u32 neId) { mapTypeCastIndiListKey.drop(neId); } // it is upgraded with its NE

    // for outside callers
    static u32 getSnmpCollDeployType(); // SNMP_COLL_DEPLOY_TYPE of the process's configuration
    // Adds the resource types that are not in the map yet. rc::Failed: there were none to add.
    u32 resolveTDTResTypeList(const std::list<StTDTResType>&, std::map<StTDTResType, u32>& resTypeIds);

private:
    using IndiInfoListPtr = std::shared_ptr<const StIndiInfoList>;
    u32 getIndiInfoLstByIndiGrpID(u32 indiGrpId, const _stDevVersion&, IndiInfoListPtr&, const std::string& mibIndex,
                                  int mainType, int subType); // the cached list itself
    // Some types of resources are measured by a device inside the NE. In this case, its type and version replace those
    // of the NE.
    u32 checkIfNeedToUpdateDeviceTypeID(int mainType, int subType, _stDevVersion&);

    Cache<u32, _stTemplateInfo> mapTemplateInfo;
    Cache<u32, bool> mapTemplateTrend;
    Cache<u32, long double> mapHaapTrafficLimit;
    Cache<u32, stSchedulePolicyInfo> mapSchedulePolicy;
    Cache<u32, StIndicatorGroupInfo> mapIndiGroupInfo;
    Cache<StIndiListKey, StIndiInfoList> mapIndiInfoList;
    Cache<std::pair<int, int>, bool> mapCastResType;  // by main and sub type: whether it is measured inside the NE
    Cache<u32, StIndiListKey> mapTypeCastIndiListKey; // by NE: type and version of the device inside it
    Cache<StResEnableKey, std::string> mapResEnableFormula;
    std::mutex m_startLock;
    std::atomic<bool> bInitialised = false;
};
