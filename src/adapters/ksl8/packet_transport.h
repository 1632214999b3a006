#pragma once

#include "adapters/ksl8/task_adapter.h"

namespace ksl8 {

// Packet-transport devices of the QLT5400 model. They check thresholds themselves.
class CKSL8PTNDeviceTaskAdapter final : public CKSL8RouterDeviceNormalTaskAdapter {
public:
    using CKSL8RouterDeviceNormalTaskAdapter::CKSL8RouterDeviceNormalTaskAdapter;

    // A template has changed. The task has the thresholds that are new, or gone, or have other values.
    Result handleChangeOIDRequest(const stCollectionTask&, EnThresholdChange);
    Result handleChangeTCARequest(const stCollectionTask&);
    // The length of custom period 1 or 2, which stands in the task, for what the device measures by itself.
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
