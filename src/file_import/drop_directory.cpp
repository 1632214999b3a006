/*
 * Finds files by suffix in a directory tree, and deletes those that exceed an age. The public
 * functions share listFiles() and removeOld(), and differ only in the condition that a directory
 * must meet before it is read. get_files() loads the allowed paths once, and they are applied to
 * each subdirectory again. Found files are appended to the caller's list.
 */
#include "file_import/drop_directory.h"

#include "common/result_codes.h"
#include "files/vyk.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"

#include <ctime>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

using MayBeUsed = std::function<bool(const std::string& dir)>;

void listFiles(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>& files,
               const MayBeUsed& mayBeUsed) {
    // A refused or unreadable directory is left out with everything below it, but the search goes
    // on with its siblings.
    if (!mayBeUsed(dir)) return;
    std::list<std::string> names;
    if (VYK::readDir(dir, names) != 0) return LogProcess::Warn("pdir is NULL: " + dir);
    for (const std::string& name : names) {
        const std::string path = dir + "/" + name, local = VYK::getAbsolutePath(path);
        // With an error code, a file that disappears after the listing is skipped instead of
        // causing an exception.
        std::error_code gone;
        if (fs::symlink_status(local, gone).type() == fs::file_type::directory) // links could form a loop
            listFiles(path, suffix, files, mayBeUsed);
        else if (fs::is_regular_file(local, gone) && path.ends_with(suffix))
            files.emplace_back(dir, name);
    }
}

void removeOld(const std::vector<TransPMFile>& files, unsigned long olderThanSeconds) {
    const std::time_t now = std::time(nullptr);
    for (const TransPMFile& file : files) {
        const std::string path = file.getFullFileName();
        struct stat status {};
        if (VYK::stat(path, &status) != 0) continue;
        // The difference is unsigned: with 64 bits, a file from 60 seconds ahead has the age
        // 18446744073709551556. A file exactly at the limit is kept.
        const auto age = static_cast<unsigned long>(now - status.st_mtime); // a time in the future counts as very old
        if (age > olderThanSeconds && VYK::unlink(path) == 0) LogProcess::Info("File deleted " + path);
    }
}

} // namespace

void get_files(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>& files) {
    std::list<std::string> allowed;
    CPMSCommonFunctions::GetWhiteListForPathChecked(allowed);
    listFiles(dir, suffix, files, [&](const std::string& path) {
        if (CPMSCommonFunctions::checkForbiddenchrsProcessForPath(path, allowed)) return true;
        LogProcess::Error(rc::Failed, "The directory of " + path + " has a commond injection risk.");
        return false;
    });
}

void GetFilesForSinNode(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>& files) {
    listFiles(dir, suffix, files, [](const std::string&) { return true; });
}

void remove_files(const std::string& dir, const std::string& suffix, unsigned long olderThanSeconds) {
    std::vector<TransPMFile> files;
    get_files(dir, suffix, files);
    removeOld(files, olderThanSeconds);
}

void RemoveFilesForSinNode(const std::string& dir, const std::string& suffix, unsigned long olderThanSeconds) {
    std::vector<TransPMFile> files;
    GetFilesForSinNode(dir, suffix, files);
    removeOld(files, olderThanSeconds);
}
