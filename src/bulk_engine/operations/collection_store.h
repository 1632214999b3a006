#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

#include <boost/functional/hash.hpp>
#include <boost/multi_index/global_fun.hpp>
#include <boost/multi_index/hashed_index.hpp>
#include <boost/multi_index_container.hpp>

#include <map>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

// The data of CCollectTaskInfo. Each collection is stored once, and can be found by its key, its task and its resource.

inline const structCollectionIndex& indexOf(const CollectionPtr& collection) { return collection->oCollectionIndex; }
inline const std::string& resourceOf(const CollectionPtr& collection) { return collection->oCollectionIndex.strResID; }
inline StTaskKey keyOf(const CollectionPtr& collection) { return taskKeyOf(*collection); }

struct HashOfIndex {
    std::size_t operator()(const structCollectionIndex& index) const {
        std::size_t seed = std::hash<std::string>{}(index.strResID);
        for (const u32 part : {index.ulGranularity, index.ulIndiGroupID, u32(index.enColType), index.uMonitorInstID})
            boost::hash_combine(seed, part);
        return seed;
    }
};
struct HashOfKey {
    std::size_t operator()(const StTaskKey& key) const {
        std::size_t seed = key.nDevId;
        for (const u32 part : {key.nIndiGrpID, key.nGranularity, u32(key.enCollType), key.nTmplID})
            boost::hash_combine(seed, part);
        return seed;
    }
};

struct ByIndex;
struct ByTask;
struct ByResource;
namespace mi = boost::multi_index;
using Collections = boost::multi_index_container<
    CollectionPtr,
    mi::indexed_by<
        mi::hashed_unique<mi::tag<ByIndex>, mi::global_fun<const CollectionPtr&, const structCollectionIndex&, indexOf>,
                          HashOfIndex>,
        mi::hashed_non_unique<mi::tag<ByTask>, mi::global_fun<const CollectionPtr&, StTaskKey, keyOf>, HashOfKey>,
        mi::hashed_non_unique<mi::tag<ByResource>,
                              mi::global_fun<const CollectionPtr&, const std::string&, resourceOf>>>>;

struct Task {
    CollectTaskPtr header; // its list of collections is empty
    bool partial = false;  // the device has only some of the template's indicators
    bool mayBeOld = false; // the device may have an older version of the template, for example after a start

    bool measuresNothing() const { return header->vecIndicator.empty() && header->lstThreshold.empty(); }
};
struct PreparedTask {
    Task task;
    u32 code = rc::Ok; // otherwise the task can't be created
};
struct PreparedTasks : std::unordered_map<StTaskKey, PreparedTask, HashOfKey> {};

// Sorts the tasks of a device; period and group come first, so that tasks can be looked up by only these.
struct InDevice {
    static auto parts(const StTaskKey& key) {
        return std::tuple(key.nGranularity, key.nIndiGrpID, key.enCollType, key.nTmplID);
    }
    bool operator()(const StTaskKey& a, const StTaskKey& b) const { return parts(a) < parts(b); }
};
using DeviceTasks = std::map<StTaskKey, Task, InDevice>;

struct CollectionStore {
    std::mutex changing; // held while a change is made and the schedule is notified; locked before `lock`
    mutable std::shared_mutex lock;
    Collections m_mapCollections;
    std::unordered_map<u32, DeviceTasks> m_mapCollectTask; // by device; never contains empty entries

    const Task* find(const StTaskKey& key) const {
        const auto device = m_mapCollectTask.find(key.nDevId);
        if (device == m_mapCollectTask.end()) return nullptr;
        const auto task = device->second.find(key);
        return task == device->second.end() ? nullptr : &task->second;
    }
    CollectionPtr find(const structCollectionIndex& index) const {
        const auto found = m_mapCollections.find(index);
        return found == m_mapCollections.end() ? nullptr : *found;
    }
    auto collectionsOf(const StTaskKey& key) const { return m_mapCollections.get<ByTask>().equal_range(key); }
};
