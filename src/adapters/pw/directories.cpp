// Folders for fetched files: <base>/Y1731/<date>/<time>. Only this process can access them.
#include "adapters/pw/adapter.h"
#include "common/result_codes.h"
#include "pm_common/clock.h"
#include "pm_common/files.h"
#include "pm_common/old_entries.h"
#include "pm_common/settings.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <filesystem>

using namespace std::chrono_literals;

namespace pw {

namespace {

// False: it can't be created.
bool makeForUs(const std::filesystem::path& base, const std::filesystem::path& cycle) {
    // The whole path is created in one call, and the loop below then sets the permissions. If they
    // can't be set, the folder is still used, with a warning.
    if (CPMSCommonFunctions::createDir(base / cycle) != 0) return false;
    std::filesystem::path path = base;
    // The path grows by one name per step: <base>/Y1731, then its <date>, then its <time>. The
    // base keeps its permissions, because it may be shared. On the three folders, the owner's
    // permissions replace the existing ones, so that group and others have none.
    for (const auto& part : cycle) {
        path /= part;
        std::error_code error;
        std::filesystem::permissions(path, std::filesystem::perms::owner_all, error);
        if (error) LogProcess::Warn("Failed to give permissions to folder:" + path.string());
    }
    return true;
}

// Returns the configured directory, and the default one in case the first isn't writable. Empty: the installation has
// no shared directory.
std::vector<std::string> baseDirectories() {
    constexpr const char* none = "Y1731_DEFAULT_DIR";
    const std::string share = ns_zarvosdk_wrap::GetEnvValue("_APP_SHARE_DIR");
    if (share.empty()) {
        LogProcess::Warn("failed to get the _APP_SHARE_DIR");
        return {};
    }
    const std::string usual = share + "/common/vivarevevadu/ftpdata";
    // The name in none is the fallback value, so getting it back means that nothing is configured.
    const std::string set =
        CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", "PW_FTPDATA_TMP_DIR", none);
    if (set == none || set.empty()) return {usual};
    if (!CPMSCommonFunctions::isSpecialCharacterPresent(set)) return {set, usual};
    LogProcess::Error(rc::DirectoryFailed, "DirPath is containing the special character : " + set +
                                               " so we are generating file into default Location.");
    return {usual};
}

// The folders' names are their times.
void deleteOlder(const std::string& dir, const std::string& limit, refl::CDateTime now) {
    // Names are compared as text, which is also their order in time, because dates and times have
    // fixed numbers of digits.
    const auto dayOf = [&](const std::filesystem::path& path) {
        return std::filesystem::is_directory(path) && path.filename().native().substr(0, limit.size()) < limit ? 0
                                                                                                               : kNoDay;
    };
    deleteOldEntries(dir, 0, dayOf, now);
}

} // namespace

std::string getAndCreateDirectory() {
    const refl::CDateTime now = CollectClock::instance().now();
    LogProcess::Info("Bulk PW Data Collection Starts at " + now.AsString("%Y-%m-%d %H:%M:%S"));
    const std::string cycle = "Y1731/" + now.AsString("%Y%m%d/%H%M");
    const std::vector<std::string> bases = baseDirectories();
    for (const std::string& base : bases) {
        // The first base that works ends the search. The time has no seconds, so two calls in the
        // same minute return the same path.
        if (makeForUs(base, cycle)) return (std::filesystem::path(base) / cycle).lexically_normal();
        LogProcess::Warn("Make directory for Path: " + base + '/' + cycle);
        if (&base != &bases.back()) LogProcess::Warn("Now Creating Y7131 Direcrory at Default path");
    }
    return {};
}

void OldCycles::delOldY1731Directory() {
    const refl::CDateTime now = CollectClock::instance().now();
    const std::tm fields = now.As_tm();
    const refl::CDateTime hour(now.secs() - fields.tm_min * 60 - fields.tm_sec, 0);
    // With m_next at 15:00, a call at 14:20 returns below, and one at 15:05 deletes and moves
    // m_next to 16:00. If the clock goes back to 09:20, m_next becomes 10:00 rather than blocking
    // until 15:00.
    m_next = std::min(m_next, hour + 1h); // the clock may have been set back
    if (m_next >= now) return;
    LogProcess::Warn("Timer comes for deleting old folders for Y1731");
    const refl::CDateTime oldest = now - 3h;
    const std::string day = oldest.AsString("%Y%m%d");
    // Both directories are searched, because earlier cycles may have used either. At 02:10, the
    // limit is 23:10 of the day before: the first call deletes the days before that one, the
    // second that day's folders before 2310. Today's folders stay.
    for (const std::string& base : baseDirectories()) {
        deleteOlder(base + "/Y1731", day, now);
        deleteOlder(base + "/Y1731/" + day, oldest.AsString("%H%M"), now);
    }
    m_next += 1h;
}

} // namespace pw
