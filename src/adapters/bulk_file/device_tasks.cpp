#include "adapters/bulk_file/device_tasks.h"

#include "pm_common/failure.h"

#include <limits>

namespace bulk_file {

CDevInfoMgmt::CDevInfoMgmt(std::unique_ptr<TaskTable> table) : m_table(std::move(table)) {}

template <class Map> auto CDevInfoMgmt::ofDevice(Map& tasks, u32 devId) {
    constexpr int lowest = std::numeric_limits<int>::min();
    const auto from = tasks.lower_bound({devId, 0, lowest, lowest, {lowest, lowest}});
    return std::pair(from,
                     std::find_if(from, tasks.end(), [&](const auto& task) { return task.first.ulDevID != devId; }));
}

u32 CDevInfoMgmt::init() {
    std::vector<StDeviceTask> tasks;
    if (const u32 code = m_table->load(tasks, m_users))
        return failure(code, "Exiting CDLMTaskMgmtInterface::::getAllTaskInfo(), No rows read");
    for (StDeviceTask& task : tasks) UpdtTaskInfo(std::make_shared<const StDeviceTask>(std::move(task)));
    return rc::Ok;
}

TaskPtr CDevInfoMgmt::find(const stDevInfoKey& key) const {
    const std::shared_lock lock(m_lock);
    const auto found = m_tasks.find(key);
    return found != m_tasks.end() ? found->second : nullptr;
}

std::vector<TaskPtr> CDevInfoMgmt::getAllTaskInfo() const {
    const std::shared_lock lock(m_lock);
    std::vector<TaskPtr> all;
    all.reserve(m_tasks.size());
    for (const auto& [key, task] : m_tasks) all.push_back(task);
    return all;
}

std::vector<TaskPtr> CDevInfoMgmt::tasksOf(u32 devId) const {
    const std::shared_lock lock(m_lock);
    std::vector<TaskPtr> tasks;
    for (auto [task, end] = ofDevice(m_tasks, devId); task != end; ++task) tasks.push_back(task->second);
    return tasks;
}

u32 CDevInfoMgmt::getTsakIndexMap(u32 devId, std::map<int, taskInfo>& rows) const {
    for (const TaskPtr& task : tasksOf(devId))
        if (task->iDevTaskIndex != 0)
            rows[task->iDevTaskIndex] = {task->strTaskName, task->strCurDir, m_users.groups(devId, task->strTaskName)};
    return rc::Ok;
}

void CDevInfoMgmt::UpdtTaskInfo(TaskPtr task) {
    const std::lock_guard lock(m_lock);
    const stDevInfoKey key = task->key;
    for (auto [other, end] = ofDevice(m_tasks, key.ulDevID); other != end; ++other) {
        if (task->iDevTaskIndex == 0 || other->second->iDevTaskIndex != task->iDevTaskIndex) continue;
        auto lost = std::make_shared<StDeviceTask>(*other->second); // its users are kept
        lost->iDevTaskIndex = 0;
        other->second = std::move(lost);
    }
    m_tasks[key] = std::move(task);
}

void CDevInfoMgmt::remove(const stDevInfoKey& key) {
    const std::lock_guard lock(m_lock);
    m_tasks.erase(key);
}

void CDevInfoMgmt::updateCurrDirInTaskIndexMap(u32 devId, int devTaskIndex, std::string directory) {
    const std::lock_guard lock(m_lock);
    for (auto [task, end] = ofDevice(m_tasks, devId); task != end; ++task) {
        if (task->second->iDevTaskIndex != devTaskIndex) continue;
        auto changed = std::make_shared<StDeviceTask>(*task->second);
        changed->strCurDir = std::move(directory);
        task->second = std::move(changed);
        return;
    }
}

} // namespace bulk_file
