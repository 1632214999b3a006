#pragma once

#include "adapters/ksl8/task_adapter.h"

namespace ksl8 {

// Real-time sessions of clients. Each has a task on the device until it ends. They are not stored.
class CKSL8RTPTaskAdapter final : public CKSL8RouterDeviceNormalTaskAdapter {
public:
    using CKSL8RouterDeviceNormalTaskAdapter::CKSL8RouterDeviceNormalTaskAdapter;

    u32 handleAddMOsRequest(const CollectTaskSet&, CollectionErrorSet&) override; // for a single session
    void handleDeleteTask(const CollectTaskSet&, CollectionErrorSet&);            // of one or more sessions

private:
    void add(const K8Device&, const stCollectionTask&, u32 session, FailedCollections&);
};

} // namespace ksl8
