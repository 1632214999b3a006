#include "adapters/ksl8/history_files.h"

#include "adapters/ksl8/file_requests.h"
#include "adapters/ksl8/settings.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"

namespace ksl8 {

CKSLGetHisFile::CKSLGetHisFile(CKSL8DevInfoMgmt& registry, int threads)
    : m_registry(registry),
      m_connections(setting("MAX_FTP_CONN_COUNT")) {
    activate(threads);
}

void CKSLGetHisFile::processMsg(stBulkFileInfo& request) {
    if (!m_connections.acquireOne()) return;
    const std::shared_ptr<void> connection(nullptr, [this](void*) { m_connections.releaseOne(); });
    std::vector<CollectTaskPtr>& tasks = request.lstCollectTask;
    std::vector<bulk_statistics::StFile> files;
    if (const u32 code = getFilesFromDevice(m_registry, tasks, files))
        failure(code, "Failed to get Files  from device");
    for (std::size_t i = 0; i < files.size(); ++i)
        CPMSLogger::writeLog(
            {EnLogLevel::Info},
            "Collection Started for KSL Device DeviceID =%u, Granularity=%u, Indicatorgrp=%u, FileName = %s",
            tasks[i]->ulDevID, tasks[i]->ulDevGranularity, tasks[i]->ulIndiGroupID, files[i].name.c_str());
}

} // namespace ksl8
