#pragma once

#include "adapters/ksl8/device_tasks.h"

namespace ksl8 {

// Converts collect tasks to statistics tasks on routers. Indicator groups that measure the same resources share a task:
// a new group only adds the missing resources, and a deleted one only removes those that no other group needs. Create
// an object for each request, whose tasks must all be for the same device.
class CKSL8RouterDeviceNormalTaskAdapter {
public:
    explicit CKSL8RouterDeviceNormalTaskAdapter(CKSL8DevInfoMgmt& tasks) : m_tasks(tasks) {}
    virtual ~CKSL8RouterDeviceNormalTaskAdapter() = default;

    virtual u32 handleAddMOsRequest(const CollectTaskSet&, CollectionErrorSet&); // also for resumed collections
    // If a device can't delete something, it remains recorded, and its collections are reported as errors. For
    // suspended collections the task is kept, even if it is empty.
    Result handleDelMOsRequest(const CollectTaskSet&, bool suspended, CollectionErrorSet&);
    CollectTaskSet findLostTasks(const CollectTaskSet&);
    // Finds out the devices' names for the resources, and changes the tasks to these names. False: some are still
    // missing.
    bool handleFillHostObjMap(const CollectTaskSet&);
    bool hasAllNames() const { return m_hasAllNames; } // its result in handleAddMOsRequest
    Result setFtpParameters(const stCollectionTask&, const _StxFtpConfigInfo&);

protected:
    virtual u32 handlePreCreateBulkTask(const K8Device&); // called once for each request; switches bulk statistics on
    // Called if an indicator group is new in the task, or if the device had lost the task. If it fails, the group's
    // resources are removed again.
    virtual u32 setThresholdForTCAInstance(const K8Device&, const std::string& /*taskIndex*/, const stCollectionTask&,
                                           EnThresholdChange) {
        return rc::Ok;
    }

    // Adds (kCreateAndGo) or deletes (kDestroy) resources in a task on the device. Returns those for which this
    // succeeded.
    CollectionList SetResourceInfoOnDevice(const K8Device&, const std::string& taskIndex, const CollectionList&,
                                           int rowStatus, FailedCollections&);
    // The same with a single row, which represents all resources of a device.
    CollectionList setAllResourceOnDevice(const K8Device&, const std::string& taskIndex, const CollectionList&,
                                          int rowStatus, FailedCollections&);

    CKSL8DevInfoMgmt& m_tasks;

private:
    bool m_hasAllNames = true;
    std::set<K8Resource> m_unknown; // resources whose names could not be queried
    bool m_isSilent = false;        // whether the device has stopped responding
    std::list<StResAttrPair> askForNames(u32 resTypeId, const std::string& tdtName, const std::list<StructResFilter>&);
    bool rename(std::vector<StHostName>);           // on the device; the parameter contains the old names
    int rename(const K8Device&, const StHostName&); // 0, or the device's result

    struct StSetup;
    void add(const K8Device&, const stCollectionTask&, FailedCollections&);
    bool createTask(const K8Device&, StSetup&);
    void writeResources(const K8Device&, StSetup&, FailedCollections&);
    // Calls one of the two functions above, depending on the group.
    CollectionList changeResources(const K8Device&, const StSetup&, const CollectionList&, int rowStatus,
                                   FailedCollections&);
    void restoreResources(const K8Device&, const StSetup&);  // the resources that are registered for the task
    void restoreThresholds(const K8Device&, const StSetup&); // for the other groups
    Result handleUpdtTaskInfo(const StSetup&);               // in the tables and in memory
    void RemoveErrorTaskInfo(const K8Device&, const StSetup&);
    void setUpload(const K8Device&, const stCollectionTask&);

    Result remove(const K8Device&, const stCollectionTask&, const stK8DevInfoKey&, const std::string& taskIndex,
                  bool suspended, CollectionErrorSet&);
    Result removeTask(const K8Device&, const stCollectionTask&, const stK8DevInfoKey&, const std::string& taskIndex);

    // Whether it measures all resources of a device, even if only some are requested.
    bool measuresAll(u32 indiGrpId) const {
        return m_tasks.database().isIPOAMIndiGrpEnableType1(indiGrpId) ||
               m_tasks.database().isIPOAMIndiGrpEnableType0(indiGrpId);
    }
};

// Microwave devices are set up in the same way, because the tables use the NE channel automatically.
using CKSL8KWBDeviceTaskAdapter = CKSL8RouterDeviceNormalTaskAdapter;

} // namespace ksl8
