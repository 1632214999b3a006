// Changes the times at which collections are monitored.
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "pm_common/texts.h"

#include <map>

namespace {

using Request = CModifyBulkTaskStrategy::Request;
using Answer = CModifyBulkTaskStrategy::Answer;
// The value is also cast to _enCollectionModifyOpFlag for updateCollectionInfo, so these numbers
// have to agree with that enum too.
enum PlanOperation : u32 { Modified = 2, Deleted = 3 }; // any other value: a different plan

// Builds complete records from the store's copies, so that a request that names only keys and a
// plan doesn't blank the other fields. Without a plan, each collection is refused with
// PlanNotCached. modifyMonitorPlan then stops at its check for an empty list, and so it may
// dereference monitorPlan after that check.
RequestRecords fillModifyPlanCollections(const Request& request) {
    return recordsOf(request.modifyCollectionLst, [&](const auto& config, _stPMCollectionInfo& record) {
        record.oCollectionIndex = requests::keyOf(config.collectionIndex);
        if (!request.monitorPlan) return u32{rc::PlanNotCached};
        CollectionPtr known; // exported collections also have a row, which must not change
        // The key was set before this lookup, so a record that is refused here still tells which
        // collection it was.
        if (const u32 code = CCollectTaskInfo::getInstance()->getCollectionByIndex(record.oCollectionIndex, known))
            return code;
        // Including its status: a collection that should be resumed must first be resumed on its device.
        record = *known;
        // This has to follow the copy of the stored record, which would otherwise overwrite the
        // new times with the old ones.
        requests::setTimes(record, *request.monitorPlan);
        return u32{rc::Ok};
    });
}

// The text needs the placeholders %u, %u and %s in this order: policy ID, code and the message for
// the code. The code is handed back so that callers can log and return in one statement.
u32 logFailure(const char* text, u32 policyId, u32 code) {
    CPMSLogger::writeLog({EnLogLevel::Warn}, text, policyId, code, getErrorMsg(code).c_str());
    return code;
}

// Updates the policy that the plan refers to, if there is one.
u32 modifySchedulePolicy(const Request& request) {
    // ID 0 succeeds without a lookup. If the request explicitly contains 0, modifyMonitorPlan
    // reports UnknownPlan itself, but still changes the times.
    const u32 id = request.monitorPlan->schedulePolicyID.valueOrDefault().asUnsigned();
    if (id == 0) return rc::Ok;
    CCollectorLibInterfaceMgr::PolicyPtr known;
    // The code of the lookup is only logged. The caller gets UnknownPlan, which modifyMonitorPlan
    // then reports for the collections.
    if (const u32 code = getSchedulePolicyByID(id, known)) {
        logFailure("get SchedulePolicy info failed.ID:%u, ErrorCode:%u, ErrorInfo:%s", id, code);
        return rc::UnknownPlan;
    }
    stSchedulePolicyInfo policy;
    if (const u32 code = getNewSchedulePolicyFromAsn(policy, request))
        return logFailure("get info from asnfailed. ScheduleId:%u, ErrorCode:%u, ErrorInfo:%s", id, code);
    if (const u32 code = updateMonitorPlan(policy))
        return logFailure("update monitor plan Info failed. ScheduleId:%u, ErrorCode:%u, ErrorInfo:%s", id, code);
    return rc::Ok;
}

// Nothing is looked up first, unlike in modifySchedulePolicy. The ID in the messages comes from
// the policy, which getNewSchedulePolicyFromAsn fills.
u32 addSchedulePolicy(const Request& request) {
    stSchedulePolicyInfo policy;
    if (const u32 code = getNewSchedulePolicyFromAsn(policy, request))
        return logFailure("get info from asnfailed. ScheduleId:%u, ErrorCode:%u, ErrorInfo:%s",
                          policy.ulSchedulePolicyID, code);
    if (const u32 code = addMonitorPlan(policy))
        return logFailure("add monitor plan Info failed. ScheduleId:%u, ErrorCode:%u, ErrorInfo:%s",
                          policy.ulSchedulePolicyID, code);
    return rc::Ok;
}

} // namespace

// Works in three stages: build the records, change the schedule policy, then change the
// collections device by device. answer.result is 0 if all collections were changed, 1 if none were
// and 2 if only some were. The return value is the same number at the end, but an error code when
// the function stops early.
u32 CModifyBulkTaskStrategy::modifyMonitorPlan(const Request& request, u32 operation, Answer& answer) {
    CCollectionRspHelper& helper = *CCollectionRspHelper::getInstance();
    LogProcess::Warn(operation == Modified  ? "SNMP Bulk Collector: Modify Monitor Plan Request Received "
                     : operation == Deleted ? "SNMP Collector: Delete Monitor plan Request Received "
                                            : "SNMP Bulk Collector: Change Monitor Plan Request Received ");
    auto [collections, failed, refusal] = fillModifyPlanCollections(request);
    if (!failed.empty()) helper.fillErrInfoReturn(failed, answer, refusal);
    if (collections.empty()) {
        answer.result = 1;
        return rc::PlanNotCached;
    }
    // The policy comes before the collections: if it can't be written, no row, stored record or
    // device has been touched yet, and all remaining collections are reported with its code. A
    // deletion leaves the policy alone.
    if (operation != Deleted)
        if (const u32 code = operation == Modified ? modifySchedulePolicy(request) : addSchedulePolicy(request)) {
            helper.fillErrInfoReturn(collections, answer, code);
            answer.result = 1;
            return code;
        }
    const auto& policyId = request.monitorPlan->schedulePolicyID;
    // This is reported, but the plan's times are changed anyway.
    if (operation == Modified && policyId && *policyId == 0)
        helper.fillErrInfoReturn(collections, answer, rc::UnknownPlan);

    // Only these three fields are taken over, so a stored record keeps its status, template and
    // resource. The first record can stand for the others because setTimes filled them all from
    // the same plan. front() is valid because an empty list has already returned.
    const auto takePlan = [plan = collections.front()](_stPMCollectionInfo& collection) { // the same for all
        collection.varStartTime = plan->varStartTime;
        collection.varEndTime = plan->varEndTime;
        collection.uScheduleID = plan->uScheduleID;
    };
    // Rows are written before the store, and the store is changed before the adapters are called.
    // A collection whose row failed is taken out in between, so it keeps its old times in the
    // store as well.
    const auto change = [&](const CollectionList& ofDevice, CollectionErrorSet& errors) {
        CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
        // The records are read from the store again, and collections it no longer knows drop out
        // here. The change is made on copies, so the stored records stay as they are until
        // changeCollections.
        CollectionList changed = CCommonUtility::changedCopies(CCommonUtility::knownOf(ofDevice), takePlan), notStored;
        const u32 code = updateCollectionInfo(changed, notStored, static_cast<_enCollectionModifyOpFlag>(operation));
        addErrors(notStored, code, errors);
        CCommonUtility::takeFailed(changed, errors);
        store.changeCollections(changed, takePlan);
        CollectTaskSet tasks;
        // Tasks are collected only after the store has changed, so they contain the new times.
        // Tasks that measure nothing are left out, as alsoEmpty isn't passed.
        store.getCollectTask(changed, tasks);
        // Adapters that don't support plans refuse, which is harmless because the engine does the scheduling.
        CollectionErrorSet notTold;
        modifyOnDevice(tasks, notTold, EnTaskChange::Plan, {});
        if (!notTold.empty()) LogProcess::Warn("Failed to modify monitor plan on device");
        return code;
    };
    CollectionErrorSet errors;
    forEachDevice(collections, change, errors);
    for (const auto& [index, code] : errors) helper.addErrInfo(answer, index, code);
    // Moves the records that failed on the way from one list to the other, so that the two lists
    // together still hold each requested collection.
    failed.splice(failed.end(), CCommonUtility::takeFailed(collections, errors));
    // Example: of 5 collections, 2 are unknown to the store and 1 row can't be written. failed
    // then has 2 + 1 = 3 records and collections has 2, which gives 2. If all 5 fail, collections
    // is empty and the result is 1.
    const u32 result = failed.empty() ? 0 : collections.empty() ? 1 : 2;
    answer.result = result;
    return result;
}
