// If the length of a custom period changes, the collections with the old length are updated.
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/loading.h"
#include "loggers/pms_logger.h"

#include <algorithm>
#include <functional>
#include <mutex>

using namespace CCommonUtility;

// Both limits are excluded: neither Inactive nor ExportMonitoring counts.
static bool isExported(const _stPMCollectionInfo& collection) {
    using enum EnCollectionStatus;
    return collection.uMonitorStatus > Inactive && collection.uMonitorStatus < ExportMonitoring;
}

std::list<StCustPeriodChange>
CModifyBulkTaskStrategy::getAsnCustPeriodObjFromReq(const qPMSServerCollector::AsnSetPmsPeriodList& request) {
    std::list<StCustPeriodChange> changes;
    for (const auto& change : request) {
        changes.push_back(
            {change.iOldPeriodValue.asUnsigned(), change.iNewPeriodValue.asUnsigned(), change.iPeriodId.asUnsigned()});
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Old Period= %u, New Period = %u,Period Id =%u",
                             changes.back().iOldPeriodValue, changes.back().iNewPeriodValue, changes.back().iPeriodId);
    }
    return changes;
}

// Loads the collections of each change, puts the changes in a workable order, and then applies
// them one after the other, device by device. Only one run is possible at a time; a second caller
// doesn't wait, but gets ChangeRunning.
u32 CModifyBulkTaskStrategy::modifyPeriodOnDevice(const std::list<StCustPeriodChange>& changes) {
    static std::mutex running;
    const std::unique_lock run(running, std::try_to_lock);
    if (!run) return rc::ChangeRunning;
    // Also the result of a request without changes.
    u32 result = rc::Failed;
    // They are all read first, because a new period may be the old period of another change.
    std::list<std::pair<StCustPeriodChange, CollectionList>> wanted;
    for (const StCustPeriodChange& change : changes) {
        if (change.iNewPeriodValue == 0) { // would end the collections
            result = rc::Failed;
            continue;
        }
        CollectionList collections;
        result = getCustomCollectionList(ZarvoGetProcId(), g_usProcHandle, collections, change.iOldPeriodValue);
        if (result != rc::Ok || collections.empty())
            LogProcess::Warn("Failed to load/empty the collections during modify custom period");
        else { // a resource may be collected with both periods
            // Example: with 900 to 1800 followed by 1800 to 3600, the second change finds its old
            // period among the new ones and goes to the front. The collections with 1800 then
            // become 3600 before those with 900 become 1800. The other way round, a resource with
            // both periods would briefly have two collections with the same key.
            const bool isInTheWay = std::ranges::any_of(
                wanted, [&](const auto& earlier) { return earlier.first.iNewPeriodValue == change.iOldPeriodValue; });
            wanted.emplace(isInTheWay ? wanted.begin() : wanted.end(), change, std::move(collections));
        }
    }
    for (const auto& [change, collections] : wanted) {
        const auto changeOnDevice = [&](const CollectionList& ofDevice, CollectionErrorSet& errors) {
            return modifyPeriodOfDevice(change, ofDevice, errors);
        };
        CollectionErrorSet ignored; // they are logged
        // An error doesn't end the loop: the remaining devices and changes are still processed.
        if (const u32 code = forEachDevice(collections, changeOnDevice, ignored)) {
            LogProcess::Warn("Failed to update collections in DB");
            // The PM server has to repeat the request: after a restart, unchanged rows would bring the old period back.
            result = code;
        }
    }
    return result;
}

// Tells the device the new period first, then changes the collections in the store together with
// their rows, and finally the rows that have no stored collection. `rows` are from the table and
// still have the old period.
u32 CModifyBulkTaskStrategy::modifyPeriodOfDevice(const StCustPeriodChange& change, const CollectionList& rows,
                                                  CollectionErrorSet& errors) {
    // The period is part of a collection's key, so this turns a collection into one with another
    // key. It is therefore applied to copies, and lists with old keys can't be compared with lists
    // with new ones.
    const auto takePeriod = [&](_stPMCollectionInfo& collection) {
        collection.oCollectionIndex.ulGranularity = change.iNewPeriodValue;
        collection.oCollectionIndex.nGranularityType = int(change.iPeriodId);
    };
    // The collections already have the new period here, so the old one is passed along to find
    // their rows.
    const auto store = [&](const CollectionList& changed, CollectionList& notStored) {
        return CDBCollectionMgmtInterface::updatePeriodInCollectionTable(changed, change.iOldPeriodValue, notStored);
    };
    // The mark has to be set before `exported` is made from these copies.
    const CollectionList collections = changedCopies(rows, [](_stPMCollectionInfo& row) {
        if (isExported(row)) row.usQDVSInstance = 1;
    });
    const ExportedCollections exported(collections); // the device also has these
    modifyDefaultTaskOnDevice(change.iPeriodId, change.iNewPeriodValue, collections);
    const CollectionList known = knownOf(collections);
    errors = changeRecords(known, takePeriod, store, EnRefusal::Ignored);

    // From the changed collections, this keeps those of the remote PM system that were updated
    // without an error. They were only needed in the store for this change and must not stay there
    // under their new key.
    CollectionList changed = changedCopies(known, takePeriod);
    takeFailed(changed, errors);
    changed.remove_if([](const CollectionPtr& one) { return one->usQDVSInstance != 1; });
    if (!changed.empty()) CCollectTaskInfo::getInstance()->removeCollections(changed); // `exported` has the old period
    // Both lists still have the old period, so their keys match. What remains is unknown to the
    // store, and only its rows are updated.
    CollectionList notLoaded = collections, notStored;
    deleteErrCollection(notLoaded, known); // these only have rows
    if (!notLoaded.empty()) {
        const u32 code = store(changedCopies(notLoaded, takePeriod), notStored);
        addErrors(notStored, code, errors);
    }
    // Only database failures count for the caller. Other errors stay in `errors`, but the result
    // is Ok, so they don't make the PM server repeat the request.
    const auto failure = std::ranges::find_if(errors, [](const _StCollectionError& error) {
        return error.ulErrCode == rc::NoConnection || error.ulErrCode == rc::StatementFailed;
    });
    return failure == errors.end() ? u32{rc::Ok} : failure->ulErrCode;
}

// The setting applies to the device as a whole, so one of its tasks is enough to pass it on.
// Without a task, nothing is sent.
void CModifyBulkTaskStrategy::modifyDefaultTaskOnDevice(u32 periodId, u32 newPeriod,
                                                        const CollectionList& collections) {
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks);
    if (tasks.empty()) return;
    // A copy, so that the new period doesn't get into the task that was looked up.
    const auto any = std::make_shared<stCollectionTask>(**tasks.begin());
    any->ulDevGranularity = newPeriod;
    CollectionErrorSet errors;
    modifyOnDevice({any}, errors, EnTaskChange::CustomPeriod, periodId);
    if (!errors.empty())
        CPMSLogger::writeLog({EnLogLevel::Error, rc::Failed}, "Modify Default task on device failed,Device ID - %u",
                             any->ulDevID);
}
