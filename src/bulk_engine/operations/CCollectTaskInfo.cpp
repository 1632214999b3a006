#include "bulk_engine/operations/CCollectTaskInfo.h"

#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/collection_store.h"
#include "bulk_engine/operations/task_preparation.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "collect_core/collections/abnormal_collections.h"
#include "device_info/proxy_devices.h"
#include "loggers/pms_logger.h"
#include "pm_common/loaded.h"
#include "pm_common/settings.h"

#include <algorithm>
#include <ranges>

namespace {

struct Prepared {
    Task task;
    u32 code = rc::Ok;
};
using PreparedTasks = std::unordered_map<StTaskKey, Prepared, HashOfKey>;

// Prepares the tasks that collections need: existing ones, which may be gone when they are used, and new ones. `anew`:
// creates all of them, because devices may deliver something else by now.
PreparedTasks prepare(const CollectionStore& store, const CollectionList& collections, bool persistent,
                      bool anew = false) {
    PreparedTasks tasks;
    std::unordered_map<StTaskKey, CollectionPtr, HashOfKey> firsts; // of the new ones
    {
        const std::shared_lock guard(store.lock);
        for (const CollectionPtr& collection : collections)
            if (const StTaskKey key = taskKeyOf(*collection); const Task* known = anew ? nullptr : store.find(key))
                tasks.try_emplace(key, Prepared{*known});
            else
                firsts.try_emplace(key, collection);
    }
    std::map<u32, std::vector<std::pair<CollectionPtr, Prepared*>>> byDevice;
    for (const auto& [key, first] : firsts)
        byDevice[key.nDevId].emplace_back(first, &(tasks[key] = {.code = rc::ProcessStopping}));
    const auto devIds = std::views::keys(byDevice);
    forEachDevice({devIds.begin(), devIds.end()}, [&](u32 devId) { // the first task loads the device
        for (const auto& [collection, prepared] : byDevice.at(devId)) {
            auto header = std::make_shared<stCollectionTask>();
            prepared->code = makeCollectTask(*collection, persistent, *header, prepared->task.partial);
            prepared->task.header = std::move(header);
            prepared->task.isLoaded = persistent;
        }
    });
    return tasks;
}

// A change of the store. The schedule is notified in the order of the changes, after the records have been unlocked.
class Changes {
public:
    explicit Changes(CollectionStore& store) : m_store(store), m_order(store.changing), m_lock(store.lock) {}
    ~Changes() {
        m_lock.unlock();
        if (!m_removed.empty() || !m_added.empty())
            CCollFWTaskMgr::getInstance()->getScheduleTask()->replace(m_removed, m_added);
    }

    // Null: its task could not be created, or its key is in use.
    const Task* enter(const CollectionPtr& collection, const PreparedTasks& prepared, u32& code) {
        if (m_store.find(collection->oCollectionIndex)) {
            code = rc::CollectionExists;
            return nullptr;
        }
        const StTaskKey key = taskKeyOf(*collection);
        const Task* task = m_store.find(key);
        if (!task) {
            const auto made = prepared.find(key);
            code = made == prepared.end() ? u32{rc::TaskNotBuilt} : made->second.code; // it has changed in the meantime
            if (code != rc::Ok) return nullptr;
            task = &(m_store.m_mapCollectTask[key.nDevId][key] = made->second.task);
        }
        m_store.m_mapCollections.insert(collection);
        if (isScheduled(*collection)) m_added.push_back(collection);
        return task;
    }
    // Null: it doesn't exist.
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

    CollectionStore& m_store;
    const std::lock_guard<std::mutex> m_order;
    std::unique_lock<std::shared_mutex> m_lock;
    CollectionList m_removed, m_added;
};

} // namespace

CCollectTaskInfo* CCollectTaskInfo::getInstance() {
    static OnePerInstallation<CCollectTaskInfo>& store = *new OnePerInstallation<CCollectTaskInfo>;
    return &store.get();
}

CCollectTaskInfo::CCollectTaskInfo()
    : m_store(std::make_unique<CollectionStore>()),
      m_nIsMimicPersistent(
          CPMSCommonFunctions::getKwtsConfigIntValueFromDB("PM_COLLECT_CORE", "IS_MIMIC_PERSISTENT", 0)) {}

CCollectTaskInfo::~CCollectTaskInfo() = default;

u32 CCollectTaskInfo::insertCollectTaskInfoinMem(CollectionList& collections, CollectionList& failed,
                                                 _StColOperResponse& response, bool bIsPersistent) {
    if (collections.empty()) return rc::EmptyInput;
    const PreparedTasks prepared = prepare(*m_store, collections, bIsPersistent, !bIsPersistent);
    AbnormalCollections abnormal;
    CollectionList refused;
    {
        Changes changes(*m_store);
        for (auto next = collections.begin(); next != collections.end();) {
            const auto entry = next++;
            const structCollectionIndex& index = (*entry)->oCollectionIndex;
            const StTaskKey key = taskKeyOf(**entry);
            const CollectionPtr known = m_store->find(index);
            if (known && (bIsPersistent || taskKeyOf(*known) != key)) continue;
            const Prepared& wanted = prepared.at(key);
            u32 code = wanted.code;
            if (code == rc::Ok && !bIsPersistent) {
                Task& task = m_store->m_mapCollectTask[key.nDevId][key];
                const bool isLoaded = task.isLoaded; // its other collections are not sent to the device now
                task = wanted.task;
                task.isLoaded = isLoaded;
            }
            const Task* task = code != rc::Ok ? nullptr
                               : known        ? m_store->find(key)
                                              : changes.enter(*entry, prepared, code);
            if (task && wanted.task.partial) {
                response.lstFailed.push_back({index, kOnlyWarns});
                abnormal.add(**entry, EnAbnormal::NoIndicators, kOnlyWarns);
            }
            if (task) continue;
            response.lstFailed.push_back({index, code});
            response.ulResult = code;
            if (code != rc::IndicatorNotSupported && code != rc::NoConnection && code != rc::ProcessStopping)
                abnormal.add(**entry, EnAbnormal::DeviceFailed, rc::NoFtpAccount);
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
    const PreparedTasks prepared = prepare(*m_store, wanted, false);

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

bool CCollectTaskInfo::changeTask(const StTaskKey& key, const std::function<void(stCollectionTask&)>& change,
                                  std::optional<bool> partial) {
    const std::unique_lock guard(m_store->lock);
    const auto device = m_store->m_mapCollectTask.find(key.nDevId);
    if (device == m_store->m_mapCollectTask.end()) return false;
    const auto task = device->second.find(key);
    if (task == device->second.end()) return false;
    auto copy = std::make_shared<stCollectionTask>(*task->second.header);
    change(*copy);
    task->second.header = std::move(copy);
    if (partial) {
        task->second.partial = *partial;
        task->second.isLoaded = false;
    }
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
