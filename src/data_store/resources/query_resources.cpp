#include "data_store/resources/query_resources.h"
#include "data_store/query.h"
#include "frame_support/Names.h"
#include "pm_common/database.h"
#include <algorithm>
#include <boost/algorithm/string/join.hpp>
#include <vector>

namespace {

constexpr std::size_t FEW_RESOURCES = 5; // for more, a table is used
constexpr u32 IPFPM_TYPE = 7200;         // its resource ids are not changed

using Resources = std::map<std::string, StDQResourceInfo>;

// Resource ids of a query, for a join in a statement of the same session.
class ResIdTable {
public:
    ~ResIdTable() {
        if (!m_name.empty()) CPMSCommonFunctions::dropTable(m_name, m_session);
    }
    const std::string& name() const { return m_name; }
    dao::CSqlSession& session() { return m_session; }

    Result createTempTableWithResID() {
        std::string name;
        CPMSCommonFunctions::generateTmpTableName(name, "T_RESID_");
        const auto status =
            m_session.ExecAnySql_Impl("CQorvaneDQHandlerDAO::createTempTableWithResID__ExecSql", {dao::CParam(name)});
        if (status.GetErrCode() != 0) return rc::StatementFailed;
        m_name = name;
        return rc::Ok;
    }
    // If some can't be inserted, the others are still used.
    Result insertResIdsIntoTempTable(const std::vector<std::string>& resIds) {
        std::vector<std::string> failed;
        writeAll(resIds, failed, rc::StatementFailed, [this](const std::vector<std::string>& part) {
            return m_session.Insert("CQorvaneDQHandlerDAO::insertResIdsIntoTempTable__WrapSql",
                                    {{"strTempTableName", m_name}, {"varVecResId", part}});
        });
        return failed.size() < resIds.size() ? rc::Ok : rc::StatementFailed;
    }

private:
    dao::CSqlSession m_session;
    std::string m_name;
};

void addResource(const StDQData& wanted, const std::string& resId, u32 resTypeId, u32 neId, Resources& resources) {
    if (std::ranges::find(wanted.lstResTypeId, resTypeId) == wanted.lstResTypeId.end()) return;
    resources.try_emplace(resId,
                          StDQResourceInfo{resId, resTypeId == IPFPM_TYPE ? resId : FrameUtil::AppendEMSFlag(resId, ""),
                                           resTypeId, neId});
}

u32 findByResource(const StDQData& wanted, const std::vector<std::string>& resIds, Resources& resources) {
    ResIdTable table;
    const bool isStaged = resIds.size() > FEW_RESOURCES && table.createTempTableWithResID() == rc::Ok &&
                          table.insertResIdsIntoTempTable(resIds) == rc::Ok;
    const std::string asked =
        isStaged ? "strTempTable - " + table.name() : "sqlseg_varnResIdList - " + boost::algorithm::join(resIds, " ");
    return query(table.session(),
                 isStaged ? "CQorvaneDQHandlerDAO::updateQDVSDQResources__WrapSql_3"
                          : "CQorvaneDQHandlerDAO::updateQDVSDQResources__WrapSqlExt_2",
                 {{"strTempTable", table.name()}, {"resIds", resIds}},
                 [&](std::string resId, u32 type, u32 neId) { addResource(wanted, resId, type, neId, resources); },
                 {.failed = {rc::QueryFailed, Say::Error, "Fail to update QDVS DQ Resource. " + asked}});
}

// Returns "NE=12" for "NE=12,PORT=3", without duplicates.
std::vector<std::string> networkElements(const std::vector<std::string>& resIds) {
    std::vector<std::string> keys;
    for (const std::string& resId : resIds) {
        if (resId.find("NE=") == std::string::npos)
            LogProcess::Warn("The resource maybe not a simple resource,the ResID is:" + resId);
        else if (std::string key = resId.substr(0, resId.find(',')); std::ranges::find(keys, key) == keys.end())
            keys.push_back(std::move(key));
    }
    return keys;
}

u32 findByNetworkElement(const StDQData& wanted, const std::vector<std::string>& resIds,
                         qpfmpms::QAsnPMMonObjList& objects, Resources& resources) {
    std::map<std::string, AsnOcts> classes; // of the requested objects
    for (const auto& object : objects) classes[object.monObj.strFDN] = object.monObj.strMOC;
    for (const std::string& key : networkElements(resIds)) {
        const auto asked = classes.find(key);
        const u32 code = query(
            "CQorvaneDQHandlerDAO::updateQDVSDQResources__WrapSql_4",
            {{"key", key}, {"from", key + ","}, {"to", key + char(',' + 1)}}, // all ids that begin with the key and ","
            [&](std::string resId, u32 type, u32 neId) {
                if (asked != classes.end() && resId != key) {
                    auto& object = objects.emplace_back().monObj;
                    object.strFDN = resId;
                    object.strMOC = asked->second;
                    object.neID = neId;
                }
                addResource(wanted, resId, type, neId, resources);
            },
            {.failed = {rc::QueryFailed, Say::Error, "Excute the updateQDVSDQResources__WrapSql_2 sql fail"}});
        if (code != rc::Ok) return code;
    }
    return rc::Ok;
}

} // namespace

namespace CQorvaneDQHandler {

Result updateQDVSDQResources(const StDQData& wanted, qpfmpms::QAsnPMMonObjList& objects, Resources& resources) {
    std::vector<std::string> resIds;
    for (const auto& object : objects) resIds.push_back(object.monObj.strFDN);
    u32 code = rc::Ok;
    if (wanted.nQueryKind == StDQData::ByResource) code = findByResource(wanted, resIds, resources);
    if (wanted.nQueryKind == StDQData::ByNetworkElement)
        code = findByNetworkElement(wanted, resIds, objects, resources);
    if (code != rc::Ok || !resources.empty()) return code;
    LogProcess::Warn("No Qorvane resources found for data query");
    return rc::Failed;
}

Result updateQDVSDQResources(const StDQData& wanted, qpfmpms::QAsnPMMonObjList& objects) {
    Resources resources;
    return updateQDVSDQResources(wanted, objects, resources);
}

} // namespace CQorvaneDQHandler
