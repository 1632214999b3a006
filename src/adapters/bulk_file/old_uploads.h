#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

namespace bulk_file {

// Runs four times a day. Files that devices uploaded more than eight hours ago are moved from the account's folder to
// an archive in bulk_tbd. The latest archives are kept. All families of a process share one object.
class ZARVO_API CDevcieOldFileDeleter {
public:
    static CDevcieOldFileDeleter& getInstance(); // starts on the first call, for the collector's account
    CDevcieOldFileDeleter();

    // Of the account; required before anything happens.
    void setFtpDirInfo(const std::string& directory, const std::string& user);
    void handle_timeout(const refl::CDateTime& now);

private:
    std::string m_ftpDirectory, m_ftpUser;
    const CTimerHandlerTask::Registration m_timer; // must be the last member, because it uses the others
};

ZARVO_API long secondsToNextPass(const refl::CDateTime& now); // at 5, 11, 17 and 23 o'clock

} // namespace bulk_file
