/*
 * Keeps a list of devices whose tasks are to be updated, each with the time after which it may be
 * taken, and works through it in a thread of its own. svc() takes one due entry at a time and
 * passes it to processDevice(), which puts failures back with a delay. The list and the running
 * flag are shared under m_lock, which is not held while a device is updated.
 */
#include "bulk_engine/tasks/CNEUpgradeProcessor.h"

#include "bulk_engine/settings.h"
#include "bulk_engine/tasks/CNEUpgradeHandler.h"
#include "common/result_codes.h"
#include "dbgate/outage_watch.h"
#include "pm_common/clock.h"
#include "tracelog/tracelog.h"

namespace {
constexpr std::chrono::minutes kRetryAfter{15};
constexpr std::chrono::seconds kLookInterval{5};
} // namespace

CNEUpgradeProcessor* CNEUpgradeProcessor::getInstance() {
    static CNEUpgradeProcessor instance;
    return &instance;
}

CNEUpgradeProcessor::CNEUpgradeProcessor() { activate(1); }

CNEUpgradeProcessor::~CNEUpgradeProcessor() {
    {
        const std::lock_guard lock(m_lock);
        // Set under the lock, so that svc() cannot miss the change between its check and its wait.
        m_running = false;
    }
    m_stopping.notify_all();
    wait();
}

void CNEUpgradeProcessor::addDevice(u32 devId, bool retry) {
    const auto wait = retry ? kRetryAfter : std::chrono::minutes(engineSetting("WAITTIME_REBUILD_DEVTASK"));
    const Entry entry{devId, CollectClock::instance().steady() + wait};
    const std::lock_guard lock(m_lock);
    // New requests go to the front and retries to the back. getDueDevice() takes the first due
    // entry, so a new request goes before a retry when both are due.
    m_entries.insert(retry ? m_entries.end() : m_entries.begin(), entry);
}

bool CNEUpgradeProcessor::getDueDevice(u32& devId) {
    const auto now = CollectClock::instance().steady();
    const std::lock_guard lock(m_lock);
    const auto due = std::ranges::find_if(m_entries, [&](const Entry& entry) { return entry.due < now; });
    if (due == m_entries.end()) return false;
    devId = due->devId;
    m_entries.erase(due);
    return true;
}

int CNEUpgradeProcessor::svc() {
    std::unique_lock lock(m_lock);
    while (m_running && !ZarvoIsExit()) {
        // getDueDevice() and addDevice() lock the same non-recursive mutex, so it must be free
        // here.
        lock.unlock();
        u32 devId = 0;
        const bool isDue = getDueDevice(devId);
        if (isDue) callLogged("the tasks of an upgraded device", [&] { processDevice(devId); });
        lock.lock();
        if (!isDue) m_stopping.wait_for(lock, ZarvoExitToken(), kLookInterval, [&] { return !m_running; });
    }
    return 0;
}

void CNEUpgradeProcessor::processDevice(u32 devId) {
    const dao::OutageWatch watch;
    std::set<u32> failed;
    if (devId == 0)
        failed = processForAllDevice();
    else if (CNEUpgradeHandler::handleModifyCollectionsForNE(devId) != rc::Ok)
        failed = {devId};
    // This replaces the set, so after an outage a run for device 0 is repeated for all devices.
    if (watch.sawOutage()) failed = {devId}; // tasks may be missing because they could not be read
    for (const u32 each : failed) addDevice(each, true);
}

std::set<u32> CNEUpgradeProcessor::processForAllDevice() {
    if (engineSetting("SYNC_VERSION_FOR_DEV_TASK") != 0) return CNEUpgradeHandler::handleModifyAllCollections();
    LogProcess::Warn("Syncrhonizing device task is not configured");
    return {};
}
