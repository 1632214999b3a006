// Moves collections to other tasks when their template or period changes.
#include "adapter_registry/adapter_services.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/collection_store.h"
#include "bulk_engine/operations/due_devices.h"
#include "dbgate/outage_watch.h"

using namespace CCommonUtility;

namespace {

constexpr const char* kNoAdapter =
    " Failed to get the Device , Adapter for Device Type ID - %u, Adapter Type - %d Adapter Type - %d";
// Both are used through callForAll in changeRecords: kDelete while the store still has the former
// tasks, kCreate once it has the new ones.
const AdapterCall kDelete = {std::mem_fn(&CDeviceAdaptorInterface::DeleteConfigOnDevice), kNoAdapter,
                             "Delete Failed..."},
                  kCreate = {std::mem_fn(&CDeviceAdaptorInterface::ApplyConfigOnDevice), kNoAdapter,
                             "Create Failed..."};

void PrintDeviceErrorList(const CollectionErrorSet& errors) {
    for (const _StCollectionError& error : errors)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed:: RES_ID = %s", error.oCollectionIndex.strResID.c_str());
}

// Calls the adapters with the current tasks of the collections.
CollectionErrorSet callForAll(const CollectionList& collections, const AdapterCall& call) {
    CollectTaskSet tasks;
    // The tasks are those in the store at this moment, so the same call means different tasks
    // before and after changeCollections. With true, tasks that measure nothing are passed as
    // well.
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks, true);
    CollectionErrorSet errors;
    callAdapters(tasks, call, errors);
    PrintDeviceErrorList(errors);
    return errors;
}

// Returns why a collection can't be changed, or 0.
u32 checkChange(const _stPMCollectionInfo& before, const _stPMCollectionInfo& after, const PreparedTask& prepared) {
    // The new key is only looked up if it differs from the old one, as the collection would
    // otherwise find itself and be refused.
    CollectionPtr other;
    if (before.oCollectionIndex != after.oCollectionIndex &&
        CCollectTaskInfo::getInstance()->getCollectionByIndex(after.oCollectionIndex, other) == rc::Ok)
        return rc::CollectionExists;
    // These two codes say nothing about the device, so they are passed on unchanged. Other
    // failures, and tasks that would measure nothing, become IndicatorNotSupported.
    if (prepared.code == rc::NoConnection || prepared.code == rc::ProcessStopping) return prepared.code;
    const bool isSupported = prepared.code == rc::Ok && !prepared.task.measuresNothing();
    return isSupported ? u32{rc::Ok} : u32{rc::IndicatorNotSupported};
}

} // namespace

// Replaces tasks in this order: prepare and check, delete the old ones on the device, change the
// store, create the new ones, write the rows, and finally take back what failed. The collections
// must belong to one device, because its ID is read from the first. Example, if refusals count:
// A's new key exists already, the device refuses B, and C works. Only C's row is written, B gets
// its former record back, and the result names A and B.
CollectionErrorSet CModifyBulkTaskStrategy::changeRecords(const CollectionList& collections,
                                                          const CCollectTaskInfo::Change& change,
                                                          const Store& writeRows, EnRefusal refusal) {
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectionList changed = changedCopies(collections, change);
    // All tasks are prepared now, because the database may become unavailable during the change.
    const PreparedTasks oldTasks = store.prepareTasks(collections), newTasks = store.prepareTasks(changed);
    // The device and the rows report errors under the new keys. This map leads back to the records
    // that the store had before.
    std::map<structCollectionIndex, CollectionPtr> former; // by their new keys
    CollectionErrorSet errors;
    // old advances once for each changed record, which works because changedCopies keeps length
    // and order.
    for (auto old = collections.begin(); const CollectionPtr& one : changed) {
        if (const u32 code = checkChange(**old, *one, newTasks.at(taskKeyOf(*one))))
            errors.insert({one->oCollectionIndex, code});
        former[one->oCollectionIndex] = *old++;
    }
    const auto formerOf = [&](const CollectionList& some) {
        CollectionList list;
        for (const CollectionPtr& one : some) list.push_back(former.at(one->oCollectionIndex));
        return list;
    };
    // Nothing has been done yet for the collections that failed the check, so they are simply
    // dropped and need no undo.
    takeFailed(changed, errors);
    if (changed.empty()) return errors;

    // Has to exist before the adapters are called, as its answer is needed for the whole change
    // further down.
    const dao::OutageWatch watch;
    const u32 devId = changed.front()->oPMRes.uNeID;
    const bool isUpToDate = replaceFormerTasks(devId);
    // Only with EnRefusal::Ignored may the device's part wait, namely if it still has former tasks
    // or can't be reached. Otherwise the adapters are called regardless.
    bool isLater = refusal == EnRefusal::Ignored && !(isUpToDate && CDeviceAdapterProvidedUtil::isReachable(devId));
    // Some adapters forget tasks that a silent device keeps. The status of a device that only its manager reaches isn't
    // polled.
    if (!isLater) isLater = isSilent(callForAll(formerOf(changed), kDelete)) && refusal == EnRefusal::Ignored;
    // The former tasks must be noted before changeCollections, after which the store no longer has
    // them for these collections. No create call follows in this case, and the rows are written
    // without the device.
    if (isLater) {
        CollectTaskSet tasks;
        store.getCollectTask(formerOf(changed), tasks, true);
        replaceFormerTasksWhenDue(makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config));
    }
    // The store still knows the collections by their old keys, hence formerOf. The prepared tasks
    // are passed along so that they needn't be built now.
    store.changeCollections(formerOf(changed), change, &newTasks);
    CollectionErrorSet refused;
    if (!isLater) {
        // Warnings are taken out here because whatever remains in refused is undone below.
        refused = withoutWarnings(callForAll(changed, kCreate));
        CUpdateInstanceStatStrategy().suspendAgain(changed);
    }
    if (refusal == EnRefusal::Ignored) refused.clear();
    // This comes after refusals were cleared, so an outage counts even if refusals are ignored. It
    // replaces the single errors and makes all changed collections fail.
    if (watch.sawOutage()) { // the device may still have the old tasks
        refused.clear();
        addErrors(changed, rc::NoConnection, refused);
    }

    // done is a copy, as changed must stay complete until the undone collections are taken from it
    // below. Rows are only written for what the device accepted, and not at all if nothing is
    // left.
    CollectionList done = changed, notStored;
    takeFailed(done, refused);
    const u32 code = done.empty() ? u32{rc::Ok} : writeRows(done, notStored);
    addErrors(notStored, code, refused);
    // Gathers all reasons to go back: refused by the device, row not written, or an outage. The
    // new tasks are read before the store returns to the former records, since they can't be found
    // by these collections later.
    if (const CollectionList undone = takeFailed(changed, refused); !undone.empty()) {
        CollectTaskSet unwanted;
        store.getCollectTask(undone, unwanted, true);
        store.changeCollections(
            undone, [&](_stPMCollectionInfo& record) { record = *former.at(record.oCollectionIndex); }, &oldTasks);
        // The function captures lists of its own, so it doesn't depend on the local variables
        // here.
        undo(undone.front()->oPMRes.uNeID,
             [unwanted, wanted = formerOf(undone)] { CCreateBulkTaskStrategy::replaceOnDevice(unwanted, wanted); });
    }
    // The sets don't overlap: collections that failed the first check were no longer in changed.
    errors.merge(refused);
    return errors;
}
