/*
 * Adds to the common upload adapter what DLM devices need: a start of the collection at a set
 * second of the hour, a separate count of segment uploads with its own limit, and an optional
 * deleter for XLIN archives.
 */
#pragma once

#include "adapters/bulk_file/upload_adapter.h"
#include "adapters/dlm/CDeviceFileDeleter.h"
#include "adapters/dlm/settings.h"
#include "adapters/dlm/xlin.h"

#include <optional>

namespace dlm {

struct CBulkFileReqCountForSeg : bulk_file::CBulkFileReqCount {
    CBulkFileReqCountForSeg() : CBulkFileReqCount(setting("MAX_FTP_SESSION_FOR_SEG")) {}
};

class CDLMAdapterInterface : public bulk_file::UploadAdapter {
public:
    CDLMAdapterInterface(const bulk_file::Family&, bulk_file::CDevInfoMgmt&, bulk_file::NormalTaskAdapter&);

    u32 getPerfData(const CollectTaskSet&, CDataReportListener&) override; // waits for the first minutes of the hour
    u32 parseBulkFile(const CollectTaskSet&, CDataReportListener&, const std::string& trapInfo) override;
    u32 DeleteForExport(const CollectTaskSet& tasks, CollectionErrorSet& errors) override {
        return m_adapter.handleDelMOsRequestForExport(tasks, errors);
    }

private:
    CBulkFileReqCountForSeg m_segmentUploads;
    CDeviceFileDeleter m_unwantedFiles; // not used yet: gets no files
    // Empty unless PMS_NB_XLIN_WHETHER_TO_DELETE_XLIN_TAR_FILE is non-zero at construction; a
    // later change of the setting doesn't create it.
    std::optional<CXLINTarDeleter> m_xlinArchives;
};

} // namespace dlm
