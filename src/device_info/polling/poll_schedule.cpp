#include "device_info/polling/poll_schedule.h"

#include "device_info/polling/device_mgmt.h"
#include "device_info/polling/settings.h"
#include "device_info/polling/status_timer.h"
#include "device_info/polling/time_out_handler.h"
#include "tracelog/tracelog.h"

CSnmpDevPollSchedule* CSnmpDevPollSchedule::getInstance() {
    static CSnmpDevPollSchedule instance;
    return &instance;
}

CSnmpDevPollSchedule::CSnmpDevPollSchedule()
    : m_leadMinutes(setting("MAX_DEV_POLL_MINUTE")),
      m_onlineDevPollProcessor(static_cast<u32>(setting("MAX_ONLINE_DEV_COUNT"))),
      m_offlineDevPollProcessor(static_cast<u32>(setting("MAX_OFFLINE_DEV_COUNT"))) {
    CPortPoolMgr::instance(); // created first, like the handler, so that the threads end before it is destroyed
    CDeviceTimeOutHandler::getInstance();
    const int threads = setting("DEV_POLL_THREAD_NUM");
    if (m_onlineDevPollProcessor.activate(threads) != 0)
        LogProcess::Warn("Failed to active m_onlineDevPollProcessor threads");
    if (m_offlineDevPollProcessor.activate(threads) != 0)
        LogProcess::Warn("Failed to active m_offlineDevPollProcessor threads");
    const long second = refl::CDateTime::Now().secs() % 60;
    m_tick = CDevStatusTimerHandlerTask::getInstance().registerForTimer(
        [this] { handle_timeout(refl::CDateTime::Now()); }, (60 - second) % 60, 60);
    LogProcess::Info("Initial timer for Polling device");
}

void CSnmpDevPollSchedule::pushDevPollTask(const StDevPollTask& task) {
    if (!task.time.isValid()) return;
    const std::lock_guard lock(m_lock);
    m_schedule[task.time - std::chrono::minutes(m_leadMinutes)].insert(task.devId);
}

void CSnmpDevPollSchedule::removeDevPollingStatus(u32 devId) {
    const std::lock_guard lock(m_lock);
    for (auto& [time, devIds] : m_schedule) devIds.erase(devId);
    std::erase_if(m_schedule, [](const auto& entry) { return entry.second.empty(); });
    CPMSnmpDeviceMgmt::getInstance()->removeDevPollingStatus(devId);
}

void CSnmpDevPollSchedule::handle_timeout(refl::CDateTime now) {
    now -= std::chrono::milliseconds(now.msecs() % 60'000);
    std::set<u32> due, online, offline;
    {
        const std::lock_guard lock(m_lock);
        const auto later = m_schedule.upper_bound(now);
        for (auto entry = m_schedule.begin(); entry != later; entry = m_schedule.erase(entry)) due.merge(entry->second);
    }
    for (const u32 devId : due) {
        const bool isOnline =
            CPMSnmpDeviceMgmt::getInstance()->getDevPollingStatus(devId, false) == DEV_POLL_STATUS_ONLINE;
        LogProcess::Debug((isOnline ? "Device is added to online polling queue, Device ID:"
                                    : "Device is added to offline polling queue, Device ID:") +
                          std::to_string(devId));
        (isOnline ? online : offline).insert(devId);
    }
    m_onlineDevPollProcessor.addDevToPollQueue(online);
    m_offlineDevPollProcessor.addDevToPollQueue(offline);
}
