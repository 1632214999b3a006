/*
 * Writes data sets as CSV files into folders that get their final name once the last open file is
 * closed. A data set goes through createFolderHandle, which sets the path, then createHandle,
 * finishHandle and PrepareForPushOrPull. Under m_lock, m_folders counts the open files of this
 * process, while a lock on the folder itself keeps other collectors apart. When the last handle
 * goes, leave gives the folder to handOn, which renames and reports it. A background thread does
 * the same for leftovers of an earlier process, and clearOverdueFile deletes old data.
 */
#include "nbi_export/common_writer.h"

#include "common/result_codes.h"
#include "files/vyk.h"
#include "messages/commands.h"
#include "nbi_export/old_folders.h"
#include "nbi_export/settings.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/messages.h"
#include "pm_common/threads.h"
#include "pm_common/whole_number.h"

#include <algorithm>
#include <fcntl.h>
#include <iterator>
#include <unistd.h>

namespace nbi_export {

namespace {

constexpr std::string_view kStaging = "tmp";

bool hasFixedFile(const CNBIConfigData& config) { return config.writerType == 3; }

std::string dataFolder(const CNBIConfigData& config) {
    return (config.nbiFileGenPath.empty() ? "pms" : config.nbiFileGenPath) + "/data";
}

// Accepts both forms: "0930tmp" becomes "0930", and "0930" stays as it is. The result is the key
// in m_folders, so paths go through here before a lookup.
std::string finalName(std::string folder) {
    if (folder.ends_with(kStaging)) folder.resize(folder.size() - kStaging.size());
    return folder;
}

std::string staging(const std::string& folder) { return folder + std::string(kStaging); }

// Returns the folder if it already has its final name, otherwise its staging folder.
std::string whereItIs(const std::string& folder) { return VYK::isDirectory(folder) ? folder : staging(folder); }

// A shared lock while files are written to the folder.
LockedFile lockFolder(const std::string& folder, int lock) {
    // The folder itself is opened and locked, so no lock file is needed that would keep rmdir from
    // deleting an empty folder.
    return {VYK::getAbsolutePath(folder), O_RDONLY | O_DIRECTORY, lock};
}
// Doesn't wait: if someone holds the folder, the lock is empty and errno is EWOULDBLOCK, which
// handOn relies on.
LockedFile lockAlone(const std::string& folder) { return lockFolder(folder, LOCK_EX | LOCK_NB); }

// The list counts as a sign that a data set in the folder is finished, even if another collector
// or an earlier process wrote it.
bool hasList(const std::string& folder) {
    return CPMSCommonFunctions::isFileExists(VYK::getAbsolutePath(folder + "/FileList.txt"));
}

} // namespace

// ---- data sets

u32 CPMSCommonFileWriter_R::createFolderHandle(const CNBIConfigData& config, CNBIDataHandle& data, int storageMode) {
    // A reference, so the path is stored in the data set, where createHandle expects it.
    std::string& folder = data.folderPath;
    const std::string root = storageMode == 0 ? VYK::getAbsolutePath(dataFolder(config)) : dataFolder(config);
    if (!hasFixedFile(config))
        std::call_once(m_hasStarted, [&] {
            // Started by the first data set, because the root folder isn't known before. With a
            // fixed file there are no staging folders to look for.
            m_leftovers =
                std::jthread([=, this](const std::stop_token& stop) { handOnLeftovers(stop, root, storageMode); });
        });
    const std::lock_guard lock(m_lock); // no folder may get its final name in the meantime
    if (hasFixedFile(config)) {
        folder = config.nbiFileGenPath;
    } else {
        // Group 7 with a granularity of 15 and the time 09:30 on 31 January 2024 gives
        // <root>/7/15/20240131/0930. Unless that folder exists, "tmp" is appended.
        folder = root + "/" + std::to_string(data.groupId) + "/" + std::to_string(data.granularity) +
                 data.collectionTime.AsString("/%Y%m%d/%H%M", config.timeFormatFlag == 0);
        folder = whereItIs(folder);
    }
    return VYK::mkdir(folder) == 0 ? rc::Ok : failure(rc::NoFolder, "Failed to Create the Directory !!!");
}

NBIFilePtr CPMSCommonFileWriter_R::createHandle(const CNBIConfigData& config, const CNBIDataHandle& data,
                                                int storageMode) {
    const std::string heading = data.headText + "," + data.headSuffix;
    if (hasFixedFile(config)) return start(data.folderPath + "/" + config.fixedFileName, heading, data.titleLine);

    // The folder may have been renamed since createFolderHandle, so the key is the final name, and
    // the real path is looked up again once enter has registered the file. From then on this
    // process won't rename it.
    const std::string folder = finalName(data.folderPath);
    auto place = enter(folder, storageMode);
    const std::string name = "/PM_IG" + std::to_string(data.groupId) + "_" + std::to_string(data.deviceId) + "_" +
                             std::to_string(data.granularity) +
                             data.collectionTime.AsString("_%Y%m%d_%H%M.csv", config.timeFormatFlag == 0);
    // The handle takes over the place, so destroying the handle is what calls leave, for failed
    // data sets too.
    return start(whereItIs(folder) + name, heading, data.titleLine, std::move(place));
}

// The file is announced after the base class has finished it successfully. If the message can't be
// sent, that is just logged, as the data is already written.
u32 CPMSCommonFileWriter_R::finishHandle(NBIFilePtr& file, const CNBIDataHandle& data, bool success, int storageMode) {
    const u32 code = TextFileWriter::finishHandle(file, data, success, storageMode);
    if (code != rc::Ok) return code;
    const auto info = std::make_shared<StNBIFileInfo>(
        StNBIFileInfo{data.collectionTime, static_cast<CCommFileHandle&>(*file).getFilePath()});
    if (!sendInternalObject(info, 3, cmd::NBIFileFinished, 1))
        LogProcess::Warn("Failed to send the Internal message for NBI File");
    return rc::Ok;
}

void CPMSCommonFileWriter_R::PrepareForPushOrPull(NBIFilePtr& file, const CNBIConfigData& config, int) {
    if (!file) {
        LogProcess::Warn("Can not get file handle.");
        return;
    }
    const std::string path = static_cast<CCommFileHandle&>(*file).getFilePath();
    LogProcess::Info("The strFileFullPath is: " + path);
    if (!hasFixedFile(config)) {
        // The folder must be marked ready before the handle is released, because leave reads the
        // mark. The lock has to end with this block: leave takes the same mutex, which is not
        // recursive.
        const std::lock_guard lock(m_lock);
        m_folders[finalName(path.substr(0, path.rfind('/')))].isReady = true;
    }
    file.reset(); // also releases its place in the folder
}

// ---- their folders

std::shared_ptr<void> CPMSCommonFileWriter_R::enter(const std::string& folder, int storageMode) {
    const std::lock_guard lock(m_lock);
    StFolder& entry = m_folders[folder];
    ++entry.openFiles;
    entry.storageMode = storageMode;
    // The first open file gets the shared lock and later ones rely on it. The path is determined
    // anew in each attempt, since another collector may have given the folder its final name.
    for (int attempt = 0; !entry.lock && attempt < 10; ++attempt) { // it may be renamed or deleted in the meantime
        const std::string path = whereItIs(folder);
        if (VYK::mkdir(path) == 0) entry.lock = lockFolder(path, LOCK_SH);
    }
    // The pointer is just a non-null value; what counts is the deleter, which calls leave with its
    // own copy of the name. The writer must therefore outlive its file handles.
    return {this, [this, folder](void*) { leave(folder); }};
}

void CPMSCommonFileWriter_R::leave(const std::string& folder) {
    {
        const std::lock_guard lock(m_lock);
        const auto entry = m_folders.find(folder);
        if (--entry->second.openFiles > 0) return;
        // Our own shared lock has to go first, because it would also block the exclusive lock that
        // handOn requests through a second descriptor.
        entry->second.lock = {};
        // Nothing in the folder is finished, so it is forgotten here and keeps its staging name.
        // If it is empty, removeEmptyFolders can delete it later.
        if (!entry->second.isReady && !hasList(staging(folder))) {
            m_folders.erase(entry);
            return;
        }
    }
    // Called without m_lock, which handOn takes itself and releases while it sleeps.
    handOn(folder);
}

// Makes up to four attempts to rename, with a pause before each but the first, and looks the entry
// up again every time because other threads can use the folder during the pause. If the folder
// already has its final name, as with a file that comes late, it is reported again but neither
// renamed nor put on the server.
void CPMSCommonFileWriter_R::handOn(const std::string& folder) {
    bool wasStaged = false, hasName = false;
    int storageMode = 1;
    for (int attempt = 0; !hasName && attempt < 4; ++attempt) {
        if (attempt > 0) {
            failure(u32(errno), folder + "- Rename Folder Failed..Trying Once again...");
            sleepUnlessStopping(m_pause);
        }
        const std::lock_guard lock(m_lock);
        const auto entry = m_folders.find(folder);
        // Another thread is writing to it again and will pass it on, or has already done so.
        if (entry == m_folders.end() || entry->second.openFiles > 0) return;
        storageMode = entry->second.storageMode;
        wasStaged = !VYK::isDirectory(folder);
        // Held until the end of this attempt, so that no other collector can begin to write during
        // the rename.
        const LockedFile alone = wasStaged ? lockAlone(staging(folder)) : LockedFile();
        if (wasStaged && !alone && errno == EWOULDBLOCK) { // another collector is writing to it, and will pass it on
            m_folders.erase(entry);
            return;
        }
        hasName = !wasStaged || VYK::rename(staging(folder), folder) == 0;
        if (hasName || attempt == 3) m_folders.erase(entry);
    }
    if (wasStaged && hasName) {
        LogProcess::Info(folder + "- Rename Folder Success");
        if (storageMode == 0) CPMSCommonFunctions::putArchiveOnServer(folder);
    }
    sendReptTrfStatNotification(folder);
    if (wasStaged) {
        // Gives other data sets of the same day time to finish before their staging folders are
        // examined.
        sleepUnlessStopping(m_pause);
        removeEmptyFolders(folder.substr(0, folder.rfind('/')));
    }
}

// Passes on folders that an earlier process had finished when it was killed.
void CPMSCommonFileWriter_R::handOnLeftovers(const std::stop_token& stop, const std::string& data, int storageMode) {
    std::vector<std::string> days;
    // Goes down through group and period to the folders of the days, whose entries are named by
    // time.
    for (const std::string& group : numberedFolders(data))
        for (const std::string& period : numberedFolders(group))
            std::ranges::move(numberedFolders(period), std::back_inserter(days));
    for (const std::string& day : days) {
        std::list<std::string> names;
        VYK::readDir(day, names);
        for (const std::string& name : names) {
            if (stop.stop_requested()) return;
            const std::string staged = day + "/" + name, folder = finalName(staged);
            if (!name.ends_with(kStaging) || !hasList(staged)) continue;
            {
                const std::lock_guard lock(m_lock);
                const LockedFile alone = lockAlone(staged);
                if (!alone) continue; // in use again, or by another collector
                // handOn gives up on a folder without an entry, so one is made that is ready and
                // has no open files.
                m_folders[folder] = {.storageMode = storageMode, .isReady = true};
                std::list<std::string> files;
                VYK::readDir(staged, files);
                // With the exclusive lock held, nobody is still writing these partial files, so
                // they are remains of the earlier process and must not be passed on.
                for (const std::string& file : files)
                    if (file.ends_with(".part")) VYK::unlink(staged + "/" + file);
            }
            // Both locks are released by now, as handOn takes them again.
            handOn(folder);
        }
    }
}

// Deletes the staging folders of data sets that have failed.
void CPMSCommonFileWriter_R::removeEmptyFolders(const std::string& parent) {
    std::list<std::string> names;
    VYK::readDir(parent, names);
    for (const std::string& name : names) {
        const std::string path = parent + "/" + name;
        const std::lock_guard lock(m_lock);
        // Folders with an entry are in use by this process or waiting for handOn.
        if (name.find(kStaging) == std::string::npos || m_folders.contains(finalName(path))) continue;
        const LockedFile alone = lockAlone(path);
        if (!alone) continue;
        // rmdir refuses a folder that still has files, so finished data is not lost here.
        if (::rmdir(VYK::getAbsolutePath(path).c_str()) == 0) continue;
        LogProcess::Info("SystemCall():del dir failed");
        LogProcess::Info(path);
        return;
    }
}

// ---- old files

u32 CPMSCommonFileWriter_R::clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData& config) {
    if (setting("DATA_SAVE_STYLE") == 2) {
        LogProcess::Info("Data saved in file so no need to delete");
        return rc::Ok;
    }
    const std::string data = dataFolder(config);
    if (!VYK::isDirectory(data)) {
        LogProcess::Warn("Path " + data + " is not exist.");
        return rc::Ok;
    }
    const refl::CDateTime today(now.As_tm(config.timeFormatFlag == 0), false); // as in the folders' names
    for (const std::string& group : numberedFolders(data))
        for (const std::string& period : numberedFolders(group)) {
            // The last part of the path is the granularity: ".../7/15" gives 15 and the short
            // keeping time, 1440 gives the long one. A number that can't be read counts as 0 and
            // also gets the long one.
            const int minutes = wholeNumber<int>(period.substr(period.rfind('/') + 1)).value_or(0);
            const int days = minutes >= 1 && minutes <= 60 ? config.keepDaysShortPeriod : config.keepDaysLongPeriod;
            removeOldDays(period, today, days);
            // The number of periods within a day is limited just where a single day is kept.
            if (days != 1) continue;
            for (const std::string& day : numberedFolders(period)) dealWithOverPeriods(day, config.keepPeriodCount);
        }
    return rc::Ok;
}

} // namespace nbi_export
