#pragma once

#include "adapters/bulk_file/uploaded_files.h"
#include "adapters/y1731ext/family.h"
#include "adapters/y1731ext/upload_requests.h"

namespace y1731ext {

struct StBulkTrapInfo { // a device's notification about an upload
    std::string strFileName, strFtpClientFile;
    int nFtpIndex = -1, nFtpStatus = 6, nTrapType = 1;
    refl::CDateTime oCurrTime;
};
// Parses "<file>@FTPINDEX1@FTPCLIENTFILE…@FTPSTATUS2@TRAPTYPE1@CURRTIME…@". rc::Failed: the text is incomplete.
u32 getTrapInfoFrmFileName(const std::string& trapInfo, StBulkTrapInfo&);

class CY1731ExtBulkAdapterInterface : public bulk_file::AdapterInterface {
public:
    CY1731ExtBulkAdapterInterface(const bulk_file::Family&, CY1731ExtBulkInfo&, bulk_file::NormalTaskAdapter&);

    u32 ApplyConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 DeleteConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 getPerfData(const CollectTaskSet&, CDataReportListener&) override;
    u32 parseBulkFile(const CollectTaskSet&, CDataReportListener&, const std::string& trapInfo) override;

    // Devices continue to measure, whatever the status is.
    u32 ModifyConfigOnDevice(const CollectTaskPtr&, EnTaskChange, const TaskChangeArgument&) override { return rc::Ok; }
    u32 updateCollectionStatus(bool, const CollectTaskSet&, CollectionErrorSet&) override { return rc::Ok; }
    u32 getDevTaskVersion(const CollectTaskSet&, std::map<_StCollectTaskDetails, std::string>&) override {
        return rc::Failed;
    }

private:
    CY1731ExtHisFileReqProcessor m_requests;
    bulk_file::CDeviceResponseProcessor m_responses;
};

} // namespace y1731ext
