// Handles the results of operations on collections.
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/abnormal_collections.h"
#include "device_info/lookups.h"
#include "pm_common/failure.h"
#include "pm_common/settings.h"

#include <set>

namespace CCommonUtility {

// The map leaves one entry for each collection: if a collection has several errors, the last one
// in the order of the set counts. Entries are appended, so what the response already lists stays
// in it.
void fillColOperResponse(_StColOperResponse& response, const CollectionErrorSet& errors, u32 code) {
    std::map<structCollectionIndex, u32> codes;
    for (const auto& [index, error] : errors) codes[index] = error;
    for (const auto& [index, error] : codes) response.lstFailed.push_back({index, error});
    response.ulResult = code;
    // Ok can't stand next to errors, so it is replaced. Another code is passed on as it is, even
    // when there are no errors.
    if (code == rc::Ok && !errors.empty())
        response.ulResult = failure(rc::NoneSucceeded, "No Successfully Created Collections");
}

// Adds the code for collections that the response doesn't list yet. Call it after the specific
// errors have been filled in: those entries keep their own codes. The set also takes in what is
// added here, so a collection that occurs twice is listed once.
void fillCollectionResults(const CollectionList& collections, u32 code, _StColOperResponse& response) {
    std::set<structCollectionIndex> told;
    for (const StColOperEntry& entry : response.lstFailed) told.insert(entry.oIndex);
    for (const CollectionPtr& collection : collections)
        if (told.insert(collection->oCollectionIndex).second)
            response.lstFailed.push_back({collection->oCollectionIndex, code});
}

// Splits the list by key: what has an error is moved to the result, the rest stays, and both keep
// their order. Nodes are spliced, not copied. Callers that only want to shorten their list ignore
// the result.
CollectionList takeFailed(CollectionList& collections, const CollectionErrorSet& errors) {
    CollectionList failed;
    if (errors.empty()) return failed;
    std::set<structCollectionIndex> keys;
    for (const _StCollectionError& error : errors) keys.insert(error.oCollectionIndex);
    // The iterator moves on before the splice, because afterwards the entry belongs to the other
    // list and its successor would be found there.
    for (auto next = collections.begin(); next != collections.end();)
        if (const auto entry = next++; keys.contains((*entry)->oCollectionIndex))
            failed.splice(failed.end(), collections, entry);
    return failed;
}

// Works on its own copy, so the caller's set still contains the warnings.
CollectionErrorSet withoutWarnings(CollectionErrorSet errors) {
    std::erase_if(errors, [](const _StCollectionError& error) { return error.ulErrCode == kOnlyWarns; });
    return errors;
}

// Exchanges the given records, which may be outdated or contain little more than a key, for those
// in the store. Unknown collections are left out without an error, so the result can be shorter
// than the input.
CollectionList knownOf(const CollectionList& collections) {
    CollectionList known;
    CollectionPtr found;
    for (const CollectionPtr& collection : collections)
        if (CCollectTaskInfo::getInstance()->getCollectionByIndex(collection->oCollectionIndex, found) == rc::Ok)
            known.push_back(found);
    return known;
}

// The counterpart of takeFailed for callers that have the failed records instead of errors.
// Matching is by key, so the records needn't be the same objects.
void deleteErrCollection(CollectionList& collections, const CollectionList& failed) {
    if (collections.empty() || failed.empty()) return;
    std::set<structCollectionIndex> gone;
    for (const CollectionPtr& collection : failed) gone.insert(collection->oCollectionIndex);
    collections.remove_if([&](const CollectionPtr& collection) { return gone.contains(collection->oCollectionIndex); });
}

// The result has the same length and order as the input. CModifyBulkTaskStrategy::changeRecords
// relies on this when it walks through both lists together.
CollectionList changedCopies(const CollectionList& collections, const CCollectTaskInfo::Change& change) {
    CollectionList changed;
    for (const CollectionPtr& collection : collections) changed.push_back(changedCopy(*collection, change));
    return changed;
}

// Status 1 becomes 4, while 0, 2 and 3 become 3. For other values taskStatus isn't written, so
// callers have to check the code first.
u32 convCollStatusToTaskStatus(int collectionStatus, u32& taskStatus) {
    if (collectionStatus < 0 || collectionStatus > 3) {
        LogProcess::Warn(" CCommonUtility::convCollStatusToTaskStatus: Unknown Collection Status Recieved");
        return rc::UnknownOperation;
    }
    taskStatus = collectionStatus == 1 ? 4 : 3;
    return rc::Ok;
}

// Moves the collections of devices that aren't online to failed and records them as abnormal.
// Status 1 means online.
void checkDevStatusOfCollection(CollectionList& collections, CollectionList& failed) {
    std::map<u32, int> statuses; // of the devices that are queried
    std::list<std::string> asked;
    for (const CollectionPtr& collection : collections) {
        const u32 devId = collection->oPMRes.uNeID;
        // Each device starts as online and is looked at once, however many collections it has. A
        // device with bIsProxyCollector isn't asked about, so it keeps the 1 and its collections
        // stay. A device without known information is asked about.
        if (!statuses.try_emplace(devId, 1).second) continue;
        DevicePtr device;
        CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device);
        if (!device || !device->bIsProxyCollector) asked.push_back(std::to_string(devId));
    }
    if (!asked.empty()) PMSGetNodeStatusByNodeIDList(asked, statuses, true);
    for (const auto& [devId, status] : statuses)
        if (status != 1) CPMSLogger::writeLog({EnLogLevel::Warn}, "Dev:%u is not online.", devId);

    AbnormalCollections abnormal;
    for (auto next = collections.begin(); next != collections.end();) {
        const auto entry = next++;
        if (statuses[(*entry)->oPMRes.uNeID] == 1) continue;
        // The abnormal collection is recorded while the entry is still at hand. The splice then
        // only moves the node, so the record itself isn't copied.
        abnormal.add(**entry, EnAbnormal::DeviceFailed, rc::DeviceOffline);
        failed.splice(failed.end(), collections, entry);
    }
}

} // namespace CCommonUtility
