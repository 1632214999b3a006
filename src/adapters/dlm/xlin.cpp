/*
 * Packs the zip parts of XLIN uploads into tar archives, and deletes old upload folders and
 * archives. A request stays in the scanner's map until a timed scan finds its parts complete or
 * its deadline has passed; complete uploads move to the compressor, whose threads write the
 * archive and then remove the parts. The scanner needs setFtpPath() before it can find uploads.
 * The two deleters work independently, each from a daily timer, and take the age of an entry from
 * the date in its name.
 */
#include "adapters/dlm/xlin.h"

#include "pm_common/clock.h"
#include "pm_common/daily_timer.h"
#include "pm_common/files.h"
#include "pm_common/nbi_files.h"
#include "pm_common/old_entries.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace dlm {

using namespace bulk_file;
using CPMSCommonFunctions::folderBelow;

namespace {

constexpr const char* kUploads = "bulk_statistics/xlin";

// Packing and deletion both ask here, so they agree on the folder. Without a configured one, it is
// "xlin" below the root path.
std::string archiveDirectory() {
    const std::string set = CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, "BASE_DIR_XLIN", "");
    if (nbi::isConfigured(set)) return set;
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    return fs::path(root) / "xlin";
}

// Returns the position after the third "_"; npos: there is none.
std::size_t behindThird(std::string_view name) {
    std::size_t at = 0;
    for (int i = 0; i < 3; ++i) {
        // Each search starts behind the previous "_". For "D7_G15_I2_123_1_2_3.zip" the positions
        // are 3, 7 and 10.
        at = name.find('_', at);
        if (at == std::string_view::npos) return at;
        ++at;
    }
    return at;
}

std::string_view getTaskNameFromFile(std::string_view name) {
    const std::size_t behind = behindThird(name);
    // Leaves out the third "_" itself: position 10 gives the nine characters "D7_G15_I2". The
    // result points into the argument, which has to outlive it.
    return behind == std::string_view::npos ? std::string_view() : name.substr(0, behind - 1);
}

// "D7_G15_I2_123_1_2_3.zip" is the second of three parts. Returns the names of all parts; empty: the name has a
// different form.
std::vector<std::string> generateFileNames(const std::string& name) {
    const std::size_t marker = name.find("_1_"), number = marker + 3;
    const auto isDigit = [&](std::size_t at) { return name[at] >= '0' && name[at] <= '9'; };
    // The order of the checks matters: without a marker, "number" is meaningless, and only the
    // position of ".zip" ensures that the characters read by isDigit() exist. In the example the
    // marker is at 13, the part's number at 16 and ".zip" at 19.
    if (marker == 0 || marker == std::string::npos || name.find(".zip") != number + 3 || !isDigit(number) ||
        isDigit(number + 1) || !isDigit(number + 2))
        return {};
    std::vector<std::string> names;
    // Counts in characters, which is enough for the single digit: '3' gives the parts 1 to 3, and
    // '0' gives none, as if the name had a different form.
    for (char part = '1'; part <= name[number + 2]; ++part)
        names.push_back(name.substr(0, number) + part + '_' + name.substr(number + 2, 1) + ".zip");
    return names;
}

} // namespace

// ---- uploads

CXLINBulkFileScanner::CXLINBulkFileScanner(CXLINCompressor& compressor, CBulkFileReqCountForXLIN& sessions)
    : m_compressor(compressor),
      m_sessions(sessions) {
    const int interval = setting("PMS_NB_XLIN_BULK_FILE_CHECK_INTERVAL");
    // Registered last, because the callback uses the other members.
    m_timer = CTimerHandlerTask::instance()->registerForTimer(
        [this] { scanBulkFileDir(CollectClock::instance().now()); }, interval, interval);
}

void CXLINBulkFileScanner::setFtpPath(const std::string& directory) {
    const std::lock_guard lock(m_lock);
    m_ftpPath = directory;
}

void CXLINBulkFileScanner::addRequest(stXLINFileNameInfo upload) {
    const std::lock_guard lock(m_lock);
    // A repeated request for the same task and time replaces the earlier one, with its deadline
    // and the sizes seen so far.
    m_requests.insert_or_assign(upload.strTaskName + '_' + upload.strTime, std::move(upload));
}

void CXLINBulkFileScanner::scanBulkFileDir(const refl::CDateTime& now) {
    const std::lock_guard lock(m_lock);
    for (auto request = m_requests.begin(); request != m_requests.end();) {
        auto& [key, upload] = *request;
        // Checked first, so an upload past its deadline is dropped even if its parts are complete.
        const bool isLate = upload.oDateTime < now;
        if (isLate)
            LogProcess::Warn("Due to time limit request deleted is " + key);
        else if (isComplete(upload)) {
            m_sessions.removeFileReq(key);
            // Leaves an emptied upload in the map, which is erased right below.
            m_compressor.addMsgToQueue(std::move(upload));
        } else {
            ++request;
            continue;
        }
        request = m_requests.erase(request);
    }
}

// A part is only complete when it stops growing.
bool CXLINBulkFileScanner::isComplete(stXLINFileNameInfo& upload) const {
    std::error_code error;
    if (upload.lstFileName.empty()) {
        // The inner parentheses are needed: they make a string first, whereas kUploads + '/' would
        // move the pointer.
        upload.strDirPath = folderBelow(m_ftpPath, kUploads + ('/' + upload.strTime));
        // A folder that doesn't exist yet only sets the error and ends the loop. The list then
        // stays empty, and the next scan looks again.
        for (fs::directory_iterator entry(upload.strDirPath, error), end; !error && entry != end;
             entry.increment(error)) {
            const std::string name = entry->path().filename();
            if (getTaskNameFromFile(name) != upload.strTaskName) continue;
            // Any one part is enough to know the names of all. Once found, they are kept for the
            // following scans.
            upload.lstFileName = generateFileNames(name);
            if (!upload.lstFileName.empty()) break;
        }
    }
    std::vector<std::uintmax_t> sizes;
    for (const std::string& name : upload.lstFileName) {
        sizes.push_back(fs::file_size(fs::path(upload.strDirPath) / name, error));
        if (!error) continue;
        // A missing part discards the earlier sizes, so the comparison starts again when all parts
        // are there.
        upload.sizes.clear();
        return false;
    }
    // Stores the new sizes and leaves the previous ones in the local variable. With 10 and 4
    // bytes, then 10 and 9, then 10 and 9 again, only the third scan returns true.
    std::swap(sizes, upload.sizes);
    return !sizes.empty() && sizes == upload.sizes;
}

void CXLINCompressor::processMsg(stXLINFileNameInfo& upload) {
    const std::string directory = archiveDirectory(), of = "task:" + upload.strTaskName + ", time:" + upload.strTime;
    LogProcess::Info("Generating tar file for " + of);
    if (CPMSCommonFunctions::createDir(directory) != 0) return;
    // The deletion expects the date behind the third "_", as in "ZQK_T4100DWV_N1_181223_1100.tar",
    // so a tag with its own "_" would keep the archive from being deleted.
    const std::string archive =
        directory + '/' + nbi::filePrefix() + '_' + upload.strArchiveTag + '_' + upload.strTime + ".tar";
    // The "_" before the asterisk excludes tasks whose names only start alike, such as I21 for I2.
    // After a failure the parts are kept, because they are removed only below.
    if (CPMSCommonFunctions::runCommand(1, upload.strDirPath, archive, upload.strTaskName + "_*.zip") != 0) return;
    LogProcess::Info("Successfully generated tar file for " + of);
    std::error_code ignored;
    for (const std::string& name : upload.lstFileName) fs::remove(fs::path(upload.strDirPath) / name, ignored);
}

// ---- deleting old files

CXLINOldDirDeleter::CXLINOldDirDeleter()
    : m_timer(everyDayAt(setting("PMS_NB_XLIN_OLD_DIR_DELETION_TIME"),
                         [this] { handle_timeout(CollectClock::instance().now()); })) {}

void CXLINOldDirDeleter::setFtpPath(const std::string& directory) {
    const std::lock_guard lock(m_lock);
    m_ftpPath = directory;
}

void CXLINOldDirDeleter::handle_timeout(const refl::CDateTime& now) {
    std::string ftpPath;
    {
        // The path is copied so that setFtpPath() doesn't have to wait for the whole deletion.
        const std::lock_guard lock(m_lock);
        ftpPath = m_ftpPath;
    }
    if (const OpenFolder uploads(ftpPath, kUploads); uploads)
        deleteOldEntries(
            uploads.path(), setting("PMS_NB_XLIN_OLD_DIR_DELETION_DAYS"),
            [](const fs::path& path) { return dateOf(path.filename().native()); }, now);
}

CXLINTarDeleter::CXLINTarDeleter()
    : m_timer(everyDayAt(setting("PMS_NB_XLIN_TAR_DELETION_TIMER_TIME"),
                         [] { handle_timeout(CollectClock::instance().now()); })) {}

void CXLINTarDeleter::handle_timeout(const refl::CDateTime& now) {
    const auto getTarNameDate = [](const fs::path& path) {
        const std::string name = path.filename();
        const std::size_t date = behindThird(name);
        // The status is that of the entry itself, so a link to a folder counts as a file.
        const bool isFile = !fs::is_directory(fs::symlink_status(path)); // folders may belong to other programs
        // Entries without a date in this place, and folders, get kNoDay and are kept.
        return date == std::string_view::npos || !isFile ? kNoDay : dateOf(std::string_view(name).substr(date));
    };
    deleteOldEntries(archiveDirectory(), setting("PMS_NB_XLIN_TAR_DELETION_DAYS_LIMIT"), getTarNameDate, now);
}

} // namespace dlm
