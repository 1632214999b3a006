#include "collect_core/collections/loading.h"
#include "data_store/query.h"
#include "data_store/tables/collection_rows.h"
#include "pm_common/database.h"
#include <limits>
#include <map>

namespace {

constexpr u32 SNMP_COLLECTOR = 3011, BULK_COLLECTOR = 3012;
constexpr std::size_t RANGE = 10000; // rows read at once

struct Bounds {
    int first, last;
};
Bounds exactly(u32 value) { // 0 stands for any
    return value != 0 ? Bounds{int(value), int(value)} : Bounds{0, std::numeric_limits<int>::max()};
}
using Remote = Bounds; // run for the remote PM system
constexpr Remote NO{0, 0}, YES{1, 1}, BOTH{0, 1};

using CustomPeriods = std::map<u32, int>; // with their positions, from 1

u32 readCustomPeriods(CustomPeriods& periods) {
    std::list<int> minutes;
    if (const u32 code = CCommonDBInterface::getCustomGran(minutes); code != rc::Ok) {
        LogProcess::Warn("CDBConfigReaderInterface::getCollectionList Failed");
        return code;
    }
    int position = 0;
    for (const int period : minutes) periods.try_emplace(u32(period), ++position);
    return rc::Ok;
}

// Adds what the select gives, and the position of custom periods. `last` becomes the last row, where there is one.
u32 read(dao::CSqlSession& session, std::string_view id, const refl::CGnlClass& params, const CustomPeriods& periods,
         CollectionList& collections, CollectionRow* last = nullptr) {
    return query(session, id, params,
                 [&](CollectionRow row) {
                     if (last) *last = row;
                     auto collection = std::make_shared<_stPMCollectionInfo>(toCollection(std::move(row)));
                     structCollectionIndex& index = collection->oCollectionIndex;
                     if (const auto period = periods.find(index.ulGranularity); period != periods.end())
                         index.nGranularityType = period->second;
                     collections.push_back(std::move(collection));
                 },
                 {.failed = {rc::QueryFailed, Say::Error, "Collections could not be read"}});
}

// In ranges, between which the end of the process is seen: there may be hundreds of thousands.
u32 readAll(u32 procId, u32 procHandle, u32 period, Remote remote, const CustomPeriods& periods,
            CollectionList& collections) {
    dao::CSqlSession session;
    CollectionRow last;
    for (std::size_t before = collections.size();; before += RANGE) {
        if (ZarvoIsExit()) {
            LogProcess::Warn("Collector is exiting , as it is being stopped by sysmonitor..");
            return rc::ProcessStopping;
        }
        const u32 code = read(session, "CDBConfigReaderInterfaceDAO::getCollectionList__JoinSql__branch_2_1",
                              {{"procId", procId},
                               {"handle", exactly(procHandle)},
                               {"period", exactly(period)},
                               {"remote", remote},
                               {"last", last},
                               {"rows", RANGE}},
                              periods, collections, &last);
        if (code != rc::Ok || collections.size() < before + RANGE) return code;
    }
}

u32 readForNE(u32 procId, u32 procHandle, u32 neId, Remote remote, const CustomPeriods& periods,
              CollectionList& collections) {
    dao::CSqlSession session;
    return read(session, "CDBConfigReaderInterfaceDAO::getCollectionList__JoinSql__branch_0_1",
                {{"procId", procId}, {"handle", exactly(procHandle)}, {"neId", neId}, {"remote", remote}}, periods,
                collections);
}

u32 getCollections(u32 procId, u32 procHandle, u32 neId, Remote remote, CollectionList& collections) {
    CustomPeriods periods;
    u32 code = readCustomPeriods(periods);
    if (code != rc::Ok) return code;
    code = neId != 0 ? readForNE(procId, procHandle, neId, remote, periods, collections)
                     : readAll(procId, procHandle, 0, remote, periods, collections);
    if (code != rc::Ok || !collections.empty()) return code;
    LogProcess::Warn("Collection Info not found");
    return rc::NoRows;
}

u32 readByIndex(u32 procId, u32 procHandle, const structCollectionIndex& key, Remote remote,
                const CustomPeriods& periods, CollectionList& collections) {
    dao::CSqlSession session;
    return read(session, "CDBConfigReaderInterfaceDAO::getCollectionForBulkTaskByCollIndex__WrapSql",
                {{"key", key}, {"procId", procId}, {"handle", exactly(procHandle)}, {"remote", remote}}, periods,
                collections);
}

} // namespace

namespace CDBConfigReaderInterface {

u32 getCollectionList(u32 procId, u32 procHandle, CollectionList& collections, u32 neId) {
    return getCollections(procId, procHandle, neId, NO, collections);
}

u32 getQDVSCollectionList(u32 procId, u32 procHandle, CollectionList& collections, u32 neId) {
    return getCollections(procId, procHandle, neId, YES, collections);
}

u32 getCustomCollectionList(u32 procId, u32 procHandle, CollectionList& collections, u32 period) {
    CustomPeriods periods;
    const u32 code = readCustomPeriods(periods);
    return code != rc::Ok ? code : readAll(procId, procHandle, period, BOTH, periods, collections);
}

u32 getCollectionbyNElst(u32 procId, const std::list<u32>& neIds, CollectionList& collections) {
    collections.clear();
    bool failed = false, succeeded = false;
    for (const u32 neId : neIds)
        (readForNE(procId, 0, neId, BOTH, {}, collections) == rc::Ok ? succeeded : failed) = true;
    if (collections.empty()) LogProcess::Warn("Collection Info not found");
    return failed && !succeeded ? rc::QueryFailed : rc::Ok;
}

u32 getCollectionForBulkTaskByCollIndex(u32 procId, u32 procHandle, const structCollectionIndex& key,
                                        CollectionPtr& collection) {
    CustomPeriods periods;
    u32 code = readCustomPeriods(periods);
    if (code != rc::Ok) return code;
    if (procId == SNMP_COLLECTOR || procId == BULK_COLLECTOR) periods.clear();
    CollectionList found;
    code = readByIndex(procId, procHandle, key, BOTH, periods, found);
    if (!found.empty())
        collection = std::move(found.front());
    else if (code == rc::Ok)
        LogProcess::Warn("Collection Info not found");
    return code;
}

u32 getQDVSCollByCollectionIndex(u32 procId, u32 procHandle, const structCollectionIndex& key,
                                 CollectionList& collections) {
    CollectionList found;
    const u32 code = readByIndex(procId, procHandle, key, YES, {}, found);
    for (const CollectionPtr& stored : found) {
        auto collection = std::make_shared<_stPMCollectionInfo>(*stored);
        collection->oCollectionIndex.nGranularityType = int(stored->oCollectionIndex.ulGranularity);
        collection->usQDVSInstance = 1;
        collections.push_back(std::move(collection));
    }
    if (code != rc::Ok || !found.empty()) return code;
    LogProcess::Warn("Collection Info not found");
    return rc::NoRows;
}

u32 getCollectionDetailsByResID(const std::string& resId, std::list<structCollectionIndex>& keys) {
    std::list<structCollectionIndex> found;
    const u32 code = query("CDBConfigReaderInterfaceDAO::getCollectionDetailsByResID__WrapSql", {{"resId", resId}},
                           [&](structCollectionIndex key) { found.push_back(std::move(key)); },
                           {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Error, "No rows read."}});
    if (code != rc::QueryFailed) keys = std::move(found);
    return code;
}

u32 getDevIdListByProcessId(const std::list<CProcID>& processes, std::list<u32>& devIds) {
    return query("CDBConfigReaderInterfaceDAO::getDevIdListByProcessId__WrapSql", {{"processes", processes}},
                 [&](u32 devId) { devIds.push_back(devId); }, {.empty = {rc::NoRows}});
}

} // namespace CDBConfigReaderInterface
