/*
 * Answers questions about templates from maps in memory and queries the database only for what
 * they lack. A lookup holds the shared lock, releases it for the query and takes the exclusive
 * lock to store the result, so two threads may run the same query at once. Failed queries are not
 * stored, so the next call tries again. The Y.1731 maps are filled by the constructor and read
 * without a lock afterwards.
 */
#include "bulk_engine/scheduling/CBulkCache.h"

#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "collect_core/collections/retry_while_away.h"
#include "loggers/pms_logger.h"
#include "pm_common/loaded.h"

#include <cstdlib>

CBulkCache* CBulkCache::getInstance() {
    // Allocated and never deleted, so the cache still exists while static objects are destroyed at
    // exit.
    static auto& cache = *new OnePerInstallation<CBulkCache>;
    return &cache.get();
}

// A failed load is only logged. The object stays usable, and getY1731Info returns an empty text
// for each key that is not in the map.
CBulkCache::CBulkCache() {
    if (const u32 code = retryWhileDatabaseIsAway([this] { return loadY1731Info(); }))
        LogProcess::Error(code, "Failed to Load Y1731 Indicator Information !!!");
}

u32 CBulkCache::getTmplIdFromKey(StTaskKey& key) {
    const StTmplIdKey known{key.nDevId, key.nGranularity, key.nIndiGrpID};
    {
        const std::shared_lock lock(m_lock);
        if (const u32* tmplId = entryOf(m_mapTmplId, known)) {
            key.nTmplID = *tmplId;
            return rc::Ok;
        }
    }
    if (const u32 code = CDBCollectionMgmtInterface::updateTempateIdInTaskKey(key)) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Failed to get template id for device id:%ul, indi grp: %ul, gran: %ul", key.nDevId,
                             key.nIndiGrpID, key.nGranularity);
        return code;
    }
    const std::lock_guard lock(m_lock);
    m_mapTmplId[known] = key.nTmplID;
    return rc::Ok;
}

void CBulkCache::removeTmplIdFromCache(const StTaskKey& key) {
    const std::lock_guard lock(m_lock);
    m_mapTmplId.erase({key.nDevId, key.nGranularity, key.nIndiGrpID});
}

u32 CBulkCache::getTemplateAttr(u32 tmplId, std::list<StTmplAttr>& attributes) {
    {
        const std::shared_lock lock(m_lock);
        if (const auto* known = entryOf(m_mapTmplAttr, tmplId)) {
            attributes = *known;
            return rc::Ok;
        }
    }
    // getTemplateAttrInfo appends, so entries passed in by the caller have to go first. After a
    // failed query the list is therefore empty or incomplete, never the old one.
    attributes.clear();
    if (const u32 code = getTemplateAttrInfo(tmplId, attributes)) return code;
    const std::lock_guard lock(m_lock);
    m_mapTmplAttr.try_emplace(tmplId, attributes); // a reload may have been faster
    return rc::Ok;
}

// If the query fails, the cached list stays as it was. Otherwise the whole list is replaced, so
// attributes that were deleted from the template disappear.
void CBulkCache::reloadTemplateAttr(u32 tmplId) {
    std::list<StTmplAttr> attributes;
    if (getTemplateAttrInfo(tmplId, attributes) != rc::Ok) return;
    const std::lock_guard lock(m_lock);
    m_mapTmplAttr[tmplId] = std::move(attributes);
}

u32 CBulkCache::getTemplateAttrInfo(u32 tmplId, std::list<StTmplAttr>& attributes) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    if (session.Select("CBulkCacheDAO::getTemplateAttrInfo__WrapSql", {{"uTmplID", tmplId}}, rows).GetErrCode() != 0)
        return rc::StatementFailed;
    while (rows.FetchNextRow()) {
        StTmplAttr attribute;
        std::string value;
        rows >> attribute.type >> value;
        // Text without a leading number becomes 0, and "12ms" becomes 12. Only rows with an empty
        // value are left out. A template without rows gives Ok and an empty list, which is cached
        // too.
        attribute.value = static_cast<int>(std::strtol(value.c_str(), nullptr, 10));
        if (!value.empty()) attributes.push_back(attribute);
    }
    return rc::Ok;
}

bool CBulkCache::isCachedId(u32 indiGrpId) const { return m_setY1731IndiGrp.contains(indiGrpId); }

std::string CBulkCache::getY1731Info(const StY1731InfoKey& key) const {
    const std::string* formula = entryOf(m_mapY1731Info, key);
    return formula ? *formula : std::string();
}

u32 CBulkCache::loadY1731Info() {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    if (session.Select("CBulkCacheDAO::loadY1731Info__WrapSql", dao::no_param, rows).GetErrCode() != 0)
        return rc::StatementFailed;
    while (rows.FetchNextRow()) {
        StY1731InfoKey key;
        std::string formula;
        u32 indiGrpId = 0;
        rows >> key.ulIndicatorID >> key.type >> key.value >> formula >> indiGrpId;
        // The first formula of a key wins. The group is remembered even if the formula is empty,
        // so isCachedId can be true for a group without any formula.
        if (!formula.empty()) m_mapY1731Info.try_emplace(key, std::move(formula));
        m_setY1731IndiGrp.insert(indiGrpId);
    }
    return m_mapY1731Info.empty() ? rc::Failed : rc::Ok;
}
