#include "adapter_registry/mib_object.h"
#include "adapters/ksl8/device_access.h"
#include "adapters/ksl8/task_adapter.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "pm_common/failure.h"
#include "snmp/session.h"

#include <algorithm>
#include <set>

namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

Result CKSL8RouterDeviceNormalTaskAdapter::handleDelMOsRequest(const CollectTaskSet& tasks, bool suspended,
                                                               CollectionErrorSet& errors) {
    if (tasks.empty()) return rc::Ok;
    const u32 devId = (*tasks.begin())->ulDevID;
    bool isReached = false;
    const u32 code = withDevice(devId, [&](const K8Device& device) {
        if (const u32 code = handlePreCreateBulkTask(device)) {
            failure(code,
                    "CKSL8RouterDeviceNormalTaskAdapter::handleDelMOsRequest, Bulk functionality is not enabled on "
                    "device ulDevID = " +
                        std::to_string(devId));
            if (static_cast<int>(code) == snmp::Timeout) return u32{rc::DeviceTimeout};
        }
        isReached = true;
        u32 result = rc::Ok;
        for (const CollectTaskPtr& task : tasks) {
            CKSL8DevInfoMgmt::Tasks found;
            u32 code = m_tasks.tasksOf(*task, found);
            if (found.empty()) LogProcess::Warn("Task does not exists");
            for (const auto& [key, taskIndex] : found)
                if (const u32 failed = remove(device, *task, key, taskIndex, suspended, errors)) code = failed;
            if (code != rc::Ok) result = failure(code, "Failed to delete task on Device");
        }
        return result;
    });
    if (!isReached)
        for (const CollectTaskPtr& task : tasks) addErrors(task->lstCollection, code, errors);
    return code;
}

// Removes collections whose resource has the same name as another one in the task: they share its row on the device.
// This happens if the inventory replaces an object with a new one.
static void keepSharedRows(CollectionList& collections, CKSL8DevInfoMgmt& tasks, u32 devId, const std::string& task) {
    const auto nameOf = [&](const K8Resource& resource) {
        return tasks.database().getHostObjNameFromDB(resource.first, resource.second).value_or("");
    };
    std::set<K8Resource> deleted;
    for (const CollectionPtr& collection : collections) deleted.insert(resourceOf(*collection));
    if (std::ranges::all_of(deleted, [&](const K8Resource& resource) { return nameOf(resource).empty(); })) return;
    std::set<std::string> needed;
    for (const K8Resource& resource : tasks.users().resources(devId, task))
        if (!deleted.contains(resource)) needed.insert(nameOf(resource));
    needed.erase(""); // these use their ids
    collections.remove_if([&](const CollectionPtr& one) { return needed.contains(nameOf(resourceOf(*one))); });
}

// Changes the device first. The memory is updated immediately, even if the tables can't be changed. Otherwise a
// resource that is added again would not be written to the device.
Result CKSL8RouterDeviceNormalTaskAdapter::remove(const K8Device& device, const stCollectionTask& task,
                                                  const stK8DevInfoKey& key, const std::string& taskIndex,
                                                  bool suspended, CollectionErrorSet& errors) {
    ResourceUsers& users = m_tasks.users();
    CollectionList last; // collections whose resource is not used by others
    std::ranges::copy_if(task.lstCollection, std::back_inserter(last), [&](const CollectionPtr& collection) {
        return !users.usedOnlyBy(userOf(*collection), key.ulDevID, taskIndex, {resourceOf(*collection)}).empty();
    });
    // If the device's present type doesn't support the group, the rows can't be named. They are deleted with the task.
    if (getObjectTypeID(*device.record, task.ulIndiGroupID) == 0) last.clear();
    FailedCollections kept;
    if (!measuresAll(task.ulIndiGroupID)) {
        keepSharedRows(last, m_tasks, key.ulDevID, taskIndex);
        SetResourceInfoOnDevice(device, taskIndex, last, kDestroy, kept);
    } else if (users.resources(key.ulDevID, taskIndex).size() == last.size())
        setAllResourceOnDevice(device, taskIndex, last, kDestroy, kept);
    if (!kept.empty()) failure(rc::Failed, "deleteResourceInfoOnDevice Failed");
    for (const auto& [collection, result] : kept)
        errors.insert({collection->oCollectionIndex, result == snmp::Timeout ? rc::DeviceTimeout : rc::DeviceRefused});

    std::vector<std::string> unused; // includes those that an earlier request could not delete from the table
    for (const CollectionPtr& collection : task.lstCollection) {
        if (kept.contains(collection)) continue;
        users.remove(userOf(*collection), key.ulDevID, taskIndex, {resourceOf(*collection)});
        if (!users.missing(key.ulDevID, taskIndex, {resourceOf(*collection)}).empty())
            unused.push_back(collection->oPMRes.strResID);
    }
    const std::set<u32> groups = users.groups(key.ulDevID, taskIndex);
    for (const auto& [collection, result] : kept)
        if (result == snmp::Timeout) { // the device may have deleted it, so the next period writes it again
            users.doubt(key.ulDevID, taskIndex, resourceOf(*collection));
            unused.push_back(collection->oPMRes.strResID);
        }
    if (const u32 code = CKSL8DBInterface::deleteFromResourceTable(key.ulDevID, taskIndex, unused)) return code;
    if (groups.empty() && !suspended) return removeTask(device, task, key, taskIndex);
    if (!groups.contains(task.ulIndiGroupID)) // otherwise they would apply to the resources of the other groups
        setThresholdForTCAInstance(device, taskIndex, task, EnThresholdChange::Delete);
    return rc::Ok;
}

Result CKSL8RouterDeviceNormalTaskAdapter::removeTask(const K8Device& device, const stCollectionTask& task,
                                                      const stK8DevInfoKey& key, const std::string& taskIndex) {
    if (m_tasks.deleteTaskInfoOnDevice(device, taskIndex) != rc::Ok) return rc::Ok; // the task remains recorded
    if (CKSL8DBInterface::isLastTaskOnDevice(key.ulDevID))
        if (const u32 code = m_tasks.handleXftpParaOnDevice(device, task.oXFtpConfig, EnXftpOperation::Remove))
            LogProcess::Warn("The device keeps its upload server: " + std::to_string(code));
    if (const u32 code = CKSL8DBInterface::deleteTaskInfo(key.ulDevID, taskIndex)) return code;
    m_tasks.remove(key);
    return rc::Ok;
}

Result CKSL8RouterDeviceNormalTaskAdapter::setFtpParameters(const stCollectionTask& task,
                                                            const _StxFtpConfigInfo& settings) {
    return withDevice(task.ulDevID, [&](const K8Device& device) -> u32 {
        return m_tasks.handleXftpParaOnDevice(device, settings, EnXftpOperation::Update);
    });
}

} // namespace ksl8
