#pragma once

#include "adapters/pw/device_tasks.h"

namespace pw {

// Prepares devices for collections: their tasks, and the PM mode without which they measure nothing for the service.
// What fails leaves the set, with an error for each collection.
class CPWDeviceNormalTaskAdapter {
public:
    explicit CPWDeviceNormalTaskAdapter(CPWDevInfoMgmt& tasks) : m_tasks(tasks) {}
    u32 handleAddMOsRequest(CollectTaskSet&, CollectionErrorSet&);
    u32 handleDeleteMOsRequest(CollectTaskSet&, CollectionErrorSet&);

private:
    bool isEVPN(u32 indiGrpId);
    int pmModeOf(u32 devId, u32& code); // a failure counts as "off"
    u32 enablePMMode(u32 devId);
    u32 create(const stCollectionTask&, CollectionErrorSet&);

    CPWDevInfoMgmt& m_tasks;
    std::map<u32, bool> m_groups; // asked once for a request
    std::map<u32, int> m_modes;
};

} // namespace pw
