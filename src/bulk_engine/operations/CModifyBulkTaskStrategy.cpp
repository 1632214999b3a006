#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"

#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "messages/qpmsreschange.h"
#include "pm_common/failure.h"

#include <algorithm>

namespace {

constexpr const char* kNoAdapter =
    " Failed to get the Device , Adapter for Device Type ID - %u, Adapter Type - %d Adapter Type - %d";

void PrintDeviceErrorList(const CollectionErrorSet& errors) {
    for (const _StCollectionError& error : errors)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed:: RES_ID = %s", error.oCollectionIndex.strResID.c_str());
}

// Calls the adapters with the current tasks of the collections.
CollectionErrorSet callForAll(const CollectionList& collections,
                              u32 (CDeviceAdaptorInterface::*operation)(const CollectTaskSet&, CollectionErrorSet&),
                              const char* refused, bool forDeletion = false) {
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks, forDeletion);
    CollectionErrorSet errors;
    const auto call = [=](CDeviceAdaptorInterface& adapter, const CollectTaskSet& part, CollectionErrorSet& failed) {
        return (adapter.*operation)(part, failed);
    };
    callAdapters(tasks, {call, kNoAdapter, refused}, errors);
    PrintDeviceErrorList(errors);
    return errors;
}

} // namespace

u32 CModifyBulkTaskStrategy::processModifyRequest(const Request& request, u32 operation, Answer& answer) {
    switch (operation) {
    case 0:
        LogProcess::Warn("SNMP Bulk Collector: Modify Template Info Request Received ");
        return modifyCollectionTemplate(request, answer);
    case 12: LogProcess::Warn("Updating KPI template..."); return changeTemplateOfCollections(request, answer);
    case 2:
    case 3:
    case 4:
    case 8: return modifyMonitorPlan(request, operation, answer);
    case 5: LogProcess::Warn("SNMP Bulk Collector: Modify Resource Attribute Request Received "); return rc::Ok;
    default: return rc::Ok;
    }
}

u32 CModifyBulkTaskStrategy::modifyOnDevice(const CollectTaskSet& tasks, TaskList& failed, EnTaskChange change,
                                            const TaskChangeArgument& argument) {
    const auto modify = [&](CDeviceAdaptorInterface& adapter, const CollectTaskSet& part, CollectionErrorSet& errors) {
        u32 result = rc::Ok;
        for (const CollectTaskPtr& task : part)
            if (const u32 code = adapter.ModifyConfigOnDevice(task, change, argument)) {
                errors.insert({task->lstCollection.front()->oCollectionIndex, code});
                result = code;
            }
        return result;
    };
    CollectionErrorSet errors;
    callAdapters(tasks, {modify, kNoAdapter, "Failed to get the Perf Data"}, errors);
    std::set<structCollectionIndex> refused;
    for (const _StCollectionError& error : errors) refused.insert(error.oCollectionIndex);
    std::ranges::copy_if(tasks, std::back_inserter(failed), [&](const CollectTaskPtr& task) {
        return refused.contains(task->lstCollection.front()->oCollectionIndex);
    });
    return rc::Ok;
}

u32 CModifyBulkTaskStrategy::modifyFTPParam(const CollectTaskPtr& task, const _StxFtpConfigInfo& settings) {
    TaskList failed;
    modifyOnDevice({task}, failed, EnTaskChange::Ftp, &settings);
    return failed.empty() ? rc::Ok : rc::Failed;
}

CollectionErrorSet CModifyBulkTaskStrategy::remakeOnDevice(const CollectionList& collections,
                                                           const CCollectTaskInfo::Change& change,
                                                           CollectionList& notPlaced) {
    // If a stored task remained, reusing its row would delete its collections too.
    retryWhileDatabaseIsAway(
        [&] { callForAll(collections, &CDeviceAdaptorInterface::DeleteConfigOnDevice, "Delete Failed...", true); });
    retryWhileDatabaseIsAway([&] {
        notPlaced.clear();
        CCollectTaskInfo::getInstance()->changeCollections(collections, change, &notPlaced);
        return notPlaced.empty();
    });
    CollectionList made = collections;
    CCommonUtility::deleteErrCollection(made, notPlaced);
    made = CCommonUtility::changedCopies(made, change);
    made.insert(made.end(), notPlaced.begin(), notPlaced.end());
    CollectionErrorSet refused;
    retryWhileDatabaseIsAway([&] { // the devices have no tasks now
        refused = callForAll(made, &CDeviceAdaptorInterface::ApplyConfigOnDevice, "Create Failed...");
        return refused.empty();
    });
    CUpdateInstanceStatStrategy().suspendAgain(made);
    return refused;
}

void CModifyBulkTaskStrategy::modifyResource(const ZarvoCmdMSG& message) {
    qPMSResChange::QAsnResAttrChangeRpt report;
    if (!AsnDecode(report, message.body)) {
        LogProcess::Warn("ASN Decode Failed, Function: modifyResource()");
        return;
    }
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectionList renamed; // one for each resource: a statement renames all its rows
    for (const auto& [resource, name] : report.changedResAttrList) {
        const auto rename = [&](_stPMCollectionInfo& collection) { collection.oPMRes.strResName = name; };
        store.changeCollections(store.getCollectionsOfResource(resource.strFDN), rename);
        const CollectionList collections = store.getCollectionsOfResource(resource.strFDN);
        if (!collections.empty()) renamed.push_back(collections.front());
    }
    if (renamed.empty()) return;
    tellNewNamesWhenDue(renamed);
    FollowUps::inDatabase().add([renamed = std::move(renamed)] {
        retryWhileDatabaseIsAway([&] {
            CollectionList failed;
            dao::CSqlSession session;
            return updateResInfo(renamed, failed, session) == rc::Ok;
        });
    });
}
