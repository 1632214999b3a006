// Where fetched files lie: <base>/Y1731/<date>/<time>, for this process alone.
#include "adapters/pw/adapter.h"
#include "common/result_codes.h"
#include "pm_common/clock.h"
#include "pm_common/files.h"
#include "pm_common/settings.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <filesystem>

namespace pw {

namespace {

// False: it can't be made.
bool makeForUs(const std::filesystem::path& base, const std::filesystem::path& cycle) {
    if (CPMSCommonFunctions::createDir(base / cycle) != 0) return false;
    std::filesystem::path path = base;
    for (const auto& part : cycle) {
        path /= part;
        std::error_code error;
        std::filesystem::permissions(path, std::filesystem::perms::owner_all, error);
        if (error) LogProcess::Warn("Failed to give permissions to folder:" + path.string());
    }
    return true;
}

std::string baseDirectory(const std::string& usual) {
    constexpr const char* none = "Y1731_DEFAULT_DIR";
    const std::string set =
        CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", "PW_FTPDATA_TMP_DIR", none);
    if (set == none || set.empty()) return usual;
    if (!CPMSCommonFunctions::isSpecialCharacterPresent(set)) return set;
    LogProcess::Error(rc::DirectoryFailed, "DirPath is containing the special character : " + set +
                                               " so we are generating file into default Location.");
    return usual;
}

} // namespace

std::string getAndCreateDirectory() {
    const refl::CDateTime now = CollectClock::instance().now();
    LogProcess::Info("Bulk PW Data Collection Starts at " + now.AsString("%Y-%m-%d %H:%M:%S"));
    const std::string share = ns_zarvosdk_wrap::GetEnvValue("_APP_SHARE_DIR");
    if (share.empty()) {
        LogProcess::Warn("failed to get the _APP_SHARE_DIR");
        return {};
    }
    const std::string usual = share + "/common/vivarevevadu/ftpdata";
    const std::string cycle = "Y1731/" + now.AsString("%Y%m%d/%H%M");
    for (const std::string& base : {baseDirectory(usual), usual}) {
        if (makeForUs(base, cycle)) return (std::filesystem::path(base) / cycle).lexically_normal();
        LogProcess::Warn("Make directory for Path: " + base + '/' + cycle);
        if (base != usual) LogProcess::Warn("Now Creating Y7131 Direcrory at Default path");
    }
    return {};
}

} // namespace pw
