/*
 * Remembers what devices still have to be told, and catches up on it when their collections are
 * due. Functions that end in WhenDue add new names, new templates or former tasks to one shared
 * record, which is kept only in memory. restoreOnDevices then deletes former tasks, creates lost
 * or renamed ones again, and passes on templates last. What fails is put back into the record for
 * the next time. The record's lock is released before devices are called; meanwhile, the list of
 * busy devices keeps a second restoreOnDevices away from them.
 */
#include "bulk_engine/operations/due_devices.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/adapter_services.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "collect_core/collections/loading.h"
#include "dbgate/outage_watch.h"
#include "loggers/pms_logger.h"

#include <algorithm>
#include <mutex>
#include <ranges>

namespace {

struct ToTell {
    std::mutex lock;
    std::set<u32> busy;            // devices with a call in progress
    std::set<std::string> renamed; // resources
    // By device: collections whose templates have changed.
    std::map<u32, std::map<structCollectionIndex, CollectionPtr>> templates;
    std::map<u32, AdapterTaskMap> formerly; // by device: tasks, and the adapters that created them
};
ToTell& toTell() {
    // Never destroyed, so that threads that are still running at exit can use it.
    static auto& instance = *new ToTell;
    return instance;
}

CollectionList takeRenamed(const CollectionList& collections) {
    CollectionList found;
    const std::lock_guard guard(toTell().lock);
    std::ranges::copy_if(collections, std::back_inserter(found), [](const CollectionPtr& collection) {
        return toTell().renamed.contains(collection->oPMRes.strResID);
    });
    // The names are erased only after all collections have been compared. A resource may have
    // several, for example with periods of 300 and 900, and the second would no longer be found if
    // the first had erased the name.
    for (const CollectionPtr& collection : found) toTell().renamed.erase(collection->oPMRes.strResID);
    return found;
}

// Returns the tasks with only those collections that the device no longer needs. Tasks that were found after a start
// contain the present collections, none of which has the task's period.
CollectTaskSet outdated(const CollectTaskSet& former, const CollectionList& wanted) {
    CollectTaskSet tasks;
    for (const CollectTaskPtr& task : former) {
        auto part = std::make_shared<stCollectionTask>(*task);
        // Example: if a former task has A and B with its own period, and A is still wanted, only B
        // remains. If the task has a period of 900 and its first collection 300, nothing is taken
        // out and the whole task is outdated. The list must not be empty, because its first
        // element is read.
        if (task->ulGranularity == task->lstCollection.front()->oCollectionIndex.ulGranularity)
            CCommonUtility::deleteErrCollection(part->lstCollection, wanted);
        if (!part->lstCollection.empty()) tasks.insert(std::move(part));
    }
    return tasks;
}

void setCustomPeriods(const CollectionList& collections) {
    std::map<int, CollectionPtr> periods; // with one of their collections
    // emplace keeps the first collection of each period, so the device is told once per period,
    // however many collections use it.
    for (const CollectionPtr& one : collections) periods.emplace(one->oCollectionIndex.nGranularityType, one);
    periods.erase(0); // not custom
    for (const auto& [id, one] : periods)
        CModifyBulkTaskStrategy().modifyDefaultTaskOnDevice(u32(id), one->oCollectionIndex.ulGranularity, {one});
}

void followTemplates(u32 devId) {
    CollectionList changed;
    {
        const std::lock_guard guard(toTell().lock);
        // Takes the entry out under the lock. A change that is reported during the call to the
        // device starts a new entry and isn't lost.
        if (const auto found = toTell().templates.extract(devId))
            std::ranges::copy(std::views::values(found.mapped()), std::back_inserter(changed));
    }
    changed = CCommonUtility::knownOf(changed);
    if (changed.empty()) return;
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(changed, tasks, true);
    CollectionErrorSet errors; // they are logged
    const u32 code = CModifyBulkTaskStrategy().modifyTemplate(tasks, errors);
    // Changes with a warning are not repeated: the device refused them, and keeps the old template.
    if (!errors.empty()) changed = CCommonUtility::takeFailed(changed, CCommonUtility::withoutWarnings(errors));
    // If there are errors, `changed` now has only the collections that failed with more than a
    // warning. If there are none despite the code, all of them are tried again.
    if (code != rc::Ok) tellNewTemplatesWhenDue(changed);
}

u32 restore(const CollectionList& due, CollectionErrorSet&) {
    const u32 devId = due.front()->oPMRes.uNeID;
    // While former tasks are still waiting, nothing new is created. The renamed resources stay in
    // the record until a later attempt.
    if (!replaceFormerTasks(devId)) return rc::Ok;
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(CCommonUtility::knownOf(due), tasks);
    const AdapterTaskMap byAdapter = makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config);
    if (byAdapter.empty()) return rc::Ok;
    CollectionList lost;
    for (const auto& [id, part] : byAdapter)
        if (CDeviceAdaptorInterface* const adapter = findAdapter(id))
            for (const CollectTaskPtr& task : adapter->findLostTasks(part)) {
                CPMSLogger::writeLog({EnLogLevel::Warn},
                                     "The device has lost a task. Device ID - %u, Indicator Grp ID - %u", task->ulDevID,
                                     task->ulIndiGroupID);
                lost.insert(lost.end(), task->lstCollection.begin(), task->lstCollection.end());
            }
    CollectionList wanted = takeRenamed(due);
    // A renamed collection may also be lost. With A and B renamed, and B and C lost, this leaves
    // A, and the next line adds B and C, so B is created only once.
    CCommonUtility::deleteErrCollection(wanted, lost);
    wanted.splice(wanted.end(), lost);
    wanted = CCommonUtility::knownOf(wanted);
    // Collections that were deleted or stopped while the device was being asked must not be
    // created again.
    wanted.remove_if([](const CollectionPtr& one) { return one->uMonitorStatus != EnCollectionStatus::Monitoring; });
    CollectionErrorSet errors;
    if (!wanted.empty()) CCreateBulkTaskStrategy().applyOnDevices(wanted, errors);
    // Lost collections that failed are recorded as renamed too. That is enough to have them
    // created again next time.
    tellNewNamesWhenDue(CCommonUtility::takeFailed(wanted, CCommonUtility::withoutWarnings(errors)));
    return rc::Ok;
}

} // namespace

void restoreOnDevices(const CollectionList& due) {
    std::set<u32> devices;
    CollectionList collections;
    {
        const std::lock_guard guard(toTell().lock);
        for (const CollectionPtr& collection : due) {
            const u32 devId = collection->oPMRes.uNeID;
            // If another call is busy with the device, its collections are left out. For a device
            // claimed here, the insertion fails from its second collection on, but `devices`
            // already contains it, so these are added as well.
            if (toTell().busy.insert(devId).second) devices.insert(devId);
            if (devices.contains(devId)) collections.push_back(collection);
        }
    }
    CollectionErrorSet unfinished;
    forEachDevice(collections, restore, unfinished);
    // Missed template changes come last, because devices that ignore them delay the others.
    forEachDevice({devices.begin(), devices.end()}, followTemplates);
    const std::lock_guard guard(toTell().lock);
    for (const u32 devId : devices) toTell().busy.erase(devId);
}

void tellNewNamesWhenDue(const CollectionList& collections) {
    const std::lock_guard guard(toTell().lock);
    for (const CollectionPtr& collection : collections) toTell().renamed.insert(collection->oPMRes.strResID);
}

void tellNewTemplatesWhenDue(const CollectionList& collections) {
    const std::lock_guard guard(toTell().lock);
    for (const CollectionPtr& collection : collections)
        toTell().templates[collection->oPMRes.uNeID][collection->oCollectionIndex] = collection;
}

bool replaceFormerTasks(u32 devId, bool evenIfSilent) {
    AdapterTaskMap formerly;
    {
        const std::lock_guard guard(toTell().lock);
        if (auto found = toTell().formerly.extract(devId)) formerly = std::move(found.mapped());
    }
    if (formerly.empty()) return true;
    // Has to exist before the lists are read. An outage could leave them incomplete, and tasks
    // that are still needed would then look outdated.
    const dao::OutageWatch watch;
    CollectTaskSet tasks; // including those that are not due
    CCollectTaskInfo::getInstance()->getCollectTasksByDevId(devId, tasks);
    const AdapterTaskMap present = makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config);
    CollectionList wanted = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(devId);
    getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, wanted, devId);
    const bool responds = CDeviceAdapterProvidedUtil::isReachable(devId);
    const bool isKnown = !present.empty(); // otherwise it may have been deleted
    // Nothing has been deleted yet, so everything is put back. `evenIfSilent` skips the checks of
    // the device, but not the one for an outage.
    if (watch.sawOutage() || !(evenIfSilent || (isKnown && responds))) {
        replaceFormerTasksWhenDue(std::move(formerly));
        return false;
    }
    bool hasMissedPeriod = false;
    std::erase_if(formerly, [&](const auto& one) {
        CDeviceAdaptorInterface* const adapter = findAdapter(one.first);
        // The adapter may still serve the device, perhaps under another identifier. Then only
        // outdated collections are deleted from it; otherwise all its former tasks are.
        const bool isPresent = present.contains(one.first) || std::ranges::any_of(present, [&](const auto& other) {
                                   return findAdapter(other.first) == adapter;
                               });
        const CollectTaskSet former = isPresent ? outdated(one.second, wanted) : one.second;
        if (!adapter || former.empty()) return true;
        hasMissedPeriod = hasMissedPeriod || isPresent;
        CollectionErrorSet errors; // they are logged
        adapter->DeleteConfigOnDevice(former, errors);
        // True drops the entry. An adapter that no longer serves the device is asked just once,
        // even if the device is silent. One that still does is asked again until the device
        // responds. After an outage, the entry is kept in both cases.
        return (!isPresent || !isSilent(errors)) && !watch.sawOutage();
    });
    const bool isDone = formerly.empty();
    // Adds the rest to whatever was recorded in the meantime. If nothing is left, this does
    // nothing.
    replaceFormerTasksWhenDue(std::move(formerly));
    // Once the outdated tasks are gone, the wanted collections are set up again, and after them
    // the custom periods.
    if (isDone && responds && hasMissedPeriod) {
        CCreateBulkTaskStrategy::replaceOnDevice({}, wanted);
        setCustomPeriods(wanted);
    }
    return isDone;
}

void replaceFormerTasksWhenDue(AdapterTaskMap tasks) {
    const std::lock_guard guard(toTell().lock);
    // The device is taken from each task, so one call may cover several. Entries are created only
    // along with a task, so an empty list leaves no trace.
    for (const auto& [id, part] : tasks)
        for (const CollectTaskPtr& task : part) toTell().formerly[task->ulDevID][id].insert(task);
}
