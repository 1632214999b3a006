#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

namespace dlm {

// Four times a day: files that the devices uploaded more than eight hours ago leave the account's folder for an archive
// in bulk_tbd, of which the newest are kept.
class CDevcieOldFileDeleter {
public:
    CDevcieOldFileDeleter();
    void setFtpDirInfo(const std::string& directory, const std::string& user); // of the account; nothing happens before
    void handle_timeout(const refl::CDateTime& now);

private:
    std::mutex m_lock;
    std::string m_ftpDirectory, m_ftpUser;
    CTimerHandlerTask::Registration m_timer; // the last member: it calls what uses the others
};

long secondsToNextPass(const refl::CDateTime& now); // at 5, 11, 17 and 23 o'clock

// Deletes and renames single files that others hand in, deletions first.
struct StFileRequest {
    std::string file, newPath; // no new path: the file goes
};
class CDeviceFileDeleter final : private RequestWorkers<StFileRequest, 2> {
public:
    explicit CDeviceFileDeleter(int threads) { activate(threads); }
    ~CDeviceFileDeleter() override { stop(); }
    void addFileToDelete(const std::string& file) { addMsgToQueue({file, {}}, 0); }
    void addFileToRename(const std::string& file, const std::string& newPath) { addMsgToQueue({file, newPath}, 1); }

private:
    void processMsg(StFileRequest&) override;
};

} // namespace dlm
