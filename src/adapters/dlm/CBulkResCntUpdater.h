#pragma once

#include "adapters/bulk_file/device_tasks.h"
#include "pm_common/threads.h"

namespace dlm {

struct stBulkResCntInfo {
    u32 ulDevID = 0, ulIndicatorGrpId = 0, ulCount = 0;
};

// Not used yet, because nothing counts them. Stores how many resources of an indicator group a device measures.
class CBulkResCntUpdater : public RequestWorkers<stBulkResCntInfo> {
public:
    CBulkResCntUpdater() { activate(1); }
    ~CBulkResCntUpdater() override { stop(); }

private:
    void processMsg(stBulkResCntInfo&) override;
};

} // namespace dlm
