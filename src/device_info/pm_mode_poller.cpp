#include "device_info/pm_mode_poller.h"

#include "tracelog/tracelog.h"

using namespace std::chrono_literals;

CPWGetDevPMMode::~CPWGetDevPMMode() {
    {
        std::lock_guard lock(m_lock);
        m_running = false;
    }
    m_ended.notify_all();
    wait();
}

void CPWGetDevPMMode::addDevToPollList(u32 devId) {
    std::lock_guard lock(m_lock);
    m_pollList.insert(devId);
}

std::set<u32> CPWGetDevPMMode::getDevIdFromList() {
    std::unique_lock lock(m_lock);
    // Waits without being woken, so that requests which arrive in the meantime are sent together.
    if (m_pollList.empty()) m_ended.wait_for(lock, ZarvoExitToken(), 2s, [this] { return !m_running; });
    return std::exchange(m_pollList, {});
}

void CPWGetDevPMMode::process(const std::set<u32>& devIds) {
    try {
        m_query(devIds);
    } catch (const std::exception& e) {
        LogProcess::Warn(std::string("Catch One exception in CPWGetPMMode svc: ") + e.what());
    }
}

int CPWGetDevPMMode::svc() {
    LogProcess::Warn("Starting PM Mode query process");
    while (m_running && !ZarvoIsExit())
        if (const std::set<u32> devIds = getDevIdFromList(); !devIds.empty()) process(devIds);
    LogProcess::Warn("Ending CPWGetPMMode query process");
    return 0;
}
