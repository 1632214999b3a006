/*
 * Keeps the measurement rows on a device in step with the collection tasks that need them. A row
 * exists in three places: on the device, in the database table and in m_tasks. Commands are split
 * by byRows first, because keyOf can assign the collections of one task to different rows. Tasks
 * may also share a row, so m_tasks.users() records who uses which resource, and remove gives up a
 * row only when no user is left. New or changed rows go through writeRow, deleted ones through
 * takeAway, and findOnDevice detects rows that a device has lost.
 */
#include "adapters/bulk_file/task_adapter.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapter_registry/adapter_services.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/loading.h"
#include "collect_core/indicators/device_indicators.h"
#include "dbgate/outage_watch.h"
#include "pm_common/failure.h"

#include <algorithm>

namespace bulk_file {

using CDeviceAdapterProvidedUtil::findDevice;

namespace {

std::vector<std::string> resourcesOf(const stCollectionTask& task) {
    std::vector<std::string> resources;
    for (const CollectionPtr& collection : task.lstCollection)
        resources.push_back(collection->oCollectionIndex.strResID);
    return resources;
}

} // namespace

NormalTaskAdapter::NormalTaskAdapter(const Family& family, CDevInfoMgmt& tasks) : m_family(family), m_tasks(tasks) {}

// Groups with the same resource type get the same key, because the type and 0 replace -1 and the
// group's ID. The result also depends on the rows that m_tasks holds now, so a key must be
// determined again after a row was removed. Only the first collection is looked at; tasks with
// mixed collections must go through byRows.
stDevInfoKey NormalTaskAdapter::keyOf(const stCollectionTask& task) const {
    stDevInfoKey any{task.ulDevID, task.ulGranularity, -1, static_cast<int>(task.ulIndiGroupID)};
    if (u32 type = 0; CDBConfigReaderInterface::getResTypeIdbyIndiGrpID(task.ulIndiGroupID, type) == rc::Ok) {
        any.nType = static_cast<int>(type);
        any.nSubType = 0;
    }
    if (task.lstCollection.empty()) return any;
    const _stPMCollectionResource& resource = task.lstCollection.front()->oPMRes;
    stDevInfoKey own = any;
    own.row = {resource.nMainType, resource.nSubType};
    if (m_tasks.find(own)) return own;
    if (m_tasks.find(any)) return any; // created for an earlier version of the device
    DevicePtr device;
    const bool hasTypes =
        !m_family.hasTypes ||
        (CDeviceInfoMgr::getInstance()->getDeviceInfo(task.ulDevID, device) == rc::Ok && m_family.hasTypes(*device));
    return hasTypes ? own : any;
}

// A task with two collections for one row and a third for another becomes two parts, with two
// collections and one. The parts are copies, so the caller's task stays unchanged.
std::vector<CollectTaskPtr> NormalTaskAdapter::byRows(const CollectTaskSet& tasks) const {
    std::vector<CollectTaskPtr> parts;
    for (const CollectTaskPtr& task : tasks) {
        std::map<stDevInfoKey, std::shared_ptr<stCollectionTask>> rows;
        stCollectionTask one = *task;
        for (const CollectionPtr& collection : task->lstCollection) {
            one.lstCollection = {collection};
            auto& part = rows[keyOf(one)];
            if (part)
                part->lstCollection.push_back(collection);
            else
                part = std::make_shared<stCollectionTask>(one);
        }
        // This also keeps a task without collections, for which the map is empty.
        if (rows.size() < 2)
            parts.push_back(task);
        else
            for (auto& [key, part] : rows) parts.push_back(std::move(part));
    }
    return parts;
}

// Device 5, granularity 900 and group 12 give D5_G900_I12. If a row of the device already has this
// name, main type 3 and subtype 1 are appended: D5_G900_I12_3_1. Users are recorded by device and
// name, so two rows with one name would mix up their users.
std::string NormalTaskAdapter::getTaskName(const stCollectionTask& task) const {
    const std::string name = "D" + std::to_string(task.ulDevID) + "_G" + std::to_string(task.ulGranularity) + "_I" +
                             std::to_string(task.ulIndiGroupID);
    const std::vector<TaskPtr> others = m_tasks.tasksOf(task.ulDevID);
    if (task.lstCollection.empty() ||
        std::ranges::none_of(others, [&](const TaskPtr& other) { return other->strTaskName == name; }))
        return name;
    const _stPMCollectionResource& resource = task.lstCollection.front()->oPMRes;
    return name + '_' + std::to_string(resource.nMainType) + '_' + std::to_string(resource.nSubType);
}

// ---- create

u32 NormalTaskAdapter::handleAddMOsRequest(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    if (tasks.empty())
        return failure(rc::Failed, "CDLMDeviceNormalTaskAdapter::handleAddMOsRequest, CollectTask list received for "
                                   "creating task on device is empty");
    std::size_t failed = 0;
    bool isSilent = false; // if the device doesn't respond, it is only waited for once
    if (m_family.hasTypes)
        for (const CollectTaskPtr& task : byRows(tasks)) forgetFormerRow(*task, isSilent);
    // Split again, because forgetting a row above can change what keyOf returns.
    const std::vector<CollectTaskPtr> parts = byRows(tasks);
    for (const CollectTaskPtr& task : parts) {
        const u32 code = create(task, errors, isSilent);
        if (code == rc::Ok) continue;
        ++failed;
        addErrors(task->lstCollection, code, errors);
        LogProcess::Warn("CDLMDeviceNormalTaskAdapter::handleAddMOsRequest, Failed to create task info on device: " +
                         std::to_string(task->ulDevID));
    }
    // With three parts, one failure gives PartlyFailed and three give Failed. Single resources
    // that were refused are only listed in errors; their part still counts as created.
    return failed == 0 ? rc::Ok : failed == parts.size() ? rc::Failed : rc::PartlyFailed;
}

// A device with another release has lost a row for all types, or for one, where it now has the other kind.
void NormalTaskAdapter::forgetFormerRow(const stCollectionTask& task, bool& isSilent) {
    DevicePtr device;
    const TaskPtr row = m_tasks.find(keyOf(task));
    if (isSilent || !row || findDevice(task.ulDevID, device) != rc::Ok ||
        m_family.hasTypes(*device) == (row->key.row != StRowTypes{}))
        return;
    // A copy, because findOnDevice clears the index of a lost row.
    StDeviceTask found = *row;
    const u32 code = findOnDevice(found, device);
    isSilent = code == rc::DeviceTimeout;
    // Only a definite answer that the row is gone removes the record. After a timeout or another
    // error it stays.
    if (code == rc::NoRows && takeAway(*row, false) == rc::Ok) m_tasks.users().forget(task.ulDevID, row->strTaskName);
}

// If the device had another type before the last start, its former adapter doesn't know that it must delete its tasks.
u32 NormalTaskAdapter::removeFormerTasks(const DevicePtr& device) {
    std::vector<StDeviceTask> tasks;
    if (m_family.former.empty()) return rc::Ok;
    if (const u32 code = BulkTaskTable(m_family.former).loadTasks(tasks, device->ulDevId, device->ulDevId)) return code;
    for (StDeviceTask& task : tasks) {
        // A timeout ends the command before the record is deleted, so a later attempt can still
        // find the row. If the row is gone, its index becomes 0, and takeAway deletes just the
        // record.
        if (findOnDevice(task, device) == rc::DeviceTimeout) return rc::DeviceTimeout;
        if (const u32 code = takeAway(task, true)) return code;
    }
    return rc::Ok;
}

u32 NormalTaskAdapter::create(const CollectTaskPtr& task, CollectionErrorSet& errors, bool& isSilent) {
    if (task->nOperType == stCollectionTask::RealTime) // it would join the row, and would never be removed from it
        return failure(rc::Failed, "Access devices have no real-time sessions");
    if (task->ulDevID == 0 || task->ulGranularity == 0)
        return failure(rc::Failed, "CDLMDevInfoMgmt::CreateTaskOnDevice, Device Key is not valid");
    DevicePtr device;
    if (const u32 code = findDevice(task->ulDevID, device)) return code;

    ResourceUsers& users = m_tasks.users();
    stDevInfoKey key = keyOf(*task);
    TaskPtr existing = m_tasks.find(key);
    // The row has no users: a command was interrupted, or another collector was responsible for the device.
    if (existing && users.groups(task->ulDevID, existing->strTaskName).empty()) {
        if (const u32 code = takeAway(*existing, true)) return code;
        existing = nullptr;
        // Without the old row, keyOf may now choose between a row for one type and a row for all
        // types by what the device supports.
        key = keyOf(*task);
    }
    StDeviceTask made = existing ? *existing : StDeviceTask{.key = key};
    if (existing) {
        // A device known to be silent isn't asked again; the index from the record is then taken
        // as valid.
        isSilent = isSilent || findOnDevice(made, device) == rc::DeviceTimeout;
    } else {
        if (const u32 code = isSilent ? u32{rc::DeviceTimeout} : removeFormerTasks(device)) {
            isSilent = code == rc::DeviceTimeout;
            return code;
        }
        made.iIndicatorGrpId = static_cast<int>(task->ulIndiGroupID);
        made.strTaskName = getTaskName(*task);
    }
    // Resources that the row doesn't have yet. The calls below get a second list, stored, and what
    // is missing from it afterwards was refused.
    const std::vector<std::string> added = users.missing(task->ulDevID, made.strTaskName, resourcesOf(*task));
    std::vector<std::string> stored = added;
    // Index 0 means that the row is new or lost. Otherwise the device is written to only if the
    // row lacks some of the task's indicators; if not, extending the record is enough.
    const bool isWritten = made.iDevTaskIndex == 0 || (!m_family.countsAll && !isCounted(made, *task));
    if (isWritten) {
        // Checked only here, so a task that fits an existing row succeeds even while the device is
        // silent.
        if (isSilent) return rc::DeviceTimeout;
        if (const u32 code = writeForAll(task, device, existing.get(), made, stored)) {
            isSilent = code == rc::DeviceTimeout;
            return code;
        }
    } else {
        if (const u32 code = m_tasks.table().addResources(made, stored)) return code;
        if (made.iTaskStatus == 0) setStatus(made, true); // the existing ones are suspended
    }

    // If A and B were added and only A is in stored, B is reported with InsertFailed and A gets
    // its user. Users are recorded only now, so a failed write leaves none behind for a row that
    // doesn't exist.
    std::set<std::string> refused(added.begin(), added.end());
    for (const std::string& resource : stored) refused.erase(resource);
    for (const CollectionPtr& collection : task->lstCollection) {
        const std::string& resource = collection->oCollectionIndex.strResID;
        if (refused.contains(resource))
            errors.insert({collection->oCollectionIndex, rc::InsertFailed});
        else
            users.add(userOf(*collection), task->ulDevID, made.strTaskName, {resource});
    }
    if (isWritten) created(made);
    return rc::Ok;
}

// Writes a row that is new, lost or must measure more, for this task and those that already use it.
u32 NormalTaskAdapter::writeForAll(const CollectTaskPtr& task, const DevicePtr& device, const StDeviceTask* existing,
                                   StDeviceTask& made, std::vector<std::string>& resources) {
    // Must exist before the lists are read, so that it notices an outage during any of these
    // steps.
    const dao::OutageWatch watch;
    made.iTaskStatus = 1;
    // Earlier users' resources are written again together with the new ones.
    std::ranges::copy(m_tasks.users().resources(task->ulDevID, made.strTaskName), std::back_inserter(resources));
    CapItems items;
    if (const u32 code = findCapItems(*task, existing, items)) return code;
    CollectTaskPtr shortest = task; // a lost row may be for several periods
    if (made.iDevTaskIndex == 0)
        for (const CollectTaskPtr& known : tasksInRow(made))
            if (known->ulGranularity < shortest->ulGranularity) shortest = known;
    // Checked after the last list is read and before the device is changed. With an incomplete
    // list, the row could lose counters that other tasks need.
    if (watch.sawOutage()) return rc::NoConnection; // it is not known which tasks use the row
    return writeRow(shortest, device, made, resources, items, existing != nullptr);
}

// Fills wanted with what the row must measure from now on, and before with what its present users
// need, for keepOthers. If a task changes from counters 1 and 3 to 1 and 2 while another needs 4,
// wanted is 1, 2, 4 and before is 1, 3, 4.
u32 NormalTaskAdapter::findCapItems(const stCollectionTask& task, const StDeviceTask* row, CapItems& items) const {
    if (!m_family.capItems) return rc::Ok;
    if (const u32 code = m_family.capItems(task, items.wanted)) return code;
    if (row && !task.lstCollection.empty())
        for (const CollectTaskPtr& known : tasksInRow(*row)) {
            m_family.capItems(*known, items.before);
            // The task's own earlier version adds nothing to wanted; otherwise counters it no
            // longer needs would stay. tasksInRow returns no part without collections, so front()
            // is valid here.
            if (taskKeyOf(*known->lstCollection.front()) != taskKeyOf(*task.lstCollection.front()))
                m_family.capItems(*known, items.wanted);
        }
    return rc::Ok;
}

// Changes the device first, then the table, then the memory.
u32 NormalTaskAdapter::writeRow(const CollectTaskPtr& task, const DevicePtr& device, StDeviceTask& made,
                                std::vector<std::string>& resources, const CapItems& items, bool exists) {
    int status = 0;
    PPSnmp session(status);
    if (status != 0) return failure(rc::NoSnmpSession, "Error in getting Snmp Engine SNMP++ Session Creation Failed");
    TaskMibTable table(m_family, session, device, task);
    const bool hasRow = made.iDevTaskIndex != 0;
    // If the table is full, deleting the old row makes room.
    const bool mayGetRoom = hasRow || m_family.clearsTable;
    if (const u32 code = table.init(items.wanted); code != rc::Ok && !(mayGetRoom && code == rc::DeviceTableFull))
        return code;
    const u32 code = hasRow ? joined(table, made) : CreateTaskOnDevice(table, made);
    if (code != rc::Ok) {
        // An index that was set and is now 0 shows that the old row was deleted before the new one
        // was refused.
        if (hasRow && made.iDevTaskIndex == 0) keepOthers(table, made, items.before);
        if (made.iDevTaskIndex != 0) created(made); // for its earlier users
        return failure(code, "CDLMDevInfoMgmt::CreateTaskOnOneDevice failed, device id is " +
                                 std::to_string(device->ulDevId));
    }
    table.setTaskOnDeviceToRunning(made.iDevTaskIndex);
    // modify compares this with the device's current version to decide whether the row must be
    // written again.
    made.strDevVersion = device->strDevDetailVersion;

    const u32 stored = m_tasks.table().UpdtTaskInfoInDB(made, resources);
    // A new row without a record could not be found again, so it is removed from the device. An
    // existing row stays, because earlier users depend on it.
    if (stored != rc::Ok && !exists) {
        table.deleteTaskInfoOnDevice(made.iDevTaskIndex);
        return failure(stored,
                       "CDLMDeviceNormalTaskAdapter::handleAddMOsRequest, Failed to update template information "
                       "in Memory and DB");
    }
    // Done for an existing row even if the database refused the change, because the device already
    // has the new row.
    m_tasks.UpdtTaskInfo(std::make_shared<const StDeviceTask>(made));
    // Callers do this themselves, but only after success.
    if (stored != rc::Ok) created(made);
    return stored;
}

// The old row was deleted, but the new one was rejected: restores the row for the earlier users. If this fails too, the
// next command for the row creates it for all of them.
void NormalTaskAdapter::keepOthers(TaskMibTable& table, StDeviceTask& task, const std::set<int>& capItems) {
    // Without earlier counters nothing is restored. The index then stays 0 in the record, and
    // create and modify treat that as a lost row.
    if (!capItems.empty() && table.init(capItems) == rc::Ok && table.AddTaskInfoOnDevice(task) == rc::Ok)
        table.setTaskOnDeviceToRunning(task.iDevTaskIndex);
    std::vector<std::string> none;
    m_tasks.table().UpdtTaskInfoInDB(task, none);
    m_tasks.UpdtTaskInfo(std::make_shared<const StDeviceTask>(task));
}

// Groups and templates with the same resource type share a row. Tasks that only the remote PM system runs are not in
// CCollectTaskInfo.
std::vector<CollectTaskPtr> NormalTaskAdapter::tasksInRow(const StDeviceTask& row, bool alsoExported) const {
    const u32 devId = row.key.ulDevID;
    if (m_tasks.users().groups(devId, row.strTaskName).empty()) return {};
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTasksByDevId(devId, tasks);
    CollectionList exported, failed;
    if (alsoExported) getQDVSCollectionList(kBulkCollectorProcess, g_usProcHandle, exported, devId);
    if (!exported.empty()) createCollectTasksFromCollections(exported, tasks, failed);
    std::vector<CollectTaskPtr> parts = byRows(tasks);
    // A matching key isn't enough: at least one collection must be recorded as a user. A task that
    // is just being created is therefore not included by its key alone.
    std::erase_if(parts, [&](const CollectTaskPtr& task) {
        return keyOf(*task) != row.key ||
               std::ranges::none_of(task->lstCollection, [&](const CollectionPtr& collection) {
                   return m_tasks.users().isUsedBy(userOf(*collection), devId, row.strTaskName,
                                                   collection->oCollectionIndex.strResID);
               });
    });
    return parts;
}

// If a reset of the device has deleted the row, it is created again.
u32 NormalTaskAdapter::findOnDevice(StDeviceTask& row, const DevicePtr& device) const {
    int status = 0;
    PPSnmp session(status);
    // Ok therefore doesn't prove that the device has the row: it is also returned for index 0 and
    // without a session.
    if (row.iDevTaskIndex == 0 || status != 0) return rc::Ok;
    const u32 code = TaskMibTable(m_family, session, device).findRow(row);
    if (code == rc::NoRows) row.iLostRow = std::exchange(row.iDevTaskIndex, 0);
    return code;
}

// Returns the tasks that must be created again: those without a record, with a resource that isn't
// recorded for them, or whose row is gone. The tasks must belong to one device, because only the
// first one's is looked up.
CollectTaskSet NormalTaskAdapter::findLostTasks(const CollectTaskSet& tasks) const {
    CollectTaskSet lost;
    DevicePtr device;
    if (tasks.empty() || findDevice((*tasks.begin())->ulDevID, device) != rc::Ok) return lost;
    std::map<stDevInfoKey, u32> rows; // the value shows whether the device has the row
    for (const CollectTaskPtr& task : byRows(tasks)) {
        const TaskPtr known = m_tasks.find(keyOf(*task));
        if (known && m_tasks.users().missing(task->ulDevID, known->strTaskName, resourcesOf(*task)).empty()) {
            // Several parts can share a row, but the device is asked once for it. A record with
            // index 0 keeps the initial NoRows, and counts as lost without a question.
            const auto [row, isNew] = rows.try_emplace(known->key, rc::NoRows);
            StDeviceTask found = *known;
            if (isNew && known->iDevTaskIndex != 0) row->second = findOnDevice(found, device);
            // Parts found so far are dropped too, since nothing can be created on a device that
            // doesn't respond.
            if (row->second == rc::DeviceTimeout) return {};
            if (row->second != rc::NoRows) continue;
        }
        lost.insert(task);
    }
    return lost;
}

bool NormalTaskAdapter::isCounted(const StDeviceTask& row, const stCollectionTask& task) const {
    // The exported collections are fetched only if the others don't already cover the task.
    for (const bool alsoExported : {false, true}) {
        std::set<u32> counted;
        for (const CollectTaskPtr& known : tasksInRow(row, alsoExported))
            for (const IndicatorPtr& indicator : known->vecIndicator) counted.insert(indicator->ulIndicatorID);
        // If the row counts indicators 10 and 11, a task with 10 and 12 isn't covered. A task
        // without indicators is.
        if (std::ranges::all_of(task.vecIndicator, [&](const IndicatorPtr& indicator) {
                return counted.contains(indicator->ulIndicatorID);
            }))
            return true;
    }
    return false;
}

bool NormalTaskAdapter::isCountedOnDevice(const StDeviceTask& row, const DevicePtr& device,
                                          const std::set<int>& capItems) const {
    int status = 0;
    PPSnmp session(status);
    // Without an index or a session the answer is no, so modify goes on to write the row.
    return row.iDevTaskIndex != 0 && status == 0 &&
           TaskMibTable(m_family, session, device).hasCapItems(row.iDevTaskIndex, capItems);
}

u32 NormalTaskAdapter::CreateTaskOnDevice(TaskMibTable& table, StDeviceTask& task) {
    const u32 code = table.AddTaskInfoOnDevice(task);
    if (code == rc::Ok || code == rc::DeviceTimeout) return code;
    // The device may already have a row that can be used. If that fails too, the caller gets the
    // first error, which tells why the row couldn't be added.
    return NormalTaskAdapter::joined(table, task) == rc::Ok ? u32{rc::Ok} : code;
}

u32 NormalTaskAdapter::joined(TaskMibTable& table, StDeviceTask& task) {
    std::map<int, taskInfo> known;
    m_tasks.getTsakIndexMap(task.key.ulDevID, known);
    // A row with an index is replaced in place, so the other adapter's rows are needed only for a
    // search.
    if (task.iDevTaskIndex == 0) // searches for the row
        if (const u32 code = findKnownRows(*table.m_pStSnmpDeviceInfo, known)) return code;
    return table.reCreateTaskOnDevice(task, known);
}

u32 NormalTaskAdapter::findKnownRows(const StDeviceInfo& device, std::map<int, taskInfo>& rows) const {
    m_tasks.getTsakIndexMap(device.ulDevId, rows);
    const dao::OutageWatch watch;
    if (CDeviceAdaptorInterface* const other =
            findAdapter({device.usDevTypeID, ADAPTER_INTER_FACE_TYPE::Config, m_family.beside})) {
        std::map<int, taskInfo> others;
        other->getTsakIndexMap(device.ulDevId, others);
        // Entries already in rows win: with 3 in both lists and 7 only in the other, 3 stays as it
        // is and 7 is added.
        rows.merge(others);
    }
    // The other adapter's list may be incomplete after an outage, and its rows would then look
    // unknown.
    return watch.sawOutage() ? rc::NoConnection : u32{rc::Ok};
}

// Continues after a failure and returns the last error: codes 0, 5, 0 give 5. The parts are
// determined before the first call, so rows removed by work don't change the split.
template <class Work> u32 NormalTaskAdapter::forEachRow(const CollectTaskSet& tasks, const Work& work) const {
    u32 result = rc::Ok;
    for (const CollectTaskPtr& task : byRows(tasks))
        if (const u32 code = work(task)) result = code;
    return result;
}

u32 NormalTaskAdapter::handleModifyRequest(const CollectTaskPtr& task) {
    return forEachRow({task}, [this](const CollectTaskPtr& part) { return modify(part); });
}

u32 NormalTaskAdapter::modify(const CollectTaskPtr& task) {
    DevicePtr device;
    if (const u32 code = findDevice(task->ulDevID, device)) return code;
    const TaskPtr existing = m_tasks.find(keyOf(*task));
    if (!existing) return failure(rc::Failed, "CDLMDeviceNormalTaskAdapter::handleDelMOsRequest, Task does not exists");
    StDeviceTask made = *existing;
    if (findOnDevice(made, device) == rc::DeviceTimeout) return rc::DeviceTimeout;
    const dao::OutageWatch watch;
    CapItems items;
    if (const u32 code = findCapItems(*task, &made, items)) return code;
    if (watch.sawOutage()) return rc::NoConnection;
    // Writing the row again would interrupt the measurement, so it is avoided if the version is
    // the same and the device already has the counters. A lost row has index 0 and never passes
    // this test.
    if (made.strDevVersion == device->strDevDetailVersion && isCountedOnDevice(made, device, items.wanted))
        return rc::Ok;
    // A modification changes counters, not resources, so there are none to add.
    std::vector<std::string> none;
    const u32 code = writeRow(task, device, made, none, items, true);
    if (code == rc::Ok) created(made);
    // If keepOthers() has replaced the record, the device refused the new counters, and counts the old ones again.
    // Another attempt would only interrupt these.
    const bool isRestored = made.iDevTaskIndex != 0 && m_tasks.find(made.key) != existing;
    // The pointers differ as soon as a new record was stored, even one with equal content.
    // Timeouts and outages keep their code, because another attempt may succeed then.
    return isRestored && code != rc::Ok && code != rc::DeviceTimeout && !watch.sawOutage() ? kOnlyWarns : code;
}

// ---- delete

u32 NormalTaskAdapter::handleDelMOsRequest(const CollectTaskSet& tasks, CollectionErrorSet&) {
    return forEachRow(tasks, [this](const CollectTaskPtr& task) { return remove(task, true); });
}

u32 NormalTaskAdapter::handleDelMOsRequestForExport(const CollectTaskSet& tasks, CollectionErrorSet&) {
    return forEachRow(tasks, [this](const CollectTaskPtr& task) { return remove(task, false); });
}

u32 NormalTaskAdapter::remove(const CollectTaskPtr& task, bool alsoOnDevice) {
    const u32 devId = task->ulDevID;
    ResourceUsers& users = m_tasks.users();
    const TaskPtr existing = m_tasks.find(keyOf(*task));
    if (!existing) {
        LogProcess::Warn("CDLMDeviceNormalTaskAdapter::handleDelMOsRequest, Task does not exists");
        return rc::Ok;
    }
    // Must come before the check for remaining users, or the task's own entries would keep the
    // row.
    for (const CollectionPtr& collection : task->lstCollection)
        users.remove(userOf(*collection), devId, existing->strTaskName, {collection->oCollectionIndex.strResID});
    if (alsoOnDevice) deleting(*existing, *task);
    if (!users.groups(devId, existing->strTaskName).empty()) {
        // If the task used A and B and another still uses B, only A is deleted from the table, and
        // the row stays on the device.
        const std::vector<std::string> unused = users.missing(devId, existing->strTaskName, resourcesOf(*task));
        return unused.empty() ? u32{rc::Ok} : m_tasks.table().deleteResIDFromDBByDevID(*existing, unused);
    }
    return takeAway(*existing, alsoOnDevice);
}

u32 NormalTaskAdapter::takeAway(const StDeviceTask& task, bool alsoOnDevice) {
    if (alsoOnDevice && task.iDevTaskIndex != 0) { // even if the device refuses, the record is deleted
        DevicePtr device;
        int status = 0;
        PPSnmp session(status);
        u32 code = status != 0 ? u32{rc::NoSnmpSession} : findDevice(task.key.ulDevID, device);
        // Looks for the row first, so that nothing is deleted if the device no longer has it.
        // NoRows gives no warning below, because the goal is already reached.
        if (code == rc::Ok) code = TaskMibTable(m_family, session, device).findRow(task);
        if (code == rc::Ok) code = TaskMibTable(m_family, session, device).deleteTaskInfoOnDevice(task.iDevTaskIndex);
        if (code != rc::Ok && code != rc::NoRows)
            LogProcess::Warn("CDLMDeviceNormalTaskAdapter::handleDelMOsRequest, Failed to delete task on Device");
    }
    // The table comes before the memory: if it fails, the record stays in m_tasks and a later
    // command can try again.
    if (const u32 code = m_tasks.table().deleteTaskInfo(task)) return code;
    m_tasks.remove(task.key);
    return rc::Ok;
}

// ---- suspend and resume: the device continues to measure

u32 NormalTaskAdapter::setStatus(const StDeviceTask& task, bool active) {
    if (const u32 code = m_tasks.table().updateTaskMonitoringStatus({task.strTaskName}, active)) return code;
    // Other holders may still read the old record, so a changed copy replaces it.
    auto changed = std::make_shared<StDeviceTask>(task);
    changed->iTaskStatus = active ? 1 : 0;
    m_tasks.UpdtTaskInfo(std::move(changed));
    return rc::Ok;
}

// Collections in own don't count, whatever their status is, because the command is about to change
// them.
bool NormalTaskAdapter::isNeededByOthers(const StDeviceTask& task, const std::set<structCollectionIndex>& own) const {
    const u32 devId = task.key.ulDevID;
    return std::ranges::any_of(
        CCollectTaskInfo::getInstance()->getCollectionsOfDevice(devId), [&](const CollectionPtr& other) {
            return other->uMonitorStatus == EnCollectionStatus::Monitoring && !own.contains(other->oCollectionIndex) &&
                   m_tasks.users().isUsedBy(userOf(*other), devId, task.strTaskName, other->oCollectionIndex.strResID);
        });
}

u32 NormalTaskAdapter::handleSuspend_ResumeRqst(bool active, const CollectTaskSet& tasks, CollectionErrorSet&) {
    // Collected over all tasks of the command before any is handled. Otherwise two tasks that
    // share a row and are suspended together would each keep it active for the other.
    std::set<structCollectionIndex> own;
    for (const CollectTaskPtr& task : tasks)
        for (const CollectionPtr& collection : task->lstCollection) own.insert(collection->oCollectionIndex);
    return forEachRow(tasks, [&](const CollectTaskPtr& task) -> u32 {
        const TaskPtr existing = m_tasks.find(keyOf(*task));
        // Suspending leaves the row active while another monitored collection needs it; resuming
        // needs no such check. A task without a record is skipped as a success.
        return !existing || (!active && isNeededByOthers(*existing, own)) ? u32{rc::Ok} : setStatus(*existing, active);
    });
}

} // namespace bulk_file
