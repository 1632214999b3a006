/*
 * Reads descriptions of indicator groups and converts each database row into the record that
 * callers use. GroupRow does the conversion for all the queries that return descriptions, either
 * into a record the caller owns or into a new one. The others return bare group ids, protocols by
 * group, or a yes or no. Conversion moves the texts out of the row, so a row serves for one record
 * only.
 */
#include "data_store/config/indicator_groups.h"
#include "data_store/query.h"

using enum Say;

namespace {

struct GroupRow {
    u32 INDICATOR_GRP_ID = 0;
    int GRP_TYPE = 0;
    std::string GRP_NAME, GRP_DESC;
    int PERIOD_INDEXED = 0, SETS_PERIOD = 0;

    // Callable only on a row that is given up, because the texts are moved and not copied. Members
    // of info that are not named here keep their values, which matters when the caller passes its
    // own record.
    void fill(StIndicatorGroupInfo& info) && {
        info.ulGroupID = INDICATOR_GRP_ID;
        info.nIndiGroupType = GRP_TYPE;
        info.strGroupText1 = std::move(GRP_NAME);
        info.strGroupText3 = std::move(GRP_DESC);
        // Can switch the flag on but not off: a caller's record that already has it set keeps it
        // even if the column is 0. The next flag, in contrast, is overwritten either way.
        if (SETS_PERIOD != 0) info.bSetPeriod = true;
        info.bHistoryBase = PERIOD_INDEXED != 0;
    }
    // Starts from a default record, so nothing from an earlier row can show through.
    StIndicatorGroupInfo info() && {
        StIndicatorGroupInfo result;
        std::move(*this).fill(result);
        return result;
    }
};

} // namespace

namespace CDBStaticInfoInterfaceMgr {

// Uses the statement for lists with a single id. Without a row the caller's record stays as it
// was.
u32 getIndiGroupInfoByIndiGroupID(u32 indiGroupId, StIndicatorGroupInfo& group) {
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiGroupInfoByIndiGroupIDList__WrapSql",
                 {{"lstIndiGroupID", std::list<u32>{indiGroupId}}}, [&](GroupRow row) { std::move(row).fill(group); },
                 {.failed = {rc::StatementFailed}, .empty = {rc::NoRows}});
}

u32 getIndiGroupInfoByIndiGroupIDList(std::list<u32>& indiGroupIds, std::map<u32, StIndicatorGroupInfo>& groups) {
    // Asking for nothing counts as success here and spares the query, unlike in
    // getProtocolList4IndicatorGroup, which answers rc::EmptyInput.
    if (indiGroupIds.empty()) {
        LogProcess::Info("Empty list of indicator groups found");
        return rc::Ok;
    }
    // unique drops only neighbouring repeats, so the sort must come first: 7, 3, 7 becomes 3, 7, 7
    // and then 3, 7. This changes the caller's own list.
    indiGroupIds.sort();
    indiGroupIds.unique();
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiGroupInfoByIndiGroupIDList__WrapSql",
                 {{"lstIndiGroupID", indiGroupIds}},
                 [&](GroupRow row) {
                     const u32 id = row.INDICATOR_GRP_ID;
                     // Replaces an entry that the map already holds for this group.
                     groups[id] = std::move(row).info();
                 },
                 {.failed = {rc::StatementFailed}, .empty = {rc::NoRows, Error, "No rows found."}});
}

u32 getIndiGroupInfoListByResTypeID(u32 resTypeId, std::list<StIndicatorGroupInfo>& groups) {
    const std::string type = std::to_string(resTypeId);
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiGroupInfoListByResTypeID__WrapSql", {{"nResTypeID", resTypeId}},
                 [&](GroupRow row) { groups.push_back(std::move(row).info()); },
                 {.failed = {rc::StatementFailed, Error, "Fail to get IndiGrp by resType - " + type},
                  .empty = {rc::NoRows, Error, "Fail to get IndiGrp by ResType - " + type}});
}

u32 getIndiGroupInfoListByResTypeID_RoleID(u32 resTypeId, u32 roleId, std::list<StIndicatorGroupInfo>& groups) {
    const std::string which = std::to_string(resTypeId) + ", RoleID - " + std::to_string(roleId);
    return query(
        "CDBStaticInfoInterfaceMgrDAO::getIndiGroupInfoListByResTypeID_RoleID__WrapSql",
        {{"nResTypeID", resTypeId}, {"nRoleID", roleId}},
        [&](GroupRow row) { groups.push_back(std::move(row).info()); },
        {.failed = {rc::StatementFailed, Error, "Fail to get Indicator Group Info List By ResTypeID - " + which},
         .empty = {rc::NoRows, Error, "No rows read when get Indicator Group Info List By ResTypeID - " + which}});
}

u32 getIndiGroupIDListByResTypeID(u32 resTypeId, std::list<u32>& indiGroupIds) {
    return query("CDBStaticInfoInterfaceMgrDAO::getIndiGroupIDListByResTypeID__WrapSql", {{"nResTypeID", resTypeId}},
                 [&](u32 id) { indiGroupIds.push_back(id); }, {.failed = {rc::StatementFailed}, .empty = {rc::NoRows}});
}

u32 getProtocolList4IndicatorGroup(const std::list<int>& indiGroupIds, std::map<int, std::list<int>>& protocols) {
    if (indiGroupIds.empty()) {
        LogProcess::Warn("Empty list found.");
        return rc::EmptyInput;
    }
    // A group without protocols gets no key in the map, so callers should look it up with find.
    const u32 code =
        query("CDBStaticInfoInterfaceMgrDAO::getProtocolList4IndicatorGroup__WrapSql", {{"listGroup", indiGroupIds}},
              [&](int group, int protocol) { protocols[group].push_back(protocol); },
              {.failed = {rc::StatementFailed, Error}});
    return code == rc::Ok && protocols.empty() ? u32{rc::NoRows} : code;
}

// One row is enough for true. The result code is not used, so a failed query looks like a missing
// row and gives false.
bool isIndiRoleSupportedByResTypeID(u32 resTypeId) {
    bool supported = false;
    query("CDBStaticInfoInterfaceMgrDAO::isIndiRoleSupportedByResTypeID__WrapSql", {{"ulResTypeID", resTypeId}},
          [&](u32) { supported = true; });
    return supported;
}

} // namespace CDBStaticInfoInterfaceMgr
