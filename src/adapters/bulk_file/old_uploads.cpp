#include "adapters/bulk_file/old_uploads.h"

#include "adapters/bulk_file/settings.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "pm_common/clock.h"
#include "pm_common/files.h"
#include "pm_common/locked_file.h"
#include "pm_common/nbi_files.h"
#include "tracelog/tracelog.h"

#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace bulk_file {

namespace {

constexpr long kInterval = 6 * 3600;
constexpr std::int64_t kKeptSeconds = 8 * 3600;
constexpr int kDeepest = 20; // otherwise thousands of nested folders in the account would use up the memory

// For a folder, the time of the newest file in it. 0: it was deleted.
std::int64_t lastChange(const fs::path& path) {
    struct stat status {};
    const auto timeOf = [&](const fs::path& entry) {
        return ::lstat(entry.c_str(), &status) == 0 ? std::int64_t{status.st_mtime} : 0;
    };
    std::int64_t newest = timeOf(path);
    if (newest == 0 || !S_ISDIR(status.st_mode)) return newest;
    std::error_code error;
    for (fs::recursive_directory_iterator entry(path, error), end; !error && entry != end; entry.increment(error)) {
        newest = std::max(newest, timeOf(entry->path()));
        if (entry.depth() >= kDeepest) entry.disable_recursion_pending();
    }
    return newest;
}

using EntriesByTime = std::multimap<std::int64_t, std::string>; // sorted from oldest to newest

EntriesByTime entriesOf(const std::string& directory) {
    EntriesByTime entries;
    std::error_code error;
    for (fs::directory_iterator entry(directory, error), end; !error && entry != end; entry.increment(error))
        if (const std::int64_t time = lastChange(entry->path())) entries.emplace(time, entry->path());
    if (error) LogProcess::Warn("Open Device File Dir " + directory + " Failed! " + error.message());
    return entries;
}

std::vector<std::string> getFilesNeedBeMov(const std::string& directory, const refl::CDateTime& now) {
    std::vector<std::string> files;
    for (const auto& [time, path] : entriesOf(directory)) {
        const std::string name = fs::path(path).filename();
        // This includes files with a time in the future, which exist if the clock was set back.
        if (std::abs(now.secs() - time) > kKeptSeconds && name != "PASS" && name != "FAIL") files.push_back(path);
    }
    return files;
}

// Returns all except the newest ones, which include `current`.
std::vector<std::string> getZipfilesNeedBeDel(const std::string& directory, const std::string& current) {
    EntriesByTime entries = entriesOf(directory);
    std::erase_if(entries, [&](const auto& entry) { return entry.second == current; });
    const auto kept =
        static_cast<std::size_t>(std::max(bulkFileSetting("NB_NUMBER_OF_OLD_DEVICE_ZIP_FILE_TO_KEEP"), 1) - 1);
    std::vector<std::string> old;
    for (const auto& [time, path] : entries)
        if (entries.size() - old.size() > kept) old.push_back(path);
    return old;
}

// Returns the folder, which the account can access.
OpenFolder archiveDirectory(const std::string& ftpDirectory, const std::string& user) {
    constexpr const char* name = "bulk_tbd";
    std::string base = CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, "BASE_DIR_DLM_BULK_TBD", "");
    if (!nbi::isConfigured(base)) base = ftpDirectory;
    const std::string directory = fs::path(base) / name;
    const bool isNew = !CPMSCommonFunctions::isFileExists(directory);
    if (isNew) CPMSCommonFunctions::createDir(directory);
    if ((isNew || !CPMSCommonFunctions::isBaseDirWritable(directory)) &&
        CPMSCommonFunctions::changeFTPDirOwnerAndGroup(directory, user) != 0)
        LogProcess::Warn(
            "OUTPUT_DATA_FILE_ERROR:Fail to change FTP directory to user's owner. Maybe PMS is not runned by "
            "super user that it has no permission to do that.User name is: " +
            user + ". FTP root directory is: " + directory);
    OpenFolder found(base, name);
    if (!found) LogProcess::Warn("Error creating new directory :" + directory);
    return found;
}

bool isOurs(const fs::path& path) {
    struct stat status {};
    return ::lstat(path.c_str(), &status) == 0 && status.st_uid == ::geteuid() && !S_ISLNK(status.st_mode);
}

// The account can't access this folder. Otherwise it could replace the files with links to our own files, which would
// then be packed.
OpenFolder gatheringFolder(const OpenFolder& archives, const std::string& name) {
    const std::string path = archives.path() + '/' + name;
    if (!isOurs(path)) CPMSCommonFunctions::removePath(path);
    ::mkdir(path.c_str(), S_IRWXU); // it already exists if the last pass failed
    OpenFolder folder(archives.path(), name);
    if (folder && isOurs(folder.path() + "/.") && ::chmod(folder.path().c_str(), S_IRWXU) == 0) return folder;
    return {"", ""};
}

// Moves the files to a folder, which is then packed. The archive is created inside it, where the account can't create a
// link with its name. If this fails, the files are kept until they are old.
void moveFiles(const OpenFolder& archives, const std::string& name, const std::vector<std::string>& files) {
    const OpenFolder folder = gatheringFolder(archives, name);
    if (!folder) return LogProcess::Warn("Error creating new directory :" + name);
    const fs::path archive = archives.path() + '/' + name + ".tar.gz", packed = folder.path() / archive.filename();
    for (const std::string& file : files)
        if (fs::path(file).filename() == archive.filename())
            CPMSCommonFunctions::removePath(file); // its name is reserved for the archive
        else
            CPMSCommonFunctions::movePath(file, folder);
    std::error_code error;
    if (isOurs(archive)) fs::rename(archive, packed, error);
    std::vector<std::string> moved;
    for (fs::directory_iterator entry(folder.path(), error), end; !error && entry != end; entry.increment(error))
        if (entry->path() != packed) moved.push_back(entry->path());
    if (!moved.empty() && CPMSCommonFunctions::addToTarGz(packed, moved) != 0) return;
    if (fs::exists(packed, error)) fs::rename(packed, archive, error);
    if (error) return LogProcess::Warn("Packing " + name + " failed: " + error.message());
    CPMSCommonFunctions::removePath(archives.path() + '/' + name);
}

} // namespace

long secondsToNextPass(const refl::CDateTime& now) {
    const std::tm time = now.As_tm();
    return ((10 - time.tm_hour % 6) % 6 + 1) * 3600L - time.tm_min * 60;
}

CDevcieOldFileDeleter& CDevcieOldFileDeleter::getInstance() {
    static auto& instance = *new CDevcieOldFileDeleter; // never destroyed, because the library stays loaded
    return instance;
}

CDevcieOldFileDeleter::CDevcieOldFileDeleter()
    : m_timer(CTimerHandlerTask::instance()->registerForTimer(
          [this] {
              _StxFtpConfigInfo account;
              if (CxFTPConfigInfo::getXFTPConfg(account, 0) != rc::Ok) return;
              setFtpDirInfo(account.strBaseDir, account.strUserName);
              handle_timeout(CollectClock::instance().now());
          },
          secondsToNextPass(CollectClock::instance().now()), kInterval)) {
    LogProcess::Info("Initial timer for NB FILE deletion finished!");
}

void CDevcieOldFileDeleter::setFtpDirInfo(const std::string& directory, const std::string& user) {
    m_ftpDirectory = directory;
    m_ftpUser = user;
}

void CDevcieOldFileDeleter::handle_timeout(const refl::CDateTime& now) {
    const OpenFolder uploads(m_ftpDirectory, "bulk_statistics");
    if (!uploads) return LogProcess::Info("bulk_statistics file does not exists");
    const LockedFile alone(uploads.path(), O_RDONLY | O_DIRECTORY); // other collectors use the same account
    const std::vector<std::string> files = getFilesNeedBeMov(uploads.path(), now);
    if (files.empty()) return LogProcess::Info("No file found to be move from bulk_statistics");

    const OpenFolder archives = archiveDirectory(m_ftpDirectory, m_ftpUser);
    if (!archives) return;
    const std::string name = now.AsString("bulkbackup_%d%m%Y_%H00");
    for (const std::string& old : getZipfilesNeedBeDel(archives.path(), archives.path() + '/' + name))
        CPMSCommonFunctions::removePath(old);
    moveFiles(archives, name, files);
}

} // namespace bulk_file
