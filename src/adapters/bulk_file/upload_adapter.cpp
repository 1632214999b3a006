#include "adapters/bulk_file/upload_adapter.h"

#include "adapters/bulk_file/nb_file_formats.h"
#include "adapters/bulk_file/settings.h"
#include "tracelog/tracelog.h"

namespace bulk_file {

UploadAdapter::UploadAdapter(const Family& family, CDevInfoMgmt& tasks, NormalTaskAdapter& adapter, Threads threads)
    : AdapterInterface(family, tasks, adapter),
      m_uploads(bulkFileSetting("MAX_FTP_SESSION")) {
    LogProcess::Warn("DLM Data Collection Will be Delayed By - " +
                     std::to_string(bulkFileSetting("PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS")) + " Seconds");
    m_requests.activate(threads.requests);
    m_uploadedFiles.activate(threads.uploadedFiles);
}

u32 UploadAdapter::parseBulkFile(const CollectTaskSet& tasks, CDataReportListener&, const std::string& trapInfo) {
    m_uploads.removeFileReq(trapInfo);
    EnNBFileType type = EnNBFileType::Dsl;
    if (!tasks.empty()) {
        const stCollectionTask& first = **tasks.begin();
        if (getNBFileTypeByIndicatorGrpId(first.ulIndiGroupID) == EnNBFileType::Eth)
            type = EnNBFileType::Eth;
        else if (first.ulGranularity == 360)
            type = EnNBFileType::Segment;
    }
    m_uploadedFiles.addMsgToQueueDlm({trapInfo, {tasks.begin(), tasks.end()}}, type);
    return rc::Ok;
}

} // namespace bulk_file
