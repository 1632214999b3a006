// Queries on the store of collections and tasks.
#include "bulk_engine/operations/collection_store.h"
#include "loggers/pms_logger.h"

namespace {

// Used both when a collection isn't in the store and when its task has gone by the time it is
// needed.
void logMissingTask(const StTaskKey& key) {
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "Failed to get StCollectTask for Colletion : Device ID - %u, Granularity - %u, Collection "
                         "Type - %d, Indi Group Id - %u",
                         key.nDevId, key.nGranularity, int(key.enCollType), key.nIndiGrpID);
}

} // namespace

// Collections that agree in device, group, period, type and template share a task. The device is
// taken from the resource, not from the index. nGranularityType isn't part of the key, so
// getTasksOfRecords has to set it separately.
StTaskKey taskKeyOf(const _stPMCollectionInfo& collection) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    return {collection.oPMRes.uNeID, index.ulIndiGroupID, index.ulGranularity, index.enColType,
            collection.templateId()};
}

// Gives the caller a new task object with the header and the collections, which can be used after
// the lock is released. If nothing matches, found isn't changed.
bool CCollectTaskInfo::getCollectTaskByKey(const StTaskKey& wanted, CollectTaskPtr& found) const {
    const std::shared_lock guard(m_store->lock);
    const auto device = m_store->m_mapCollectTask.find(wanted.nDevId);
    if (device == m_store->m_mapCollectTask.end()) return false;
    const auto give = [&](const StTaskKey& key, const Task& task) {
        auto whole = std::make_shared<stCollectionTask>(*task.header);
        // The range is only valid under the lock, so its collections are put into the task's own
        // list here.
        const auto [first, last] = m_store->collectionsOf(key);
        whole->lstCollection.assign(first, last);
        found = std::move(whole);
        return true;
    };
    using enum EnCollectionType;
    // Only a search for Data goes on to the other two types. For the rest, the break at the end of
    // the first round leaves just the wanted type.
    for (const EnCollectionType type : {wanted.enCollType, Tca, DataAndTca}) {
        StTaskKey key = wanted;
        key.enCollType = type;
        // Template 0 accepts any template: with 12 and 15 stored, lower_bound stops at 12, and the
        // comparison of period, group and type makes sure that it hasn't run on to another kind of
        // task. This needs the template to come last in the order of the keys. A template other
        // than 0 must match exactly.
        const auto task = device->second.lower_bound(key);
        if (task != device->second.end() &&
            (task->first == key || (key.nTmplID == 0 && task->first.nGranularity == key.nGranularity &&
                                    task->first.nIndiGrpID == key.nIndiGrpID && task->first.enCollType == type)))
            return give(task->first, task->second);
        if (wanted.enCollType != Data) break;
    }
    return false;
}

// An unknown task also gives false, so false doesn't prove that the task exists.
bool CCollectTaskInfo::mayKnowOldTemplate(const StTaskKey& key) const {
    const std::shared_lock guard(m_store->lock);
    const Task* task = m_store->find(key);
    return task && task->mayBeOld;
}

// Adds to the given set without clearing it, and includes tasks that measure nothing. False means
// that the device has no entry in the store.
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

// Uses the given records only for their keys and works with the stored ones. The block ends the
// first lock before getTasksOfRecords takes its own, since a thread must not lock a shared mutex
// that it already holds.
void CCollectTaskInfo::getCollectTask(const CollectionList& collections, CollectTaskSet& tasks, bool alsoEmpty) const {
    CollectionList records;
    {
        const std::shared_lock guard(m_store->lock);
        for (const CollectionPtr& given : collections)
            if (CollectionPtr stored = m_store->find(given->oCollectionIndex))
                records.push_back(std::move(stored));
            else
                logMissingTask(taskKeyOf(*given));
    }
    for (auto& task : getTasksOfRecords(std::move(records), alsoEmpty)) tasks.insert(std::move(task));
}

// Groups the records by task and returns one new task for each group, with only these collections
// and not all that the task has in the store. Groups whose task is missing are logged and left
// out, as are tasks that measure nothing unless alsoEmpty is set.
std::vector<std::shared_ptr<stCollectionTask>> CCollectTaskInfo::getTasksOfRecords(CollectionList records,
                                                                                   bool alsoEmpty) const {
    std::unordered_map<StTaskKey, CollectionList, HashOfKey> byKey;
    while (!records.empty()) {
        // The key is computed before the node is moved. Splicing takes the node out of records,
        // which is what ends the loop, and a group therefore has at least one collection.
        CollectionList& group = byKey[taskKeyOf(*records.front())];
        group.splice(group.end(), records, records.begin());
    }
    std::vector<std::shared_ptr<stCollectionTask>> tasks;
    tasks.reserve(byKey.size());
    const std::shared_lock guard(m_store->lock);
    for (auto& [key, group] : byKey) {
        const Task* known = m_store->find(key);
        if (!known)
            logMissingTask(key); // it was deleted in the meantime
        else if (!alsoEmpty && known->measuresNothing())
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Device does not support this indicator group, Device ID - %u, Granularity - "
                                 "%u,CollectionType - %d, Indi Group Id - %u",
                                 key.nDevId, key.nGranularity, int(key.enCollType), key.nIndiGrpID);
        else {
            // The header is copied because the period type is changed in it, which must not reach
            // the stored task. The type comes from the last collection of the group and has to be
            // read before the group is moved away.
            auto task = std::make_shared<stCollectionTask>(*known->header);
            task->nGranularityType = group.back()->oCollectionIndex.nGranularityType;
            task->lstCollection = std::move(group);
            tasks.push_back(std::move(task));
        }
    }
    return tasks;
}

// found is only written on success, so after another code it still holds its earlier value.
u32 CCollectTaskInfo::getCollectionByIndex(const structCollectionIndex& index, CollectionPtr& found) const {
    const std::shared_lock guard(m_store->lock);
    CollectionPtr known = m_store->find(index);
    if (!known) return rc::UnknownCollection;
    found = std::move(known);
    return rc::Ok;
}

// An unknown device gives an empty list. The records are gathered task by task, so those of one
// task are next to each other.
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

// The list is built from the range before the lock is released, so the caller doesn't hold
// iterators into the store.
CollectionList CCollectTaskInfo::getCollectionsOfResource(const std::string& resId) const {
    const std::shared_lock guard(m_store->lock);
    const auto [first, last] = m_store->m_mapCollections.get<ByResource>().equal_range(resId);
    return {first, last};
}

// Sorted so that the order doesn't depend on the container. The list is a snapshot: devices may
// come or go once the lock is released.
std::list<u32> CCollectTaskInfo::getAllDeviceIds() const {
    std::list<u32> ids;
    const std::shared_lock guard(m_store->lock);
    for (const auto& [devId, tasks] : m_store->m_mapCollectTask) ids.push_back(devId);
    ids.sort();
    return ids;
}
