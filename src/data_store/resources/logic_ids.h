#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include <atomic>
#include <boost/functional/hash.hpp>
#include <compare>
#include <list>
#include <shared_mutex>
#include <span>
#include <string>
#include <string_view>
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

// Logic ids, the keys of all PM data, by resource and type. They are too many for a record each: one map holds them,
// and lists are looked up at once. What it lacks is read in one statement, without its lock.
// A failure of the database is rc::NoConnection when it may work later.
class ZARVO_API CLogicIdInfo {
public:
    static CLogicIdInfo& getInstance();

    u32 initLogicIdMap();                                // all of this process's resources
    u32 initResIDToLogicMap(int procId, int procHandle); // of another one's; without either, of all processes

    u32 getResTypeIDByIndiGroupID(u32 indiGroupId, long& resTypeId); // rc::Failed: there is no such group

    // One entry for each resource id; -1: none.
    u32 getLogicIds(std::span<const std::string_view> resIds, long resTypeId, std::vector<long>& logicIds);
    // The same for those who store or read data or alarms: a resource may have been deleted since it became known, and
    // have come back under another id.
    u32 getPresentLogicIds(std::span<const std::string_view> resIds, long resTypeId, std::vector<long>& logicIds);
    // These give rc::Failed and -1 when there is none.
    u32 getLogicIdByResIDnIG(const std::string& resId, u32 indiGroupId, long& logicId);
    u32 getLogicIdByResID(const std::string& resId, long resTypeId, long& logicId);
    u32 updateLogicIdByResID(const std::string& resId, long resTypeId, long& logicId); // reads it anew

    void insertResTypeIDForIndiGroupID(const CollectionList&);
    void deleteLogicIDByCollectioList(const CollectionList&);
    void deleteResIdFromLogicMap(const std::list<StResIDTypeIDInfo>&);

private:
    std::size_t lookUp(std::span<const std::string_view> resIds, long resTypeId, std::vector<long>& logicIds);

    std::shared_mutex m_LogicIdMapMutex, m_IGMapMutex;
    std::unordered_map<StResIDTypeIDInfo, long, boost::hash<StResIDTypeIDInfo>> m_MapResIDtoLogicID;
    std::unordered_map<u32, long> m_MapIGtoResTypeID;
    std::atomic<bool> m_bMapLoaded = false;
};

// Monitor templates by resource, group and period. Nothing reads them here, so none are kept.
namespace CTemplateIdInfo {
inline void insertResTypeIDForIndiGroupID(const CollectionList&) {}
inline void deleteTemplateIdByCollectioList(const CollectionList&) {}
inline u32 updateTemplateIdByResIDTypeID(const std::string&, u32, u32, u32) { return rc::Ok; }
} // namespace CTemplateIdInfo
