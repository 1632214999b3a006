#pragma once

#include "adapters/bulk_file/mib_tables.h"

// Turns collections into tasks on devices. Collections of the same device, period and types share a row, and the last
// one deletes it. All tasks in a call must be for the same device.
namespace bulk_file {

class ZARVO_API NormalTaskAdapter : public CDeviceModifyTaskAdapter {
public:
    NormalTaskAdapter(const Family&, CDevInfoMgmt&);

    u32 handleAddMOsRequest(const CollectTaskSet&, CollectionErrorSet&);
    u32 handleDelMOsRequest(const CollectTaskSet&, CollectionErrorSet&);
    u32 handleModifyRequest(const CollectTaskPtr&); // recreates its row if it measures other indicators
    u32 handleSuspend_ResumeRqst(bool active, const CollectTaskSet&, CollectionErrorSet&);
    u32 handleDelMOsRequestForExport(const CollectTaskSet&,
                                     CollectionErrorSet&) override; // the tasks on the devices are kept

    CollectTaskSet findLostTasks(const CollectTaskSet&) const;

    virtual stDevInfoKey keyOf(const stCollectionTask&) const; // uses the types of its first collection
    // Splits tasks that have resources of several types: one for each row.
    std::vector<CollectTaskPtr> byRows(const CollectTaskSet&) const;

protected: // may be overridden by families
    // If a row is rejected, it may already exist from an earlier incomplete attempt. In this case it is replaced.
    virtual u32 CreateTaskOnDevice(TaskMibTable&, StDeviceTask&);
    virtual u32 joined(TaskMibTable&, StDeviceTask&); // another group uses the row
    // Whether nothing needs to be changed.
    virtual bool isCounted(const StDeviceTask& row, const stCollectionTask&) const;
    std::string getTaskName(const stCollectionTask&) const; // for a new row: "D1001_G15_I7", or with types at the end
    virtual void created(const StDeviceTask&) {}            // after its row was written
    virtual void deleting(const StDeviceTask&, const stCollectionTask&) {} // after these have left its row

    std::vector<CollectTaskPtr> tasksInRow(const StDeviceTask& row,
                                           bool alsoExported = true) const; // those whose collections use it

    // Finds the rows that were created by this adapter or the device's other adapter. Fails if that one can't be
    // queried.
    u32 findKnownRows(const StDeviceInfo&, std::map<int, taskInfo>&) const;

    const Family& m_family;
    CDevInfoMgmt& m_tasks;

private:
    // Returns the last failure.
    template <class Work> u32 forEachRow(const CollectTaskSet&, const Work&) const;
    u32 create(const CollectTaskPtr&, CollectionErrorSet&, bool& isSilent); // the device, in this request
    struct CapItems {                                                       // for a row
        std::set<int> wanted, before; // for the task's current indicators, and for those that its collections know
    };
    void forgetFormerRow(const stCollectionTask&, bool& isSilent);
    u32 removeFormerTasks(const DevicePtr&);
    u32 modify(const CollectTaskPtr&);
    u32 findCapItems(const stCollectionTask&, const StDeviceTask* row, CapItems&) const; // null: a new row
    u32 writeForAll(const CollectTaskPtr&, const DevicePtr&, const StDeviceTask* existing, StDeviceTask&,
                    std::vector<std::string>& resources);
    u32 writeRow(const CollectTaskPtr&, const DevicePtr&, StDeviceTask&, std::vector<std::string>& resources,
                 const CapItems&, bool exists);
    void keepOthers(TaskMibTable&, StDeviceTask&, const std::set<int>& capItems);
    u32 findOnDevice(StDeviceTask&, const DevicePtr&) const; // sets row 0 if the device has lost it
    bool isCountedOnDevice(const StDeviceTask& row, const DevicePtr&, const std::set<int>& capItems) const;
    u32 remove(const CollectTaskPtr&, bool alsoOnDevice);
    u32 takeAway(const StDeviceTask&, bool alsoOnDevice);
    u32 setStatus(const StDeviceTask&, bool active);
    bool isNeededByOthers(const StDeviceTask&, const std::set<structCollectionIndex>& own) const;
};

// The calls that all families handle alike. Each family derives a class from this, for its handling of files.
class ZARVO_API AdapterInterface : public CDeviceAdaptorInterface {
public:
    AdapterInterface(const Family&, CDevInfoMgmt&, NormalTaskAdapter&);

    u32 getTsakIndexMap(u32 devId, std::map<int, taskInfo>&) override;
    u32 ApplyConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 DeleteConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 ModifyConfigOnDevice(const CollectTaskPtr&, EnTaskChange, const TaskChangeArgument&) override;
    u32 updateCollectionStatus(bool active, const CollectTaskSet&, CollectionErrorSet&) override;
    u32 getDevTaskVersion(const CollectTaskSet&, std::map<_StCollectTaskDetails, std::string>&) override;
    CollectTaskSet findLostTasks(const CollectTaskSet& tasks) override { return m_adapter.findLostTasks(tasks); }

private:
    template <class Work>
    u32 logged(const char* operation, const CollectTaskSet&, CollectionErrorSet&, const Work&) const;

    const Family& m_family;
    CDevInfoMgmt& m_tasks;

protected:
    NormalTaskAdapter& m_adapter;
};

} // namespace bulk_file
