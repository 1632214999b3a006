/*
 * Writes changes of collections to the database. Most functions choose a statement and pass it to
 * update, which converts the collections to rows and lets writeAll run the statement part by part;
 * those that could not be written are returned in `failed` where the function has such a
 * parameter. Changes of MIB indexes take a similar path with resources instead of collections, and
 * moves of NEs and missing records need just one statement. The records in memory are not changed
 * here, so callers must keep them in step.
 */
#include "collect_core/collections/updates.h"
#include "data_store/query.h"
#include "data_store/tables/collection_rows.h"
#include "pm_common/failure.h"
#include "zarvo_taskmgr/process.h"
#include <optional>

namespace {

// Runs a statement for the rows of the collections. A status applies to all of them.
u32 update(const CollectionList& collections, CollectionList& failed, std::string_view id, dao::CSqlSession& session,
           std::optional<EnCollectionStatus> status = {}, const LocationInfo& where = std::source_location::current()) {
    if (collections.empty()) LogProcess::Warn("The Collection List is Empty", where);
    return writeAll(
        collections, failed, rc::QueryFailed,
        [&](const CollectionList& part) {
            // Built anew for each part, so that a long list is never held as rows all at once.
            std::vector<CollectionRow> rows;
            rows.reserve(part.size());
            for (const CollectionPtr& collection : part) {
                rows.push_back(toRow(*collection));
                // Changes the row alone. Without a status, the row keeps what toRow took from the
                // collection.
                if (status) rows.back().MONITOR_STATUS = *status;
            }
            return session.Update(id, {{"rows", rows}});
        },
        where);
}

// The status to store; nullopt: don't store it.
std::optional<EnCollectionStatus> storedStatus(EnCollectionStatus status, u16 qdvsInstance) {
    using enum EnCollectionStatus;
    // The instance decides how a status is stored: Suspended becomes the result of qdvsStatus for
    // 1, ExportSuspended for 2, and stays Suspended for any other value.
    if (qdvsInstance == 1) return qdvsStatus(status);
    if (qdvsInstance != 2) return status;
    switch (status) {
    case NotStarted: return ExportNotStarted;
    case Monitoring: return ExportMonitoring;
    case Suspended: return ExportSuspended;
    // Instance 2 has stored forms for these three states only. For others the caller skips the
    // write, so the row keeps its last status.
    default: return {};
    }
}

// The resources that failed are not passed on; callers learn only the code.
Result updateMibIndex(const std::list<StResMibIndex>& resources, std::string_view id, u32 code) {
    dao::CSqlSession session;
    std::list<StResMibIndex> failed;
    return writeAll(resources, failed, code, [&](const std::list<StResMibIndex>& part) {
        return session.Update(id, {{"resources", part}, {"procId", ZarvoGetProcId()}});
    });
}

} // namespace

namespace CDBConfigReaderInterface {

Result insertCollectionInfo(u32 procId, u32 procHandle, const CollectionList& collections, CollectionList& failed) {
    dao::CSqlSession session;
    return insertCollectionInfoIntoDB(procId, procHandle, collections, failed, session);
}

// Uses the caller's session, so that it can run together with other statements there.
Result updateResInfo(const CollectionList& collections, CollectionList& failed, dao::CSqlSession& session) {
    return update(collections, failed, "CDBConfigReaderInterfaceDAO::updateResInfo__WrapSql", session);
}

Result updateCollectionInfo(const CollectionList& collections, CollectionList& failed,
                            _enCollectionModifyOpFlag change) {
    using enum _enCollectionModifyOpFlag;
    dao::CSqlSession session;
    switch (change) {
    case Template:
        return update(collections, failed, "CDBConfigReaderInterfaceDAO::updateCollectionTemplateInfo__WrapSql",
                      session);
    // All changes of the plan write the same columns, so they share one statement.
    case PlanModified:
    case PlanDeleted:
    case PlanAdded:
    case PlanChanged:
        return update(collections, failed, "CDBConfigReaderInterfaceDAO::updateMonitorPlanInfo__WrapSql", session);
    case Resource: return updateResInfo(collections, failed, session);
    }
    // Reached for a value that is not listed above: nothing is written, and this counts as
    // success.
    return rc::Ok;
}

// Don't mix instances in one list, because one stored status goes to all rows: if the last
// collection has instance 2, Monitoring is stored as ExportMonitoring for the others too.
Result updateCollectionStatus(const CollectionList& collections, CollectionList& failed, EnCollectionStatus status) {
    // The last collection shows whether the remote PM system runs the list.
    const auto stored = storedStatus(status, collections.empty() ? u16(0) : collections.back()->usQDVSInstance);
    // Nothing to store is a success, and `failed` stays as it was.
    if (!stored) return rc::Ok;
    dao::CSqlSession session;
    return update(collections, failed, "CDBConfigReaderInterfaceDAO::updateCollectionStatus__WrapSql", session, stored);
}

// Works on copies, so the caller's collections keep their old instance. Those with 2 keep it,
// since it selects other stored states than 1. No status is given to update, so each row keeps its
// own.
Result setQDVSCollection(const CollectionList& collections) {
    CollectionList marked, failed;
    for (const CollectionPtr& collection : collections)
        marked.push_back(changedCopy(*collection, [](auto& copy) {
            if (copy.usQDVSInstance != 2) copy.usQDVSInstance = 1;
        }));
    dao::CSqlSession session;
    return update(marked, failed, "CDBConfigReaderInterfaceDAO::updateCollectionStatus__WrapSql", session);
}

Result deleteCollectionInfo(const CollectionList& collections, CollectionList& failed) {
    dao::CSqlSession session;
    return update(collections, failed, "CDBConfigReaderInterfaceDAO::deleteCollectionInfo__WrapSql", session);
}

// The second statement runs only if the first one succeeded. They are given different failure
// codes, so a caller can tell which of them failed. After a failure of the second, the two places
// may differ until the call is repeated.
Result updateResMibIndex(const std::list<StResMibIndex>& resources) {
    u32 code = updateMibIndex(resources, "CDBConfigReaderInterfaceDAO::UpdateKSL8ResInfoMibIndex_WrapSql",
                              rc::StatementFailed);
    if (code != rc::Ok) return failure(code, "UpdateKSL8MibIndex failed!");
    code = updateMibIndex(resources, "CDBConfigReaderInterfaceDAO::updateResMibIndex__WrapSql_1", rc::QueryFailed);
    if (code != rc::Ok) LogProcess::Error(code, "updateResMibIndex failed!");
    return code;
}

// One statement gets the whole move, so the code stands for all of it and there is no list of
// failures.
Result updateCollectionResIdForNEId(const _StMoveNEInfo& move, u32 sourceProcHandle) {
    dao::CSqlSession session;
    return codeOfWrite(
        session.Update("CDBConfigReaderInterfaceDAO::updateCollectionResIdForNEId__WrapSql",
                       {{"move", move}, {"procId", ZarvoGetProcId()}, {"sourceHandle", sourceProcHandle}}),
        rc::QueryFailed);
}

// Gives no failure code of its own, so the default of codeOfWrite applies.
Result deleteMissingRecords(const std::string& resId, int deviceId, const refl::CDateTime& collectTime) {
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CDBConfigReaderInterfaceDAO::deleteMissingRecords__WrapSql",
                                      {{"deviceId", deviceId}, {"resId", resId}, {"collectTime", collectTime}}));
}

} // namespace CDBConfigReaderInterface
