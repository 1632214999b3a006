#pragma once

#include "adapters/bulk_file/mib_tables.h"

// Collections become tasks on devices. Collections of one device, period and types share a row, which the last one
// takes away.
namespace bulk_file {

class ZARVO_API NormalTaskAdapter : public CDeviceModifyTaskAdapter {
public:
    NormalTaskAdapter(const Family&, CDevInfoMgmt&);

    u32 handleAddMOsRequest(const CollectTaskSet&, CollectionErrorSet&);
    u32 handleDelMOsRequest(const CollectTaskSet&, CollectionErrorSet&);
    u32 handleModifyRequest(const CollectTaskPtr&); // its row is made anew where it counts other indicators
    u32 handleSuspend_ResumeRqst(bool active, const CollectTaskSet&, CollectionErrorSet&);
    u32 handleDelMOsRequestForExport(const CollectTaskSet&,
                                     CollectionErrorSet&) override; // the devices keep their tasks

    CollectTaskSet findLostTasks(const CollectTaskSet&) const;

    virtual stDevInfoKey keyOf(const stCollectionTask&) const; // its first collection tells the types
    // A task may have resources of several types: one for each row.
    std::vector<CollectTaskPtr> byRows(const CollectTaskSet&) const;

protected: // a family's own steps
    // A refused row may stand on the device already, from an attempt that was not finished: it is replaced.
    virtual u32 CreateTaskOnDevice(TaskMibTable&, StDeviceTask&);
    virtual u32 joined(TaskMibTable&, StDeviceTask&);                               // a further group on the row
    virtual bool isCounted(const StDeviceTask& row, const stCollectionTask&) const; // it needs nothing more
    std::string getTaskName(const stCollectionTask&) const; // of a new row: "D1001_G15_I7", or with types behind it
    virtual void created(const StDeviceTask&) {}            // its row was written
    virtual void deleting(const StDeviceTask&, const stCollectionTask&) {} // these have left its row

    std::vector<CollectTaskPtr> tasksInRow(const StDeviceTask& row,
                                           bool alsoExported = true) const; // whose collections have it

    // Rows that this adapter or the device's other one has made. A failure: that one could not be asked.
    u32 findKnownRows(const StDeviceInfo&, std::map<int, taskInfo>&) const;

    const Family& m_family;
    CDevInfoMgmt& m_tasks;

private:
    u32 create(const CollectTaskPtr&, CollectionErrorSet&, bool& isSilent); // its device, in this request
    struct CapItems {                                                       // of a row
        std::set<int> wanted, before; // with a task's present indicators, and as those who have the row know it
    };
    u32 modify(const CollectTaskPtr&);
    u32 findCapItems(const stCollectionTask&, const StDeviceTask* row, CapItems&) const; // null: a new row
    u32 writeRow(const CollectTaskPtr&, const DevicePtr&, StDeviceTask&, std::vector<std::string>& resources,
                 const CapItems&, bool exists);
    void keepOthers(TaskMibTable&, StDeviceTask&, const std::set<int>& capItems);
    u32 findOnDevice(StDeviceTask&, const DevicePtr&) const; // it has row 0 then when the device has lost its own
    bool isCountedOnDevice(const StDeviceTask& row, const DevicePtr&, const std::set<int>& capItems) const;
    u32 remove(const CollectTaskPtr&, bool alsoOnDevice);
    u32 takeAway(const StDeviceTask&, bool alsoOnDevice);
    u32 setStatus(const StDeviceTask&, bool active);
    bool isNeededByOthers(const StDeviceTask&, const std::set<structCollectionIndex>& own) const;
};

// What all families answer. A family derives from it what it does with files.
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
