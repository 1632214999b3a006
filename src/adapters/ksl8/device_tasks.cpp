/*
 * Keeps track of which collection tasks exist on the devices and which resources each collection
 * uses in them. init() rebuilds this from the database after a start: first the tasks in m_tasks,
 * then the users of their resources in m_users, and then upload servers and names. A task is found
 * by its key of device, period, collection type, template or task type, and group. keyOf derives
 * the key that a collection would get now, while tasksOf also finds tasks made under another task
 * type. m_tasks is guarded by m_lock.
 */
#include "adapters/ksl8/device_tasks.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapters/ksl8/device_access.h"
#include "adapters/ksl8/settings.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "data_store/query.h"
#include "pm_common/capabilities.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"

#include <algorithm>

namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

namespace {

DevicePtr findRecord(u32 devId) { // null: unknown device
    DevicePtr device;
    CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device);
    return device;
}

// Returns a collect task with the key of a stored collection.
stCollectionTask collectTaskOf(u32 devId, u32 indiGrpId, u32 period, EnCollectionType type, u32 tmplId) {
    stCollectionTask task{.ulDevID = devId, .ulDevGranularity = period, .ulIndiGroupID = indiGrpId};
    if (type != EnCollectionType::DataAndTca) task.enCollType = type;
    // Keys contain the period that the device measures with, which can differ from that of the
    // collection. If the device type has no such value, the stored period is kept.
    if (const DevicePtr device = findRecord(devId))
        if (const auto* attributes = bulkAttributes(*device, indiGrpId, period))
            if (attributes->devGranularity != 0) task.ulDevGranularity = attributes->devGranularity;
    _stPMCollectionInfo collection;
    (type == EnCollectionType::Tca ? collection.uTCATmplID : collection.uTmplID) = tmplId;
    task.lstCollection.push_back(std::make_shared<const _stPMCollectionInfo>(std::move(collection)));
    return task;
}

} // namespace

// The order matters: keys need the resource types from the database, and resources can only be
// assigned to tasks that are already in m_tasks. Failing to read the upload servers is only
// logged, because devices without a record get their server again.
u32 CKSL8DevInfoMgmt::init() {
    if (const u32 code = m_database.init()) return code;
    if (setting("IS_MIMIC_PERSISTENT") != 1) {
        if (const u32 code = getAllTaskInfo())
            return failure(code, "Exiting CKSL8TaskMgmtInterface::::getAllTaskInfo(), No rows read");
        if (const u32 code = getAllTaskToResourceInfo())
            return failure(code, "Exiting CKSL8TaskMgmtInterface::::getAllTaskToResourceInfo(), No rows read");
        if (const u32 code = getAllUploadServers()) failure(code, "The devices will get their upload servers again");
        if (const u32 code = m_database.getAllHostNameMapping())
            return failure(code, "Exiting CKSL8TaskMgmtInterface::::getAllHostNameMapping(), No rows read");
    }
    return rc::Ok;
}

u32 CKSL8DevInfoMgmt::getAllTaskInfo() {
    u32 unknownGroup = rc::Ok;
    const u32 code =
        query("CKSL8DevInfoMgmtDAO::getAllTaskInfo__WrapSql", {},
              [&](u32 devId, u32 indiGrpId, u32 granularity, u32 tmplId, std::string taskIndex) {
                  stK8DevInfoKey key{devId, granularity, 0, tmplId, indiGrpId};
                  // The collection type isn't part of the row and is derived from the group. If
                  // that fails the task is left out, but the remaining rows are still read.
                  if (const u32 failed = m_database.getResTypeIDByIndiGroupID(indiGrpId, key.ulCollectionType))
                      unknownGroup = failed;
                  else
                      UpdtTaskInfo(key, taskIndex);
              },
              {.failed = {rc::QueryFailed, Say::Error, "fail in getAllTaskInfo__WrapSql."}});
    // rc::Failed for a group just drops its tasks and doesn't stop the start. Another code, such
    // as that of an unavailable database, is returned so that init() fails.
    return code != rc::Ok || unknownGroup == rc::Failed ? code : unknownGroup;
}

// Rebuilds which collections use which resources. Several tasks may hold a resource of the same
// collection, so rows in the collection's present task are added at once, and the others wait
// until all rows are read.
u32 CKSL8DevInfoMgmt::getAllTaskToResourceInfo() {
    struct Row {
        RowUser user;
        u32 devId;
        std::string taskIndex, own; // `own`: the task that the collection would get now
        K8Resource resource;
    };
    const auto add = [&](const Row& row) { m_users.add(row.user, row.devId, row.taskIndex, {row.resource}); };
    std::vector<Row> inOthers, suspended;

    using Group = std::tuple<u32, u32, u32, int, u32>; // collections of the same group get the same task
    Group last;
    std::string own;
    Tasks possible; // includes tasks that were created when the device or template had a different type
    u32 failed = rc::Ok;
    const u32 code =
        query("CKSL8DevInfoMgmtDAO::getAllTaskToResourceInfo__WrapSql",
              {{"procId", kBulkCollectorProcess}, {"procHandle", g_usProcHandle.load()}},
              [&](u32 devId, u32 indiGrpId, u32 period, int type, u32 tmplId, int mainType, std::string resId,
                  std::string taskIndex, int isSuspended) {
                  const auto collectionType = static_cast<EnCollectionType>(type);
                  // The keys are derived again only when the group differs from that of the
                  // previous row. Rows in another order would cost more lookups but give the same
                  // result.
                  if (const Group group{devId, indiGrpId, period, type, tmplId}; group != last) {
                      last = group;
                      possible.clear();
                      const stCollectionTask task = collectTaskOf(devId, indiGrpId, period, collectionType, tmplId);
                      stK8DevInfoKey key;
                      u32 found = keyOf(task, key);
                      own = getTaskIndex(key);
                      // If no key can be derived, `possible` stays empty and all rows of the group
                      // are dropped below. Only codes other than rc::Failed are reported to the
                      // caller.
                      if (found == rc::Ok) found = tasksOf(task, possible);
                      if (found != rc::Ok && found != rc::Failed) failed = found;
                  }
                  // Skips rows of tasks that this collection could not have or that aren't in
                  // m_tasks.
                  if (std::ranges::none_of(possible, [&](const auto& task) { return task.second == taskIndex; }))
                      return;
                  // This must be compared before the next line, which moves `taskIndex` into the
                  // row.
                  const bool isOwn = taskIndex == own;
                  Row row{{indiGrpId, period, collectionType}, devId, std::move(taskIndex), own, {mainType, resId}};
                  if (isSuspended != 0)
                      suspended.push_back(std::move(row));
                  else if (!isOwn)
                      inOthers.push_back(std::move(row));
                  else
                      add(row);
              },
              {.failed = {rc::QueryFailed, Say::Error, "fail in getAllTaskToResourceInfo__WrapSql."}});
    // The present task has priority whatever the order of the rows. If a collection has a resource
    // in both its present task and an earlier one, only the use in the present one is added.
    for (const Row& row : inOthers)
        if (!m_users.isUsedBy(row.user, row.devId, row.own, row.resource)) add(row);
    // Suspended rows come last, because they are checked against the uses of all active
    // collections.
    for (const Row& row : suspended) // the device could not delete the resource
        if (!m_users.missing(row.devId, row.taskIndex, {row.resource}).empty()) add(row);
    return code != rc::Ok ? code : failed;
}

u32 CKSL8DevInfoMgmt::getAllUploadServers() {
    std::map<u32, StUploadServer> told;
    const u32 code =
        CKSL8DBInterface::getUploadServers([&](u32 devId, std::string address) { told[devId] = {std::move(address)}; });
    const std::lock_guard lock(m_xftpLock);
    // The merge keeps records that are already there, which are newer than the rows. The rows
    // contain only an address, so such devices are sent their settings once more.
    m_uploadServers.merge(told);
    return code;
}

// Fills in what all keys have in common. For collections with thresholds the template is part of
// the key, so each threshold template has its own task; for plain data it stays 0.
u32 CKSL8DevInfoMgmt::beginKey(const stCollectionTask& task, stK8DevInfoKey& key) {
    key = {task.ulDevID, task.ulDevGranularity, 0, 0, task.ulIndiGroupID};
    if (task.enCollType != EnCollectionType::Data && !task.lstCollection.empty())
        key.ulTmplID = task.lstCollection.front()->uTCATmplID;
    return m_database.getResTypeIDByIndiGroupID(task.ulIndiGroupID, key.ulCollectionType);
}

// Completes the key for plain data, where the template field holds the task type instead of a
// template. An RMON template on a QLT5400 device gives QLT5400_TASK_RMON, and a device without
// task types gives 0.
u32 CKSL8DevInfoMgmt::keyOf(const stCollectionTask& task, stK8DevInfoKey& key) {
    if (const u32 code = beginKey(task, key)) return code;
    if (task.enCollType != EnCollectionType::Data || task.lstCollection.empty()) return rc::Ok;
    const DevicePtr device = findRecord(task.ulDevID);
    return device ? getQLT5400TaskType(device->usDevTypeID, task.lstCollection.front()->uTmplID, key.ulTmplID)
                  : u32{rc::Ok};
}

u32 CKSL8DevInfoMgmt::tasksOf(const stCollectionTask& task, Tasks& tasks) {
    stK8DevInfoKey key;
    if (const u32 code = beginKey(task, key)) return code;
    std::set<u32> templates{key.ulTmplID};
    // The task may have been created while the device or template had another type, so all three
    // possible values are tried. Only those found in m_tasks are returned, and finding none is
    // still rc::Ok.
    if (task.enCollType == EnCollectionType::Data) templates = {0, QLT5400_TASK_SDH, QLT5400_TASK_RMON};
    for (const u32 tmplId : templates) {
        key.ulTmplID = tmplId;
        if (std::string name = getTaskIndex(key); !name.empty()) tasks.emplace(key, std::move(name));
    }
    return rc::Ok;
}

// An empty string means that no task is known for the key. The name is returned as a copy, because
// another thread may change the map once the lock is released.
std::string CKSL8DevInfoMgmt::getTaskIndex(const stK8DevInfoKey& key) const {
    const std::shared_lock lock(m_lock);
    const auto found = m_tasks.find(key);
    return found != m_tasks.end() ? found->second : "";
}

void CKSL8DevInfoMgmt::UpdtTaskInfo(const stK8DevInfoKey& key, const std::string& taskIndex) {
    const std::lock_guard lock(m_lock);
    m_tasks.insert_or_assign(key, taskIndex);
}

void CKSL8DevInfoMgmt::remove(const stK8DevInfoKey& key) {
    const std::lock_guard lock(m_lock);
    m_tasks.erase(key);
}

// Names are cached by device type, so devices of the same type share one query. An unknown device
// is looked up as type 0, and if no name can be obtained the result is "".
std::string CKSL8DevInfoMgmt::getTDTNameByDevID(u32 devId) {
    const DevicePtr device = findRecord(devId);
    const u16 type = device ? device->usDevTypeID : u16{0};
    Cache<u16, std::string>::Ptr name;
    m_tdtNames.get(type, name, [&](std::string& found) {
        dao::CSqlSession session;
        return static_cast<u32>(CPMSCommonDBUtility::getTDTNameByDeviceTypeID(type, found, session));
    });
    return name ? *name : "";
}

} // namespace ksl8
