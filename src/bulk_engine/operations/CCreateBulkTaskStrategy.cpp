/*
 * Activates collections in three steps: in the store, on the device, in the table.
 * createInstance() runs them in this order, because the tasks for the device are built from what
 * the store contains. After each step it takes out what was refused, and undoes the former steps
 * for collections that are new. applyOnDevices() is the device step, and replaceOnDevice() uses it
 * again to restore a device after tasks were deleted there. RTP collections take a shorter path
 * that uses neither the store nor the table.
 */
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CDeleteBulkTaskStrategy.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "collect_core/collections/abnormal_collections.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"

#include <algorithm>
#include <optional>

using namespace CCommonUtility;

namespace {

// Also the base for createRTPInstance(), which changes a copy, and replaceOnDevice() uses its text
// for a missing adapter.
const AdapterCall kApply = {
    std::mem_fn(&CDeviceAdaptorInterface::ApplyConfigOnDevice),
    "failed to get the Device ,Adapter for Device Type ID - %u, Adapter Type - %d",
    "failed to set the task on the Device completely ,Adapter for Device Type ID - %u, Adapter Type - %d"};

} // namespace

u32 CCreateBulkTaskStrategy::applyOnDevices(const CollectionList& collections, CollectionErrorSet& errors) {
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectTaskSet tasks;
    store.getCollectTask(collections, tasks);
    // Kept apart from `errors`, which can already contain entries of earlier steps. Those must not
    // be recorded as abnormal here.
    CollectionErrorSet refused;
    const u32 result = callAdapters(tasks, kApply, refused);
    AbnormalCollections abnormal;
    for (const auto& [index, code] : refused) {
        CollectionPtr collection;
        // The collection may have been removed from the store in the meantime. Its error is still
        // returned, but there is no record to mark as abnormal.
        if (store.getCollectionByIndex(index, collection) != rc::Ok) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Res_ID - %s, IndiGrpID - %u, Periods - %u, collType - %d, collStats - %u, ErrCode - %u",
                             index.strResID.c_str(), index.ulIndiGroupID, index.ulGranularity, int(index.enColType),
                             index.uCollStatus, code);
        abnormal.add(*collection, EnAbnormal::TaskNotSetUp, code);
    }
    // What remains are the collections that the devices accepted, including those with just a
    // warning.
    CollectionList setUp = collections;
    takeFailed(setUp, withoutWarnings(refused));
    CUpdateInstanceStatStrategy().suspendAgain(setUp);
    errors.merge(refused);
    return result;
}

u32 CCreateBulkTaskStrategy::createInstance(const CollectionList& wanted, CollectionErrorSet& errors,
                                            bool isPersistent) {
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    if (isPersistent) return store.insertCollectTaskInfoinMem(wanted, errors, true);

    // They were active before, and must stay active if this fails.
    const CollectionList known = knownOf(wanted);
    // This list shrinks with each step. `wanted` stays complete.
    CollectionList collections = wanted;
    CollectionErrorSet refused; // by the current step
    // Ends a step: the refused collections leave `collections`, and their errors go to the caller.
    // It returns those that were not in the store before, as nothing else may be undone. Example:
    // of 5 collections, 1 is known, and the device refuses this one and a new one. Then 3 go on, 2
    // have errors, and just the new one is removed from the store.
    const auto takeRefused = [&] {
        CollectionList fresh = takeFailed(collections, withoutWarnings(refused));
        deleteErrCollection(fresh, known);
        errors.merge(refused);
        refused.clear();
        return fresh;
    };
    u32 code = store.insertCollectTaskInfoinMem(collections, refused, false);
    takeRefused();

    if (!collections.empty()) {
        replaceFormerTasks(collections.front()->oPMRes.uNeID); // otherwise they could share these
        code = applyOnDevices(collections, refused);
    }
    if (const CollectionList fresh = takeRefused(); !fresh.empty()) store.removeCollections(fresh);

    // Takes the records from the store again, so that a collection removed there in the meantime
    // gets no row.
    if (!collections.empty() && !store.isMimicPersistent()) code = insertCollectionToDB(knownOf(collections), refused);
    if (const CollectionList fresh = takeRefused(); !fresh.empty()) {
        CollectTaskSet tasks;
        // The tasks must be read before the next line removes their collections from the store.
        store.getCollectTask(fresh, tasks, true);
        store.removeCollections(fresh);
        // The lambda has its own copies of both lists, so it doesn't depend on this call. The
        // first collection stands for the device of all: without isPersistent, a call must be for
        // a single device.
        undo(fresh.front()->oPMRes.uNeID, [=] { replaceOnDevice(tasks, fresh); });
    }
    // Nothing is active, so the code of the last step that ran is the result. If at least one
    // collection remains, the result is rc::Ok and the failures are in `errors`.
    if (collections.empty()) return code;

    CollectionList exported; // collected by the remote PM system, except those that are already collected here
    // They had to be in the store until now, since the steps for the device and the table read
    // them from there.
    std::ranges::copy_if(collections, std::back_inserter(exported),
                         [](const CollectionPtr& collection) { return collection->usQDVSInstance == 1; });
    deleteErrCollection(exported, known);
    if (!exported.empty()) store.removeCollections(exported);
    return rc::Ok;
}

// The list must not be empty, because its first element gives the device.
void CCreateBulkTaskStrategy::replaceOnDevice(const CollectTaskSet& tasks, CollectionList collections) {
    CollectionErrorSet errors; // they are logged
    callAdapters(tasks,
                 {std::mem_fn(&CDeviceAdaptorInterface::DeleteConfigOnDevice), kApply.noAdapter,
                  "failed to delete the task on the Device ,Adapter for Device Type ID - %u, Adapter Type - %d"},
                 errors);
    CollectionList exported;
    getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, exported, collections.front()->oPMRes.uNeID);
    // Must live until the end of the function: collections of the remote PM system are otherwise
    // not in the store, where knownOf() and applyOnDevices() look for them.
    const ExportedCollections inStore(exported);
    for (const CollectTaskPtr& task : tasks) { // a later command may have created them again
        // Removing equal keys before adding those of the task ensures that a collection in both
        // lists is set up once.
        deleteErrCollection(collections, task->lstCollection);
        collections.insert(collections.end(), task->lstCollection.begin(), task->lstCollection.end());
    }
    if (const CollectionList present = knownOf(collections); !present.empty())
        CCreateBulkTaskStrategy().applyOnDevices(present, errors);
}

u32 CCreateBulkTaskStrategy::insertCollectionToDB(const CollectionList& collections, CollectionErrorSet& errors) {
    CollectionList failed;
    const u32 code = insertCollectionInfo(ZarvoGetProcId(), g_usProcHandle, collections, failed);
    if (code == rc::Ok) return code;
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "Call insertCollectionInfoFailed");
    // If the call failed without naming a collection, all of them count as failed.
    addErrors(failed.empty() ? collections : failed, code, errors);
    return code;
}

u32 CCreateBulkTaskStrategy::createRTPInstance(const CollectionList& collections, CollectionErrorSet& errors) {
    CollectTaskSet tasks;
    // The tasks are made directly from the given records, so these collections need not be in the
    // store.
    createRTPCollectTasks(collections, tasks);
    AdapterCall apply = kApply;
    // Set in the copy, so that applyOnDevices() keeps its own code for this case.
    apply.noDeviceCode = rc::Failed;
    callAdapters(tasks, apply, errors);
    return rc::Ok;
}
