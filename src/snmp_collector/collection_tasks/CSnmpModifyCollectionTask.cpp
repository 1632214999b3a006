#include "snmp_collector/collection_tasks/CSnmpModifyCollectionTask.h"

#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include <set>

namespace {

void warn(const char* text) { CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text); }

u32 changePolicy(const CSnmpModifyCollectionTask::ModifyReq& request, bool isNew) {
    stSchedulePolicyInfo policy;
    u32 code = getNewSchedulePolicyFromAsn(policy, request);
    if (code == rc::Ok) code = isNew ? addMonitorPlan(policy) : updateMonitorPlan(policy);
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code},
                             isNew ? "add monitor plan Info failed. ScheduleId:%u"
                                   : "update monitor plan Info failed. ScheduleId:%u",
                             policy.ulSchedulePolicyID);
    return code;
}

} // namespace

u32 CSnmpModifyCollectionTask::modifySNMPCollection(const ModifyReq& request, int operation, Answer& answer) {
    switch (operation) {
    case 0:
        CPMSLogger::writeLog({EnLogLevel::Info}, "SNMP Collector: Modify Template Info Request Received");
        return modifyCollectionTemplate(request, answer);
    case 2:
    case 3:
    case 4:
    case 8: return modifyMonitorPlan(request, operation, answer);
    case 5:
        CPMSLogger::writeLog({EnLogLevel::Info}, "SNMP Collector: Modify Resource Attribute Request Received");
        return modifyResourceInfo(request, answer);
    case 9: return modifySLAParameter(request, answer);
    case 12: return modifyTemplateID(request, answer);
    default: return rc::Ok;
    }
}

u32 CSnmpModifyCollectionTask::modifyResourceInfo(const ModifyReq& request, Answer& answer) {
    StepList steps{getModifyCollectionResInfo(request), request.modifyCollectionLst.size(), answer};
    u32 code =
        steps.run("Resource attributes could not be stored", [](const CollectionList& list, CollectionList& failed) {
            return updateCollectionInfo(list, failed, _enCollectionModifyOpFlag::Resource);
        });
    if (!steps.collections.empty())
        code = steps.run("Resource attributes could not be changed",
                         [](const CollectionList& list, CollectionList& failed) {
                             return CMonitoringCollTaskMgr::getInstance().updateCollResourceInfo(list, failed);
                         });
    answer.result = steps.result(2, 1);
    return code;
}

u32 CSnmpModifyCollectionTask::modifyMonitorPlan(const ModifyReq& request, int operation, Answer& answer) {
    constexpr int modified = 2, deleted = 3;
    RequestRecords records = fillModifyPlanCollections(request);
    StepList steps{std::move(records.collections), request.modifyCollectionLst.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);
    if (steps.collections.empty()) {
        answer.result = 1;
        return rc::PlanNotCached;
    }

    u32 code = rc::Ok;
    EnCollectTaskOper change = EnCollectTaskOper::PlanChanged;
    if (operation == deleted) {
        warn("SNMP Collector: Delete Monitor plan Request Received ");
        change = EnCollectTaskOper::PlanDeleted;
    } else if (operation == modified) {
        CPMSLogger::writeLog({EnLogLevel::Debug}, "SNMP Collector: Modify Monitor Plan Request Received");
        change = EnCollectTaskOper::PlanModified;
        if (const auto& policyId = request.monitorPlan->schedulePolicyID) {
            std::shared_ptr<const stSchedulePolicyInfo> known;
            if (*policyId == 0) // told, and the plan's times are changed all the same
                fillASNResponse(steps.collections, answer, rc::UnknownPlan);
            else if (const u32 failure = getSchedulePolicyByID(policyId->asUnsigned(), known)) {
                CPMSLogger::writeLog({EnLogLevel::Error, failure}, "get SchedulePolicy info failed.ID:%u",
                                     policyId->asUnsigned());
                code = rc::UnknownPlan;
            } else
                code = changePolicy(request, false);
        }
    } else {
        CPMSLogger::writeLog({EnLogLevel::Info}, "SNMP Collector: Change Monitor Plan Request Received");
        code = changePolicy(request, true);
    }
    if (code != rc::Ok) {
        fillASNResponse(steps.collections, answer, code);
        answer.result = 1;
        return code;
    }

    steps.run("Monitor plans could not be stored", [&](const CollectionList& list, CollectionList& failed) {
        return updateCollectionInfo(list, failed, static_cast<_enCollectionModifyOpFlag>(operation));
    });
    u32 result = steps.result(1, 2);
    if (!steps.collections.empty() && !sendCollectTaskList(makeCollectTaskList(steps.collections, change))) {
        warn("Send internal msg in CSnmpModifyCollectionTask::modifyMonitorPlan");
        steps.fail(steps.collections, rc::Failed);
        result = 1;
    }
    answer.result = result;
    return result;
}

u32 CSnmpModifyCollectionTask::modifySLAParameter(const ModifyReq& request, Answer& answer) {
    constexpr u32 notAllChanged = 0x39000A0C;
    RequestRecords records = getModifySLACollectionListFromReqObj(request);
    StepList steps{std::move(records.collections), request.modifyCollectionLst.size(), answer};
    if (records.code != rc::Ok) steps.fail(records.failed, records.code);

    bool anySla = false;
    const u32 code =
        steps.run("SLA parameters could not be changed", [&](const CollectionList& list, CollectionList& failed) {
            for (const CollectionPtr& collection : list) {
                if (!CCommonFunction::IsSLA(collection->oCollectionIndex.ulIndiGroupID)) continue;
                anySla = true;
                _stPMCollectionResource resource = collection->oPMRes;
                DevicePtr device;
                u32 failure = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(resource.uNeID, device);
                const CSnmpSlaProcessor::Parameters params = CSnmpSlaProcessor::fillSlaParam(*collection);
                if (failure == rc::Ok) failure = params.code;
                if (failure == rc::Ok)
                    failure = ModifyPathParam(*device, resource, params.list, collection->oCollectionIndex);
                if (failure == rc::Ok)
                    failure = StartUpPathMib(*device, resource, collection->oCollectionIndex,
                                             collection->uMonitorStatus, params.list);
                if (failure == rc::Ok) continue;
                CPMSLogger::writeLog({EnLogLevel::Warn, failure},
                                     "Failed to change the SLA Path Mib on, Device ID = %u , ResId = %s",
                                     resource.uNeID, resource.strResID.c_str());
                failed.push_back(collection);
            }
            return failed.empty() ? u32{rc::Ok} : notAllChanged;
        });
    answer.result = steps.collections.empty() ? 1 : anySla && steps.collections.size() == steps.requested ? 0 : 2;
    return code != rc::Ok || records.code != rc::Ok ? notAllChanged : u32{rc::Ok};
}

u32 CSnmpModifyCollectionTask::updateActiveTrendStatusSet(const TrendReq& request) {
    std::list<StActiveTrendStatusSetItem> items;
    for (const auto& item : request.oAsnUpdateTrendStatusStateItem)
        items.push_back({item.resID, item.indicatorGroupID.asUnsigned(), item.granularity.asUnsigned()});
    const u32 code = updateActiveTrendSet(items, static_cast<EnTrendOperateType>(int(request.trendStatusOperation)));
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "CSnmpModifyCollectionTask::updateActiveTrendStatusSet");
    return code;
}
