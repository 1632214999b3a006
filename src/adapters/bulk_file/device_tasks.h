#pragma once

#include "adapter_registry/adapter_interface.h"
#include "adapter_registry/row_users.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <shared_mutex>

// The tasks that an adapter has created on its devices, and how they are stored.
namespace bulk_file {

struct StRowTypes { // main and sub type of the resources that a row measures; main type -1: any
    int mainType = -1, subType = -1;
    auto operator<=>(const StRowTypes&) const = default;
};
struct stDevInfoKey {
    u32 ulDevID = 0, ulGranularity = 0;
    int nType = -1, nSubType = 0; // resource type; if unknown, -1 and the indicator group
    StRowTypes row;
    auto operator<=>(const stDevInfoKey&) const = default;
};
struct StDeviceTask {
    stDevInfoKey key;
    int iDevTaskIndex = 0, iIndicatorGrpId = 0; // row on the device, or 0; the group for which it was created
    int iTaskStatus = 1;                        // 0: suspended
    std::string strTaskName, strDevVersion, strCurDir;
    refl::CDateTime dtTaskTime = refl::CDateTime::Null(); // when missed files begin
    int iLostRow = 0;                                     // its row before the device lost it
};
using TaskPtr = std::shared_ptr<const StDeviceTask>;
using ResourceUsers = RowUsers<std::string>; // by resource id

struct TaskTable {
    virtual ~TaskTable() = default;
    virtual u32 load(std::vector<StDeviceTask>&, ResourceUsers&) = 0;
    virtual u32 loadTasks(std::vector<StDeviceTask>&, u32 /*firstDevice*/, u32 /*lastDevice*/) { return rc::Ok; }
    // Called when a device has assigned a row to the task. `resources` are new in it; those that were already stored
    // remain in the list.
    virtual u32 UpdtTaskInfoInDB(const StDeviceTask&, std::vector<std::string>& resources) = 0;
    // For tables with a row for each resource.
    virtual u32 addResources(const StDeviceTask&, std::vector<std::string>&) { return rc::Ok; }
    virtual u32 deleteResIDFromDBByDevID(const StDeviceTask&, const std::vector<std::string>&) { return rc::Ok; }
    virtual u32 deleteTaskInfo(const StDeviceTask&) = 0;
    virtual u32 updateTaskMonitoringStatus(const std::vector<std::string>&, bool /*active*/) { return rc::Ok; }
};

// PMS_BULK_DEV_TASK, with the rows of one adapter.
class ZARVO_API BulkTaskTable : public TaskTable {
public:
    explicit BulkTaskTable(std::string_view adapter) : m_adapter(adapter) {}
    u32 load(std::vector<StDeviceTask>&, ResourceUsers&) override;
    u32 loadTasks(std::vector<StDeviceTask>&, u32 firstDevice, u32 lastDevice) override;
    // Called when a device has assigned the row to this task. Other tasks stored with this row are deleted, and the PM
    // server deletes their collections.
    u32 UpdtTaskInfoInDB(const StDeviceTask&, std::vector<std::string>& resources) override;
    u32 deleteTaskInfo(const StDeviceTask&) override;
    u32 updateTaskMonitoringStatus(const std::vector<std::string>& names, bool active) override;

private:
    const std::string m_adapter;
};

class ZARVO_API CDevInfoMgmt {
public:
    explicit CDevInfoMgmt(std::unique_ptr<TaskTable>);
    u32 init();                              // reads the table; repeated after a failure
    TaskPtr find(const stDevInfoKey&) const; // null: none
    std::vector<TaskPtr> getAllTaskInfo() const;
    std::vector<TaskPtr> tasksOf(u32 devId) const;
    u32 getTsakIndexMap(u32 devId, std::map<int, taskInfo>&) const; // the same tasks by row
    void UpdtTaskInfo(TaskPtr); // replaces the task with the same key. If another task has the same row, it loses it
    void remove(const stDevInfoKey&);
    void updateCurrDirInTaskIndexMap(u32 devId, int devTaskIndex, std::string directory);
    ResourceUsers& users() { return m_users; }
    TaskTable& table() { return *m_table; }

private:
    using Tasks = std::map<stDevInfoKey, TaskPtr>;
    template <class Map> static auto ofDevice(Map&, u32 devId); // begin and end

    const std::unique_ptr<TaskTable> m_table;
    ResourceUsers m_users;
    mutable std::shared_mutex m_lock;
    Tasks m_tasks;
};

} // namespace bulk_file
