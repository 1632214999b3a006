/*
 * Reads descriptions of indicators, selected by id, group, resource type or role, and converts the
 * rows into the records that callers use. All the queries share IndicatorRow, so their statements
 * must deliver the same columns. They differ in the parameters and in the container: a single
 * record, a map by id, a plain list or lists by group. A failed statement and an empty result have
 * separate codes throughout.
 */
#include "data_store/config/indicators.h"
#include "data_store/query.h"
#include <algorithm>

using enum Say;

namespace {

struct IndicatorRow {
    u32 INDICATOR_ID = 0, INDICATOR_GRP_ID = 0;
    std::string INDICATOR_NAME, UNIT;
    int VALUE_TYPE = 0, DECIMALS = 0, ATTR = 0;

    // Moves the texts out of the row, hence the && that demands a row nobody needs any more.
    // Members of info not set here keep their values.
    void fill(StructIndicatorInfo& info) && {
        info.ulIndicatorID = INDICATOR_ID;
        info.ulIndicatorGroupID = INDICATOR_GRP_ID;
        info.strIndiName = std::move(INDICATOR_NAME);
        info.strUnit = std::move(UNIT);
        info.nValueType = VALUE_TYPE;
        // The target is unsigned: without the lower bound, -1 decimals would turn into a precision
        // of 65535.
        info.usPrecision = static_cast<u16>(std::max(DECIMALS, 0));
        info.nAttr = ATTR;
    }
    StructIndicatorInfo info() && {
        StructIndicatorInfo result;
        std::move(*this).fill(result);
        return result;
    }
};

} // namespace

namespace CDBStaticInfoInterfaceMgr {

// Writes into the caller's record directly; without a row it stays unchanged and rc::NoRows tells
// so.
u32 getIndiInfoByIndiID(u32 indiId, StructIndicatorInfo& info) {
    return query(
        "CDBStaticInfoInterfaceMgrDAO::getIndiInfoByIndiID__WrapSql", {{"ulIndiID", indiId}},
        [&](IndicatorRow row) { std::move(row).fill(info); },
        {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Info, "varDBReader_cursorTable is empty"}});
}

u32 getIndiInfoByIndiIDList(std::list<u32>& indiIds, std::map<u32, StructIndicatorInfo>& infos) {
    // An empty request succeeds without a query and leaves the map alone.
    if (indiIds.empty()) {
        LogProcess::Info("Empty list of indicators found");
        return rc::Ok;
    }
    indiIds.unique();
    return query(
        "CDBStaticInfoInterfaceMgrDAO::getIndiInfoByIndiIDList__WrapSql", {{"lstIndiID", indiIds}},
        [&](IndicatorRow row) {
            const u32 id = row.INDICATOR_ID;
            // An entry already in the map for this indicator is replaced as a whole, since info()
            // builds a new record.
            infos[id] = std::move(row).info();
        },
        {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Error, "Fail to get indiInfo by indi list."}});
}

u32 getIndiListByIndiGroupID(u32 indiGroupId, std::list<StructIndicatorInfo>& infos, int supportType) {
    // One text serves both a failed statement and an empty result; only the returned code tells
    // them apart.
    const std::string failure = "Fail to get indi list by indiGrpID - " + std::to_string(indiGroupId);
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiListByIndiGroupID__WrapSql",
                 {{"ulIndiGroupID", indiGroupId}, {"nSupportType", supportType}},
                 [&](IndicatorRow row) { infos.push_back(std::move(row).info()); },
                 {.failed = {rc::StatementFailed, Error, failure}, .empty = {rc::NoRows, Error, failure}});
}

u32 getIndiListByIndiGroupIDs(u32 indiGroupId, std::list<StructIndicatorInfo>& infos, int mainType, int subType,
                              u16 devTypeId, EnCollectorType protocol) {
    return query(
        "CDBStaticInfoInterfaceMgrDAO::getIndiListByIndiGroupIDs__WrapSql",
        {{"ulIndiGroupID", indiGroupId},
         {"nMainType", mainType},
         {"nSubType", subType},
         {"devTypeId", devTypeId},
         {"enCollectProtocol", static_cast<int>(protocol)}},
        [&](IndicatorRow row) { infos.push_back(std::move(row).info()); },
        {.failed = {rc::StatementFailed, Error},
         .empty = {rc::NoRows, Error, "Could not get indiInfo by IndiGroup : " + std::to_string(indiGroupId)}});
}

// The flag becomes 1 or 0 for the statement, which does the selection; no row is filtered here.
u32 getIndiListByResTypeID(u32 resTypeId, std::list<StructIndicatorInfo>& infos, bool baseStatement) {
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiListByResTypeID__WrapSql",
                 {{"nResTypeID", resTypeId}, {"withUndelivered", baseStatement ? 1 : 0}},
                 [&](IndicatorRow row) { infos.push_back(std::move(row).info()); },
                 {.failed = {rc::StatementFailed, Error, "Fail to get Indicator List By ResTypeID."},
                  .empty = {rc::NoRows, Info, "no rows read"}});
}

u32 fillIndiInfo(u32 resTypeId, u32 roleId, std::map<u32, std::list<StructIndicatorInfo>>& byGroup) {
    return query(
        "CDBStaticInfoInterfaceMgrDAO::fillIndiInfo__WrapSql", {{"nResTypeID", resTypeId}, {"nRoleID", roleId}},
        [&](IndicatorRow row) {
            // Creates the list on the first row of a group. Rows need no order: groups 5, 7, 5
            // still give two lists, with both rows of group 5 in the first.
            auto& group = byGroup[row.INDICATOR_GRP_ID];
            group.push_back(std::move(row).info());
        },
        {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows, Info, "resultSet_cursorTable is empty"}});
}

} // namespace CDBStaticInfoInterfaceMgr
