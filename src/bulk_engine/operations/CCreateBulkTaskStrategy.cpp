#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CDeleteBulkTaskStrategy.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/abnormal_collections.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"

#include <algorithm>
#include <optional>

using namespace CCommonUtility;

namespace {

u32 apply(CDeviceAdaptorInterface& adapter, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    return adapter.ApplyConfigOnDevice(tasks, errors);
}
const AdapterCall kApply = {
    apply, "failed to get the Device ,Adapter for Device Type ID - %u, Adapter Type - %d",
    "failed to set the task on the Device completely ,Adapter for Device Type ID - %u, Adapter Type - %d"};

} // namespace

u32 CCreateBulkTaskStrategy::applyOnDevices(const CollectionList& collections, CollectionList& refused,
                                            _StColOperResponse& response) {
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectTaskSet tasks;
    store.getCollectTask(collections, tasks);
    CollectionErrorSet errors;
    const u32 result = callAdapters(tasks, kApply, errors);
    addErrors(response, errors);
    AbnormalCollections abnormal;
    for (const auto& [index, code] : errors) {
        CollectionPtr collection;
        if (store.getCollectionByIndex(index, collection) != rc::Ok) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Res_ID - %s, IndiGrpID - %u, Periods - %u, collType - %d, collStats - %u, ErrCode - %u",
                             index.strResID.c_str(), index.ulIndiGroupID, index.ulGranularity, int(index.enColType),
                             index.uCollStatus, code);
        abnormal.add(*collection, EnAbnormal::TaskNotSetUp, code);
        if (code != kOnlyWarns) refused.push_back(std::move(collection));
    }
    CollectionList setUp = collections;
    deleteErrCollection(setUp, refused);
    CUpdateInstanceStatStrategy().suspendAgain(setUp);
    return result;
}

u32 CCreateBulkTaskStrategy::createInstance(CollectionList& collections, CollectionList& failed,
                                            _StColOperResponse& response, bool isPersistent) {
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    if (isPersistent) return store.insertCollectTaskInfoinMem(collections, failed, response, true);

    // They were active before, and must stay active if this fails.
    const CollectionList known = CCommonUtility::knownOf(collections);
    u32 code = store.insertCollectTaskInfoinMem(collections, failed, response, false);
    const auto takeBack = [&](CollectionList& refused, bool isOnDevice) {
        deleteErrCollection(collections, refused);
        CollectionList fresh = refused;
        deleteErrCollection(fresh, known);
        failed.splice(failed.end(), refused);
        if (fresh.empty()) return;
        if (isOnDevice)
            retryWhileDatabaseIsAway([&] { // adapters need it too
                CollectionErrorSet errors;
                CDeleteBulkTaskStrategy().deleteBulkTaskFromDevice(fresh, errors);
                return errors.empty();
            });
        store.removeCollections(fresh);
    };

    const bool hasRows = !store.isMimicPersistent();
    CollectionList refused, notStored;
    if (!collections.empty() && hasRows && dao::IsAway()) { // then nothing is sent to the devices
        refused = collections;
        fillCollectionResults(refused, code = rc::NoConnection, response);
    } else if (!collections.empty())
        code = applyOnDevices(collections, refused, response);
    takeBack(refused, false);
    if (!collections.empty() && hasRows) code = insertCollectionToDB(CCommonUtility::knownOf(collections), notStored);
    fillCollectionResults(notStored, code, response);
    takeBack(notStored, true);
    if (collections.empty()) return code;

    CollectionList exported; // collected by the remote PM system, except those that are already collected here
    std::ranges::copy_if(collections, std::back_inserter(exported),
                         [](const CollectionPtr& collection) { return collection->usQDVSInstance == 1; });
    deleteErrCollection(exported, known);
    if (!exported.empty()) store.removeCollections(exported);
    return rc::Ok;
}

u32 CCreateBulkTaskStrategy::insertCollectionToDB(const CollectionList& collections, CollectionList& failed) {
    const u32 code = insertCollectionInfo(ZarvoGetProcId(), g_usProcHandle, collections, failed);
    if (code == rc::Ok) return code;
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "Call insertCollectionInfoFailed");
    if (failed.empty()) failed = collections;
    return code;
}

u32 CCreateBulkTaskStrategy::createRTPInstance(const CollectionList& collections, CollectionList& failed,
                                               _StColOperResponse& response) {
    CollectTaskSet tasks;
    createRTPCollectTasks(collections, tasks);
    CollectionErrorSet errors;
    callAdapters(tasks, kApply, errors);
    addErrors(response, errors);
    std::set<structCollectionIndex> refused;
    for (const _StCollectionError& error : errors) refused.insert(error.oCollectionIndex);
    std::ranges::copy_if(collections, std::back_inserter(failed), [&](const CollectionPtr& collection) {
        return refused.contains(collection->oCollectionIndex);
    });
    return rc::Ok;
}
