#include "nbi_export/dlm_archives.h"

#include "common/result_codes.h"
#include "nbi_export/settings.h"
#include "pm_common/daily_timer.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/locked_file.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace nbi_export {

namespace {

std::string root() { return nbi::northboundDirectory(CPMSCommonFunctions::getKwtsConfigValue("BASE_DIR_SYS", "")); }

template <class T> std::shared_ptr<T> shared() {
    static std::mutex lock;
    static std::weak_ptr<T> one;
    const std::lock_guard guard(lock);
    std::shared_ptr<T> held = one.lock();
    if (!held) one = held = std::make_shared<T>();
    return held;
}

// Adds the finished files. Those that are still being written have another extension.
void addFiles(const std::string& directory, std::vector<std::string>& files) {
    std::error_code error;
    for (fs::directory_iterator entry(directory, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == ".csv") files.push_back(entry->path());
}

// Moves the files in the staging directories to the archive.
bool pack(const std::string& archive, const std::vector<std::string>& directories) {
    const std::string archives = fs::path(archive).parent_path();
    CPMSCommonFunctions::createDir(archives);
    const LockedFile alone(archives, O_RDONLY | O_DIRECTORY); // other collectors use the same directories
    std::list<std::string> allowed;
    CPMSCommonFunctions::GetWhiteListForPathChecked(allowed);
    std::vector<std::string> files;
    for (const std::string& directory : directories)
        if (CPMSCommonFunctions::checkForbiddenchrsProcessForPath(directory, allowed))
            addFiles(directory, files);
        else
            failure(rc::PathRefused, "The directory of " + directory + " has a commond injection risk.");
    if (!files.empty()) {
        if (CPMSCommonFunctions::addToTarGz(archive, files) != 0) return false;
        nbi::changeFilePermissionAndOwner(archive);
    }
    std::error_code ignored;
    for (const std::string& file : files) fs::remove(file, ignored);
    for (const fs::path directory : directories) // only deletes empty ones
        if (fs::remove(directory, ignored)) fs::remove(directory.parent_path(), ignored);
    return true;
}

} // namespace

const char* modelGroup(const std::string& deviceType) {
    constexpr std::string_view il2s[] = {"RH3200T", "RH3400-X17", "RH3400-X7", "RH3400-X15"};
    return kModelGroups[std::ranges::find(il2s, deviceType) == std::end(il2s)];
}

// ---- creating archives

std::shared_ptr<CPMSDLMFileCompressor> CPMSDLMFileCompressor::getInstance() { return shared<CPMSDLMFileCompressor>(); }

CPMSDLMFileCompressor::CPMSDLMFileCompressor() : m_archivePrefix(nbi::filePrefix()) {
    const StTimer times = timer(refl::CDateTime::Now());
    CTimerHandlerTask& timers = *CTimerHandlerTask::instance();
    timers.activate(1); // the process that uses the writer may have no other timers
    m_timer = timers.registerForTimer([this] { handle_timeout(refl::CDateTime::Now()); }, times.firstSeconds,
                                      times.intervalSeconds);
    LogProcess::Debug("Initial timer for Compressing DLM NB files, nDelayTime = " + std::to_string(times.firstSeconds) +
                      ", nDLMTimerInternalSec = " + std::to_string(times.intervalSeconds));
}

CPMSDLMFileCompressor::StTimer CPMSDLMFileCompressor::timer(const refl::CDateTime& now) {
    int interval = nbi::setting("PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS");
    interval = interval > 60 ? interval / 60 * 60 : std::max(interval / 15 * 15, 15);
    int minute = nbi::setting("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS");
    if (minute >= interval) minute = 50;
    return {(minute - now.As_tm().tm_min + 60) * 60L, interval * 60L}; // in the next hour
}

void CPMSDLMFileCompressor::addDirectoryToCompress(const std::string& directory, const std::string& archives) {
    const std::lock_guard lock(m_lock);
    m_directories.emplace(directory, archives);
}

u32 CPMSDLMFileCompressor::handle_timeout(const refl::CDateTime& now) {
    std::map<std::string, std::string> directories;
    {
        const std::lock_guard lock(m_lock);
        directories.swap(m_directories);
    }
    if (directories.empty()) {
        LogProcess::Debug("DLM NB File Path Empty. NO DLM NB file is generated. Current time is: " +
                          now.AsString("%Y-%m-%d %H:%M"));
        return 14;
    }
    std::map<std::string, std::vector<std::string>> archives;
    for (const auto& [directory, target] : directories) archives[target].push_back(directory);
    u32 result = rc::Ok;
    for (const auto& [target, staged] : archives) {
        if (pack(target + "/" + m_archivePrefix + now.AsString("_%d%m%y_%H00.tar.gz"), staged)) continue;
        result = rc::Failed;
        for (const std::string& directory : staged) addDirectoryToCompress(directory, target); // for the next time
    }
    return result;
}

// ---- deleting old archives

std::shared_ptr<CPMSDLMDataFileDeleter> CPMSDLMDataFileDeleter::getInstance() {
    return shared<CPMSDLMDataFileDeleter>();
}

CPMSDLMDataFileDeleter::CPMSDLMDataFileDeleter()
    : m_timer(
          everyDayAt(nbi::setting("PMS_NB_DLM_DELETION_TIMER_TIME"), [] { handle_timeout(refl::CDateTime::Now()); })) {}

void CPMSDLMDataFileDeleter::handle_timeout(const refl::CDateTime& now) {
    for (const std::string group : kModelGroups) nbi::deleteOldArchives(root() + "/" + group, now);
}

} // namespace nbi_export
