/*
 * Reads stored collections from the database and turns the rows into shared records. The public
 * functions for collections build a filter or pass a key, and all of them end in read, which runs
 * one statement, converts its rows and can add the positions of custom periods. Without an NE,
 * readAll first counts the rows for each NE and then reads range by range; one NE or a key takes a
 * single statement. Lists of collections are appended to what the caller passes, except in
 * getCollectionbyNElst, which clears it first.
 */
#include "collect_core/collections/loading.h"
#include "data_store/query.h"
#include "data_store/tables/collection_rows.h"
#include "pm_common/database.h"
#include <limits>
#include <map>

namespace {

constexpr u32 SNMP_COLLECTOR = 3011, BULK_COLLECTOR = 3012;
constexpr u32 RANGE = 10000; // rows to read at once; an NE's rows are never split

struct Bounds {
    int first, last;
};
// Lets one statement with a lower and an upper bound serve both cases: 5 becomes 5 to 5, and 0
// becomes 0 to the largest int.
Bounds exactly(u32 value) { // 0 means any
    return value != 0 ? Bounds{int(value), int(value)} : Bounds{0, std::numeric_limits<int>::max()};
}
using Remote = Bounds; // whether the remote PM system runs the collection
constexpr Remote NO{0, 0}, YES{1, 1}, BOTH{0, 1};

using CustomPeriods = std::map<u32, int>; // with their positions, starting at 1

u32 readCustomPeriods(CustomPeriods& periods) {
    std::list<int> minutes;
    if (const u32 code = CCommonDBInterface::getCustomGran(minutes); code != rc::Ok) {
        LogProcess::Warn("CDBConfigReaderInterface::getCollectionList Failed");
        return code;
    }
    int position = 0;
    // A repeated period keeps its first position but still uses up a number: 5, 10, 5, 30 gives 5
    // position 1, 10 position 2 and 30 position 4.
    for (const int period : minutes) periods.try_emplace(u32(period), ++position);
    return rc::Ok;
}

// Appends the selected collections. `withPositions`: also sets the positions of custom periods.
u32 read(dao::CSqlSession& session, std::string_view id, const refl::CGnlClass& params, bool withPositions,
         CollectionList& collections) {
    std::vector<CollectionRow> rows;
    u32 code = query(session, id, params, [&](CollectionRow row) { rows.push_back(std::move(row)); },
                     {.failed = {rc::QueryFailed, Say::Error, "Get Collection info failed."}});
    CustomPeriods periods;
    // Without rows there is nothing to set positions in, so the second query is saved. If the
    // custom periods cannot be read, no collection is appended, because its period type would be
    // wrong.
    if (withPositions && !rows.empty()) code = readCustomPeriods(periods);
    if (code != rc::Ok) return code;
    for (CollectionRow& row : rows) {
        if (row.PROC_ID == BULK_COLLECTOR) row.MONITOR_INST_ID = 0; // as in its requests
        auto collection = std::make_shared<_stPMCollectionInfo>(toCollection(std::move(row)));
        structCollectionIndex& index = collection->oCollectionIndex;
        // Periods that are not custom keep the type that toCollection has set.
        if (const auto period = periods.find(index.ulGranularity); period != periods.end())
            index.nGranularityType = period->second;
        collections.push_back(std::move(collection));
    }
    return rc::Ok;
}

// Both ends are included. The default covers all NEs from 0 on.
struct NeRange {
    long long first = 0, last = std::numeric_limits<long long>::max();
};

struct Filter {
    u32 procId, procHandle = 0, period = 0;
    Remote remote = BOTH;
    bool withPositions = true;
};

u32 readNEs(dao::CSqlSession& session, const Filter& filter, const NeRange& nes, CollectionList& collections) {
    return read(session, "CDBConfigReaderInterfaceDAO::getCollectionList__JoinSql",
                {{"procId", filter.procId},
                 {"handle", exactly(filter.procHandle)},
                 {"nes", nes},
                 {"period", filter.period},
                 {"remote", filter.remote}},
                filter.withPositions, collections);
}

// A range whose two ends are the same NE. Unlike getCollections, this returns Ok if the NE has no
// rows.
u32 readNE(const Filter& filter, u32 neId, CollectionList& collections) {
    dao::CSqlSession session;
    return readNEs(session, filter, {neId, neId}, collections);
}

// There may be hundreds of thousands, so they are read in ranges. Between these, the exit flag is checked.
u32 readAll(const Filter& filter, CollectionList& collections) {
    dao::CSqlSession session;
    // Starts with one range that is open at the end, so a small table, or one without any counts,
    // is still read with one statement.
    std::vector<NeRange> ranges(1);
    u32 rows = 0;
    // The counts are selected by process id alone. With a narrower filter, a range can therefore
    // return fewer rows than were counted for it.
    u32 code =
        query(session, "CDBConfigReaderInterfaceDAO::getCollectionList__JoinSql_count", {{"procId", filter.procId}},
              [&](long long neId, u32 count) {
                  // Needs the counts in ascending order of NEs. If NEs 7, 8 and 9 have 6000, 5000
                  // and 200 rows, the sum reaches 11000 at NE 8: the first range ends at 8, and
                  // the next one starts at 9 and stays open. An NE with very many rows makes its
                  // range larger than RANGE.
                  if (rows += count; rows < RANGE) return;
                  ranges.back().last = neId;
                  ranges.push_back({neId + 1});
                  rows = 0;
              },
              {.failed = {rc::QueryFailed, Say::Error, "Get Collection info failed."}});
    for (auto nes = ranges.begin(); code == rc::Ok && nes != ranges.end(); ++nes) {
        // The collections of the ranges read so far stay in the list, so callers must look at the
        // code before they use it as complete.
        if (ZarvoIsExit()) {
            LogProcess::Warn("Collector is exiting , as it is being stopped by sysmonitor..");
            return rc::ProcessStopping;
        }
        code = readNEs(session, filter, *nes, collections);
    }
    return code;
}

// NoRows depends on the whole list, not on what was added. Pass an empty list if this answer
// matters, since earlier contents would hide it.
u32 getCollections(const Filter& filter, u32 neId, CollectionList& collections) {
    const u32 code = neId != 0 ? readNE(filter, neId, collections) : readAll(filter, collections);
    if (code != rc::Ok || !collections.empty()) return code;
    LogProcess::Warn("Collection Info not found");
    return rc::NoRows;
}

u32 readByIndex(u32 procId, u32 procHandle, const structCollectionIndex& key, Remote remote, bool withPositions,
                CollectionList& collections) {
    dao::CSqlSession session;
    return read(session, "CDBConfigReaderInterfaceDAO::getCollectionForBulkTaskByCollIndex__WrapSql",
                {{"key", key}, {"procId", procId}, {"handle", exactly(procHandle)}, {"remote", remote}}, withPositions,
                collections);
}

} // namespace

namespace CDBConfigReaderInterface {

u32 getCollectionList(u32 procId, u32 procHandle, CollectionList& collections, u32 neId) {
    return getCollections({procId, procHandle, 0, NO}, neId, collections);
}

u32 getQDVSCollectionList(u32 procId, u32 procHandle, CollectionList& collections, u32 neId) {
    // A list of its own, so that collections the caller already has do not hide NoRows. What was
    // found is passed on even if the code is a failure.
    CollectionList found;
    const u32 code = getCollections({procId, procHandle, 0, YES}, neId, found);
    for (const CollectionPtr& stored : found)
        collections.push_back(changedCopy(*stored, [](auto& collection) { collection.usQDVSInstance = 1; }));
    return code;
}

// Calls readAll directly, because having no collections with a custom period is normal and not
// worth a warning.
u32 getCustomCollectionList(u32 procId, u32 procHandle, CollectionList& collections, u32 period) {
    return readAll({procId, procHandle, period}, collections);
}

// One NE that can be read is enough for Ok, even if it has no rows: with three NEs and two
// failures the result is Ok, with three failures it is QueryFailed. An empty list of NEs also
// gives Ok.
u32 getCollectionbyNElst(u32 procId, const std::list<u32>& neIds, CollectionList& collections) {
    collections.clear();
    bool failed = false, succeeded = false;
    for (const u32 neId : neIds)
        (readNE({.procId = procId, .withPositions = false}, neId, collections) == rc::Ok ? succeeded : failed) = true;
    if (collections.empty()) LogProcess::Warn("Collection Info not found");
    return failed && !succeeded ? rc::QueryFailed : rc::Ok;
}

// If nothing is found, the code is still Ok and `collection` keeps its old value, so callers must
// check the pointer as well. If several rows match, the first one is taken.
u32 getCollectionForBulkTaskByCollIndex(u32 procId, u32 procHandle, const structCollectionIndex& key,
                                        CollectionPtr& collection) {
    CollectionList found;
    const bool withPositions = procId != SNMP_COLLECTOR && procId != BULK_COLLECTOR;
    const u32 code = readByIndex(procId, procHandle, key, BOTH, withPositions, found);
    if (!found.empty())
        collection = std::move(found.front());
    else if (code == rc::Ok)
        LogProcess::Warn("Collection Info not found");
    return code;
}

u32 getQDVSCollByCollectionIndex(u32 procId, u32 procHandle, const structCollectionIndex& key,
                                 CollectionList& collections) {
    CollectionList found;
    // No positions are needed here, because the period type is replaced by the period itself
    // below: a period of 15 gets type 15.
    const u32 code = readByIndex(procId, procHandle, key, YES, false, found);
    for (const CollectionPtr& stored : found)
        collections.push_back(changedCopy(*stored, [](auto& collection) {
            collection.oCollectionIndex.nGranularityType = int(collection.oCollectionIndex.ulGranularity);
            collection.usQDVSInstance = 1;
        }));
    if (code != rc::Ok || !found.empty()) return code;
    LogProcess::Warn("Collection Info not found");
    return rc::NoRows;
}

u32 getCollectionDetailsByResID(const std::string& resId, std::list<structCollectionIndex>& keys) {
    std::list<structCollectionIndex> found;
    const u32 code = query("CDBConfigReaderInterfaceDAO::getCollectionDetailsByResID__WrapSql", {{"resId", resId}},
                           [&](structCollectionIndex key) { found.push_back(std::move(key)); },
                           {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Error, "No rows read."}});
    // Replaces the caller's keys, with an empty list if there are no rows. After a failed query
    // the old keys remain.
    if (code != rc::QueryFailed) keys = std::move(found);
    return code;
}

u32 getDevIdListByProcessId(const std::list<CProcID>& processes, std::list<u32>& devIds) {
    return query("CDBConfigReaderInterfaceDAO::getDevIdListByProcessId__WrapSql", {{"processes", processes}},
                 [&](u32 devId) { devIds.push_back(devId); }, {.empty = {rc::NoRows}});
}

} // namespace CDBConfigReaderInterface
