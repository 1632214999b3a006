#include "bulk_engine/operations/CCollectTaskInfo.h"

#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/operations/task_preparation.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "collect_core/collections/abnormal_collections.h"
#include "device_info/proxy_devices.h"
#include "loggers/pms_logger.h"
#include "pm_common/loaded.h"
#include "pm_common/settings.h"
#include "pm_common/threads.h"

#include <boost/functional/hash.hpp>
#include <boost/multi_index/global_fun.hpp>
#include <boost/multi_index/hashed_index.hpp>
#include <boost/multi_index_container.hpp>

#include <algorithm>
#include <array>
#include <map>
#include <shared_mutex>
#include <unordered_map>

namespace {

constexpr int kPreparations = 8; // at once

const structCollectionIndex& indexOf(const CollectionPtr& collection) { return collection->oCollectionIndex; }
const std::string& resourceOf(const CollectionPtr& collection) { return collection->oCollectionIndex.strResID; }
StTaskKey keyOf(const CollectionPtr& collection) { return taskKeyOf(*collection); }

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
    CollectTaskPtr header; // without collections
    bool partial = false;  // the device has only some of the template's indicators
};
struct InDevice { // a task's key among those of its device: period and group first, so that both alone can be looked up
    static auto parts(const StTaskKey& key) {
        return std::tuple(key.nGranularity, key.nIndiGrpID, key.enCollType, key.nTmplID);
    }
    bool operator()(const StTaskKey& a, const StTaskKey& b) const { return parts(a) < parts(b); }
};
using DeviceTasks = std::map<StTaskKey, Task, InDevice>;

struct Prepared {
    Task task;
    u32 code = rc::Ok;
};
using PreparedTasks = std::unordered_map<StTaskKey, Prepared, HashOfKey>;

// A device's tasks are prepared by one thread: the first one loads what is known of the device.
class Preparation : public ItemPool<std::vector<std::pair<CollectionPtr, Prepared*>>> {
public:
    Preparation(PreparedTasks& tasks, const std::unordered_map<StTaskKey, CollectionPtr, HashOfKey>& firsts,
                bool persistent)
        : m_persistent(persistent) {
        std::unordered_map<u32, std::vector<std::pair<CollectionPtr, Prepared*>>> byDevice;
        for (const auto& [key, first] : firsts)
            byDevice[key.nDevId].emplace_back(first, &(tasks[key] = {.code = rc::ProcessStopping}));
        std::vector<std::vector<std::pair<CollectionPtr, Prepared*>>> devices;
        for (auto& [devId, wanted] : byDevice) devices.push_back(std::move(wanted));
        const int threads = std::min<int>(kPreparations, devices.size());
        open(std::move(devices), threads);
        wait();
    }

private:
    void process(std::vector<std::pair<CollectionPtr, Prepared*>>& wanted) override {
        for (auto& [collection, prepared] : wanted) {
            auto header = std::make_shared<stCollectionTask>();
            prepared->code = makeCollectTask(*collection, m_persistent, *header, prepared->task.partial);
            prepared->task.header = std::move(header);
        }
    }
    const bool m_persistent;
};

void logMissingTask(const StTaskKey& key) {
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "Failed to get StCollectTask for Colletion : Device ID - %u, Granularity - %u, Collection "
                         "Type - %d, Indi Group Id - %u",
                         key.nDevId, key.nGranularity, int(key.enCollType), key.nIndiGrpID);
}

} // namespace

StTaskKey taskKeyOf(const _stPMCollectionInfo& collection) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    return {collection.oPMRes.uNeID, index.ulIndiGroupID, index.ulGranularity, index.enColType,
            collection.templateId()};
}

struct CCollectTaskInfo::Store {
    std::mutex changing; // a change and what the schedule hears of it; taken before the other one
    mutable std::shared_mutex lock;
    Collections m_mapCollections;
    std::unordered_map<u32, DeviceTasks> m_mapCollectTask; // by device; none is empty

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

    // The tasks that are not here yet, made of the first of their collections.
    PreparedTasks prepareMissing(const CollectionList& collections, bool persistent) const {
        std::unordered_map<StTaskKey, CollectionPtr, HashOfKey> firsts;
        {
            const std::shared_lock guard(lock);
            for (const CollectionPtr& collection : collections)
                if (const StTaskKey key = taskKeyOf(*collection); !find(key)) firsts.try_emplace(key, collection);
        }
        PreparedTasks tasks;
        if (!firsts.empty()) Preparation(tasks, firsts, persistent);
        return tasks;
    }
};

// A change of the store. The schedule hears of it in the order of the changes, when the records are free again.
class CCollectTaskInfo::Changes {
public:
    explicit Changes(Store& store) : m_store(store), m_order(store.changing), m_lock(store.lock) {}
    ~Changes() {
        m_lock.unlock();
        CScheduleTask* schedule = CCollFWTaskMgr::getInstance()->getScheduleTask();
        if (!m_removed.empty()) schedule->remove(m_removed);
        if (!m_added.empty()) schedule->add(m_added);
    }

    // Null: its task could not be made, or its key is taken.
    const Task* enter(const CollectionPtr& collection, PreparedTasks& prepared, u32& code) {
        if (m_store.find(collection->oCollectionIndex)) {
            code = rc::CollectionExists;
            return nullptr;
        }
        const StTaskKey key = taskKeyOf(*collection);
        const Task* task = m_store.find(key);
        if (!task) {
            const auto made = prepared.find(key);
            code = made == prepared.end() ? u32{rc::TaskNotBuilt} : made->second.code; // it was there, and has gone
            if (code != rc::Ok) return nullptr;
            task = &(m_store.m_mapCollectTask[key.nDevId][key] = made->second.task);
        }
        m_store.m_mapCollections.insert(collection);
        if (isScheduled(*collection)) m_added.push_back(collection);
        return task;
    }
    // Null: it is not here.
    CollectionPtr leave(const structCollectionIndex& index) {
        const auto found = m_store.m_mapCollections.find(index);
        if (found == m_store.m_mapCollections.end()) return nullptr;
        CollectionPtr collection = *found;
        m_store.m_mapCollections.erase(found);
        if (isScheduled(*collection)) m_removed.push_back(collection);
        return collection;
    }
    void dropTaskWithoutCollections(const StTaskKey& key) {
        const auto device = m_store.m_mapCollectTask.find(key.nDevId);
        const auto& byTask = m_store.m_mapCollections.get<ByTask>();
        if (device == m_store.m_mapCollectTask.end() || byTask.find(key) != byTask.end()) return;
        device->second.erase(key);
        if (device->second.empty()) m_store.m_mapCollectTask.erase(device);
    }

private:
    static bool isScheduled(const _stPMCollectionInfo& collection) { return collection.usQDVSInstance != 1; }

    Store& m_store;
    const std::lock_guard<std::mutex> m_order;
    std::unique_lock<std::shared_mutex> m_lock;
    CollectionList m_removed, m_added;
};

CCollectTaskInfo* CCollectTaskInfo::getInstance() {
    static OnePerInstallation<CCollectTaskInfo>& store = *new OnePerInstallation<CCollectTaskInfo>;
    return &store.get();
}

CCollectTaskInfo::CCollectTaskInfo()
    : m_store(std::make_unique<Store>()),
      m_nIsMimicPersistent(
          CPMSCommonFunctions::getKwtsConfigIntValueFromDB("PM_COLLECT_CORE", "IS_MIMIC_PERSISTENT", 0)) {}

CCollectTaskInfo::~CCollectTaskInfo() = default;

// ---- changes

u32 CCollectTaskInfo::insertCollectTaskInfoinMem(CollectionList& collections, CollectionList& failed,
                                                 _StColOperResponse& response, bool bIsPersistent) {
    if (collections.empty()) return rc::EmptyInput;
    PreparedTasks prepared = m_store->prepareMissing(collections, bIsPersistent);
    AbnormalCollections abnormal;
    CollectionList refused;
    {
        Changes changes(*m_store);
        for (auto next = collections.begin(); next != collections.end();) {
            const auto entry = next++;
            const structCollectionIndex& index = (*entry)->oCollectionIndex;
            if (m_store->find(index)) continue;
            u32 code = rc::Ok;
            const Task* task = changes.enter(*entry, prepared, code);
            constexpr u32 someIndicators = 2;
            if (task && task->partial) {
                response.lstFailed.push_back({index, someIndicators});
                abnormal.add(**entry, EnAbnormal::NoIndicators, someIndicators);
            }
            if (task) continue;
            response.lstFailed.push_back({index, code});
            response.ulResult = code;
            if (code != rc::IndicatorNotSupported) abnormal.add(**entry, EnAbnormal::DeviceFailed, rc::NoFtpAccount);
            refused.splice(refused.end(), collections, entry);
        }
    }
    for (const CollectionPtr& collection : refused)
        CPMSLogger::writeLog({EnLogLevel::Error, response.ulResult},
                             "Failed to insert in Collect Task map Indicator Grp ID: %u , Granuality : %u , Resource "
                             "ID %s",
                             collection->oCollectionIndex.ulIndiGroupID, collection->oCollectionIndex.ulGranularity,
                             collection->oCollectionIndex.strResID.c_str());
    if (refused.empty()) return rc::Ok;
    failed.splice(failed.end(), refused);
    return response.ulResult;
}

void CCollectTaskInfo::removeCollections(const CollectionList& collections) {
    if (collections.empty()) {
        LogProcess::Warn("Empty list found in removeCollections");
        return;
    }
    std::set<u32> devices;
    {
        Changes changes(*m_store);
        for (const CollectionPtr& given : collections)
            if (const CollectionPtr collection = changes.leave(given->oCollectionIndex)) {
                changes.dropTaskWithoutCollections(taskKeyOf(*collection));
                devices.insert(collection->oPMRes.uNeID);
            }
        std::erase_if(devices, [&](u32 devId) { return m_store->m_mapCollectTask.contains(devId); });
    }
    for (const CollectionPtr& collection : collections)
        CBulkCache::getInstance()->removeTmplIdFromCache(taskKeyOf(*collection));
    for (const u32 devId : devices) CDeviceMgrUtil::disconnectProxyCollectorDevice(devId);
}

void CCollectTaskInfo::changeCollections(const CollectionList& collections, const Change& change,
                                         CollectionList* failed) {
    const auto changed = [&](const CollectionPtr& given) -> CollectionPtr {
        const CollectionPtr known = m_store->find(given->oCollectionIndex);
        if (!known) return nullptr;
        auto copy = std::make_shared<_stPMCollectionInfo>(*known);
        change(*copy);
        return copy;
    };
    CollectionList wanted;
    {
        const std::shared_lock guard(m_store->lock);
        for (const CollectionPtr& collection : collections)
            if (CollectionPtr copy = changed(collection)) wanted.push_back(std::move(copy));
    }
    PreparedTasks prepared = m_store->prepareMissing(wanted, false);

    std::list<StTaskKey> left;
    {
        Changes changes(*m_store);
        for (const CollectionPtr& given : collections) {
            const CollectionPtr copy = changed(given);
            if (!copy) continue;
            const CollectionPtr old = changes.leave(given->oCollectionIndex);
            u32 code = rc::Ok;
            if (!changes.enter(copy, prepared, code)) {
                changes.enter(old, prepared, code);
                if (failed) failed->push_back(old);
            } else if (const StTaskKey key = taskKeyOf(*old); key != taskKeyOf(*copy))
                left.push_back(key);
        }
        for (const StTaskKey& key : left) changes.dropTaskWithoutCollections(key);
    }
    for (const StTaskKey& key : left) CBulkCache::getInstance()->removeTmplIdFromCache(key);
}

bool CCollectTaskInfo::changeTask(const StTaskKey& key, const std::function<void(stCollectionTask&)>& change) {
    const std::unique_lock guard(m_store->lock);
    const auto device = m_store->m_mapCollectTask.find(key.nDevId);
    if (device == m_store->m_mapCollectTask.end()) return false;
    const auto task = device->second.find(key);
    if (task == device->second.end()) return false;
    auto copy = std::make_shared<stCollectionTask>(*task->second.header);
    change(*copy);
    task->second.header = std::move(copy);
    return true;
}

u32 CCollectTaskInfo::addNewPerfIndiForExistingCollectTaskMemory(u32 devId) {
    CollectTaskSet tasks;
    if (!getCollectTasksByDevId(devId, tasks)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "There are no collections for this NE ID:%u", devId);
        return rc::NoCollectionsOfDevice;
    }
    for (const CollectTaskPtr& task : tasks) {
        const _stPMCollectionInfo& collection = *task->lstCollection.front();
        stCollectionTask fresh = *task;
        bool partial = false;
        const u32 code = prepareCollectTaskInfo(fresh, collection, partial, false);
        if (code != rc::Ok && code != rc::IndicatorNotSupported) return code;
        changeTask(taskKeyOf(collection), [&](stCollectionTask& stored) {
            stored.ulDevGranularity = fresh.ulDevGranularity;
            stored.enCollectorType = fresh.enCollectorType;
            if (code == rc::Ok) stored.vecIndicator = fresh.vecIndicator;
        });
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             code == rc::Ok ? "Updated list of indicators for TmplID:%u, Indicator grp ID:%u"
                                            : "Failed to get the indicator list for TmplID: %u,Indicator grp ID :%u",
                             collection.templateId(), task->ulIndiGroupID);
    }
    return rc::Ok;
}

// ---- questions

bool CCollectTaskInfo::getCollectTaskByKey(const StTaskKey& wanted, CollectTaskPtr& found) const {
    const std::shared_lock guard(m_store->lock);
    const auto device = m_store->m_mapCollectTask.find(wanted.nDevId);
    if (device == m_store->m_mapCollectTask.end()) return false;
    const auto give = [&](const StTaskKey& key, const Task& task) {
        auto whole = std::make_shared<stCollectionTask>(*task.header);
        const auto [first, last] = m_store->collectionsOf(key);
        whole->lstCollection.assign(first, last);
        found = std::move(whole);
        return true;
    };
    using enum EnCollectionType;
    for (const EnCollectionType type : {wanted.enCollType, Tca, DataAndTca}) {
        StTaskKey key = wanted;
        key.enCollType = type;
        const auto task = device->second.lower_bound(key);
        if (task != device->second.end() &&
            (task->first == key || (key.nTmplID == 0 && task->first.nGranularity == key.nGranularity &&
                                    task->first.nIndiGrpID == key.nIndiGrpID && task->first.enCollType == type)))
            return give(task->first, task->second);
        if (wanted.enCollType != Data) break;
    }
    return false;
}

bool CCollectTaskInfo::getCollectTasksByDevId(u32 devId, CollectTaskSet& tasks) const {
    const std::shared_lock guard(m_store->lock);
    const auto device = m_store->m_mapCollectTask.find(devId);
    if (device == m_store->m_mapCollectTask.end()) return false;
    for (const auto& [key, task] : device->second) {
        auto whole = std::make_shared<stCollectionTask>(*task.header);
        const auto [first, last] = m_store->collectionsOf(key);
        whole->lstCollection.assign(first, last);
        tasks.insert(std::move(whole));
    }
    return true;
}

void CCollectTaskInfo::getCollectTask(const CollectionList& collections, CollectTaskSet& tasks) const {
    std::unordered_map<StTaskKey, std::shared_ptr<stCollectionTask>, HashOfKey> byKey;
    {
        const std::shared_lock guard(m_store->lock);
        for (const CollectionPtr& given : collections) {
            const CollectionPtr stored = m_store->find(given->oCollectionIndex);
            const StTaskKey key = taskKeyOf(stored ? *stored : *given);
            auto& task = byKey[key];
            if (!task) {
                const Task* known = stored ? m_store->find(key) : nullptr;
                if (!known) {
                    byKey.erase(key);
                    logMissingTask(key);
                    continue;
                }
                task = std::make_shared<stCollectionTask>(*known->header);
            }
            task->nGranularityType = stored->oCollectionIndex.nGranularityType;
            task->lstCollection.push_back(stored);
        }
    }
    for (auto& [key, task] : byKey)
        if (task->vecIndicator.empty() && task->lstThreshold.empty())
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Device does not support this indicator group, Device ID - %u, Granularity - "
                                 "%u,CollectionType - %d, Indi Group Id - %u",
                                 key.nDevId, key.nGranularity, int(key.enCollType), key.nIndiGrpID);
        else
            tasks.insert(std::move(task));
}

u32 CCollectTaskInfo::getCollectionByIndex(const structCollectionIndex& index, CollectionPtr& found) const {
    const std::shared_lock guard(m_store->lock);
    CollectionPtr known = m_store->find(index);
    if (!known) return rc::UnknownCollection;
    found = std::move(known);
    return rc::Ok;
}

CollectionList CCollectTaskInfo::getCollectionsOfDevice(u32 devId) const {
    CollectionList found;
    const std::shared_lock guard(m_store->lock);
    if (const auto device = m_store->m_mapCollectTask.find(devId); device != m_store->m_mapCollectTask.end())
        for (const auto& [key, task] : device->second) {
            const auto [first, last] = m_store->collectionsOf(key);
            found.insert(found.end(), first, last);
        }
    return found;
}

CollectionList CCollectTaskInfo::getCollectionsOfResource(const std::string& resId) const {
    const std::shared_lock guard(m_store->lock);
    const auto [first, last] = m_store->m_mapCollections.get<ByResource>().equal_range(resId);
    return {first, last};
}

std::list<u32> CCollectTaskInfo::getAllDeviceIds() const {
    std::list<u32> ids;
    const std::shared_lock guard(m_store->lock);
    for (const auto& [devId, tasks] : m_store->m_mapCollectTask) ids.push_back(devId);
    ids.sort();
    return ids;
}
