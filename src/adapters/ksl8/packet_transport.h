#pragma once

#include "adapters/ksl8/task_adapter.h"

namespace ksl8 {

// Packet-transport devices of the QLT5400 model. They check thresholds themselves.
class CKSL8PTNDeviceTaskAdapter final : public CKSL8RouterDeviceNormalTaskAdapter {
public:
    using CKSL8RouterDeviceNormalTaskAdapter::CKSL8RouterDeviceNormalTaskAdapter;

    // For changed templates. The task contains the thresholds that were added, deleted or changed.
    Result handleChangeOIDRequest(const stCollectionTask&, EnThresholdChange);
    Result handleChangeTCARequest(const stCollectionTask&);
    // Sets the length of custom period 1 or 2 for the device's own measurements. The task contains the length.
    Result handleModifyCustPeriodOnDefTask(const stCollectionTask&, u32 periodId);

private:
    u32 handlePreCreateBulkTask(const K8Device&) override { return rc::Ok; } // statistics are always on
    u32 setThresholdForTCAInstance(const K8Device&, const std::string& taskIndex, const stCollectionTask&,
                                   EnThresholdChange) override;
    u32 setThresholdInfoOnDevice(const K8Device&, const std::string& taskIndex, const stCollectionTask&,
                                 EnThresholdChange);
    u32 changeThresholds(const stCollectionTask&, EnThresholdChange);
};

} // namespace ksl8
