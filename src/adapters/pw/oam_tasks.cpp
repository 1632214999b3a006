/*
 * Keeps in memory which collections this adapter measures, by device, indicator group and
 * resource, so that parsers can find the task for a value without a query. initOAMTask fills the
 * store from the database, and the add, delete and forget functions change it afterwards. A second
 * store holds the measurement types of templates; it is filled for the templates of the stored
 * tasks, so those must be loaded first. Each store has its own lock, and database queries run
 * while neither is held.
 */
#include "adapters/pw/oam_tasks.h"

#include "adapter_registry/row_users.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/collections/loading.h"
#include "data_store/config/indicators.h"
#include "data_store/query.h"
#include "device_info/lookups.h"
#include "pm_common/failure.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

namespace pw::CPWOAMTaskMgr {

namespace {

// deleteCollectionTask only clears isOn. GetCollectionTask still finds such a collection, but
// getCollectTasks and getCollectTaskByResource pass over it.
struct Stored {
    CollectionPtr collection;
    bool isOn = true;
};
// The task is separate from its collections, so its pointer stays the same while they come and go.
// Parsers rely on this when they keep columns by task.
struct StoredTask {
    CollectTaskPtr task;                                                   // without its collections
    std::unordered_map<std::string, std::map<RowUser, Stored>> byResource; // data and thresholds, by period
    u32 tmplId = 0;                                                        // from its first collection

    Stored* find(const _stPMCollectionInfo& collection) {
        const auto resource = byResource.find(collection.oPMRes.strResID);
        if (resource == byResource.end()) return nullptr;
        const auto stored = resource->second.find(userOf(collection));
        return stored != resource->second.end() ? &stored->second : nullptr;
    }
};
using MeasureTypes = std::vector<std::pair<int, int>>;

// Never destroyed, because threads may still read it.
struct CollectTasks {
    std::mutex lock;
    std::unordered_map<u32, std::vector<StoredTask>> devices; // a device has few groups

    // The lock must be held for as long as the result is used, because adding a task for the
    // device may move the others.
    StoredTask* find(u32 devId, u32 indiGrpId) {
        const auto device = devices.find(devId);
        if (device == devices.end()) return nullptr;
        const auto task = std::ranges::find(device->second, indiGrpId,
                                            [](const StoredTask& stored) { return stored.task->ulIndiGroupID; });
        return task != device->second.end() ? &*task : nullptr;
    }
};
CollectTasks& g_lstMPLSCollectTask() {
    static auto& instance = *new CollectTasks;
    return instance;
}

struct Templates {
    std::mutex lock;
    std::map<u32, MeasureTypes> types;
};
Templates& g_mapTmplMeasureEndType() {
    static auto& instance = *new Templates;
    return instance;
}

IndicatorList loadIndicatorList(u32 indiGrpId) {
    std::list<StructIndicatorInfo> found;
    getIndiListByIndiGroupID(indiGrpId, found, 0);
    IndicatorList indicators;
    for (StructIndicatorInfo& indicator : found) {
        indicator.collectProtocol = EnCollectorType::Y1731;
        indicators.push_back(std::make_shared<const StructIndicatorInfo>(std::move(indicator)));
    }
    return indicators;
}

void add(StoredTask& stored, const CollectionPtr& collection) {
    if (stored.byResource.empty()) stored.tmplId = collection->uTmplID;
    // Must come before the insertion below, which would make every collection look known. A new
    // one is on only if its status is Monitoring, but adding a known one again switches it on
    // whatever its status, even after deleteCollectionTask.
    const bool isOn = stored.find(*collection) || collection->uMonitorStatus == EnCollectionStatus::Monitoring;
    stored.byResource[collection->oPMRes.strResID][userOf(*collection)] = {collection, isOn};
}

// Finds out whether devices of this type deliver the collection's group to this adapter.
class AdapterSupport {
public:
    // Asks once for each pair of device type and group: 500 devices of one type with 3 groups need
    // 500 type lookups but only 3 of these queries. After a failed query no more are sent and new
    // pairs get false, so the answers only count if `result` is still rc::Ok at the end.
    bool ifAdapterSupport(const _stPMCollectionInfo& collection) {
        const u32 group = collection.oCollectionIndex.ulIndiGroupID;
        const auto [type, isNewDevice] = m_types.try_emplace(collection.oPMRes.uNeID, u16{0});
        if (isNewDevice && PMSGetDevTypeIDByDevID(type->first, type->second) != rc::Ok)
            failure(rc::Failed, "PMSGetDeviceInfoByDevID failed");
        const auto [answer, isNew] = m_answers.try_emplace({type->second, group}, false);
        if (isNew && result == rc::Ok)
            result = query(
                "CPWOAMTaskMgrDAO::ifAdapterSupport__WrapSql",
                {{"devType", type->second}, {"group", group}, {"protocol", static_cast<int>(EnCollectorType::Y1731)}},
                [&](int) { answer->second = true; });
        return answer->second;
    }
    u32 result = rc::Ok; // of the queries

private:
    std::map<u32, u16> m_types; // by device
    std::map<std::pair<u16, u32>, bool> m_answers;
};

} // namespace

u32 initOAMTask() {
    LogProcess::Debug("Entering initOAMTask ");
    CollectionList collections;
    const u32 code = getCollectionList(kBulkCollectorProcess, g_usProcHandle, collections);
    if (code != rc::Ok && code != rc::NoRows) return failure(code, "Load collection for DB failed for Bulk Collector");
    {
        const std::lock_guard lock(g_lstMPLSCollectTask().lock);
        // Reached only when the collections could be read, so a failed load leaves the old tasks
        // in place. Having no rows isn't a failure and empties the store.
        g_lstMPLSCollectTask().devices.clear();
    }
    AdapterSupport support;
    std::map<std::pair<u32, u32>, stCollectionTask> tasks; // by device and group
    for (const CollectionPtr& collection : collections) {
        if (!support.ifAdapterSupport(*collection)) continue;
        const structCollectionIndex& index = collection->oCollectionIndex;
        // Collections of the same device and group share a task, which takes its settings from the
        // first of them. Two resources of device 5 in group 7 give one task with two collections.
        stCollectionTask& task = tasks[{collection->oPMRes.uNeID, index.ulIndiGroupID}];
        if (task.lstCollection.empty()) {
            task.ulDevID = collection->oPMRes.uNeID;
            task.enCollType = index.enColType;
            task.ulGranularity = index.ulGranularity;
            task.ulIndiGroupID = index.ulIndiGroupID;
        }
        task.lstCollection.push_back(collection);
    }
    // Checked before the first task is added, so a partial selection is never stored.
    if (support.result != rc::Ok) return failure(support.result, "The collections of the adapter can't be determined");
    for (const auto& [key, task] : tasks) addCollectionTask(task);
    LogProcess::Debug("initOAMTask Collections Loaded successfully");
    return rc::Ok;
}

void addCollectionTask(const stCollectionTask& task) {
    CollectionList collections = task.lstCollection;
    collections.remove_if([](const CollectionPtr& collection) { return collection->usQDVSInstance == 1; });
    if (collections.empty()) return;
    std::unique_lock lock(g_lstMPLSCollectTask().lock);
    StoredTask* stored = g_lstMPLSCollectTask().find(task.ulDevID, task.ulIndiGroupID);
    if (!stored) {
        lock.unlock(); // during the query; only this thread has the device's turn, and can add its tasks
        // getCollectTaskByResource hands this pointer out for use without the lock. The task is
        // therefore completed before it is stored and not changed afterwards; its collections are
        // kept in byResource instead.
        auto made = std::make_shared<stCollectionTask>(task);
        made->lstCollection.clear();
        made->vecIndicator = loadIndicatorList(task.ulIndiGroupID);
        lock.lock();
        stored = &g_lstMPLSCollectTask().devices[task.ulDevID].emplace_back(StoredTask{std::move(made), {}});
    }
    for (const CollectionPtr& collection : collections) add(*stored, collection);
}

void deleteCollectionTask(const stCollectionTask& task) {
    const std::lock_guard lock(g_lstMPLSCollectTask().lock);
    StoredTask* const stored = g_lstMPLSCollectTask().find(task.ulDevID, task.ulIndiGroupID);
    if (!stored) return;
    for (const CollectionPtr& collection : task.lstCollection)
        if (Stored* const known = stored->find(*collection)) known->isOn = false;
}

// Unlike deleteCollectionTask, this removes the entries, and a resource with its last one. The
// task itself stays even without resources, so separateUnknownCollectTasks still treats the device
// as known.
void forgetCollectionTask(const stCollectionTask& task) {
    const std::lock_guard lock(g_lstMPLSCollectTask().lock);
    StoredTask* const stored = g_lstMPLSCollectTask().find(task.ulDevID, task.ulIndiGroupID);
    if (!stored) return;
    for (const CollectionPtr& collection : task.lstCollection) {
        const auto resource = stored->byResource.find(collection->oPMRes.strResID);
        if (resource == stored->byResource.end()) continue;
        resource->second.erase(userOf(*collection));
        if (resource->second.empty()) stored->byResource.erase(resource);
    }
}

// Looks only at the first collection, and also returns true for one that is switched off.
bool GetCollectionTask(const stCollectionTask& task) {
    if (task.lstCollection.empty()) return false;
    const std::lock_guard lock(g_lstMPLSCollectTask().lock);
    StoredTask* const stored = g_lstMPLSCollectTask().find(task.ulDevID, task.ulIndiGroupID);
    return stored && stored->find(*task.lstCollection.front());
}

std::vector<stCollectionTask> getCollectTasks(u32 devId) {
    std::vector<stCollectionTask> tasks;
    const std::lock_guard lock(g_lstMPLSCollectTask().lock);
    const auto device = g_lstMPLSCollectTask().devices.find(devId);
    if (device == g_lstMPLSCollectTask().devices.end()) return tasks;
    for (const StoredTask& stored : device->second) {
        stCollectionTask task = *stored.task;
        for (const auto& [resId, collections] : stored.byResource)
            for (const auto& [user, known] : collections)
                if (known.isOn) task.lstCollection.push_back(known.collection);
        if (task.lstCollection.empty()) continue;
        // The task runs as often as its most frequent active collection needs: with periods of 15
        // and 5 it gets 5. The list can't be empty here, as min_element requires.
        const auto period = [](const CollectionPtr& known) { return known->oCollectionIndex.ulGranularity; };
        task.ulGranularity = period(*std::ranges::min_element(task.lstCollection, {}, period));
        tasks.push_back(std::move(task));
    }
    std::ranges::sort(tasks, {}, &stCollectionTask::ulGranularity);
    return tasks;
}

void separateUnknownCollectTasks(CollectTaskSet& tasks, CollectTaskSet& unknown) {
    const std::lock_guard lock(g_lstMPLSCollectTask().lock);
    for (auto next = tasks.begin(); next != tasks.end();) {
        // The iterator moves on first, because extract makes the one it is given unusable for the
        // loop. The entry moves to the other set without a copy.
        const auto task = next++;
        if (!g_lstMPLSCollectTask().devices.contains((*task)->ulDevID)) unknown.insert(tasks.extract(task));
    }
}

// Group 0 stands for any group, and then the first task with an active collection for the resource
// is taken. If several collections are active, the first in the order of RowUser is returned.
// Without a match the outputs keep their values. Both pointers stay valid after the lock is
// released, even if the collection is forgotten.
u32 getCollectTaskByResource(u32 devId, const std::string& resId, u32 indiGrpId, CollectTaskPtr& task,
                             CollectionPtr& collection) {
    const std::lock_guard lock(g_lstMPLSCollectTask().lock);
    const auto device = g_lstMPLSCollectTask().devices.find(devId);
    if (device == g_lstMPLSCollectTask().devices.end()) return rc::Failed;
    for (const StoredTask& stored : device->second) {
        if (indiGrpId != 0 && stored.task->ulIndiGroupID != indiGrpId) continue;
        const auto resource = stored.byResource.find(resId);
        if (resource == stored.byResource.end()) continue;
        const auto found = std::ranges::find_if(resource->second, [](const auto& known) { return known.second.isOn; });
        if (found == resource->second.end()) continue;
        task = stored.task;
        collection = found->second.collection;
        return rc::Ok;
    }
    return rc::Failed;
}

// ---- the measurements in templates

bool getMeasureTypeEndTypeMap(u32 tmplId, MeasureTypes& found) {
    // For an unknown template, `found` is emptied and the result is false.
    Templates& templates = g_mapTmplMeasureEndType();
    const std::lock_guard lock(templates.lock);
    const auto known = templates.types.find(tmplId);
    found = known != templates.types.end() ? known->second : MeasureTypes();
    return known != templates.types.end();
}

static void updateMeasureTypeEndTypeOfTemplateList(const std::set<u32>& tmplIds) {
    if (tmplIds.empty()) return;
    // Gathers the rows by template: (5, 1, 2) and (5, 3, 4) become the pairs (1, 2) and (3, 4) of
    // template 5. A failed query changes nothing, and only templates with rows are replaced.
    std::map<u32, MeasureTypes> found;
    const u32 code =
        query("CPWOAMTaskMgrDAO::updateMeasureTypeEndTypeOfTemplateList__WrapSql", {{"templates", tmplIds}},
              [&](u32 tmplId, int measureType, int endType) { found[tmplId].emplace_back(measureType, endType); },
              {.failed = {rc::StatementFailed, Say::Error}});
    if (code != rc::Ok) return;
    Templates& templates = g_mapTmplMeasureEndType();
    const std::lock_guard lock(templates.lock);
    for (auto& [tmplId, types] : found) templates.types[tmplId] = std::move(types);
}

void updateMeasureTypeEndTypeOfCollectTasks() {
    // The IDs are copied so that the lock is free during the query. As a set, they name a template
    // once even if many tasks use it.
    std::set<u32> tmplIds;
    {
        const std::lock_guard lock(g_lstMPLSCollectTask().lock);
        for (const auto& [devId, tasks] : g_lstMPLSCollectTask().devices)
            for (const StoredTask& stored : tasks) tmplIds.insert(stored.tmplId);
    }
    updateMeasureTypeEndTypeOfTemplateList(tmplIds);
}

} // namespace pw::CPWOAMTaskMgr
