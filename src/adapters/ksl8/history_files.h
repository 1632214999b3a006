#pragma once

#include "adapters/ksl8/device_tasks.h"
#include "pm_common/threads.h"

namespace ksl8 {

struct stBulkFileInfo {
    std::vector<CollectTaskPtr> lstCollectTask; // of one device
};

// Has devices deliver the newest files of their tasks. No more than MAX_FTP_CONN_COUNT devices do so at once.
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
