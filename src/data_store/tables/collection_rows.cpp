/*
 * Converts between collections in memory and rows of PMS_COLLECTION, and inserts and deletes those
 * rows. A collection has separate templates and statuses for thresholds (Tca), while a row has one
 * of each, so the collection type decides which of them a row stands for. Inserting converts the
 * collections in the callback of writeAll; deleting needs only their indexes and sorts them by
 * outcome afterwards.
 */
#include "data_store/tables/collection_rows.h"
#include "data_store/query.h"
#include <set>

namespace {

// Derives the stored status from the status of the collection and its QDVS instance. With instance
// 2, for example, NotStarted becomes ExportNotStarted, Ended stays Ended, and a status without a
// rule of its own, such as Monitoring, becomes ExportMonitoring.
EnCollectionStatus storedStatus(EnCollectionStatus status, u16 qdvsInstance) {
    using enum EnCollectionStatus;
    switch (qdvsInstance) {
    case 0: return status;
    case 2:
        if (status == NotStarted) return ExportNotStarted;
        if (status == Suspended || status == ExportSuspended) return ExportSuspended;
        return status == Ended ? Ended : ExportMonitoring;
    default: return qdvsStatus(status);
    }
}

} // namespace

CollectionRow toRow(const _stPMCollectionInfo& collection, u32 procId, u32 procHandle) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    const _stPMCollectionResource& resource = collection.oPMRes;
    // A Tca collection whose uTCATmplID is 0 is stored with uTmplID: 0 and 7 give 7, but 3 and 7
    // give 3. The status has no such fallback.
    const bool threshold = index.enColType == EnCollectionType::Tca;
    return {
        .RES_ID = index.strResID,
        .INDICATOR_GRP_ID = index.ulIndiGroupID,
        .PERIOD_MINUTES = index.ulGranularity,
        .COLLECTION_TYPE = index.enColType,
        .RES_NAME = resource.strResName,
        .NE_ID = resource.uNeID,
        .MAIN_TYPE = resource.nMainType,
        .SUB_TYPE = resource.nSubType,
        .MIB_INDEX = resource.strMibIndex,
        .MONITOR_TMPL_ID = threshold && collection.uTCATmplID != 0 ? collection.uTCATmplID : collection.uTmplID,
        .SCHEDULE_ID = collection.uScheduleID,
        .MONITOR_STATUS = storedStatus(threshold ? collection.uTCAMonitorStatus : collection.uMonitorStatus,
                                       collection.usQDVSInstance),
        .START_TIME = collection.varStartTime,
        .END_TIME = collection.varEndTime,
        .PROC_ID = procId,
        .PROC_HANDLE = procHandle,
    };
}

// The row is taken by value so that its strings can be moved out at the end. usQDVSInstance is not
// restored, because a row holds only the status that storedStatus derived from it.
_stPMCollectionInfo toCollection(CollectionRow row) {
    _stPMCollectionInfo collection;
    collection.varStartTime = row.START_TIME;
    collection.varEndTime = row.END_TIME;
    collection.uScheduleID = row.SCHEDULE_ID;
    (row.COLLECTION_TYPE == EnCollectionType::Tca ? collection.uTCATmplID : collection.uTmplID) = row.MONITOR_TMPL_ID;
    collection.uMonitorStatus = collection.uTCAMonitorStatus = row.MONITOR_STATUS; // requests set both too

    // The index gets copies, because the resource below moves the same strings out of the row. In
    // the reverse order, RES_ID and MIB_INDEX could arrive here empty.
    structCollectionIndex& index = collection.oCollectionIndex;
    index.strResID = row.RES_ID;
    index.ulGranularity = row.PERIOD_MINUTES;
    index.ulIndiGroupID = row.INDICATOR_GRP_ID;
    index.uNeID = row.NE_ID;
    index.enColType = row.COLLECTION_TYPE;
    index.uCollStatus = u32(row.MONITOR_STATUS);
    index.strMibIndex = row.MIB_INDEX;
    index.uMonitorInstID = row.MONITOR_INST_ID;

    _stPMCollectionResource& resource = collection.oPMRes;
    resource.strResID = std::move(row.RES_ID);
    resource.strResName = std::move(row.RES_NAME);
    resource.strMibIndex = std::move(row.MIB_INDEX);
    resource.uNeID = row.NE_ID;
    resource.nMainType = row.MAIN_TYPE;
    resource.nSubType = row.SUB_TYPE;
    return collection;
}

namespace CDBCollectionTableInterface {

Result insertCollectionInfoIntoDB(u32 procId, u32 procHandle, const CollectionList& collections, CollectionList& failed,
                                  dao::CSqlSession& session) {
    if (collections.empty())
        LogProcess::Warn("Collection list (lstPMCollection) is found empty Func: insertCollectionInfoIntoDB()");
    return writeAll(collections, failed, rc::RowsNotStored, [&](const CollectionList& part) {
        // For example, a single NotStarted collection with QDVS instance 2 leaves toRow as
        // ExportNotStarted and is stored as ExportMonitoring. In a part with two rows it stays
        // ExportNotStarted.
        std::vector<CollectionRow> rows;
        rows.reserve(part.size());
        for (const CollectionPtr& collection : part) rows.push_back(toRow(*collection, procId, procHandle));
        // A collection that is added on its own is stored as running.
        if (rows.size() == 1 && rows[0].MONITOR_STATUS == EnCollectionStatus::ExportNotStarted)
            rows[0].MONITOR_STATUS = EnCollectionStatus::ExportMonitoring;
        return session.Insert("CDBCollectionTableInterfaceDAO::insertCollectionInfoIntoDB__WrapSql", {{"rows", rows}});
    });
}

// The result is rc::Ok even if deletions fail, so callers have to look at lstFailed.
Result deleteCollInfoFromDb(_StColOperResponse& response, const CollectionList& collections) {
    std::list<structCollectionIndex> keys, failed;
    for (const StColOperEntry& entry : response.lstSucceeded) keys.push_back(entry.oIndex);
    for (const CollectionPtr& collection : collections) keys.push_back(collection->oCollectionIndex);
    dao::CSqlSession session;
    writeAll(keys, failed, rc::Failed, [&](const std::list<structCollectionIndex>& part) {
        return session.Delete("CDBCollectionTableInterfaceDAO::deleteFromCollectionTable__WrapSql", {{"keys", part}});
    });
    const std::set<structCollectionIndex> left(failed.begin(), failed.end());
    // The list is rebuilt from the keys, which include its old entries. If the response listed A,
    // the argument adds B and B fails, then A ends in lstSucceeded and B in lstFailed.
    response.lstSucceeded.clear();
    for (structCollectionIndex& key : keys) {
        if (left.contains(key))
            response.lstFailed.push_back({std::move(key), rc::Failed});
        else
            response.lstSucceeded.push_back({std::move(key)});
    }
    return rc::Ok;
}

} // namespace CDBCollectionTableInterface
