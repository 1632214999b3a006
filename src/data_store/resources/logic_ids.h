#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"
#include <boost/functional/hash.hpp>
#include <compare>
#include <list>
#include <shared_mutex>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

struct StResIDTypeIDInfo { // a resource of a type: what a logic id stands for
    std::string resID;
    long resTypeID = 0;
    friend auto operator<=>(const StResIDTypeIDInfo&, const StResIDTypeIDInfo&) = default;
    friend std::size_t hash_value(const StResIDTypeIDInfo& key) {
        std::size_t hash = boost::hash_value(key.resID);
        boost::hash_combine(hash, key.resTypeID);
        return hash;
    }
};
struct StInstResIDInfo { // a resource as a template collects it
    std::string strResID;
    long lResTypeId = 0;
    int nGranularity = 0;
    long lIndicatorGrpID = 0;
    friend auto operator<=>(const StInstResIDInfo&, const StInstResIDInfo&) = default;
};

// Logic ids, the keys of all PM data, by resource and type. They are too many for a record each: one map holds them,
// and lists are looked up at once. What it lacks is read in one statement, without its lock.
class ZARVO_API CLogicIdInfo {
public:
    static CLogicIdInfo& getInstance();

    u32 initLogicIdMap(); // all of this process's resources
    u32 getResTypeIDByIndiGroupID(u32 indiGroupId, long& resTypeId);

    // One entry for each resource id; -1: none. The result is a failure of the database.
    u32 getLogicIds(std::span<const std::string> resIds, long resTypeId, std::vector<long>& logicIds);
    u32 getLogicIdByResIDnIG(const std::string& resId, u32 indiGroupId, long& logicId);
    u32 getLogicIdByResID(const std::string& resId, long resTypeId, long& logicId);
    u32 updateLogicIdByResID(const std::string& resId, long resTypeId, long& logicId); // reads it anew

    void insertResTypeIDForIndiGroupID(const CollectionList&);
    void deleteLogicIDByCollectioList(const CollectionList&);
    void deleteResIdFromLogicMap(const std::list<StResIDTypeIDInfo>&);

private:
    std::shared_mutex m_LogicIdMapMutex, m_IGMapMutex;
    std::unordered_map<StResIDTypeIDInfo, long, boost::hash<StResIDTypeIDInfo>> m_MapResIDtoLogicID;
    std::unordered_map<u32, long> m_MapIGtoResTypeID;
    bool m_bMapLoaded = false;
};

// Monitor templates by resource, group and period. Nothing reads them here, so none are kept.
namespace CTemplateIdInfo {
void insertResTypeIDForIndiGroupID(const CollectionList&);
void deleteTemplateIdByCollectioList(const CollectionList&);
u32 updateTemplateIdByResIDTypeID(const std::string& resId, u32 granularity, u32 indiGroupId, u32 templateId);
} // namespace CTemplateIdInfo
