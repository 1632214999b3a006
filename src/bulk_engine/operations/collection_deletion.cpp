// Deletes collections, or hands them to the remote PM system.
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CDeleteBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/operations/plain_functions.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "collect_core/devices/changed_resources.h"
#include "common/result_codes.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/asn_info_logger.h"

#include <algorithm>
#include <functional>

using namespace qPMSServerCollector;
using namespace CCommonUtility;

namespace {

// Collections of the remote PM system are not in the store; for them, this returns the stored row.
CollectionList getCollectionListFromDeleteReq(const QAsnDeleteCollectionReq& request) {
    CollectionList collections;
    for (const auto& config : request.collectionList) {
        // The record holds nothing but the key. Its device isn't set here; endOnDevices fills it
        // in from the resource's name.
        auto record = std::make_shared<_stPMCollectionInfo>();
        record->oCollectionIndex = requests::keyOf(config.collectionIndex);
        // A row that is found goes straight into the list. If the lookup fails, the bare record is
        // added instead, so that the collection still shows up in the response.
        if (requests::isQdvsInstance(requests::valueOf(config.collectionIndex.extAttrList)) &&
            getQDVSCollByCollectionIndex(ZarvoGetProcId(), g_usProcHandle, record->oCollectionIndex, collections) ==
                rc::Ok)
            continue;
        collections.push_back(std::move(record));
    }
    return collections;
}

// Returns the stored collections. The others are added to `notFound`, without a code.
CollectionList getCollectionsToDelete(const CollectionList& requested, CollectionErrorSet& notFound) {
    CollectionList toDelete;
    for (const CollectionPtr& collection : requested) {
        const structCollectionIndex& index = collection->oCollectionIndex;
        CollectionPtr known;
        // A code other than 0 means that the store doesn't have the collection. Later steps work
        // with the stored object, since a record made from a request has only the key.
        if (const u32 code = CCollectTaskInfo::getInstance()->getCollectionByIndex(index, known)) {
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Get collection info from CBulkDataMap failed. ResID:%s, Period:%u, IndiGrp:%u, "
                                 "enColType:%d, monitorInstID:%u",
                                 index.strResID.c_str(), index.ulGranularity, index.ulIndiGroupID, int(index.enColType),
                                 index.uMonitorInstID);
            // The entry has no error code, but it makes the error set non-empty. This is how
            // endOnDevices notices the collection and doesn't count it as a success.
            notFound.insert({index, rc::Ok});
        } else
            toDelete.push_back(std::move(known));
    }
    return toDelete;
}

// Calls `end` with the collections of each device. Returns the result of the command.
u32 endOnDevices(const CollectionList& collections, const DeviceWork<CollectionList>& end, CollectionErrorSet& errors) {
    CollectionList stored = knownOf(collections), others = collections;
    // Removes from `others` whatever the store knows, so that no collection is passed on twice.
    deleteErrCollection(others, stored);
    // A command that is waiting for the device may be about to create the others. Requests contain the device only in
    // the resource's name.
    stored.splice(stored.end(), changedCopies(others, [](_stPMCollectionInfo& one) {
                      // Only copies are changed, so the caller's records stay as they are. A
                      // device that is already set, as in a stored row, is kept.
                      if (one.oPMRes.uNeID == 0) one.oPMRes.uNeID = deviceOf(one.oCollectionIndex.strResID);
                  }));
    const u32 code = forEachDevice(stored, end, errors);
    if (errors.empty()) return rc::Ok;
    // This leaves only collections without an error in `stored`. If one of three has failed, two
    // are left and the result is 2. If all three are unknown, none is left and `code` is Ok, so
    // the result is NoneSucceeded. If nothing is left and a device returned a code, such as
    // DeviceKeepsTask, that code is the result.
    takeFailed(stored, errors);
    return !stored.empty() ? 2 : code != rc::Ok ? code : u32{rc::NoneSucceeded};
}

// If a row can't be deleted, its collection is kept. The device gets the task again when it is due, except for the
// remote PM system's: nothing is due for them here.
u32 deleteCollectionInfoFromDb(CollectionList& collections, CollectionErrorSet& errors) {
    std::list<StColOperEntry> rows, kept;
    for (const CollectionPtr& collection : collections) rows.push_back({collection->oCollectionIndex});
    dao::CSqlSession session;
    CDBCollectionMgmtInterface::deleteFromCollectionTable(rows, kept, session);
    for (const StColOperEntry& entry : kept) errors.insert({entry.oIndex, entry.ulCode});
    // Moves the collections whose rows are still there out of the caller's list. The caller then
    // removes the rest from the store, so a collection with a row stays known.
    CollectionList exported = takeFailed(collections, errors);
    exported.remove_if([](const CollectionPtr& one) { return one->usQDVSInstance != 1; });
    // The work may run again after this function has returned, so it has its own copy of the list.
    // The first collection is enough to find the device, because this is called for one device at
    // a time.
    if (!exported.empty())
        undo(exported.front()->oPMRes.uNeID, [=] { CCreateBulkTaskStrategy::replaceOnDevice({}, exported); });
    return kept.empty() ? 0 : 1;
}

} // namespace

void COperationHandlerTask::handleDeleteCollectionReq(const ZarvoCmdMSG& message) {
    if (refuseForNow<QAsnDeleteCollectionRsp>(message)) return;
    QAsnDeleteCollectionReq request;
    CollectionErrorSet errors;
    u32 code = rc::Ok;
    // A request that can't be decoded is answered as well, with this code and without errors for
    // single collections.
    if (!AsnDecode(request, message.body))
        code = rc::DecodeFailed;
    else {
        CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Debug);
        const CollectionList collections = getCollectionListFromDeleteReq(request);
        const auto remove = std::mem_fn(&CDeviceAdaptorInterface::DeleteConfigOnDevice);
        // If this returns true, the request is done and `code` is already set. Otherwise the
        // collections take the usual path.
        if (!handleQxBulkCollection(collections, remove, errors, code))
            code = deleteMonitoringCollection(collections, errors);
    }
    _StColOperResponse response;
    fillColOperResponse(response, errors, code);
    CCollectionRspHelper::getInstance()->sendDeleteCollectionRsp(this, response, &message);
}

// Works through the device, the table and the store in this order. A collection that fails at one
// step is taken out of `toDelete`, so the later steps don't touch it and the command can be
// repeated. `deletion` decides which refusals of the device count and whether rows are deleted.
u32 COperationHandlerTask::deleteMonitoringCollection(const CollectionList& collections, CollectionErrorSet& errors,
                                                      EnDeletion deletion) {
    if (deletion == EnDeletion::Requested && dao::IsAway()) { // it is unknown which of them exist
        addErrors(collections, rc::NoConnection, errors);
        return 1;
    }
    const auto remove = [=](const CollectionList& ofDevice, CollectionErrorSet& failed) {
        const ExportedCollections exported(ofDevice);
        CollectionList toDelete = deletion == EnDeletion::DeviceGone ? ofDevice // they may only have rows
                                                                     : getCollectionsToDelete(ofDevice, failed);
        // Collections that weren't found are already in `failed`, so Ok doesn't hide them:
        // endOnDevices derives the result from the errors.
        if (toDelete.empty()) return u32{rc::Ok};
        // Kept apart from `failed`, because some refusals are dropped below, while the entries for
        // unknown collections have to stay.
        CollectionErrorSet refused;
        CDeleteBulkTaskStrategy().deleteBulkTaskFromDevice(toDelete, refused);
        if (deletion != EnDeletion::Requested && isSilent(refused)) {
            // Some adapters keep the tasks of a silent device. If this one returns, or another one gets its number,
            // whatever it doesn't need is deleted.
            CollectTaskSet tasks;
            // The tasks have to be read here, while the store still has the collections; they are
            // removed from it at the end.
            CCollectTaskInfo::getInstance()->getCollectTask(toDelete, tasks, true);
            replaceFormerTasksWhenDue(makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config));
        }
        // Whatever the old place of the device answers, its collections leave the store. Their
        // rows are kept, see below.
        if (deletion == EnDeletion::DeviceMoved) refused.clear();
        if (deletion == EnDeletion::DeviceGone) // repeat only what failed because of the database
            std::erase_if(refused, [](const _StCollectionError& one) { return one.ulErrCode != rc::NoConnection; });
        // This has to come before the merge, which moves the entries out of `refused`. Afterwards
        // `toDelete` has only collections that may go on to the table.
        takeFailed(toDelete, refused);
        failed.merge(refused);
        if (toDelete.empty()) return u32{rc::DeviceKeepsTask};
        // If a row can't be deleted, this also takes its collection out of `toDelete`, which may
        // be empty afterwards.
        const u32 code = deletion == EnDeletion::DeviceMoved ? 0 : deleteCollectionInfoFromDb(toDelete, failed);
        if (!toDelete.empty()) CCollectTaskInfo::getInstance()->removeCollections(toDelete);
        return code;
    };
    return endOnDevices(collections, remove, errors);
}

void COperationHandlerTask::deleteCollectionsOf(const std::list<u32>& neIds) {
    const auto deleteAll = [](u32 neId) {
        if (neId == 0) return; // for the functions below, 0 means all NEs
        // The store's collections come first, and rows are added only if the store doesn't have
        // them. A row without a stored collection would otherwise be left behind.
        CollectionList collections = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(neId), stored;
        getCollectionList(ZarvoGetProcId(), g_usProcHandle, stored, neId);
        getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, stored, neId);
        deleteErrCollection(stored, collections);
        collections.splice(collections.end(), stored);
        CollectionErrorSet ignored; // they are logged
        if (!collections.empty()) deleteMonitoringCollection(collections, ignored, EnDeletion::DeviceGone);
    };
    // A repeated run goes through all devices again. Where everything is gone by then, the list is
    // empty and nothing is sent.
    retryWhileDatabaseIsAway([&] { forEachDevice(neIds, deleteAll); });
}

void COperationHandlerTask::handleDeleteCollectionReqForExport(const ZarvoCmdMSG& message) {
    LogProcess::Warn("Bulk Collector: Delete Collection for Export Request Received ");
    if (refuseForNow<QAsnDeleteCollectionRsp>(message)) return;
    QAsnDeleteCollectionReq request;
    CollectionErrorSet errors;
    // Stays like this unless the request can be decoded. A response is sent in both cases.
    u32 code = rc::DecodeFailed;
    if (AsnDecode(request, message.body))
        code = deleteMonitoringCollectionForExport(getCollectionListFromDeleteReq(request), errors);
    _StColOperResponse response;
    fillColOperResponse(response, errors, code);
    CCollectionRspHelper::getInstance()->sendDeleteCollectionRsp(this, response, &message);
}

// The adapters are told first, then the rows are marked, and only then does the store forget the
// collections. Until the rows are marked, a failure leaves the store as it was, so the collections
// are still collected here.
u32 COperationHandlerTask::deleteMonitoringCollectionForExport(const CollectionList& collections,
                                                               CollectionErrorSet& errors) {
    const auto exportFrom = [](const CollectionList& ofDevice, CollectionErrorSet& failed) {
        const CollectionList toExport = getCollectionsToDelete(ofDevice, failed);
        if (toExport.empty()) return u32{rc::Ok};
        const u32 devId = toExport.front()->oPMRes.uNeID;
        // Remains the result if the database is away. Then nothing has been changed, and each of
        // the device's collections gets this code.
        u32 code = rc::NoConnection;
        if (!dao::IsAway()) { // otherwise adapters would forget collections that stay here
            CollectTaskSet tasks;
            CCollectTaskInfo::getInstance()->getCollectTask(toExport, tasks, true);
            // Adapters are called only for Y1731 tasks. The collections of the other tasks are
            // still marked and removed below.
            std::erase_if(tasks,
                          [](const CollectTaskPtr& task) { return task->enCollectorType != EnCollectorType::Y1731; });
            CollectionErrorSet ignored; // errors are logged
            callAdapters(tasks,
                         {std::mem_fn(&CDeviceAdaptorInterface::DeleteForExport),
                          "Failed to get the Device, Adapter for Device Type ID - %u, Adapter Type - %d",
                          "Failed to set the task on the Device , Adapter for Device Type ID - %u, Adapter Type - %d"},
                         ignored);
            code = setQDVSCollection(toExport);
            if (code != rc::Ok) // only some may have changed, so all are kept
                undo(devId, [=] {
                    // The list is looked up again when the work runs, perhaps much later.
                    // Collections that were deleted in the meantime are no longer known, so their
                    // rows aren't written.
                    CollectionList notStored;
                    if (updateCollectionInfo(knownOf(toExport), notStored, _enCollectionModifyOpFlag::PlanChanged))
                        LogProcess::Warn("Collections are marked as exported, but are still collected here");
                });
        }
        // Returns before the schedule and the store are touched. The code applies to all
        // collections of this device, even if only one row was the cause.
        if (code != rc::Ok) {
            addErrors(toExport, code, failed);
            return code;
        }
        CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(devId);
        CCollectTaskInfo::getInstance()->removeCollections(toExport);
        return code;
    };
    return endOnDevices(collections, exportFrom, errors);
}
