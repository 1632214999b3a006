/*
 * Reads the names, categories and mappings of device types from the database, and writes mappings
 * back. Each reader runs one statement and puts its rows into the caller's container, while the
 * options given to query turn failures, and in some readers empty results, into result codes.
 * Readers that skip rows or have no code for an empty result test the container afterwards to
 * report rc::NoRows. The two writers turn their different maps into the same plain rows and share
 * one routine for the insert.
 */
#include "data_store/config/device_types.h"
#include "data_store/query.h"
#include "pm_common/failure.h"

using enum Say;

namespace CDBStaticInfoInterfaceMgr {
namespace {

// Common form of both kinds of mapping, which differ only in the record type and in the name of
// its version member.
struct MappingRow {
    u32 devTypeId = 0, mappedTypeId = 0;
    std::string version;
};

// Failed rows are only logged; the callers continue with the types as they are.
Result keepMapping(std::string_view statement, const std::list<MappingRow>& rows) {
    dao::CSqlSession session;
    std::list<MappingRow> failed;
    writeAll(rows, failed, rc::InsertFailed, [&](const std::list<MappingRow>& part) {
        // The insert takes columns, not rows: the entries at the same position in the three lists
        // form one row, so each pass must add to all three. Rows (10, 20, "A") and (11, 20, "B")
        // become 10, 11 and 20, 20 and "A", "B".
        std::list<u32> from, to;
        std::list<std::string> versions;
        for (const MappingRow& row : part) {
            from.push_back(row.devTypeId);
            to.push_back(row.mappedTypeId);
            versions.push_back(row.version);
        }
        return session.Insert(statement, {{"in_itr_first", from}, {"mappedTypeId", to}, {"version", versions}});
    });
    return rc::Ok;
}

} // namespace

// Names are added behind those already in the list; getTechDevTeamNameByResType runs the same
// statement but replaces the list.
u32 getTDTNameListByResTypeID(u32 resTypeId, std::list<std::string>& names) {
    return query("CDBStaticInfoInterfaceMgrDAO::getTDTNameListByResTypeID__WrapSql", {{"ulResTypeID", resTypeId}},
                 [&](std::string name) { names.push_back(std::move(name)); },
                 {.failed = {rc::StatementFailed, Error, "Fail to get TDT Name List By ResTypeID."},
                  .empty = {rc::NoRows, Error, "No rows read when get TDT Name List By ResTypeID."}});
}

u32 getTDTNameList(std::map<u32, std::list<std::string>>& names) {
    const u32 code = query("CDBStaticInfoInterfaceMgrDAO::getTDTNameList_2__WrapSql", dao::no_param,
                           [&](u32 id, std::string name) {
                               // Testing the name first keeps operator[] from creating an entry
                               // without names for this id.
                               if (!name.empty()) names[id].push_back(std::move(name));
                           },
                           {.failed = {rc::StatementFailed}});
    // Rows with empty names were skipped, so the query can succeed and still leave nothing to
    // return; the map tells, not the code.
    return code == rc::Ok && names.empty() ? u32{rc::NoRows} : code;
}

u32 getTDTNameList(std::map<u32, oStDevTDTInfo>& byDeviceType) {
    const u32 code =
        query("CDBStaticInfoInterfaceMgrDAO::getTDTNameList__WrapSql", dao::no_param,
              [&](u32 devTypeId, std::string tdtName, std::string devTypeName) {
                  // try_emplace keeps the first complete row of a device type: a second row for
                  // type 10 changes nothing. A row that lacks either name is passed over, so a
                  // later complete one can still fill the entry.
                  if (!tdtName.empty() && !devTypeName.empty())
                      byDeviceType.try_emplace(devTypeId, oStDevTDTInfo{std::move(tdtName), std::move(devTypeName)});
              },
              {.failed = {rc::StatementFailed}});
    return code == rc::Ok && byDeviceType.empty() ? u32{rc::NoRows} : code;
}

u32 getTDTResTypeByResTypeID(u32 resTypeId, std::list<_stTDTResourceType>& types) {
    const std::string id = std::to_string(resTypeId);
    return query("CDBStaticInfoInterfaceMgrDAO::getTDTResTypeByResTypeID__WrapSql", {{"nResTypeID", resTypeId}},
                 [&](int mainType, int subType) {
                     types.push_back({resTypeId, static_cast<u32>(mainType), static_cast<u32>(subType)});
                 },
                 {.failed = {rc::StatementFailed, Warn, "Fail to get main type sub type for resource type - " + id},
                  .empty = {rc::NoRows, Warn, "Not found main type sub type for resource type - " + id}});
}

// Collects into a local list because the result replaces the caller's. A failed statement leaves
// the old names in place, while an empty result clears them.
u32 getTechDevTeamNameByResType(u32 resTypeId, std::list<std::string>& names) {
    std::list<std::string> found;
    const u32 code = query("CDBStaticInfoInterfaceMgrDAO::getTDTNameListByResTypeID__WrapSql",
                           {{"ulResTypeID", resTypeId}}, [&](std::string name) { found.push_back(std::move(name)); },
                           {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows}});
    if (code != rc::StatementFailed) names = std::move(found);
    return code;
}

// Without a row the output is not touched, so a caller can preset it with the type itself. With
// several rows the last one counts.
u32 getDeviceMappingInfo(u32 devTypeId, u32& mappedDevTypeId) {
    return query("CDBStaticInfoInterfaceMgrDAO::getDeviceMappingInfo__WrapSql", {{"devType", devTypeId}},
                 [&](u32 mapped) { mappedDevTypeId = mapped; },
                 {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows}});
}

u32 getMxuSupportedTDTList(std::list<std::string>& names) {
    return query("CDBStaticInfoInterfaceMgrDAO::getMxuSupportedTDTList__WrapSql", dao::no_param,
                 [&](std::string name) { names.push_back(std::move(name)); }, {.failed = {rc::StatementFailed, Error}});
}

// A device type may be found under several of the categories; the map then holds it once, with the
// name from the last row.
u32 getSupportedDevTypesByTDTList(const std::list<std::string>& tdtNames, std::map<u32, std::string>& devTypeNames) {
    const u32 code =
        query("CDBStaticInfoInterfaceMgrDAO::getSupportedDevTypesByTDTList__WrapSql", {{"tdtNames", tdtNames}},
              [&](u32 devTypeId, std::string name) { devTypeNames[devTypeId] = std::move(name); },
              {.failed = {rc::QueryFailed, Error, "DB operation fail, Reason: VARDB Status is invalid"}});
    // The whole map is tested, so entries from before the call also count as a result.
    if (code != rc::Ok || !devTypeNames.empty()) return code;
    LogProcess::Info("No rows read");
    return rc::NoRows;
}

u32 getInstanceMap(std::map<std::pair<u32, int>, int>& countByGroupAndPeriod, int collectionType) {
    const u32 code =
        query("CDBStaticInfoInterfaceMgrDAO::getInstanceList__WrapSql", {{"enCollectionType", collectionType}},
              [&](u32 group, int period, int count) {
                  // Assigns and does not add up: a second row for the same group and period would
                  // replace the count.
                  countByGroupAndPeriod[{group, period}] = count;
              },
              {.failed = {rc::StatementFailed, Error, "Get PMS_COLLECTION count faild."}});
    if (code != rc::Ok || !countByGroupAndPeriod.empty()) return code;
    return failure(rc::NoRows, "PMS_COLLECTION no data.");
}

Result keepDeviceMappingInfo(const std::map<u32, StructDevTypeInfo>& mappings) {
    std::list<MappingRow> rows;
    for (const auto& [devTypeId, type] : mappings)
        rows.push_back({devTypeId, type.ulDeviceTypeID, type.strDeviceTypeVersion});
    // Gives rc::Ok even when rows could not be inserted, so the result does not prove that the
    // mappings were stored.
    return keepMapping("CDBStaticInfoInterfaceMgrDAO::keepDeviceMappingInfo__WrapSql", rows);
}

Result keepNeAdaptMappingInfo(const std::map<u32, StDevTypeDetailVerInfo>& mappings) {
    std::list<MappingRow> rows;
    for (const auto& [devTypeId, type] : mappings)
        rows.push_back({devTypeId, type.ulDeviceTypeID, type.strDevDetailVer});
    return keepMapping("CDBStaticInfoInterfaceMgrDAO::keepNeAdaptMappingInfo__WrapSql", rows);
}

} // namespace CDBStaticInfoInterfaceMgr
