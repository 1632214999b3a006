#include "adapters/bulk_file/nb_file_compressor.h"

#include "pm_common/clock.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace bulk_file {

std::pair<long, long> compressionTimer(const refl::CDateTime& now) {
    int interval = nbi::setting("PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS");
    interval = interval > 60 ? interval / 60 * 60 : interval / 15 * 15;
    int minute = nbi::setting("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS");
    if (minute >= interval) minute = 50;
    // Only in this hour if it has just begun.
    long first = (minute * 60 + 3600 - now.secs() % 3600) % 3600;
    if (first < minute * 60 - 300) first += 3600;
    return {first, interval * 60L};
}

void NBFileCompressor::startTimer(std::pair<long, long> seconds) {
    m_timer = CTimerHandlerTask::instance()->registerForTimer(
        [] { LogProcess::Info("QDVS is deployed....No compression to be done"); }, seconds.first, seconds.second);
}

void NBFileCompressor::pushQueue(stNBFileGenInfo file) {
    const std::lock_guard lock(m_lock);
    m_latest = std::max(m_latest, file.end);
    m_directories.emplace(file.directory, file.type);
    m_files.insert(std::move(file));
}

void NBFileCompressor::clearQueue() {
    const std::lock_guard lock(m_lock);
    m_files.clear();
    m_directories.clear();
}

std::set<stNBFileGenInfo> NBFileCompressor::getQueue() const {
    const std::lock_guard lock(m_lock);
    return m_files;
}

NBFileCompressor::Directories NBFileCompressor::getDirectories() const {
    const std::lock_guard lock(m_lock);
    return m_directories;
}

void NBFileCompressor::addDirectories(Directories directories) {
    const std::lock_guard lock(m_lock);
    m_directories.merge(directories);
}

NBFileCompressor::DeviceList NBFileCompressor::getDeviceListFromTask(const CDevInfoMgmt& tasks) const {
    DeviceList devices;
    for (const TaskPtr& task : tasks.getAllTaskInfo()) {
        if (task->iTaskStatus == 0) continue;
        const auto type = std::ranges::find(m_emptyFiles.types, task->key.nType, &std::pair<int, EnNBFileType>::first);
        if (type != m_emptyFiles.types.end()) devices.emplace(task->key.ulDevID, type->second);
    }
    return devices;
}

void NBFileCompressor::generateEmptyFile(const CDevInfoMgmt& tasks) {
    const std::set<stNBFileGenInfo> written = getQueue();
    if (written.empty()) LogProcess::Info(std::string(m_emptyFiles.what) + "DLM NB File Path Empty.");
    DeviceList devices = getDeviceListFromTask(tasks);
    for (const stNBFileGenInfo& file : written) devices.erase({file.devId, file.type});

    std::unique_lock lock(m_lock);
    const refl::CDateTime latest = m_latest, end = latest - std::chrono::hours(m_emptyFiles.hoursLate);
    lock.unlock();
    const std::tm hour = latest.As_tm();
    const refl::CDateTime deadline(hour.tm_year + 1900, hour.tm_mon + 1, hour.tm_mday, hour.tm_hour, 58);
    for (const auto& [devId, type] : devices) {
        if (ZarvoIsExit()) return;
        if (m_emptyFiles.endsWithTheHour && CollectClock::instance().now() > deadline)
            return LogProcess::Warn("Max empty file generation limit reached");
        const int minutes = m_emptyFiles.minutes;
        m_writer.generateNBFile({devId, type, end - std::chrono::minutes(minutes), end, minutes, {}, {}});
    }
}

} // namespace bulk_file
