// If the length of a custom period changes, the collections with the old length are updated.
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "loggers/pms_logger.h"

#include <algorithm>
#include <functional>
#include <mutex>

static bool isExported(const CollectionPtr& collection) {
    using enum EnCollectionStatus;
    return collection->uMonitorStatus > Inactive && collection->uMonitorStatus < ExportMonitoring;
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

u32 CModifyBulkTaskStrategy::modifyPeriodOnDevice(const std::list<StCustPeriodChange>& changes) {
    static std::mutex running;
    const std::unique_lock run(running, std::try_to_lock);
    if (!run) return rc::ChangeRunning;
    u32 result = rc::Failed;
    // They are all read first, because a new period may be the old period of another change.
    std::list<std::pair<StCustPeriodChange, CollectionList>> wanted;
    for (const StCustPeriodChange& change : changes) {
        CollectionList collections;
        result = getCustomCollectionList(ZarvoGetProcId(), g_usProcHandle, collections, change.iOldPeriodValue);
        if (result != rc::Ok || collections.empty())
            LogProcess::Warn("Failed to load/empty the collections during modify custom period");
        else
            wanted.emplace_back(change, std::move(collections));
    }
    for (const auto& [change, collections] : wanted) {
        const auto changeOnDevice = [&](const CollectionList& ofDevice, CollectionErrorSet&) {
            return modifyPeriodOfDevice(change, ofDevice);
        };
        CollectionErrorSet unfinished;
        if (const u32 code = forEachDevice(collections, changeOnDevice, unfinished)) {
            LogProcess::Warn("Failed to update collections in DB");
            // The PM server has to repeat the request: after a restart, unchanged rows would bring the old period back.
            result = code;
        }
    }
    return result;
}

u32 CModifyBulkTaskStrategy::modifyPeriodOfDevice(const StCustPeriodChange& change, CollectionList collections) {
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    // Exported ones exist on the device too; they are added to the store only for this change.
    CollectionList exported, failed;
    std::ranges::copy_if(collections, std::back_inserter(exported), isExported);
    _StColOperResponse ignored;
    if (!exported.empty()) store.insertCollectTaskInfoinMem(exported, failed, ignored, true);
    modifyDefaultTaskOnDevice(change.iPeriodId, change.iNewPeriodValue, collections);
    const auto takePeriod = [&](_stPMCollectionInfo& collection) {
        collection.oCollectionIndex.ulGranularity = change.iNewPeriodValue;
        collection.oCollectionIndex.nGranularityType = int(change.iPeriodId);
    };
    CollectionList notPlaced;
    remakeOnDevice(collections, takePeriod, notPlaced);
    CCommonUtility::deleteErrCollection(collections, notPlaced);
    CollectionList visitors = CCommonUtility::changedCopies(collections, takePeriod);
    visitors.insert(visitors.end(), notPlaced.begin(), notPlaced.end());
    visitors.remove_if(std::not_fn(isExported));
    if (!visitors.empty()) store.removeCollections(visitors);
    return retryWhileDatabaseIsAway(
        [&] { return CDBCollectionMgmtInterface::updatePeriodInCollectionTable(collections, change.iNewPeriodValue); });
}

void CModifyBulkTaskStrategy::modifyDefaultTaskOnDevice(u32 periodId, u32 newPeriod,
                                                        const CollectionList& collections) {
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks);
    std::map<u32, CollectTaskPtr> byDevice; // one task for each device
    for (const CollectTaskPtr& task : tasks) byDevice.try_emplace(task->ulDevID, task);
    CollectTaskSet changed;
    for (const auto& [devId, task] : byDevice) {
        auto copy = std::make_shared<stCollectionTask>(*task);
        copy->ulDevGranularity = newPeriod;
        changed.insert(std::move(copy));
    }
    TaskList failed;
    modifyOnDevice(changed, failed, EnTaskChange::CustomPeriod, periodId);
    for (const CollectTaskPtr& task : failed)
        CPMSLogger::writeLog({EnLogLevel::Error, rc::Failed}, "Modify Default task on device failed,Device ID - %u",
                             task->ulDevID);
}
