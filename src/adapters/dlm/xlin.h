#pragma once

#include "adapters/bulk_file/CBulkFileReqCount.h"
#include "adapters/dlm/settings.h"
#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

// XLIN uploads: up to nine zip files, which are packed unread into an archive for external systems. Only the deletion
// of archives is used: such files aren't requested from devices yet.
namespace dlm {

struct stXLINFileNameInfo {           // an upload
    std::string strTaskName, strTime; // the task that sends it; its folder below bulk_statistics/xlin
    std::string strArchiveTag;        // for the archive's name
    refl::CDateTime oDateTime;        // deadline
    std::string strDirPath;           // set when the first part has arrived
    std::vector<std::string> lstFileName;
    std::vector<std::uintmax_t> sizes; // at the last check
};

struct CBulkFileReqCountForXLIN : bulk_file::CBulkFileReqCount {
    CBulkFileReqCountForXLIN() : CBulkFileReqCount(setting("MAX_FTP_SESSION_FOR_XLIN")) {}
};

class CXLINCompressor final : public RequestWorkers<stXLINFileNameInfo> {
public:
    CXLINCompressor() { activate(5); }
    ~CXLINCompressor() override { stop(); }

private:
    void processMsg(stXLINFileNameInfo&) override;
};

// Waits until all parts of an upload have arrived, and passes it to the compressor.
class CXLINBulkFileScanner {
public:
    CXLINBulkFileScanner(CXLINCompressor&, CBulkFileReqCountForXLIN& sessions);
    void setFtpPath(const std::string& directory); // of the account
    void addRequest(stXLINFileNameInfo);
    void scanBulkFileDir(const refl::CDateTime& now);

private:
    bool isComplete(stXLINFileNameInfo&) const;

    CXLINCompressor& m_compressor;
    CBulkFileReqCountForXLIN& m_sessions;
    std::mutex m_lock;
    std::string m_ftpPath;
    std::map<std::string, stXLINFileNameInfo> m_requests; // by task and time
    CTimerHandlerTask::Registration m_timer;              // must be the last member, because it uses the others
};

// Both use the dates in names, and run once a day.
class CXLINOldDirDeleter { // deletes folders of uploads
public:
    CXLINOldDirDeleter();
    void setFtpPath(const std::string& directory);
    void handle_timeout(const refl::CDateTime& now);

private:
    std::mutex m_lock;
    std::string m_ftpPath;
    CTimerHandlerTask::Registration m_timer;
};
class CXLINTarDeleter { // deletes archives
public:
    CXLINTarDeleter();
    static void handle_timeout(const refl::CDateTime& now);

private:
    const CTimerHandlerTask::Registration m_timer;
};

} // namespace dlm
