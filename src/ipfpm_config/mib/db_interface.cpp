#include "ipfpm_config/mib/db_interface.h"

#include "common/result_codes.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "pm_common/version_matching.h"

namespace {

template <class Query> u32 FillLstOfAttrIDToMibPara(const char* statement, const Query& query, MibGroups& groups) {
    constexpr int nothingForThisDevice = -1;
    dao::CSqlSession session;
    dao::CCursorTable rows;
    if (const auto status = session.Select(statement, {{"query", query}}, rows); status.GetErrCode() != 0)
        return failure(rc::StatementFailed, std::string(statement) + " failed: " + status.GetErrText());

    MibGroups found;
    while (rows.FetchNextRow()) { // for each place in the order, the row with the highest priority comes first
        const int place = rows["PDU_SORT_NUM"].template as<int>(), table = rows["MIB_TABLE_ID"].template as<int>();
        if (!CVersionMatching::isIndiVersionMatching(query.strVersion, 0, "", rows["OS_VERSION"].AsString())) continue;
        if (table == nothingForThisDevice) {
            found.clear();
            break;
        }
        if (!found.empty() && found.back().PduSortNum == place) continue;
        stMibParamGroup& group = found.emplace_back();
        group.PduSortNum = place;
        group.IsMultiMibTable = rows["IS_MULTI_MIB_TABLE"].template as<bool>();
        const auto status =
            session.Select("CIPFPMDBInterfaceDAO::GetAttrIDToMibPara", {{"mibTblID", table}}, group.Params);
        if (status.GetErrCode() != 0)
            return failure(rc::StatementFailed,
                           "CIPFPMDBInterface::GetAttrIDToMibPara, get AttrID info failed: " + status.GetErrText());
        group.isSingleObject = group.Params.size() == 1;
    }
    if (found.empty()) LogProcess::Warn("Get the MIB param is zero.");
    groups = std::move(found);
    return rc::Ok;
}

} // namespace

namespace CIPFPMDBInterface {

const std::map<u16, std::vector<std::string>>& LoadSupportIPFPMVersion() {
    static Loaded<std::map<u16, std::vector<std::string>>> versions;
    return versions.get("CIPFPMDBInterfaceDAO::LoadSupportIPFPMVersion", [](auto& all, const Row& row) {
        all[row["DEV_TYPE_ID"].as<u16>()].push_back(row["OS_VERSION"].AsString());
    });
}

u32 GetBaseConfParamByRoleAndAction(MibGroups& groups, const stBaseConfParamQuery& query) {
    return FillLstOfAttrIDToMibPara("CIPFPMDBInterfaceDAO::GetBaseConfParamByRoleAndAction", query, groups);
}

u32 GetPMParamByMonitorType(MibGroups& groups, const stPMParamQuery& query) {
    return FillLstOfAttrIDToMibPara("CIPFPMDBInterfaceDAO::GetPMParamByMonitorType", query, groups);
}

} // namespace CIPFPMDBInterface
