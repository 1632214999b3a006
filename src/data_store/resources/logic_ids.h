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

struct StResIDTypeIDInfo { // what a logic id identifies: a resource with its type
    std::string resID;
    long resTypeID = 0;
    friend auto operator<=>(const StResIDTypeIDInfo&, const StResIDTypeIDInfo&) = default;
    friend std::size_t hash_value(const StResIDTypeIDInfo& key) {
        std::size_t hash = boost::hash_value(key.resID);
        boost::hash_combine(hash, key.resTypeID);
        return hash;
    }
};

// Logic ids, the keys of all PM data, by resource and type. There are so many that a single map contains all of them.
// Lists are looked up at once; missing ids are read in one statement, without holding the lock. rc::NoConnection: the
// database failed, but may work later.
class ZARVO_API CLogicIdInfo {
public:
    static CLogicIdInfo& getInstance();

    u32 initLogicIdMap(); // all resources of this process
    // Those of another process; without arguments, those of all processes.
    u32 initResIDToLogicMap(int procId, int procHandle);

    u32 getResTypeIDByIndiGroupID(u32 indiGroupId, long& resTypeId); // rc::Failed: the group doesn't exist

    // Returns an entry for each resource id; -1: there is none.
    u32 getLogicIds(std::span<const std::string_view> resIds, long resTypeId, std::vector<long>& logicIds);
    // The same for code that stores or reads data or alarms: the resource may have been deleted and created again with
    // a new id since it was cached.
    u32 getPresentLogicIds(std::span<const std::string_view> resIds, long resTypeId, std::vector<long>& logicIds);
    // These return rc::Failed and -1 if there is none.
    u32 getLogicIdByResIDnIG(const std::string& resId, u32 indiGroupId, long& logicId);
    u32 getLogicIdByResID(const std::string& resId, long resTypeId, long& logicId);
    u32 updateLogicIdByResID(const std::string& resId, long resTypeId, long& logicId); // reads it again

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

// Monitor templates by resource, group and period. They are not read here, so none are stored.
namespace CTemplateIdInfo {
inline void insertResTypeIDForIndiGroupID(const CollectionList&) {}
inline void deleteTemplateIdByCollectioList(const CollectionList&) {}
inline u32 updateTemplateIdByResIDTypeID(const std::string&, u32, u32, u32) { return rc::Ok; }
} // namespace CTemplateIdInfo
