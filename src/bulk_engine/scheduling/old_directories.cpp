/*
 * Deletes outdated folders on two independent timers, one for KSL8 backups with a configured time
 * of day and one for Y1731 data with an hourly rhythm. Both methods have to be called again and
 * again: the first call just sets the next time, and a later call deletes once that time has
 * passed and then moves it on. The next times are kept in memory, so a restart begins with such a
 * first call again.
 */
#include "bulk_engine/scheduling/CCommonFunctions.h"
#include "bulk_engine/settings.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/daily_timer.h"
#include "pm_common/files.h"
#include "pm_common/old_entries.h"
#include "zarvo_sdk/server_paths.h"

#include <filesystem>

using refl::CDateTime;
using namespace std::chrono_literals;

namespace {

// Folders whose name begins with an earlier time than the limit get day 0, and everything else,
// files included, gets kNoDay. Comparing text works because the times have a fixed width: "0945"
// sorts before "1030".
void deleteOlder(const std::string& dir, const std::string& limit, CDateTime now) { // folders named by their time
    const auto dayOf = [&](const std::filesystem::path& path) {
        return std::filesystem::is_directory(path) && path.filename().native().substr(0, limit.size()) < limit ? 0
                                                                                                               : kNoDay;
    };
    deleteOldEntries(dir, 0, dayOf, now);
}

// None: the installation has no shared directory. While the configured one can't be written, files lie in the usual
// one.
std::vector<std::string> y1731Directories() {
    constexpr const char* marker = "Y1731_DEFAULT_DIR";
    const std::string set = CPMSCommonFunctions::getKwtsConfigValueFromDB(kEngineSection, "PW_FTPDATA_TMP_DIR", marker);
    const std::string share = ns_zarvosdk_wrap::GetEnvValue("_APP_SHARE_DIR");
    if (share.empty()) {
        LogProcess::Warn("failed to get the _APP_SHARE_DIR");
        return {};
    }
    std::vector<std::string> directories{share + "/common/vivarevevadu/ftpdata/Y1731"};
    // The marker was passed as the default value, so getting it back means that nothing is
    // configured.
    if (set == marker || set.empty()) return directories;
    if (!CPMSCommonFunctions::isSpecialCharacterPresent(set))
        directories.push_back(set + "/Y1731");
    else
        LogProcess::Error(rc::DirectoryFailed,
                          "DirPath contains special character : " + set + " , switching to default dir");
    return directories;
}

} // namespace

// Expects the time as HH:MM. If it has already passed today, one more day is added: with 1 day and
// 01:00, a call on the 10th at 14:00 gives the 12th at 01:00. The current minute doesn't count as
// passed.
CDateTime getTimeToDelFolder(int days, const std::string& time, CDateTime now) {
    const int hour = std::atoi(time.substr(0, 2).c_str()), minute = std::atoi(time.substr(3, 2).c_str());
    const std::tm today = now.As_tm();
    if (std::pair(hour, minute) < std::pair(today.tm_hour, today.tm_min)) ++days;
    const std::tm day = daysBefore(now, -days).As_tm(); // by the calendar
    return {day.tm_year + 1900, day.tm_mon + 1, day.tm_mday, hour, minute};
}

void CCommonFunctions::delOldKSL8Directory(const CollectTaskSet& tasks) {
    if (tasks.empty()) return LogProcess::Warn("Empty collect task found in delOldKSL8Directory");
    const CDateTime now = CollectClock::instance().now();
    if (!m_nextKSL8Deletion) {
        // The settings are read on the first call and kept, so later changes don't affect this
        // object.
        m_timeOfDeletion = CPMSCommonFunctions::getKwtsConfigValueFromDB(kEngineSection, "TMPDIR_DEL_TIME", "01:00");
        // getTimeToDelFolder takes the hour at position 0 and the minute at position 3, and substr
        // would throw on a text shorter than that.
        if (m_timeOfDeletion.size() != 5) m_timeOfDeletion = "01:00";
        m_daysToDeletion = engineSetting("TMPDIR_DEL_DAYS");
        m_nextKSL8Deletion = getTimeToDelFolder(m_daysToDeletion, m_timeOfDeletion, now);
        return;
    }
    m_nextKSL8Deletion = // the clock may have been set back
        std::min(*m_nextKSL8Deletion, getTimeToDelFolder(m_daysToDeletion, m_timeOfDeletion, now));
    const std::string& uploads = (*tasks.begin())->oXFtpConfig.strBaseDir;
    // Without an upload directory, the time isn't moved on, so a later call that knows the
    // directory still deletes.
    if (*m_nextKSL8Deletion >= now || uploads.empty()) return;
    LogProcess::Warn("Timer comes for deleting backup folder of KSL8");
    // The devices' folders stay: they upload into them.
    const std::string backups = CPMSCommonFunctions::folderBelow(uploads, "Bulk_Stat/KSL");
    std::list<std::string> devices; // without links, which could lead anywhere
    CPMSCommonFunctions::getDirectoryList(backups, devices);
    // With an error code, a folder that can't be opened yields an empty loop and a failed removal
    // doesn't throw, so the other devices' backups are still handled.
    std::error_code error;
    for (const std::string& device : devices)
        for (const auto& file : std::filesystem::directory_iterator(backups + '/' + device, error))
            std::filesystem::remove_all(file.path(), error);
    // Counts from the time that was due, not from now, so a late call doesn't shift the rhythm: at
    // exactly 01:00 no extra day is added.
    m_nextKSL8Deletion = getTimeToDelFolder(m_daysToDeletion, m_timeOfDeletion, *m_nextKSL8Deletion);
}

void CCommonFunctions::delOldY1731Directory() {
    const CDateTime now = CollectClock::instance().now();
    const std::tm fields = now.As_tm();
    // The next full hour: 14:20:35 becomes 15:00:00.
    const CDateTime nextHour = CDateTime(now.secs() - fields.tm_min * 60 - fields.tm_sec, 0) + 1h;
    if (!m_nextY1731Deletion || *m_nextY1731Deletion > nextHour) { // the clock was set back
        m_nextY1731Deletion = nextHour;
        return;
    }
    if (*m_nextY1731Deletion >= now) return;
    LogProcess::Warn("Timer comes for deleting old folders for Y1731");
    // The last three hours are kept, even across midnight. At 01:01 the limit is 22:01 of the
    // previous day: folders of earlier days go, and within the previous day's folder those named
    // before 2201.
    const CDateTime oldest = now - 3h;
    const std::string day = oldest.AsString("%Y%m%d");
    for (const std::string& days : y1731Directories()) {
        deleteOlder(days, day, now);
        deleteOlder(days + '/' + day, oldest.AsString("%H%M"), now);
    }
    *m_nextY1731Deletion += 1h;
}
