/*
 * Carries out change requests for existing collections and writes the outcome into the response.
 * modifySNMPCollection picks a handler by the operation number. The plan, resource and SLA
 * handlers put the affected collections in a StepList, which also holds the answer, and run the
 * change on it. Where there is more than one step, the stored data is changed first and the live
 * collections or the internal message follow. updateActiveTrendStatusSet stands apart: it turns
 * its request into a list and makes a single call.
 */
#include "snmp_collector/collection_tasks/CSnmpModifyCollectionTask.h"

#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "common/result_codes.h"
#include "snmp_collector/collection_tasks/sla_tests.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"

#include <algorithm>

namespace {

enum PlanOperation { Modified = 2, Deleted = 3 }; // any other number: another plan

// Changes the plan's schedule. The times belong to each collection.
Result changeSchedulePolicy(const ModifyRequest& request, int operation) {
    // Operation 2 edits a plan that must already be known. The other numbers that get here, 4 and
    // 8, skip this check and add a plan.
    if (operation == Modified) {
        const auto& id = request.monitorPlan->schedulePolicyID;
        // A missing ID or 0 names no plan to edit. This counts as success, so modifyMonitorPlan
        // goes on to the collections.
        if (!id || *id == 0) return rc::Ok;
        std::shared_ptr<const stSchedulePolicyInfo> known;
        // The lookup's own code goes to the log, while the caller gets rc::UnknownPlan whatever
        // the cause was.
        if (const u32 code = getSchedulePolicyByID(id->asUnsigned(), known)) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "get SchedulePolicy info failed.ID:%u", id->asUnsigned());
            return rc::UnknownPlan;
        }
    }
    stSchedulePolicyInfo policy;
    u32 code = getNewSchedulePolicyFromAsn(policy, request);
    // The text follows the step that was tried last, so the one log call below fits a failure in
    // reading, updating or adding.
    const char* failure = "get info from asn failed. ScheduleId:%u";
    if (code == rc::Ok) {
        code = operation == Modified ? updateMonitorPlan(policy) : addMonitorPlan(policy);
        failure = operation == Modified ? "update monitor plan Info failed. ScheduleId:%u"
                                        : "add monitor plan Info failed. ScheduleId:%u";
    }
    if (code != rc::Ok) CPMSLogger::writeLog({EnLogLevel::Error, code}, failure, policy.ulSchedulePolicyID);
    return code;
}

} // namespace

// A number without a case returns rc::Ok and leaves the answer untouched.
u32 CSnmpModifyCollectionTask::modifySNMPCollection(const ModifyReq& request, int operation, ModifyRsp& response) {
    Answer& answer = response.response;
    switch (operation) {
    case 0:
        LogProcess::Info("SNMP Collector: Modify Template Info Request Received");
        return modifyCollectionTemplate(request, answer);
    case 2:
        LogProcess::Debug("SNMP Collector: Modify Monitor Plan Request Received");
        return modifyMonitorPlan(request, operation, EnCollectTaskOper::PlanModified, answer);
    case 3:
        LogProcess::Warn("SNMP Collector: Delete Monitor plan Request Received");
        return modifyMonitorPlan(request, operation, EnCollectTaskOper::PlanDeleted, answer);
    case 4:
    case 8:
        LogProcess::Info("SNMP Collector: Change Monitor Plan Request Received");
        return modifyMonitorPlan(request, operation, EnCollectTaskOper::PlanChanged, answer);
    case 5:
        LogProcess::Info("SNMP Collector: Modify Resource Attribute Request Received");
        return modifyResourceInfo(request, answer);
    case 9: return modifySLAParameter(request, answer);
    case 12: return modifyTemplateID(request, answer);
    default: return rc::Ok;
    }
}

Result CSnmpModifyCollectionTask::modifyResourceInfo(const ModifyReq& request, Answer& answer) {
    StepList steps(getModifyCollectionResInfo(request), answer, "");
    u32 code =
        steps.run("Resource attributes could not be stored", [](const CollectionList& list, CollectionList& failed) {
            return updateCollectionInfo(list, failed, _enCollectionModifyOpFlag::Resource);
        });
    // With an empty list there is nothing to change in memory, and the code of the storage step is
    // returned. Otherwise the second run overwrites code, so the return value then speaks for the
    // live collections.
    if (!steps.collections.empty())
        code = steps.run("Resource attributes could not be changed",
                         [](const CollectionList& list, CollectionList& failed) {
                             return CMonitoringCollTaskMgr::getInstance().updateCollResourceInfo(list, failed);
                         });
    answer.result = steps.result(2, 1);
    return code;
}

Result CSnmpModifyCollectionTask::modifyMonitorPlan(const ModifyReq& request, int operation, EnCollectTaskOper change,
                                                    Answer& answer) {
    StepList steps(fillModifyPlanCollections(request), answer, "The request has no monitor plan");
    if (steps.collections.empty()) {
        answer.result = 1;
        return rc::PlanNotCached;
    }
    if (operation != Deleted)
        if (const u32 code = changeSchedulePolicy(request, operation)) {
            // The plan must be stored before collections refer to it. If that fails, the request
            // ends here, before any collection is updated, and the collections are answered with
            // the plan's code.
            fillASNResponse(steps.collections, answer, code);
            answer.result = 1;
            return code;
        }
    // monitorPlan is dereferenced without a test, here and in changeSchedulePolicy. A request
    // without a plan must therefore have given an empty list above.
    const auto& policyId = request.monitorPlan->schedulePolicyID;
    if (operation == Modified && policyId && *policyId == 0) // this is reported, but the plan's times are still changed
        fillASNResponse(steps.collections, answer, rc::UnknownPlan);

    // The operation number doubles as the storage flag, so the values of _enCollectionModifyOpFlag
    // must agree with the numbers 2, 3, 4 and 8 that modifySNMPCollection passes.
    steps.run("Monitor plans could not be stored", [=](const CollectionList& list, CollectionList& failed) {
        return updateCollectionInfo(list, failed, static_cast<_enCollectionModifyOpFlag>(operation));
    });
    steps.finish(change, steps.result(1, 2), "Send internal msg in CSnmpModifyCollectionTask::modifyMonitorPlan");
    // The early exits return an rc code, but from here the caller gets the result number that is
    // also in the answer.
    return answer.result.asUnsigned();
}

Result CSnmpModifyCollectionTask::modifySLAParameter(const ModifyReq& request, Answer& answer) {
    StepList steps(getModifySLACollectionListFromReqObj(request), answer, "SLA parameters from ASN failed");
    // Taken from the full list before the step runs, because the result below needs to know what
    // was requested.
    const bool anySla = std::ranges::any_of(steps.collections, [](const CollectionPtr& collection) {
        return CCommonFunction::IsSLA(collection->oCollectionIndex.ulIndiGroupID);
    });
    steps.run("SLA parameters could not be changed", changeTestParameters);
    // 1 means that there was nothing to change, 0 that the step was complete and at least one
    // collection belongs to an SLA group, and 2 covers the rest. For example, two collections
    // outside SLA groups give 2 even if the step is complete, while the return code is then
    // rc::Ok.
    answer.result = steps.collections.empty() ? 1 : anySla && steps.isComplete() ? 0 : 2;
    return steps.isComplete() ? rc::Ok : rc::TestsNotChanged;
}

u32 CSnmpModifyCollectionTask::updateActiveTrendStatusSet(const TrendReq& request, TrendRsp& response) {
    std::list<StActiveTrendStatusSetItem> items;
    for (const auto& item : request.oAsnUpdateTrendStatusStateItem)
        items.push_back({item.resID, item.indicatorGroupID.asUnsigned(), item.granularity.asUnsigned()});
    const u32 code = updateActiveTrendSet(items, static_cast<EnTrendOperateType>(int(request.trendStatusOperation)));
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "CSnmpModifyCollectionTask::updateActiveTrendStatusSet");
    response.errorResponse = code;
    return code;
}
