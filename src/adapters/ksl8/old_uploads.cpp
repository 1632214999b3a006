#include "adapters/ksl8/old_uploads.h"

#include "adapters/ksl8/settings.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/daily_timer.h"
#include "pm_common/files.h"

#include <filesystem>
#include <sys/stat.h>

using refl::CDateTime;

namespace ksl8 {

// External systems need time to read a file.
static bool isNew(const std::filesystem::path& file, CDateTime now) {
    constexpr int anHour = 3600;
    struct stat status {};
    return ::lstat(file.c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
           std::abs(now.secs() - status.st_mtime) < anHour;
}

CDateTime getTimeToDelFolder(int days, const std::string& time, CDateTime now) {
    const int hour = std::atoi(time.substr(0, 2).c_str()), minute = std::atoi(time.substr(3, 2).c_str());
    const std::tm today = now.As_tm();
    if (std::pair(hour, minute) < std::pair(today.tm_hour, today.tm_min)) ++days;
    const std::tm day = daysBefore(now, -days).As_tm(); // calculated with calendar days
    return {day.tm_year + 1900, day.tm_mon + 1, day.tm_mday, hour, minute};
}

void OldUploads::delOldKSL8Directory(const CollectTaskSet& tasks) {
    if (tasks.empty()) return LogProcess::Warn("Empty collect task found in delOldKSL8Directory");
    const std::unique_lock lock(m_lock, std::try_to_lock);
    if (!lock) return;
    const CDateTime now = CollectClock::instance().now();
    if (m_time.empty()) {
        m_days = setting("TMPDIR_DEL_DAYS");
        m_time = CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", "TMPDIR_DEL_TIME", "01:00");
        if (m_time.size() != 5) m_time = "01:00";
    }
    m_next = std::min(m_next, getTimeToDelFolder(m_days, m_time, now)); // the clock may have been set back
    const std::string& uploads = (*tasks.begin())->oXFtpConfig.strBaseDir;
    if (m_next >= now || uploads.empty()) return;
    LogProcess::Warn("Timer comes for deleting backup folder of KSL8");
    // The devices' folders are kept, because devices upload into them.
    const OpenFolder backups(uploads, "Bulk_Stat/KSL");
    std::list<std::string> devices;
    if (backups) CPMSCommonFunctions::getDirectoryList(backups.path(), devices);
    std::error_code error;
    for (const std::string& device : devices)
        if (const OpenFolder folder(backups.path(), device); folder)
            for (const auto& file : std::filesystem::directory_iterator(folder.path(), error))
                if (!isNew(file.path(), now)) std::filesystem::remove_all(file.path(), error);
    m_next = getTimeToDelFolder(m_days, m_time, m_next);
}

} // namespace ksl8
