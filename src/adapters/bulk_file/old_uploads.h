#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

namespace bulk_file {

// Four times a day: files that devices uploaded more than eight hours ago leave the account's folder for an archive in
// bulk_tbd, of which the newest are kept. All families of a process share one.
class ZARVO_API CDevcieOldFileDeleter {
public:
    static CDevcieOldFileDeleter& getInstance(); // runs from the first call on, for the collector's account
    CDevcieOldFileDeleter();

    void setFtpDirInfo(const std::string& directory, const std::string& user); // of the account; nothing happens before
    void handle_timeout(const refl::CDateTime& now);

private:
    std::string m_ftpDirectory, m_ftpUser;
    const CTimerHandlerTask::Registration m_timer; // the last member: it calls what uses the others
};

ZARVO_API long secondsToNextPass(const refl::CDateTime& now); // at 5, 11, 17 and 23 o'clock

} // namespace bulk_file
