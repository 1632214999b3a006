#pragma once

#include "adapters/ksl8/device_tasks.h"

namespace ksl8 {

// Collect tasks become statistics tasks on routers. Indicator groups that measure the same resources share one: a new
// group writes only the resources that are missing, and takes away only those that no other one needs. An object serves
// one request, whose tasks are all of one device.
class CKSL8RouterDeviceNormalTaskAdapter {
public:
    explicit CKSL8RouterDeviceNormalTaskAdapter(CKSL8DevInfoMgmt& tasks) : m_tasks(tasks) {}
    virtual ~CKSL8RouterDeviceNormalTaskAdapter() = default;

    virtual u32 handleAddMOsRequest(const CollectTaskSet&, CollectionErrorSet&); // new collections, and resumed ones
    // What a device does not remove stays recorded, and its collections are errors. With suspended collections it keeps
    // their task, which may be empty.
    Result handleDelMOsRequest(const CollectTaskSet&, bool suspended, CollectionErrorSet&);
    CollectTaskSet findLostTasks(const CollectTaskSet&);
    // Finds out what devices call the resources, and measures them by these names. False: not all of them yet.
    bool handleFillHostObjMap(const CollectTaskSet&);
    Result setFtpParameters(const stCollectionTask&, const _StxFtpConfigInfo&);

protected:
    virtual u32 handlePreCreateBulkTask(const K8Device&); // once a request: switches bulk statistics on
    // Called for an indicator group that is new on the task, or when the device had lost it. A failure takes its
    // resources away again.
    virtual u32 setThresholdForTCAInstance(const K8Device&, const std::string& /*taskIndex*/, const stCollectionTask&,
                                           EnThresholdChange) {
        return rc::Ok;
    }

    // Adds resources to a task on the device, or takes them away: kCreateAndGo or kDestroy. Gives those that are done.
    CollectionList SetResourceInfoOnDevice(const K8Device&, const std::string& taskIndex, const CollectionList&,
                                           int rowStatus, FailedCollections&);
    // The same by one row, which stands for all resources of a device.
    CollectionList setAllResourceOnDevice(const K8Device&, const std::string& taskIndex, const CollectionList&,
                                          int rowStatus, FailedCollections&);

    CKSL8DevInfoMgmt& m_tasks;

private:
    bool m_areNamesKnown = true; // else some could not be asked for
    bool m_isSilent = false;     // the device
    std::list<StResAttrPair> askForNames(u32 resTypeId, const std::string& tdtName, const std::list<StructResFilter>&);
    bool rename(std::vector<StHostName>);           // on the device; given are the old names
    int rename(const K8Device&, const StHostName&); // 0, or what the device said

    struct StSetup;
    void add(const K8Device&, const stCollectionTask&, FailedCollections&);
    int createTask(const K8Device&, StSetup&);
    void writeResources(const K8Device&, StSetup&, FailedCollections&);
    void restoreResources(const K8Device&, const StSetup&);  // those that the registry knows
    void restoreThresholds(const K8Device&, const StSetup&); // of the other groups
    Result handleUpdtTaskInfo(const StSetup&);               // in the tables and in memory
    void RemoveErrorTaskInfo(const K8Device&, const StSetup&);
    void setUpload(const K8Device&, const stCollectionTask&);

    Result remove(const K8Device&, const stCollectionTask&, const stK8DevInfoKey&, const std::string& taskIndex,
                  bool suspended, CollectionErrorSet&);
    Result removeTask(const K8Device&, const stCollectionTask&, const stK8DevInfoKey&, const std::string& taskIndex);

    bool measuresAll(u32 indiGrpId) const { // of a device's resources, whichever are asked for
        return m_tasks.database().isIPOAMIndiGrpEnableType1(indiGrpId) ||
               m_tasks.database().isIPOAMIndiGrpEnableType0(indiGrpId);
    }
};

// Microwave devices are set up in the same way: the tables find the NE channel by themselves.
using CKSL8KWBDeviceTaskAdapter = CKSL8RouterDeviceNormalTaskAdapter;

} // namespace ksl8
