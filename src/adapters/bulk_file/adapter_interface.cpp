#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapters/bulk_file/task_adapter.h"
#include "loggers/pms_logger.h"

#include <algorithm>

namespace bulk_file {

AdapterInterface::AdapterInterface(const Family& family, CDevInfoMgmt& tasks, NormalTaskAdapter& adapter)
    : m_family(family),
      m_tasks(tasks),
      m_adapter(adapter) {}

template <class Work> u32 AdapterInterface::logged(const char* operation, const CollectTaskSet& tasks,
                                                   CollectionErrorSet& errors, const Work& work) const {
    const std::string name = "C" + std::string(m_family.name) + "AdapterInterface::" + operation;
    CPMSLogger::writeLog({EnLogLevel::Info}, "DEVICE_ADAPTOR Name:%s, lstColTask.size():%d ", name.c_str(),
                         static_cast<int>(tasks.size()));
    const u32 code = work();
    CPMSLogger::writeLog({EnLogLevel::Info}, "DEVICE_ADAPTOR Name:%s, setErrTasks.size():%d, ErrorCode:%d",
                         name.c_str(), static_cast<int>(errors.size()), code);
    return code;
}

u32 AdapterInterface::getTsakIndexMap(u32 devId, std::map<int, taskInfo>& rows) {
    return m_tasks.getTsakIndexMap(devId, rows);
}

u32 AdapterInterface::ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    return logged("ApplyConfigOnDevice", tasks, errors, [&] { return m_adapter.handleAddMOsRequest(tasks, errors); });
}

u32 AdapterInterface::DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    return logged("DeleteConfigOnDevice", tasks, errors, [&] { return m_adapter.handleDelMOsRequest(tasks, errors); });
}

u32 AdapterInterface::ModifyConfigOnDevice(const CollectTaskPtr& task, EnTaskChange change, const TaskChangeArgument&) {
    const bool hasOthers = change == EnTaskChange::AddIndicators || change == EnTaskChange::RemoveIndicators;
    if (!hasOthers || !m_family.changesRows) return rc::Ok;
    CollectionErrorSet none;
    return logged("ModifyConfigOnDevice", {task}, none, [&] { return m_adapter.handleModifyRequest(task); });
}

u32 AdapterInterface::updateCollectionStatus(bool active, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    LogProcess::Info(active ? "updateCollectionStatusTask : Task Resume Request Received"
                            : "updateCollectionStatusTask : Suspend Request Received");
    return logged("updateCollectionStatus", tasks, errors,
                  [&] { return m_adapter.handleSuspend_ResumeRqst(active, tasks, errors); });
}

// Reads the versions from the table, because an upgrade of a device changes them there. If a task has several rows, the
// version of one that has not been created again yet is used, if there is any.
u32 AdapterInterface::getDevTaskVersion(const CollectTaskSet& tasks,
                                        std::map<_StCollectTaskDetails, std::string>& versions) {
    if (tasks.empty()) return rc::Ok;
    const auto [first, last] = std::ranges::minmax(tasks, {}, &stCollectionTask::ulDevID);
    std::vector<StDeviceTask> stored;
    m_tasks.table().loadTasks(stored, first->ulDevID, last->ulDevID);
    std::map<stDevInfoKey, std::string> byRow;
    for (StDeviceTask& task : stored) byRow.emplace(task.key, std::move(task.strDevVersion));
    for (const CollectTaskPtr& task : m_adapter.byRows(tasks)) {
        const auto found = byRow.find(m_adapter.keyOf(*task));
        const std::string version = found != byRow.end() ? found->second : "";
        const auto [known, isNew] = versions.try_emplace(
            {task->ulDevID, task->ulIndiGroupID, static_cast<int>(task->ulGranularity), task->enCollType}, version);
        DevicePtr device;
        if (!isNew && !version.empty() && version != known->second &&
            CDeviceInfoMgr::getInstance()->getDeviceInfo(task->ulDevID, device) == rc::Ok &&
            (known->second.empty() || known->second == device->strDevDetailVersion))
            known->second = version;
    }
    return rc::Ok;
}

} // namespace bulk_file
