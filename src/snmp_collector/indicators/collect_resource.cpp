/*
 * Prepares what a collection needs before its rounds: the plan, empty samples that fit the plan,
 * the period, and the schedule for missed periods. planOfCollection() finds the plan,
 * applyHaapPeriod() may change the period and the placeholder values, and
 * makeCollectResourceObject() then completes the task's resource. modifyCollectResourceObject()
 * gives an existing task a new resource and runs the last two steps on it. It and withoutSamples()
 * build a new object and leave the old one as it is for those who still hold it.
 */
#include "snmp_collector/indicators/collect_resource.h"

#include "collect_core/library.h"
#include "loggers/pms_logger.h"
#include "pm_common/schedules.h"
#include "pm_common/times.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

namespace {

// Creates the schedule for a collection whose missed periods are read later.
std::unique_ptr<CSnmpMendInfoPara> FormMendingInfo(const StCollectTask& task, const StCollectRes& resource) {
    auto mend = std::make_unique<CSnmpMendInfoPara>();
    const CollectionPtr collection = task.pStPMCollection->get();
    // The device of the resource takes precedence; the collection's own uNeID is used only if
    // there is none.
    const u32 devId = resource.pDeviceInfo ? resource.pDeviceInfo->get()->ulDevId : collection->oPMRes.uNeID;
    mend->varTaskStartTime = collection->varStartTime;
    mend->varTaskEndTime = collection->varEndTime;
    // The conversion has to come before the assignments that follow, because they copy the start
    // time into the record and mending positions, which must be in the device's time too.
    CPMSCommonFunctions::convUTCTimetoNETime(mend->varTaskStartTime, devId);
    CPMSCommonFunctions::convUTCTimetoNETime(mend->varTaskEndTime, devId);
    mend->varLatestRecordTime = mend->varPrevRecordTime = mend->varTaskStartTime;
    mend->varLastRecordTime = mend->varMendPosTime = mend->varTaskStartTime;
    mend->nPeriod = static_cast<int>(task.uCollectPeriod);

    std::shared_ptr<const stSchedulePolicyInfo> policy;
    if (getSchedulePolicyByID(collection->uScheduleID, policy) != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the schedule info");
        // A schedule that cannot be read is replaced by a default one, so `policy` is not null
        // from here on and mending is still set up.
        policy = std::make_shared<const stSchedulePolicyInfo>(defaultSchedulePolicy(collection->uScheduleID));
    }
    mend->nScheduleType = policy->nScheduleType;
    mend->strDayString = policy->strDayString;
    CPMSCommonFunctions::GetTimeSegmentList(mend->lstTimeSegment, *policy);
    return mend;
}

} // namespace

// `plan` is set by planFor() and only if the indicators could be read, so check the returned code
// before using it.
u32 planOfCollection(const _stPMCollectionInfo& collection, const StDeviceInfo& device, PlanPtr& plan, bool& partial) {
    const _stPMCollectionResource& resource = collection.oPMRes;
    IndicatorList indicators;
    // The second template counts only together with a first one: if uTmplID is 0, 0 is passed even
    // if uTCATmplID is set.
    const u32 first = collection.templateId(), second = collection.uTmplID != 0 ? collection.uTCATmplID : 0;
    const u32 code = getIndiInfoLst(deviceVersion(device), first, collection.oCollectionIndex.ulIndiGroupID, indicators,
                                    partial, resource.strMibIndex, resource.nMainType, resource.nSubType, second);
    return code != rc::Ok ? code : planFor(indicators, plan);
}

// Runs the lookups and discards their results, so a failure has no effect on the caller. The plan
// also ends with this call unless somebody else holds it, because planFor() caches only weak
// pointers.
void readIndicators(const _stPMCollectionInfo& collection) {
    DevicePtr device;
    PlanPtr plan;
    bool partial = false, isTrend = false;
    if (CSnmpDeviceInfo::getInstance().getDevInfoByDevID(collection.oPMRes.uNeID, device) == rc::Ok)
        planOfCollection(collection, *device, plan, partial);
    if (collection.uTmplID != 0) isTemplateTrendOrNot(collection.uTmplID, isTrend);
}

// Only kHaapGroup is affected. The task then runs with period 5, and the configured granularity is
// kept in uHaapPeriod: a granularity of 15 gives 5 and 15.
void applyHaapPeriod(StCollectTask& task) {
    const CollectionPtr collection = task.pStPMCollection->get();
    if (collection->oCollectionIndex.ulIndiGroupID != kHaapGroup) return;
    task.uCollectPeriod = 5;
    task.uHaapPeriod = collection->oCollectionIndex.ulGranularity;
    long double limit = 0;
    // A failed lookup is only logged, and the placeholder values are still computed and replace
    // the collection's MIB index.
    if (const u32 code = getHaapTrafficLimitByTemplateId(collection->uTmplID, limit))
        CPMSLogger::writeLog({EnLogLevel::Error, code}, " get Traffic limit by template ID failed");
    task.pStPMCollection->change(
        [values = haapPlaceholderValues(limit)](auto& record) { record.oPMRes.strMibIndex = values; });
}

// Expects pCollectRes to be set. With an empty plan a persistent task still gets rc::Ok, but no
// samples are created, so success alone does not mean that pMibObjList exists.
u32 makeCollectResourceObject(StCollectTask& task, bool persistent) {
    StCollectRes& resource = *task.pCollectRes;
    if (!resource.pPlan || resource.pPlan->lstSnmpIndiConf.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::NoIndicators}, "pCollectMO->lstSnmpIndiConf is empty!");
        return persistent ? rc::Ok : rc::NoIndicators;
    }
    // One object per template, in the same order, because Operand::object is used as an index into
    // both.
    resource.pMibObjList = std::make_unique<CSnmpMibObjList>(resource.pPlan->templates.size());
    resource.bFirstCollection = true;
    const u32 tmplId = task.pStPMCollection->get()->uTmplID;
    // Without a template, or if the lookup fails, the resource is not treated as a trend.
    if (tmplId == 0 || isTemplateTrendOrNot(tmplId, resource.bTrend) != rc::Ok) resource.bTrend = false;
    if (resource.pIndiGroupInfo && resource.pIndiGroupInfo->bMended)
        resource.pMendPara = FormMendingInfo(task, resource);
    return rc::Ok;
}

// An empty plan is rejected before the task is touched, so it keeps its present resource in that
// case.
Result modifyCollectResourceObject(const ScheduledTask& task, PlanPtr plan) {
    if (!plan || plan->lstSnmpIndiConf.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::NoIndicators}, "pCollectMO->lstSnmpIndiConf is empty!");
        return rc::NoIndicators;
    }
    // This reference keeps the old resource alive while its fields are copied and the task is
    // switched over.
    const std::shared_ptr<StCollectRes> old = task->pCollectRes;
    auto fresh = std::make_shared<StCollectRes>();
    fresh->pPlan = std::move(plan);
    fresh->pCollectTask = task;
    if (old) {
        fresh->pIndiGroupInfo = old->pIndiGroupInfo;
        fresh->pDeviceInfo = old->pDeviceInfo;
        fresh->oTestReply = old->oTestReply;
        fresh->formerIndexes = old->formerIndexes;
    }
    // The new resource has to be in place before the steps below, because
    // makeCollectResourceObject() works on the one that the task holds.
    task->pCollectRes = std::move(fresh);

    // Has to come first, because the mending schedule copies uCollectPeriod as its period.
    applyHaapPeriod(*task);
    return makeCollectResourceObject(*task, false);
}

// The caller has to put the result into the task; nothing here does so. Unlike
// modifyCollectResourceObject(), this keeps the plan and the trend flag without looking them up
// again.
std::shared_ptr<StCollectRes> withoutSamples(const StCollectRes& old) {
    auto fresh = std::make_shared<StCollectRes>();
    fresh->pPlan = old.pPlan;
    fresh->pIndiGroupInfo = old.pIndiGroupInfo;
    fresh->pDeviceInfo = old.pDeviceInfo;
    fresh->pCollectTask = old.pCollectTask;
    fresh->oTestReply = old.oTestReply;
    fresh->bTrend = old.bTrend;
    fresh->formerIndexes = old.formerIndexes;
    if (fresh->pPlan) fresh->pMibObjList = std::make_unique<CSnmpMibObjList>(fresh->pPlan->templates.size());
    // The mending state is copied as a separate object, so its positions carry over, and later
    // changes to one resource do not show in the other.
    if (old.pMendPara) fresh->pMendPara = std::make_unique<CSnmpMendInfoPara>(*old.pMendPara);
    return fresh;
}
