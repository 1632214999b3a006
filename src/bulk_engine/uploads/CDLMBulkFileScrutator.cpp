/*
 * Finds uploads by looking into the devices' directories and passes each bulk file to
 * parseDLMNoTrapFile once all its files are complete. expectFiles registers the work; the thread
 * in svc then repeats three steps: drop overdue entries, scan, parse what is complete. Callers and
 * thread share m_mapBulkFileInfo under m_lock, which is released while directories are read and
 * files are parsed.
 */
#include "bulk_engine/uploads/CDLMBulkFileScrutator.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/settings.h"
#include "bulk_engine/uploads/CCommonFunctions.h"
#include "bulk_engine/uploads/bulk_files.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/clock.h"

#include <filesystem>

namespace {

// Converts to the largest value, which is also what file_size returns on an error.
constexpr std::uintmax_t kNotSeen = -1;

// Whether the device has stopped writing since the last check.
bool isComplete(const std::string& path, std::uintmax_t& lastSize) {
    // With an error code, file_size doesn't throw for a file that isn't there yet.
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error); // kNotSeen: the file doesn't exist
    // The exchange must come first, because it stores the new size on every check. A file first
    // seen with 500 bytes differs from kNotSeen and waits; 500 again at the next check means
    // complete. A file missing twice also has equal sizes, hence the second condition.
    return std::exchange(lastSize, size) == size && size != kNotSeen;
}

} // namespace

CDLMBulkFileScrutator* CDLMBulkFileScrutator::getInstance() {
    static CDLMBulkFileScrutator instance;
    return &instance;
}

CDLMBulkFileScrutator::CDLMBulkFileScrutator() : m_interval(engineSetting("DLM_BULK_FILE_CHECK_INTERVAL")) {}

CDLMBulkFileScrutator::~CDLMBulkFileScrutator() {
    {
        // Changed under the lock, so that svc can't miss it between testing m_running and starting
        // to wait.
        const std::lock_guard lock(m_lock);
        m_running = false;
    }
    m_stopping.notify_all();
    // The thread uses the members, so it must have ended before they are destroyed.
    wait();
}

bool CDLMBulkFileScrutator::isNESupportRename(u32 devId) {
    structDeviceInfo device;
    // Device 0 isn't looked up; like a failed lookup, it asks for the attribute with an empty type
    // and version.
    if (devId != 0 && CDeviceInfoMgr::getInstance()->getSummary(devId, device) != rc::Ok) {
        LogProcess::Warn("Failed to PMSGetDeviceInfoByDevID while getting NeSupportrename info");
        device = {};
    }
    return CBulkDevAttributeMap::getInstance()->getRenameSupportByDeviceTypeId(
               {device.usDevTypeID, device.strDevDetailVersion}) == 1;
}

void CDLMBulkFileScrutator::expectFiles(const std::string& bulkFile, const std::list<std::string>& files,
                                        refl::CDateTime deadline) {
    _stFileNameInfo info{{}, deadline};
    for (const std::string& file : files) info.missing.push_back({file, kNotSeen});
    const std::lock_guard lock(m_lock);
    // Replaces an earlier entry of the same name, including its deadline and the sizes seen so
    // far. An entry without files counts as complete at the next scan.
    m_mapBulkFileInfo[bulkFile] = std::move(info);
}

void CDLMBulkFileScrutator::forgetOverdue() {
    const refl::CDateTime now = CollectClock::instance().now();
    const std::lock_guard lock(m_lock);
    std::erase_if(m_mapBulkFileInfo, [&](const auto& entry) {
        // A deadline equal to the current time is not yet over.
        if (entry.second.deadline >= now) return false;
        LogProcess::Warn("Due to time limit request deleted is " + entry.first);
        return true;
    });
}

// Returns where the device uploads, according to the first of its tasks in the name.
std::string CDLMBulkFileScrutator::getDLMFTPPath(const std::string& bulkFile) {
    int devId = 0;
    std::set<int> indexes;
    CCommonFunctions::parseBulkFileName(bulkFile, devId, indexes);
    if (devId <= 0 || indexes.empty()) {
        LogProcess::Warn("No Task Information(Index) found In file Name :" + bulkFile);
        return {};
    }
    // The rows are numbered per adapter type, so the name must decide which adapter is asked.
    const bool isY1731 = bulkFile.find("Y1731_EXT") != std::string::npos;
    auto* const adapter =
        adapterOf(static_cast<u32>(devId), {isY1731 ? EnCollectorType::Y1731 : EnCollectorType::Bulk});
    const auto tasks = adapter ? tasksInRows(*adapter, static_cast<u32>(devId), indexes) : std::nullopt;
    return tasks && !tasks->empty() ? (*tasks->begin())->oXFtpConfig.strBaseDir : std::string();
}

std::list<std::string> CDLMBulkFileScrutator::scanBulkFileDir() {
    std::map<std::string, _stFileNameInfo> expected;
    {
        const std::lock_guard lock(m_lock);
        // A copy, so that expectFiles doesn't have to wait for slow directories.
        expected = m_mapBulkFileInfo;
    }
    std::list<std::string> complete;
    for (auto& [bulkFile, info] : expected) { // without the lock, because devices and directories may be slow
        const std::string uploads = getDLMFTPPath(bulkFile);
        const std::string dir = (uploads.ends_with('/') ? uploads : uploads + '/') + kBulkStatisticsDir + '/';
        info.missing.remove_if([&](File& file) { return isComplete(dir + file.name, file.lastSize); });
        const std::lock_guard lock(m_lock);
        const auto known = m_mapBulkFileInfo.find(bulkFile);
        // The entry may have been removed while the lock was free.
        if (known == m_mapBulkFileInfo.end()) continue;
        // Keeps the sizes just seen, which the next scan compares with.
        known->second.missing = info.missing;
        if (!info.missing.empty()) continue;
        // Removed before it is parsed, so the next scan doesn't return it again.
        m_mapBulkFileInfo.erase(known);
        complete.push_back(bulkFile);
    }
    return complete;
}

int CDLMBulkFileScrutator::svc() {
    std::unique_lock lock(m_lock);
    while (m_running && !ZarvoIsExit()) {
        lock.unlock();
        std::list<std::string> complete;
        callLogged("CDLMBulkFileScrutator", [&] {
            forgetOverdue();
            complete = scanBulkFileDir();
        });
        for (const std::string& bulkFile : complete) {
            LogProcess::Warn("Destination file received from scanner to parse is " + bulkFile);
            callLogged("CDLMBulkFileScrutator", [&] { parseDLMNoTrapFile(bulkFile); });
        }
        lock.lock();
        // Releases the lock while waiting, and ends early when the destructor or the host stops
        // the thread.
        m_stopping.wait_for(lock, ZarvoExitToken(), m_interval, [&] { return !m_running; });
    }
    return 0;
}
