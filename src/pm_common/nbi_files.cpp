#include "pm_common/nbi_files.h"

#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/old_entries.h"
#include "zarvo_sdk/server_paths.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <grp.h>
#include <mutex>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace nbi {

namespace {

// Returns the date in an archive's name, "…_DDMMYY….tar…", as "YYYYMMDD", and the text after it. "": there is none.
std::string getArchiveSortKey(const std::string& name) {
    if (name.find(".tar") == std::string::npos) return {}; // other files in that folder are kept
    for (std::size_t at = name.rfind('_'); at != std::string::npos && at > 0; at = name.rfind('_', at - 1)) {
        const std::string date = name.substr(at + 1, 6), day = date.substr(0, 2);
        if (date.size() < 6 || date.find_first_not_of("0123456789") != std::string::npos) continue;
        const std::string month = date.substr(2, 2), year = date.substr(4);
        if (day >= "01" && day <= "31" && month >= "01" && month <= "12")
            return (year < "50" ? "20" : "19") + year + month + day + name.substr(at + 7, 5);
    }
    return {};
}

// Deletes the oldest archives. False: there were none.
bool handleOldTarFileDeletion(const std::vector<std::string>& directories) {
    LogProcess::Info("NO Disk space available ... We need to delete old Tar files");
    const auto count = std::size_t(setting("NO_OF_TAR_FILES_TO_BE_DELETED_LOWDISK_SPACE"));
    bool isAnyRemoved = false;
    for (const std::string& directory : directories) {
        std::size_t removed = 0;
        for (const auto& [time, path] : archivesIn(directory)) {
            if (removed++ == count) break;
            if (CPMSCommonFunctions::removePath(path) != 0) continue;
            LogProcess::Warn("File Deletion success FileName= " + path);
            isAnyRemoved = true;
        }
    }
    return isAnyRemoved;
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

Archives archivesIn(const std::string& directory) {
    Archives archives;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(directory, error), end; !error && entry != end;
         entry.increment(error))
        if (const std::string time = getArchiveSortKey(entry->path().filename()); !time.empty())
            archives.emplace(time, entry->path());
    return archives;
}

void deleteOldArchives(const std::string& directory, const refl::CDateTime& now, bool removes) {
    if (!CPMSCommonFunctions::isDirectoryExists(directory))
        return LogProcess::Info("Directory does not Exist :" + directory);
    const auto dayOf = [](const std::filesystem::path& archive) {
        const std::string time = getArchiveSortKey(archive.filename());
        return time.empty() ? kNoDay : std::stoi(time.substr(0, 8));
    };
    const std::vector<std::string> old =
        getFilesNeedBeDel(directory, setting("PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT"), dayOf, now);
    if (removes) deleteFiles(old);
}

bool append(NewFile& file, std::string_view text, const std::vector<std::string>& archives) {
    if (file.append(text)) return true;
    static std::mutex makingRoom; // only one writer at a time makes room, because the others benefit from it too
    const std::lock_guard lock(makingRoom);
    while (!file.append(text)) {
        const int error = errno;
        if ((error == ENOSPC || error == EDQUOT) && handleOldTarFileDeletion(archives)) continue;
        failure(rc::NoSpaceLeft, file.path() + ": " + std::strerror(error) +
                                     ". NO old File Found. No disk space available to create new files.");
        return false;
    }
    return true;
}

void changeFilePermissionAndOwner(const std::string& path) {
    if (::chmod(path.c_str(), 0755) != 0)
        LogProcess::Warn("OUTPUT_DATA_FILE_ERROR:changing file permissions  failed! :" + path);
    std::vector<char> texts(16384);
    passwd user, *foundUser = nullptr;
    group owners, *foundGroup = nullptr;
    ::getpwnam_r("ossuser", &user, texts.data(), texts.size(), &foundUser);
    const uid_t uid = foundUser ? user.pw_uid : uid_t(-1);
    ::getgrnam_r("ossgroup", &owners, texts.data(), texts.size(), &foundGroup);
    if (!foundUser || !foundGroup || ::chown(path.c_str(), uid, owners.gr_gid) != 0)
        LogProcess::Warn("In changeFilePermissionAndOwner, chown -R ossuser:ossgroup failed! :" + path);
}

} // namespace nbi
