#include "data_store/resources/logic_ids.h"
#include "data_store/query.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "zarvo_taskmgr/process.h"
#include <algorithm>
#include <mutex>

CLogicIdInfo& CLogicIdInfo::getInstance() {
    static auto& instance = *new OnePerInstallation<CLogicIdInfo>;
    return instance.get();
}

u32 CLogicIdInfo::initLogicIdMap() {
    const u32 code = initResIDToLogicMap(ZarvoGetProcId(), ZarvoGetProcHandle());
    m_bMapLoaded = true; // missing ids are read on demand
    return code;
}

u32 CLogicIdInfo::initResIDToLogicMap(int procId, int procHandle) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select(
        "CDBCollectionTableInterfaceDAO::loadResIdToLogicIdMapFromDB__WrapSql",
        {{"allProcesses", procId <= 0 || procHandle <= 0}, {"nProcID", procId}, {"nProcHandleID", procHandle}}, rows);
    std::unique_lock lock(m_LogicIdMapMutex);
    m_MapResIDtoLogicID.reserve(m_MapResIDtoLogicID.size() + std::size_t(rows.GetRowNum()));
    while (rows.FetchNextRow()) {
        StResIDTypeIDInfo key;
        rows >> key.resID >> key.resTypeID;
        rows >> m_MapResIDtoLogicID[std::move(key)];
    }
    return codeOf(status);
}

u32 CLogicIdInfo::getResTypeIDByIndiGroupID(u32 indiGroupId, long& resTypeId) {
    {
        std::shared_lock lock(m_IGMapMutex);
        const auto known = m_MapIGtoResTypeID.find(indiGroupId);
        if (known != m_MapIGtoResTypeID.end()) {
            resTypeId = known->second;
            return rc::Ok;
        }
    }
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select("CDBCollectionTableInterfaceDAO::getResTypeIDByIndiGroupID__WrapSql",
                                       {{"zlIndiGroupID", indiGroupId}}, rows);
    if (!rows.FetchNextRow()) {
        const u32 code = status.GetErrCode() != 0 ? codeOf(status) : rc::Failed;
        return failure(code, "No ResTypeID found for IndiGrpID in TDT_INDICATOR_GROUP table:" +
                                 std::to_string(indiGroupId) + " " + status.GetErrText());
    }
    rows >> resTypeId;
    std::unique_lock lock(m_IGMapMutex);
    m_MapIGtoResTypeID[indiGroupId] = resTypeId;
    return rc::Ok;
}

// Returns how many are not in the map.
std::size_t CLogicIdInfo::lookUp(std::span<const std::string_view> resIds, long resTypeId,
                                 std::vector<long>& logicIds) {
    logicIds.clear();
    logicIds.reserve(resIds.size());
    StResIDTypeIDInfo key{{}, resTypeId};
    std::shared_lock lock(m_LogicIdMapMutex);
    for (const std::string_view resId : resIds) {
        key.resID = dao::toUtf8(std::string(resId)); // as it is stored
        const auto known = m_MapResIDtoLogicID.find(key);
        logicIds.push_back(known == m_MapResIDtoLogicID.end() ? -1 : known->second);
    }
    return std::size_t(std::ranges::count(logicIds, -1));
}

u32 CLogicIdInfo::getLogicIds(std::span<const std::string_view> resIds, long resTypeId, std::vector<long>& logicIds) {
    if (!m_bMapLoaded) initLogicIdMap();
    const std::size_t missing = lookUp(resIds, resTypeId, logicIds);
    if (missing == 0) return rc::Ok;

    std::vector<std::string_view> unknown;
    unknown.reserve(missing);
    for (std::size_t i = 0; i < resIds.size(); ++i)
        if (logicIds[i] == -1) unknown.push_back(resIds[i]);
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select("CDBCollectionTableInterfaceDAO::getLogicIdBasedOnResID__WrapSql",
                                       {{"resTypeID", resTypeId}, {"resIDs", unknown}}, rows);
    if (rows.GetRowNum() == 0) return codeOf(status);
    {
        std::unique_lock lock(m_LogicIdMapMutex);
        while (rows.FetchNextRow()) {
            StResIDTypeIDInfo key{{}, resTypeId};
            rows >> key.resID;
            rows >> m_MapResIDtoLogicID[std::move(key)];
        }
    }
    lookUp(resIds, resTypeId, logicIds);
    return rc::Ok;
}

u32 CLogicIdInfo::getPresentLogicIds(std::span<const std::string_view> resIds, long resTypeId,
                                     std::vector<long>& logicIds) {
    if (const u32 code = getLogicIds(resIds, resTypeId, logicIds); code != rc::Ok) return code;
    std::vector<long> known = logicIds;
    std::ranges::sort(known);
    known.erase(std::ranges::unique(known).begin(), known.end());
    if (!known.empty() && known.front() == -1) known.erase(known.begin());
    if (known.empty()) return rc::Ok;
    // The resources of a device are usually added together, so ranges of ids are counted.
    std::vector<long> first, last;
    for (const long id : known)
        if (!last.empty() && last.back() + 1 == id) {
            last.back() = id;
        } else {
            first.push_back(id);
            last.push_back(id);
        }
    std::size_t present = 0;
    const u32 code = query("CDBCollectionTableInterfaceDAO::countResources", {{"first", first}, {"last", last}},
                           [&](std::size_t count) { present = count; }, {.failed = {}});
    if (code != rc::Ok || present == known.size()) return code;
    {
        std::unique_lock lock(m_LogicIdMapMutex);
        for (const std::string_view resId : resIds)
            m_MapResIDtoLogicID.erase({dao::toUtf8(std::string(resId)), resTypeId});
    }
    return getLogicIds(resIds, resTypeId, logicIds);
}

u32 CLogicIdInfo::getLogicIdByResIDnIG(const std::string& resId, u32 indiGroupId, long& logicId) {
    logicId = -1;
    long resTypeId = 0;
    if (const u32 code = getResTypeIDByIndiGroupID(indiGroupId, resTypeId); code != rc::Ok) return rc::Failed;
    return getLogicIdByResID(resId, resTypeId, logicId);
}

u32 CLogicIdInfo::getLogicIdByResID(const std::string& resId, long resTypeId, long& logicId) {
    std::vector<long> found;
    const std::string_view one[] = {resId};
    u32 code = getLogicIds(one, resTypeId, found);
    logicId = found.front();
    if (code == rc::Ok && logicId == -1) code = rc::Failed;
    if (code != rc::Ok)
        LogProcess::Error(code, "Failed to get the logic ID for Based on the resource id " + resId + ",resTypeID " +
                                    std::to_string(resTypeId));
    return code;
}

u32 CLogicIdInfo::updateLogicIdByResID(const std::string& resId, long resTypeId, long& logicId) {
    deleteResIdFromLogicMap({{resId, resTypeId}});
    return getLogicIdByResID(resId, resTypeId, logicId);
}

void CLogicIdInfo::insertResTypeIDForIndiGroupID(const CollectionList& collections) {
    long resTypeId = 0;
    for (const CollectionPtr& collection : collections)
        getResTypeIDByIndiGroupID(collection->oCollectionIndex.ulIndiGroupID, resTypeId);
}

void CLogicIdInfo::deleteLogicIDByCollectioList(const CollectionList& collections) {
    std::list<StResIDTypeIDInfo> keys;
    for (const CollectionPtr& collection : collections) {
        long resTypeId = 0;
        if (getResTypeIDByIndiGroupID(collection->oCollectionIndex.ulIndiGroupID, resTypeId) == rc::Ok)
            keys.push_back({collection->oPMRes.strResID, resTypeId});
    }
    deleteResIdFromLogicMap(keys);
}

void CLogicIdInfo::deleteResIdFromLogicMap(const std::list<StResIDTypeIDInfo>& keys) {
    std::unique_lock lock(m_LogicIdMapMutex);
    for (const StResIDTypeIDInfo& key : keys) m_MapResIDtoLogicID.erase({dao::toUtf8(key.resID), key.resTypeID});
}
