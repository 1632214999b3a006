#include "bulk_engine/operations/CCollectTaskInfo.h"

#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/collection_store.h"
#include "bulk_engine/operations/due_devices.h"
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

// A change of the store. The schedule is notified in the order of the changes, after the records have been unlocked.
class Changes {
public:
    explicit Changes(CollectionStore& store) : m_store(store), m_order(store.changing), m_lock(store.lock) {}
    ~Changes() {
        m_lock.unlock();
        if (!m_removed.empty() || !m_added.empty())
            CCollFWTaskMgr::getInstance()->getScheduleTask()->replace(m_removed, m_added);
    }

    // `tasks` may be null if the collection's task exists.
    void enter(const CollectionPtr& collection, const PreparedTasks* tasks) {
        const StTaskKey key = taskKeyOf(*collection);
        if (!m_store.find(key)) m_store.m_mapCollectTask[key.nDevId][key] = tasks->at(key).task;
        m_store.m_mapCollections.insert(collection);
        if (isScheduled(*collection)) m_added.push_back(collection);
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

bool measureTheSame(const stCollectionTask& a, const stCollectionTask& b) {
    const auto idOf = [](const IndicatorPtr& indicator) { return indicator->ulIndicatorID; };
    return a.lstThreshold == b.lstThreshold && std::ranges::equal(a.vecIndicator, b.vecIndicator, {}, idOf, idOf);
}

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

PreparedTasks CCollectTaskInfo::prepareTasks(const CollectionList& collections, bool bIsPersistent, bool anew) const {
    PreparedTasks tasks;
    std::unordered_map<StTaskKey, CollectionPtr, HashOfKey> firsts; // of the new ones
    {
        const std::shared_lock guard(m_store->lock);
        for (const CollectionPtr& collection : collections)
            if (const StTaskKey key = taskKeyOf(*collection); const Task* known = anew ? nullptr : m_store->find(key))
                tasks.try_emplace(key, PreparedTask{*known});
            else
                firsts.try_emplace(key, collection);
    }
    std::map<u32, std::vector<std::pair<CollectionPtr, PreparedTask*>>> byDevice;
    for (const auto& [key, first] : firsts)
        byDevice[key.nDevId].emplace_back(first, &(tasks[key] = {.code = rc::ProcessStopping}));
    const auto devIds = std::views::keys(byDevice);
    forEachDevice({devIds.begin(), devIds.end()}, [&](u32 devId) { // the first task loads the device
        for (const auto& [collection, prepared] : byDevice.at(devId)) {
            auto header = std::make_shared<stCollectionTask>();
            prepared->code = makeCollectTask(*collection, bIsPersistent, *header, prepared->task.partial);
            prepared->task.header = std::move(header);
            prepared->task.mayBeOld = bIsPersistent;
        }
    });
    return tasks;
}

u32 CCollectTaskInfo::insertCollectTaskInfoinMem(const CollectionList& collections, CollectionErrorSet& errors,
                                                 bool bIsPersistent) {
    if (collections.empty()) return rc::EmptyInput;
    const PreparedTasks prepared = prepareTasks(collections, bIsPersistent, !bIsPersistent);
    AbnormalCollections abnormal;
    CollectionErrorSet refused;
    {
        Changes changes(*m_store);
        for (const CollectionPtr& collection : collections) {
            const structCollectionIndex& index = collection->oCollectionIndex;
            const StTaskKey key = taskKeyOf(*collection);
            const CollectionPtr known = m_store->find(index);
            if (known && (bIsPersistent || taskKeyOf(*known) != key)) continue;
            const auto& [wanted, outcome] = prepared.at(key);
            const bool isUseless = !bIsPersistent && outcome == rc::Ok && wanted.measuresNothing();
            const u32 code = isUseless ? u32{rc::IndicatorNotSupported} : outcome;
            if (code != rc::Ok) {
                refused.insert({index, code});
                if (code != rc::IndicatorNotSupported && code != rc::NoConnection && code != rc::ProcessStopping)
                    abnormal.add(*collection, EnAbnormal::DeviceFailed, rc::NoFtpAccount);
                continue;
            }
            if (!bIsPersistent) {
                Task& task = m_store->m_mapCollectTask[key.nDevId][key];
                // The device only gets these collections of the task. If the task measures something else now, the
                // device has missed a change of the template.
                const bool isOld = task.header && !measureTheSame(*task.header, *wanted.header);
                task = {wanted.header, wanted.partial, task.mayBeOld || isOld};
                if (isOld) tellNewTemplatesWhenDue({collection});
            }
            if (!known) changes.enter(collection, &prepared);
            if (wanted.partial) {
                errors.insert({index, kOnlyWarns});
                abnormal.add(*collection, EnAbnormal::NoIndicators, kOnlyWarns);
            }
        }
    }
    u32 result = rc::Ok;
    for (const auto& [index, code] : refused)
        CPMSLogger::writeLog({EnLogLevel::Error, result = code},
                             "Failed to insert in Collect Task map Indicator Grp ID: %u , Granuality : %u , Resource "
                             "ID %s",
                             index.ulIndiGroupID, index.ulGranularity, index.strResID.c_str());
    errors.merge(refused);
    return result;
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
                                         const PreparedTasks* tasks) {
    std::list<StTaskKey> left;
    {
        Changes changes(*m_store);
        for (const CollectionPtr& given : collections) {
            const CollectionPtr old = changes.leave(given->oCollectionIndex);
            if (!old) continue;
            const CollectionPtr copy = changedCopy(*old, change);
            changes.enter(copy, tasks);
            if (const StTaskKey key = taskKeyOf(*old); key != taskKeyOf(*copy)) left.push_back(key);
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
        task->second.mayBeOld = false;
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

ExportedCollections::ExportedCollections(const CollectionList& collections) {
    std::ranges::copy_if(collections, std::back_inserter(m_exported),
                         [](const CollectionPtr& one) { return one->usQDVSInstance == 1; });
    // If they are already in the store, they are not removed from it later.
    CCommonUtility::deleteErrCollection(m_exported, CCommonUtility::knownOf(m_exported));
    CollectionErrorSet ignored; // errors are logged
    if (!m_exported.empty()) CCollectTaskInfo::getInstance()->insertCollectTaskInfoinMem(m_exported, ignored, true);
}

ExportedCollections::~ExportedCollections() {
    CollectionList left = CCommonUtility::knownOf(m_exported);
    left.remove_if([](const CollectionPtr& one) { return one->usQDVSInstance != 1; }); // collected here by now
    if (!left.empty()) CCollectTaskInfo::getInstance()->removeCollections(left);
}
