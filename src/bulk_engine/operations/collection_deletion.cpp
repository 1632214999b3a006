// Deletes collections, or hands them to the remote PM system.
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CDeleteBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/plain_functions.h"
#include "collect_core/collections/collection_claim.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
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
        auto record = std::make_shared<_stPMCollectionInfo>();
        record->oCollectionIndex = requests::keyOf(config.collectionIndex);
        if (requests::isQdvsInstance(requests::valueOf(config.collectionIndex.extAttrList)) &&
            getQDVSCollByCollectionIndex(ZarvoGetProcId(), g_usProcHandle, record->oCollectionIndex, collections) ==
                rc::Ok)
            continue;
        collections.push_back(std::move(record));
    }
    return collections;
}

void getCollectionsToDelete(const CollectionList& requested, CollectionList& toDelete, CollectionList& notFound) {
    for (const CollectionPtr& collection : requested) {
        const structCollectionIndex& index = collection->oCollectionIndex;
        CollectionPtr known;
        if (const u32 code = CCollectTaskInfo::getInstance()->getCollectionByIndex(index, known)) {
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Get collection info from CBulkDataMap failed. ResID:%s, Period:%u, IndiGrp:%u, "
                                 "enColType:%d, monitorInstID:%u",
                                 index.strResID.c_str(), index.ulGranularity, index.ulIndiGroupID, int(index.enColType),
                                 index.uMonitorInstID);
            notFound.push_back(collection);
        } else
            toDelete.push_back(std::move(known));
    }
}

u32 resultOf(const _StColOperResponse& response, std::size_t requested) {
    return response.lstFailed.empty() ? 0 : response.lstFailed.size() < requested ? 2 : 1;
}

void keepFailed(CollectionList& collections, const _StColOperResponse& response) {
    std::set<structCollectionIndex> failed;
    for (const StColOperEntry& entry : response.lstFailed) failed.insert(entry.oIndex);
    collections.remove_if([&](const CollectionPtr& one) { return failed.contains(one->oCollectionIndex); });
}

// If a row can't be deleted because of an outage, its collection is kept. The device gets the task again when it is
// due.
void deleteCollectionInfoFromDb(CollectionList& collections, _StColOperResponse& response) {
    for (const CollectionPtr& collection : collections) response.lstSucceeded.push_back({collection->oCollectionIndex});
    dao::CSqlSession session;
    CDBCollectionMgmtInterface::deleteFromCollectionTable(response.lstSucceeded, response.lstFailed, session);
    keepFailed(collections, response);
}

// Adds the collections of the remote PM system to the store while they are deleted, so that their tasks are found.
class ExportedCollections {
public:
    explicit ExportedCollections(const CollectionList& collections) {
        std::ranges::copy_if(collections, std::back_inserter(m_exported),
                             [](const CollectionPtr& one) { return one->usQDVSInstance == 1; });
        CollectionList entered = m_exported, failed;
        _StColOperResponse ignored;
        if (!entered.empty())
            CCollectTaskInfo::getInstance()->insertCollectTaskInfoinMem(entered, failed, ignored, true);
    }
    ~ExportedCollections() {
        if (!m_exported.empty()) CCollectTaskInfo::getInstance()->removeCollections(m_exported);
    }
    ExportedCollections(const ExportedCollections&) = delete;

private:
    CollectionList m_exported;
};

} // namespace

void COperationHandlerTask::handleDeleteCollectionReq(const ZarvoCmdMSG& message) {
    if (refuseForNow<QAsnDeleteCollectionRsp>(message)) return;
    _StColOperResponse response;
    QAsnDeleteCollectionReq request;
    CollectionList collections;
    if (!AsnDecode(request, message.body))
        response.ulResult = rc::DecodeFailed;
    else {
        CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Debug);
        collections = getCollectionListFromDeleteReq(request);
    }
    const CollectionClaim claim(collections);
    u32 code = rc::Ok;
    if (handleQxBulkCollection(collections, std::mem_fn(&CDeviceAdaptorInterface::DeleteConfigOnDevice), response,
                               code))
        fillColOperResponse(response, collections, {}, code);
    else if (!collections.empty())
        response = deleteMonitoringCollection(collections);
    CCollectionRspHelper::getInstance()->sendDeleteCollectionRsp(this, response, &message);
}

void COperationHandlerTask::takeBackExported(const CollectionList& wanted) {
    std::map<structCollectionIndex, CollectionPtr> created;
    std::set<u32> devices;
    for (const CollectionPtr& collection : wanted)
        if (collection->usQDVSInstance != 1) {
            created.emplace(collection->oCollectionIndex, collection);
            devices.insert(collection->oPMRes.uNeID);
        }
    CollectionList exported, here, refused;
    for (const u32 devId : devices) getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, exported, devId);
    exported.remove_if([&](const CollectionPtr& one) { return !created.contains(one->oCollectionIndex); });
    if (exported.empty()) return;
    for (const CollectionPtr& one : exported) here.push_back(created.at(one->oCollectionIndex));
    CollectTaskSet tasks;
    createCollectTasksFromCollections(here, tasks, refused); // those that fail stay where they are
    deleteErrCollection(exported, refused);
    if (!exported.empty()) deleteMonitoringCollection(exported);
}

_StColOperResponse COperationHandlerTask::deleteMonitoringCollection(const CollectionList& collections,
                                                                     EnDeletion deletion) {
    const CollectionClaim claim(collections);
    _StColOperResponse response;
    if (deletion == EnDeletion::Requested &&
        dao::IsAway()) { // the rows would remain, but the devices would have no tasks
        fillCollectionResults(collections, rc::NoConnection, response);
        response.ulResult = resultOf(response, collections.size());
        return response;
    }
    const ExportedCollections exported(collections);
    CollectionList toDelete, notFound;
    getCollectionsToDelete(collections, toDelete, notFound);
    if (deletion == EnDeletion::DeviceGone) toDelete.splice(toDelete.end(), notFound); // they may still have rows
    if (toDelete.empty() || !notFound.empty()) fillColOperResponse(response, {}, notFound, rc::Ok);
    if (toDelete.empty()) return response;

    CollectionErrorSet errors;
    CDeleteBulkTaskStrategy().deleteBulkTaskFromDevice(toDelete, errors);
    if (deletion == EnDeletion::DeviceMoved) errors.clear();
    if (deletion == EnDeletion::DeviceGone) // repeat only what failed because of the database
        std::erase_if(errors, [](const _StCollectionError& one) { return one.ulErrCode != rc::NoConnection; });
    for (const _StCollectionError& error : errors)
        response.lstFailed.push_back({error.oCollectionIndex, error.ulErrCode});
    keepFailed(toDelete, response);
    if (toDelete.empty()) {
        response.ulResult = rc::DeviceKeepsTask;
        return response;
    }
    if (deletion != EnDeletion::DeviceMoved) deleteCollectionInfoFromDb(toDelete, response);
    if (!toDelete.empty()) CCollectTaskInfo::getInstance()->removeCollections(toDelete);
    response.ulResult = resultOf(response, collections.size());
    return response;
}

void COperationHandlerTask::deleteCollectionsOf(const std::list<u32>& neIds) {
    retryWhileDatabaseIsAway([&] {
        CollectionList collections;
        const CollectionClaim claim(collections, [&] {
            CollectionList stored;
            collections.clear();
            for (const u32 neId : neIds) {
                if (neId == 0) continue; // for the functions below, 0 means all NEs
                collections.splice(collections.end(), CCollectTaskInfo::getInstance()->getCollectionsOfDevice(neId));
                getCollectionList(ZarvoGetProcId(), g_usProcHandle, stored, neId);
                getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, stored, neId);
            }
            deleteErrCollection(stored, collections);
            collections.splice(collections.end(), stored);
        });
        if (!collections.empty()) deleteMonitoringCollection(collections, EnDeletion::DeviceGone);
    });
}

void COperationHandlerTask::handleDeleteCollectionReqForExport(const ZarvoCmdMSG& message) {
    LogProcess::Warn("Bulk Collector: Delete Collection for Export Request Received ");
    if (refuseForNow<QAsnDeleteCollectionRsp>(message)) return;
    _StColOperResponse response;
    QAsnDeleteCollectionReq request;
    CollectionList collections;
    if (AsnDecode(request, message.body))
        collections = getCollectionListFromDeleteReq(request);
    else
        response.ulResult = rc::DecodeFailed;
    const CollectionClaim claim(collections);
    if (!collections.empty()) response = deleteMonitoringCollectionForExport(collections);
    CCollectionRspHelper::getInstance()->sendDeleteCollectionRsp(this, response, &message);
}

_StColOperResponse COperationHandlerTask::deleteMonitoringCollectionForExport(const CollectionList& collections) {
    _StColOperResponse response;
    CollectionList toExport, notFound;
    getCollectionsToDelete(collections, toExport, notFound);
    if (toExport.empty() || !notFound.empty()) fillColOperResponse(response, {}, notFound, rc::Ok);
    if (toExport.empty()) return response;
    if (dao::IsAway()) { // adapters would forget collections that stay here
        response.ulResult = rc::NoConnection;
        return response;
    }

    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(toExport, tasks, true);
    std::erase_if(tasks, [](const CollectTaskPtr& task) { return task->enCollectorType != EnCollectorType::Y1731; });
    CollectionErrorSet ignored; // errors are logged
    callAdapters(tasks,
                 {std::mem_fn(&CDeviceAdaptorInterface::DeleteForExport),
                  "Failed to get the Device, Adapter for Device Type ID - %u, Adapter Type - %d",
                  "Failed to set the task on the Device , Adapter for Device Type ID - %u, Adapter Type - %d"},
                 ignored);
    if (const u32 code = setQDVSCollection(toExport)) { // only some may have changed, so all are kept
        retryWhileDatabaseIsAway([&] {
            CollectionList notStored;
            return updateCollectionInfo(toExport, notStored, _enCollectionModifyOpFlag::PlanChanged);
        });
        response.ulResult = code;
        return response;
    }
    std::set<u32> devices;
    for (const CollectionPtr& collection : toExport) devices.insert(collection->oPMRes.uNeID);
    for (const u32 devId : devices) CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(devId);
    CCollectTaskInfo::getInstance()->removeCollections(toExport);
    response.ulResult = resultOf(response, collections.size());
    return response;
}
