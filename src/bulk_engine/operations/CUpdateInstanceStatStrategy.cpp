#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"

#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/adapter_calls.h"

#include <algorithm>

namespace {

EnCollectionStatus statusOf(u32 taskStatus) {
    return taskStatus == 4   ? EnCollectionStatus::Monitoring
           : taskStatus == 3 ? EnCollectionStatus::Suspended
                             : EnCollectionStatus::Inactive;
}

} // namespace

void CUpdateInstanceStatStrategy::updateStatusOnDevices(const CollectionList& collections, bool active,
                                                        CollectionErrorSet& errors) {
    const auto change = [=](CDeviceAdaptorInterface& adapter, const CollectTaskSet& tasks, CollectionErrorSet& found) {
        // A failure without a collection is ignored: this collector stops or resumes reading them anyway.
        CollectionErrorSet refused;
        const u32 code = adapter.updateCollectionStatus(active, tasks, refused);
        for (const _StCollectionError& error : refused)
            if (code == rc::Ok)
                found.insert(error);
            else if (error.ulErrCode != kOnlyWarns)
                found.insert({error.oCollectionIndex, code});
        return code;
    };
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks, !active);
    callAdapters(tasks,
                 {change,
                  "COperationHandlerTask::updateInstanceStatus : Failed to get the Device , Adapter for Device Type ID "
                  "- %u, Adapter Type - %d Adapter Type - %d",
                  "COperationHandlerTask::updateInstanceStatus : Failed to set the task on the Device , "
                  "updateCollectionStatus(), Adapter for Device Type ID - %u, Adapter Type - %d Adapter Type - %d, "
                  "ErrorCode - %u",
                  rc::NoAdapter},
                 errors);
}

void CUpdateInstanceStatStrategy::tellAgain(const CollectionList& collections, bool active) {
    using enum EnCollectionStatus;
    CollectionList wanted;
    CollectionPtr known;
    for (const CollectionPtr& collection : collections)
        if (CCollectTaskInfo::getInstance()->getCollectionByIndex(collection->oCollectionIndex, known) == rc::Ok &&
            (active ? known->uMonitorStatus == Monitoring
                    : known->uMonitorStatus == Suspended || known->uMonitorStatus == QdvsSuspended))
            wanted.push_back(known);
    CollectionErrorSet ignored; // errors are logged
    if (!wanted.empty()) updateStatusOnDevices(wanted, active, ignored);
}

u32 CUpdateInstanceStatStrategy::updateInstanceStatus(const CollectionList& collections, CollectionErrorSet& errors,
                                                      u32 taskStatus) {
    if (dao::IsAway()) {
        addErrors(collections, rc::NoConnection, errors);
        return rc::NoConnection;
    }
    const auto change = [status = statusOf(taskStatus), this](const CollectionList& ofDevice,
                                                              CollectionErrorSet& refused) {
        return changeOnDevice(ofDevice, status, refused);
    };
    return forEachDevice(collections, change, errors);
}

u32 CUpdateInstanceStatStrategy::changeOnDevice(CollectionList collections, EnCollectionStatus status,
                                                CollectionErrorSet& errors) {
    const bool active = status == EnCollectionStatus::Monitoring;
    CollectionPtr known;
    // Collections of the remote PM system also have a row, which must not change.
    for (const CollectionPtr& collection : collections)
        if (const u32 code = CCollectTaskInfo::getInstance()->getCollectionByIndex(collection->oCollectionIndex, known))
            errors.insert({collection->oCollectionIndex, code});
    updateStatusOnDevices(collections, active, errors);
    CCommonUtility::takeFailed(collections, errors);
    if (collections.empty()) return rc::Ok;

    CollectionList notStored;
    const u32 code = updateDBForstatusChange(collections, status, notStored);
    if (code != rc::Ok) { // if a row can't be changed, the device is changed back
        undo(notStored.front()->oPMRes.uNeID, [=] { CUpdateInstanceStatStrategy().tellAgain(notStored, !active); });
        addErrors(notStored, code, errors);
        CCommonUtility::takeFailed(collections, errors);
    }
    CCollectTaskInfo::getInstance()->changeCollections(collections, [=](_stPMCollectionInfo& collection) {
        collection.uMonitorStatus = collection.uTCAMonitorStatus = status;
    });
    return code;
}

u32 CUpdateInstanceStatStrategy::updateDBForstatusChange(const CollectionList& collections, EnCollectionStatus status,
                                                         CollectionList& failed) {
    dao::CSqlSession session;
    const u32 code =
        CDBCollectionMgmtInterface::updateCollectionStatusInCollectionTable(collections, status, failed, session);
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "COperationHandlerTask::updateInstanceStatus : updateDBForstatusChange Method Call Failed "
                             "ErrorCode - %u",
                             code);
    return code;
}
