#pragma once

#include "adapters/ksl8/device_tasks.h"
#include "pm_common/threads.h"

namespace ksl8 {

struct stBulkFileInfo {
    std::vector<CollectTaskPtr> lstCollectTask; // of one device
};

// Makes devices upload the latest files of their tasks, up to MAX_FTP_CONN_COUNT devices at the same time.
class CKSLGetHisFile final : public RequestWorkers<stBulkFileInfo> {
public:
    CKSLGetHisFile(CKSL8DevInfoMgmt&, int threads);
    ~CKSLGetHisFile() override { stop(); }

private:
    void processMsg(stBulkFileInfo&) override;

    CKSL8DevInfoMgmt& m_registry;
    CReqSemaphore m_connections;
};

} // namespace ksl8
