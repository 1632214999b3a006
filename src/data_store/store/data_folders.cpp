/*
 * Derives the folder of a data file from its group, period and minute, creates it and checks the
 * disk space. After a failure, isGivenUp() tells problems of a single path from those that may
 * pass.
 */
#include "data_store/store/data_folders.h"
#include "common/result_codes.h"
#include "data_store/file_utility.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

std::string pmsFolder() {
    std::string root;
    ns_zarvosdk_wrap::GrxGetServerPath(root, "", "");
    return root + "common/pms/";
}

std::string dataFolder(u32 indiGroupId, u32 granularity) {
    return pmsFolder() + "data/" + std::to_string(indiGroupId) + "/" + std::to_string(granularity);
}

refl::CDateTime minuteOf(const refl::CDateTime& time) {
    // The integer division drops the seconds: 125 becomes 120. An invalid time stays as it is.
    return time.isValid() ? refl::CDateTime(time.secs() / 60 * 60, 0) : time;
}

u32 getFileDir(u32 indiGroupId, u32 granularity, const refl::CDateTime& time, std::string& folder) {
    // Group 12, granularity 15 and 2026-01-31 10:15 give "data/12/15/20260131/1015" below the
    // folder of pmsFolder().
    folder = dataFolder(indiGroupId, granularity) + time.AsString("/%Y%m%d/%H%M");
    std::string message;
    if (!CPMSCommonFunctions::isDirectoryExists(folder))
        if (const u32 code = CFileUtility::createDir(folder); code != rc::Ok) return code;
    // Also checked for a folder that exists already, since the disk can fill up at any time.
    return CFileUtility::checkDirSpace(folder, message);
}

// Creates the folder and opens the file once more, just to learn the system's reason for the
// failure. If both work now, the reason is 0 and the result is false. An empty file that remains
// does no harm, because openFile() treats it as new.
bool isGivenUp(const std::string& path, std::size_t records) {
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
    int reason = error.value();
    if (const int file = error ? -1 : ::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0644); file >= 0)
        ::close(file);
    else if (!error)
        reason = errno;
    // These concern permissions, a file in place of a folder or the reverse, and looping links.
    // Others, such as ENOSPC for a full disk, don't justify discarding data.
    if (std::ranges::count(std::initializer_list<int>{EACCES, EPERM, ENOTDIR, EISDIR, ELOOP}, reason) == 0)
        return false;
    LogProcess::Error(rc::RowsNotStored,
                      std::to_string(records) + " records cannot be stored, " + path + ": " + std::strerror(reason));
    return true;
}
