/*
 * Runs the statements on the table of collections, and a few that look up devices, templates and
 * load. Reads pass each row to a lambda that collects the result. Writes go through writeAll(),
 * which hands over the list in parts and gathers what could not be written in `failed`, so one bad
 * part doesn't hide the others. Functions that take a session work in that of their caller; the
 * other writes open their own. Where a result can't be done without, the statement is repeated
 * while the database is away.
 */
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/collections/retry_while_away.h"
#include "data_store/query.h"
#include "data_store/tables/collection_rows.h"

using enum Say;

namespace {

std::vector<CollectionRow> rowsOf(const CollectionList& collections) {
    std::vector<CollectionRow> rows;
    for (const CollectionPtr& collection : collections) rows.push_back(toRow(*collection));
    return rows;
}

} // namespace

u32 CDBCollectionMgmtInterface::getDBCollectionInfo(const std::list<u32>& procIds,
                                                    qVIVArevevaduLoad::QAsnCollectionInfoRsp& load) {
    // Counted in local variables, so that `load` stays unchanged if the query fails.
    u32 collections = 0, devices = 0, last = 0;
    const u32 code =
        query("CDBCollectionMgmtInterfaceDAO::getDBCollectionInfo__WrapSql_2", {{"strProcIdList", procIds}},
              [&](u32 devId, u32 count) {
                  collections += count;
                  // Counts a device when its ID differs from that of the row before, so the rows
                  // of a device must follow each other. Example: the rows (7, 3), (7, 2) and (9,
                  // 4) give 9 collections on 2 devices. As `last` starts with 0, this relies on
                  // device IDs not being 0.
                  if (devId != std::exchange(last, devId)) ++devices;
              },
              {.failed = {rc::StatementFailed, Error, "Failed to GetErrEnum"}});
    if (code != rc::Ok) return code;
    load.numberOfCollection = collections;
    load.numberOfDevice = devices;
    return rc::Ok;
}

std::list<u32> CDBCollectionMgmtInterface::getNEsWithoutTasks() {
    std::list<u32> neIds;
    retryWhileDatabaseIsAway([&] {
        // An attempt that failed midway may have left some rows here, which the next one would add
        // again.
        neIds.clear();
        return query("CDBCollectionMgmtInterfaceDAO::getNEsWithoutTasks",
                     {{"process", ZarvoGetProcId()}, {"instance", g_usProcHandle.load()}},
                     [&](u32 neId) { neIds.push_back(neId); });
    });
    return neIds;
}

std::multimap<u32, u32> CDBCollectionMgmtInterface::getFormerPeriods() {
    std::multimap<u32, u32> periods;
    retryWhileDatabaseIsAway([&] {
        periods.clear();
        // An NE can have several former periods, and each row becomes an entry of its own.
        return query("CDBCollectionMgmtInterfaceDAO::getFormerPeriods",
                     {{"process", ZarvoGetProcId()}, {"instance", g_usProcHandle.load()}},
                     [&](u32 neId, u32 period) { periods.emplace(neId, period); });
    });
    return periods;
}

u32 CDBCollectionMgmtInterface::getDevIdBaseOnResInfo(const std::string& resId, u32 indiGrpId, u32& devId) {
    // The caller gets 0 if the query fails or finds nothing. Finding nothing is an error here too.
    // If there are several rows, the last one counts.
    devId = 0;
    return query("CDBCollectionMgmtInterfaceDAO::getDevIdBaseOnResInfo__WrapSql",
                 {{"zstrResId", resId}, {"indiGrpID", indiGrpId}}, [&](u32 id) { devId = id; },
                 {.failed = {rc::QueryFailed, Error}, .empty = {rc::QueryFailed, Error, "No rows read."}});
}

u32 CDBCollectionMgmtInterface::updateTempateIdInTaskKey(StTaskKey& key) {
    // The whole key is the search condition, and nTmplID is the one field that changes. Without a
    // row it keeps its value.
    return query("CDBCollectionMgmtInterfaceDAO::updateTempateIdInTaskKey__WrapSql", {{"key", key}},
                 [&](u32 tmplId) { key.nTmplID = tmplId; },
                 {.failed = {rc::QueryFailed}, .empty = {rc::QueryFailed, Error, "No rows read."}});
}

u32 CDBCollectionMgmtInterface::deleteFromCollectionTable(std::list<StColOperEntry>& done,
                                                          std::list<StColOperEntry>& failed,
                                                          dao::CSqlSession& session) {
    std::list<structCollectionIndex> keys, kept;
    // The statement needs just the keys. The entries stay in `done` until it is known which rows
    // are gone.
    for (const StColOperEntry& entry : done) keys.push_back(entry.oIndex);
    writeAll(keys, kept, rc::Failed, [&](const std::list<structCollectionIndex>& part) {
        return session.Delete("CDBCollectionMgmtInterfaceDAO::deleteFromCollectionTable__WrapSql", {{"keys", part}});
    });
    // A set, because it is searched for each entry and a key must be reported once. Example: if B
    // of A, B and C can't be deleted, `done` keeps A and C, and `failed` gets B.
    const std::set<structCollectionIndex> stay(kept.begin(), kept.end());
    done.remove_if([&](const StColOperEntry& entry) { return stay.contains(entry.oIndex); });
    for (const structCollectionIndex& key : stay) failed.push_back({key, rc::Failed});
    // The caller must look at `failed`, as the code doesn't tell whether rows were left.
    return rc::Ok;
}

// The signature fits CModifyBulkTaskStrategy::Store, so that changeRecords() can call it as its
// table step.
u32 CDBCollectionMgmtInterface::replaceInCollectionTable(const CollectionList& collections, CollectionList& failed) {
    dao::CSqlSession session;
    return writeAll(collections, failed, rc::StatementFailed, [&](const CollectionList& part) {
        return session.Update("CDBCollectionMgmtInterfaceDAO::replaceInCollectionTable__WrapSql",
                              {{"rows", rowsOf(part)}});
    });
}

void CDBCollectionMgmtInterface::followStore(const CollectionList& rows) {
    CollectionList changed;
    CollectionPtr known;
    // The store is right and the row is outdated, so the record from the store is written. Rows
    // whose collection is no longer in the store are left alone.
    for (const CollectionPtr& row : rows)
        if (CCollectTaskInfo::getInstance()->getCollectionByIndex(row->oCollectionIndex, known) == rc::Ok &&
            known->templateId() != row->templateId())
            changed.push_back(known);
    if (changed.empty()) return;
    retryWhileDatabaseIsAway([&] {
        // New for each attempt, so that it doesn't keep the failures of the one before.
        CollectionList failed;
        return replaceInCollectionTable(changed, failed);
    });
}

u32 CDBCollectionMgmtInterface::updatePeriodInCollectionTable(const CollectionList& changed, u32 oldPeriod,
                                                              CollectionList& failed) {
    dao::CSqlSession session;
    return writeAll(changed, failed, rc::StatementFailed, [&](const CollectionList& part) {
        // The period is part of the key. The records already have the new one, so the rows can't
        // be found without the old one, and all collections of a call must have had the same.
        return session.Update("CDBCollectionMgmtInterfaceDAO::updatePeriodInCollectionTable__WrapSql",
                              {{"rows", rowsOf(part)}, {"ulOldPeriod", oldPeriod}});
    });
}

u32 CDBCollectionMgmtInterface::updateCollectionStatusInCollectionTable(const CollectionList& collections,
                                                                        EnCollectionStatus status,
                                                                        CollectionList& failed,
                                                                        dao::CSqlSession& session) {
    return writeAll(collections, failed, rc::StatementFailed, [&](const CollectionList& part) {
        // The new status is the parameter. The records tell which rows to change.
        return session.Update("CDBCollectionMgmtInterfaceDAO::updateCollectionStatusInCollectionTable__WrapSql",
                              {{"rows", rowsOf(part)}, {"enStatus", status}});
    });
}

u32 CDBCollectionMgmtInterface::addNeUpdateToDbToNotifyQorvane(u32 neId) {
    dao::CSqlSession session;
    // Shared by the statements below, so that they all write the same time.
    const refl::CGnlClass params = {{"neId", neId}, {"now", refl::CDateTime::Now()}};
    u32 result = rc::Ok;
    // Any failure of the insert leads to the update, for instance because the NE already has a
    // row. The error of the insert itself is not returned.
    if (session.Insert("CDBCollectionMgmtInterfaceDAO::addNeUpdateToDbToNotifyQorvane__WrapSql", params).GetErrCode())
        result = codeOfWrite(
            session.Update("CDBCollectionMgmtInterfaceDAO::addNeUpdateToDbToNotifyQorvane__JoinSql", params));
    // Runs even if the update failed. If both fail, the code of this insert is returned.
    const u32 code =
        codeOfWrite(session.Insert("CDBCollectionMgmtInterfaceDAO::addNeUpdateToDbToNotifyQorvane__WrapSql_2", params));
    return code != rc::Ok ? code : result;
}
