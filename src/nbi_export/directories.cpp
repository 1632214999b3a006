/*
 * Finds the directories for northbound files, with a fallback where a setting is missing, and
 * prepares what lies in them. Archives are listed by the time in their names, and files get the
 * mode and owner that other programs expect. Problems with permissions or a missing variable are
 * logged and don't stop the caller.
 */
#include "nbi_export/directories.h"

#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <filesystem>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace nbi_export {

namespace {

// "" for a name without a time.
std::string getFileDate(const std::string& name) {
    // For "A_310124_0930.tar.gz", the last eleven characters before ".tar" are "310124_0930", with
    // the day first. The result "202401310930" starts with the year, so that sorting as text is
    // sorting by time. Years below 50 belong to 20xx, the others to 19xx.
    const std::string stem = name.substr(0, name.find(".tar"));
    if (stem.size() < 12) return {};
    const std::string time = stem.substr(stem.size() - 11), day = time.substr(0, 2), month = time.substr(2, 2);
    const bool isTime = time.find('_') == 6 && time.find_first_not_of("0123456789_") == std::string::npos &&
                        time.rfind('_') == 6 && day >= "01" && day <= "31" && month >= "01" && month <= "12";
    if (!isTime) return {};
    const std::string year = time.substr(4, 2);
    return (year < "50" ? "20" : "19") + year + month + day + time.substr(7);
}

} // namespace

std::string sharedDirectory() {
    std::string directory = ns_zarvosdk_wrap::GetEnvValue("_APP_SHARE_DIR");
    if (directory.empty()) {
        LogProcess::Warn("failed to get the _APP_SHARE_DIR");
        return "/var/share/oss/QAV/RUDIvezidUzadare";
    }
    if (directory.ends_with('/')) directory.pop_back();
    return directory;
}

bool isConfigured(const std::string& directory) {
    return !directory.empty() && directory != "UNDEFINED_CONFIG_VAL" && directory != "DEFAULT_DIR";
}

std::string northboundDirectory(const std::string& base) {
    return (isConfigured(base) ? base : sharedDirectory()) + "/nbinterface";
}

const char* modelGroup(const std::string& deviceType) {
    constexpr std::string_view il2s[] = {"RH3200T", "RH3400-X17", "RH3400-X7", "RH3400-X15"};
    // The comparison serves as an index: 0 for a type in the list, 1 for any other.
    return kModelGroups[std::ranges::find(il2s, deviceType) == std::end(il2s)];
}

std::multimap<std::string, std::string> archivesIn(const std::string& directory) {
    // Ordered from oldest to newest, and archives with equal times are all kept. A directory that
    // can't be read gives an empty result.
    std::multimap<std::string, std::string> archives;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(directory, error), end; !error && entry != end;
         entry.increment(error))
        if (const std::string time = getFileDate(entry->path().filename()); !time.empty())
            archives.emplace(time, entry->path());
    return archives;
}

void changeFilePermissionAndOwner(const std::string& path) {
    if (::chmod(path.c_str(), 0755) != 0)
        LogProcess::Warn("OUTPUT_DATA_FILE_ERROR:changing file permissions  failed! :" + path);
    // Both lookups can share this buffer, because just the numeric ids are used afterwards and not
    // the texts.
    std::vector<char> texts(16384);
    passwd user, *foundUser = nullptr;
    group owners, *foundGroup = nullptr;
    ::getpwnam_r("ossuser", &user, texts.data(), texts.size(), &foundUser);
    const uid_t uid = foundUser ? user.pw_uid : uid_t(-1);
    ::getgrnam_r("ossgroup", &owners, texts.data(), texts.size(), &foundGroup);
    if (!foundUser || !foundGroup || ::chown(path.c_str(), uid, owners.gr_gid) != 0)
        LogProcess::Warn("In changeFilePermissionAndOwner, chown -R ossuser:ossgroup failed! :" + path);
}

} // namespace nbi_export
