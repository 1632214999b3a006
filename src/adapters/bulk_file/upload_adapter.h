#pragma once

#include "adapters/bulk_file/CBulkFileReqCount.h"
#include "adapters/bulk_file/period_requests.h"
#include "adapters/bulk_file/task_adapter.h"
#include "adapters/bulk_file/uploaded_files.h"

namespace bulk_file {

// An adapter whose devices report their uploads.
class ZARVO_API UploadAdapter : public AdapterInterface {
public:
    struct Threads {
        int requests, uploadedFiles;
    };
    UploadAdapter(const Family&, CDevInfoMgmt&, NormalTaskAdapter&, Threads);

    u32 parseBulkFile(const CollectTaskSet&, CDataReportListener&, const std::string& trapInfo) override;

protected:
    CBulkFileReqCount m_uploads;
    CAsyncRequestProcessor m_requests;
    CDeviceResponseProcessor m_uploadedFiles;
};

} // namespace bulk_file
