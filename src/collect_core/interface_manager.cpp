#include "collect_core/interface_manager.h"
#include "collect_core/push/push_task.h"
#include "collect_core/templates/schedules.h"
#include "collect_core/templates/template_checks.h"
#include "collect_core/templates/template_loading.h"
#include "common/result_codes.h"
#include "data_store/config/indicator_groups.h"
#include "messages/commands.h"
#include "pm_common/failure.h"
#include "pm_common/settings.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/task_creator.h"

CCollectorLibInterfaceMgr& CCollectorLibInterfaceMgr::getInstance() {
    static CCollectorLibInterfaceMgr manager;
    return manager;
}

Result CCollectorLibInterfaceMgr::InitCollectorLib() {
    std::lock_guard lock(m_startLock);
    if (bInitialised) return rc::Ok;
    const ZarvoTaskRow tasks[] = {
        {1, "ReceivePushFileTask", createTask<ReceivePushFileTask>, {cmd::SEND_PUSH_FILE_INFO}, CmdSource::ownProcess}};
    ZarvoTaskCreator::Instance()->registerTable(tasks);
    const auto isMissing = [](u16 taskMgr, const char* text) {
        if (ZarvoAppMgr::Instance()->FindTaskMgrByID(taskMgr)) return false;
        LogProcess::Warn(text);
        return true;
    };
    if (isMissing(111, "CCollectorLibInterfaceMgr::InitCollectorLib, the OPERATION_HANDLER_TASK_MGR is exited/not "
                       "registered.") ||
        isMissing(112, "CCollectorLibInterfaceMgr::InitCollectorLib,                      the "
                       "DATA_COLLECTION_TASK_MGR has exited/not registered."))
        return rc::NoTaskManager;
    bInitialised = true;
    return rc::Ok;
}

void CCollectorLibInterfaceMgr::release() {
    mapTemplateInfo.clear();
    mapTemplateTrend.clear();
    mapHaapTrafficLimit.clear();
    mapSchedulePolicy.clear();
    mapIndiGroupInfo.clear();
    mapIndiInfoList.clear();
    mapCastResType.clear();
    mapTypeCastIndiListKey.clear();
    mapResEnableFormula.clear();
    bInitialised = false;
}

u32 CCollectorLibInterfaceMgr::getSnmpCollDeployType() {
    static const int type = CPMSCommonFunctions::getKwtsConfigIntValue("SNMP_COLL_DEPLOY_TYPE", 0);
    return u32(type);
}

u32 CCollectorLibInterfaceMgr::getTemplateInfoByTmplID(u32 tmplId, TemplatePtr& info) {
    return mapTemplateInfo.get(tmplId, info, [&](_stTemplateInfo& fresh) {
        return CDBConfigReaderInterface::getTemplateInfoByTmplID(tmplId, fresh);
    });
}

u32 CCollectorLibInterfaceMgr::reloadTemplateInfo(u32 tmplId, TemplatePtr& info) {
    mapTemplateInfo.drop(tmplId);
    info = nullptr;
    return getTemplateInfoByTmplID(tmplId, info);
}

Result CCollectorLibInterfaceMgr::updateTempateInfo(u32 tmplId) {
    TemplatePtr fresh;
    mapTemplateTrend.drop(tmplId);
    return mapTemplateInfo.drop(tmplId) ? getTemplateInfoByTmplID(tmplId, fresh) : u32(rc::Ok);
}

Result CCollectorLibInterfaceMgr::delMonitoringTemplate(const std::list<u32>& tmplIds) {
    for (const u32 id : tmplIds) {
        mapTemplateInfo.drop(id);
        mapTemplateTrend.drop(id);
        mapHaapTrafficLimit.drop(id);
    }
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::isTemplateTrendOrNot(u32 tmplId, bool& isTrend) {
    std::shared_ptr<const bool> kept;
    const u32 code = mapTemplateTrend.get(
        tmplId, kept, [&](bool& fresh) { return CDBConfigReaderInterface::isTemplateTrendOrNot(tmplId, fresh); });
    if (code != rc::Ok) return rc::QueryFailed;
    isTrend = *kept;
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::getHaapTrafficLimitByTemplateId(u32 tmplId, long double& limit) {
    std::shared_ptr<const long double> kept;
    const u32 code = mapHaapTrafficLimit.get(tmplId, kept, [&](long double& fresh) {
        return CDBConfigReaderInterface::getHaapTrafficLimitByTemplateId(tmplId, fresh);
    });
    if (code != rc::Ok) return rc::QueryFailed;
    limit = *kept;
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::updateHaapTrafficLimitByTemplateId(u32 tmplId, long double limit) {
    mapHaapTrafficLimit.put(tmplId, limit);
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::getSchedulePolicyByID(u32 policyId, PolicyPtr& policy) {
    return mapSchedulePolicy.get(policyId, policy, [&](stSchedulePolicyInfo& fresh) {
        return CDBConfigReaderInterface::getSchedulePolicyByID(policyId, fresh);
    });
}

Result CCollectorLibInterfaceMgr::addMonitorPlan(const stSchedulePolicyInfo& policy) {
    mapSchedulePolicy.put(policy.ulSchedulePolicyID, policy);
    return rc::Ok;
}

Result CCollectorLibInterfaceMgr::updateMonitorPlan(const stSchedulePolicyInfo& policy) {
    if (mapSchedulePolicy.drop(policy.ulSchedulePolicyID)) return addMonitorPlan(policy);
    return failure(rc::PlanNotCached, "updateMonitorPlan error.updateMonitorPlan info not found in map, id:" +
                                          std::to_string(policy.ulSchedulePolicyID));
}

Result CCollectorLibInterfaceMgr::delSchedulePolicy(const std::list<u32>& policyIds) {
    for (const u32 id : policyIds) mapSchedulePolicy.drop(id);
    return rc::Ok;
}

u32 CCollectorLibInterfaceMgr::getIndicatorGroupDetailByID(u32 indiGrpId, GroupPtr& group) {
    const u32 code = mapIndiGroupInfo.get(
        indiGrpId, group, [&](StIndicatorGroupInfo& fresh) { return getIndiGroupInfoByIndiGroupID(indiGrpId, fresh); });
    if (code == rc::Ok) return rc::Ok;
    return failure(rc::IndicatorGroupFailed,
                   "Get Indicator group info from DB failed, indiGrp id:" + std::to_string(indiGrpId));
}
