#include "data_store/file_utility.h"
#include "common/result_codes.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <filesystem>
#include <sstream>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace CFileUtility {

void trim(std::string& text) {
    constexpr const char* BLANKS = " \t\n";
    text.erase(text.find_last_not_of(BLANKS) + 1);
    text.erase(0, text.find_first_not_of(BLANKS));
}

void checkSysParams(std::string& path) {
    trim(path);
    for (char& c : path)
        if (c == '\\') c = '/';
}

u32 makeFilePath(std::string& path) {
    checkSysParams(path);
    if (path.empty()) {
        LogProcess::Info("File or Folder Creation Failed ");
        return rc::BadPath;
    }
    const auto repeated = std::unique(path.begin(), path.end(), [](char a, char b) { return a == '/' && b == '/'; });
    path.erase(repeated, path.end());
    if (path.ends_with('/')) path.pop_back();
    if (!path.empty()) return rc::Ok;
    LogProcess::Warn("File or Folder Creation Failed ");
    return rc::BadPath;
}

int getFilesFolders(const std::string& dir, std::list<std::string>& names, bool folders) {
    std::error_code error;
    for (fs::directory_iterator entry(dir, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code gone;
        const auto status = entry->status(gone); // follows links
        if (fs::exists(status) && fs::is_directory(status) == folders) names.push_back(entry->path().filename());
    }
    return 0;
}

// If the name has no slash, nothing is created. The first part of a relative path must exist.
Result createDir(const std::string& path) {
    for (std::size_t slash = path.find('/'); slash != std::string::npos;) {
        slash = path.find('/', slash + 1);
        const std::string part = path.substr(0, slash);
        if (CPMSCommonFunctions::isDirectoryExists(part) || ::mkdir(part.c_str(), 0755) == 0 ||
            CPMSCommonFunctions::isDirectoryExists(part)) // another thread may have created it
            continue;
        LogProcess::Warn("Error message - " + std::to_string(rc::DirectoryFailed) +
                         ",OUTPUT_DATA_FILE_ERROR:Failed to create the directory-Leaving createDir :" + part);
        return rc::DirectoryFailed;
    }
    return rc::Ok;
}

u32 checkDirSpace(const std::string& dir, std::string& message) {
    std::error_code error;
    const double free = double(fs::space(dir, error).free) / 1024 / 1024;
    if (!error && free >= 100) return rc::Ok;
    std::ostringstream text;
    if (error)
        text << "CheckDirSpace():statvfs failed. the dir is " << dir;
    else
        text << "CheckDirSpace():Insufficient space.The dir is " << dir << ", free space is " << free << " M";
    message = text.str();
    LogProcess::Warn(message);
    return error ? rc::DirectoryFailed : rc::DiskFull;
}

Result deleteDirectory(const std::string& dir) {
    std::list<std::string> allowed;
    CPMSCommonFunctions::GetWhiteListForPathChecked(allowed);
    if (!CPMSCommonFunctions::checkForbiddenchrsProcessForPath(dir, allowed))
        return failure(rc::DirectoryFailed, "The directory of " + dir + " has a commond injection risk.");
    if (CPMSCommonFunctions::removePath(dir) != 0) {
        LogProcess::Error(0, "Failed to delete the directory of " + dir + " :");
        return rc::DirectoryFailed;
    }
    LogProcess::Debug("Successed to delete the directory of " + dir + " :");
    return rc::Ok;
}

} // namespace CFileUtility
