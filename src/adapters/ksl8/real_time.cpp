#include "adapters/ksl8/real_time.h"

#include "adapter_registry/mib_object.h"
#include "common/constants.h"
#include "pm_common/failure.h"
#include "pm_common/whole_number.h"

namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

namespace {

u32 getClientSessionID(const CollectTaskSet& tasks) { // 0: there is none
    for (const CollectTaskPtr& task : tasks)
        for (const CollectionPtr& collection : task->lstCollection)
            for (const _stExtAttr& attribute : collection->lstExtAttr)
                if (attribute.strKey == CLIENT_SESSION_ID) return wholeNumber<u32>(attribute.strValue).value_or(0);
    return 0;
}

} // namespace

u32 CKSL8RTPTaskAdapter::handleAddMOsRequest(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    if (tasks.empty()) return failure(rc::Failed, "CollectTask list received for creating task on device is empty");
    handleFillHostObjMap(tasks);
    const u32 devId = (*tasks.begin())->ulDevID, session = getClientSessionID(tasks);
    FailedCollections failed;
    const u32 code = withDevice(devId, [&](const K8Device& device) {
        for (const CollectTaskPtr& task : tasks) add(device, *task, session, failed);
        return u32{rc::Ok};
    });
    if (code != rc::Ok)
        for (const CollectTaskPtr& task : tasks) addFailed(failed, task->lstCollection);
    FillErrorCollecionToIndex(failed, errors);
    return rc::Ok;
}

void CKSL8RTPTaskAdapter::add(const K8Device& device, const stCollectionTask& task, u32 session,
                              FailedCollections& failed) {
    const stK8DevInfoKey key{
        .ulDevID = task.ulDevID, .ulGranularity = task.ulDevGranularity, .ulIndiGrpID = task.ulIndiGroupID};
    int result = kRefused;
    std::string taskIndex;
    if (session != 0 && getObjectTypeID(*device.record, task.ulIndiGroupID) != 0)
        taskIndex = m_tasks.CreateTaskOnDevice(device, key, 0, result, session);
    if (taskIndex.empty()) {
        failure(rc::Failed, "Failed to create task info on device: " + std::to_string(task.ulDevID));
        return addFailed(failed, task.lstCollection);
    }
    const CollectionList written = SetResourceInfoOnDevice(device, taskIndex, task.lstCollection, kCreateAndGo, failed);
    if (!written.empty()) return;
    failure(rc::Failed, "Failed to set resource info on device for list of collections");
    if (result == kStandsAlready) return; // it contains resources of the session's other groups
    if (const u32 code = m_tasks.deleteTaskInfoOnDevice(device, taskIndex))
        failure(code, "CKSL8RTPTaskAdapter::handleDelMOsRequest, Failed to delete task on Device");
}

void CKSL8RTPTaskAdapter::handleDeleteTask(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    FailedCollections failed;
    for (const CollectTaskPtr& task : tasks) {
        const u32 session = getClientSessionID({task});
        const u32 code = session == 0 ? u32{rc::Failed} : withDevice(task->ulDevID, [&](const K8Device& device) -> u32 {
            return m_tasks.deleteTaskInfoOnDevice(device, getTaskName({}, {}, session));
        });
        if (code == rc::Ok) continue;
        failure(code, "CKSL8RTPTaskAdapter::handleDelMOsRequest, Failed to delete task on Device");
        addFailed(failed, task->lstCollection);
    }
    FillErrorCollecionToIndex(failed, errors);
}

} // namespace ksl8
