#pragma once

#include "adapters/ksl8/task_adapter.h"

namespace ksl8 {

// Real-time sessions of clients: a task on the device for each, as long as the session lasts. They are not stored.
class CKSL8RTPTaskAdapter final : public CKSL8RouterDeviceNormalTaskAdapter {
public:
    using CKSL8RouterDeviceNormalTaskAdapter::CKSL8RouterDeviceNormalTaskAdapter;

    u32 handleAddMOsRequest(const CollectTaskSet&, CollectionErrorSet&) override; // of one session
    void handleDeleteTask(const CollectTaskSet&, CollectionErrorSet&);            // of any devices and sessions

private:
    void add(const K8Device&, const stCollectionTask&, u32 session, FailedCollections&);
};

} // namespace ksl8
