#pragma once

#include "adapters/pw/device_tasks.h"

namespace pw {

// Prepares devices for collections: creates their tasks, and sets the PM mode, without which they measure nothing for
// the service. If this fails for a task, it is removed from the set, and its collections are reported as errors.
// Create an object for each request, whose tasks must all be for the same device.
class CPWDeviceNormalTaskAdapter {
public:
    explicit CPWDeviceNormalTaskAdapter(CPWDevInfoMgmt& tasks) : m_tasks(tasks) {}
    u32 handleAddMOsRequest(CollectTaskSet&, CollectionErrorSet&);
    u32 handleDeleteMOsRequest(CollectTaskSet&, CollectionErrorSet&);

private:
    u32 prepare(const stCollectionTask&, CollectionErrorSet&);
    u32 askIfEVPN(u32 indiGrpId, bool& answer);
    bool isInPMMode(u32 devId, bool isForEVPN);
    u32 enablePMMode(u32 devId);

    CPWDevInfoMgmt& m_tasks;
    std::map<u32, bool> m_groups; // cached for a request
    bool m_isModeRead = false;
    std::optional<bool> m_isInPMMode; // nullopt: the NE manager is unavailable
    bool m_isSilent = false;          // whether the device has stopped responding
};

} // namespace pw
