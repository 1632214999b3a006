#include "pm_common/lsvs.h"

#include "common/result_codes.h"
#include "dbgate/dbgate.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <vector>

namespace {

std::string valueOf(const std::list<_stExtAttr>& attributes, std::string_view key) {
    const auto it = std::ranges::find(attributes, key, &_stExtAttr::strKey);
    return it == attributes.end() ? std::string() : it->strValue;
}

std::string contextOf(const std::string& lsId, const std::string& vsId) {
    return vsId.empty() || lsId.empty() || lsId == "0" ? vsId : lsId + '.' + vsId;
}

StLSVSResInfo keyOf(const _stPMCollectionInfo& collection) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    return {index.ulIndiGroupID, index.uNeID, index.strResID};
}

StLSVSResInfo keyOf(const dao::CCursorTable& row) {
    return {row["INDICATOR_GRP_ID"].as<uint32_t>(), row["NE_ID"].as<uint32_t>(), row["RES_ID"].as<std::string>()};
}

// Rows of the table, with a list for each column.
struct Rows {
    std::vector<std::string> resId, lsId, vsId;
    std::vector<uint32_t> neId, groupId;

    void add(const StLSVSResInfo& key, const std::string& ls = {}, const std::string& vs = {}) {
        resId.push_back(key.resId);
        neId.push_back(key.devId);
        groupId.push_back(key.indiGroupId);
        lsId.push_back(ls);
        vsId.push_back(vs);
    }
    refl::CGnlClass parameters() const {
        return {{"resId", resId}, {"neId", neId}, {"groupId", groupId}, {"lsId", lsId}, {"vsId", vsId}};
    }
};

} // namespace

CHandleLSVSFeature* CHandleLSVSFeature::Instance() {
    static CHandleLSVSFeature one;
    return &one;
}

uint32_t CHandleLSVSFeature::loadLSVSParamsFromDB() {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    if (session.Select("pm_common::lsvs", dao::no_param, rows).GetErrCode() != 0) return rc::StatementFailed;
    std::map<StLSVSResInfo, std::string> contexts;
    while (rows.FetchNextRow())
        contexts[keyOf(rows)] = contextOf(rows["LS_ID"].as<std::string>(), rows["VS_ID"].as<std::string>());
    std::lock_guard lock(m_lock);
    m_contexts.swap(contexts);
    return rc::Ok;
}

Result CHandleLSVSFeature::addLSVSParamsInDB(const CollectionList& collections, CollectionList& failed) {
    Rows rows;
    CollectionList concerned;
    for (const CollectionPtr& collection : collections) {
        const auto& attributes = collection->oPMRes.lstExtAttr;
        if (valueOf(attributes, "VS_ID").empty()) continue;
        rows.add(keyOf(*collection), valueOf(attributes, "LS_ID"), valueOf(attributes, "VS_ID"));
        concerned.push_back(collection);
    }
    if (concerned.empty()) return rc::Ok;
    dao::CSqlSession session;
    if (session.Insert("pm_common::storeLsvs", rows.parameters()).GetErrCode() != 0) {
        failed.splice(failed.end(), concerned);
        return rc::StatementFailed;
    }
    std::lock_guard lock(m_lock);
    for (const CollectionPtr& collection : concerned)
        m_contexts[keyOf(*collection)] = getLSVSFromExtAttr(collection->oPMRes.lstExtAttr);
    return rc::Ok;
}

Result CHandleLSVSFeature::removeLSVSParamsFromDB(const CollectionList& collections, CollectionList& failed) {
    Rows rows;
    CollectionList concerned;
    std::set<StLSVSResInfo> gone;
    {
        std::shared_lock lock(m_lock);
        for (const CollectionPtr& collection : collections) {
            const StLSVSResInfo key = keyOf(*collection);
            if (!m_contexts.contains(key)) continue;
            concerned.push_back(collection);
            if (gone.insert(key).second) rows.add(key);
        }
    }
    if (concerned.empty()) return rc::Ok;
    dao::CSqlSession session;
    dao::CCursorTable left; // if other collections of the resource remain, their parameters are kept
    if (session.Delete("pm_common::deleteLsvs", rows.parameters()).GetErrCode() != 0 ||
        session.Select("pm_common::lsvsLeft", rows.parameters(), left).GetErrCode() != 0) {
        failed.splice(failed.end(), concerned);
        return rc::StatementFailed;
    }
    while (left.FetchNextRow()) gone.erase(keyOf(left));
    std::lock_guard lock(m_lock);
    for (const StLSVSResInfo& key : gone) m_contexts.erase(key);
    return rc::Ok;
}

Result CHandleLSVSFeature::removeLSVSParamsForDelDev(uint32_t neId) {
    dao::CSqlSession session;
    if (session.Delete("pm_common::deleteLsvsOfDevice", {{"neId", neId}}).GetErrCode() != 0) return rc::StatementFailed;
    std::lock_guard lock(m_lock);
    std::erase_if(m_contexts, [&](const auto& entry) { return entry.first.devId == neId; });
    return rc::Ok;
}

bool CHandleLSVSFeature::isResHaveLSVSFeatureInMem(const StLSVSResInfo& resource, std::string& context) const {
    std::shared_lock lock(m_lock);
    const auto it = m_contexts.find(resource);
    if (it != m_contexts.end()) context = it->second;
    return it != m_contexts.end();
}

std::string CHandleLSVSFeature::getLSVSFromExtAttr(const std::list<_stExtAttr>& attributes) const {
    return contextOf(valueOf(attributes, "LS_ID"), valueOf(attributes, "VS_ID"));
}
