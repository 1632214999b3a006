#include "device_info/polling/poll_processor.h"

#include "common/result_codes.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/polling/poll_snmp.h"
#include "tracelog/tracelog.h"

using namespace std::chrono_literals;

CSnmpDevPollProcessor::~CSnmpDevPollProcessor() {
    {
        const std::lock_guard lock(m_lock);
        m_running = false;
    }
    m_filled.notify_all();
    wait();
}

void CSnmpDevPollProcessor::addDevToPollQueue(const std::set<u32>& devIds) {
    if (devIds.empty()) return;
    {
        const std::lock_guard lock(m_lock);
        m_pollQueue.insert(devIds.begin(), devIds.end());
    }
    m_filled.notify_all();
}

std::list<u32> CSnmpDevPollProcessor::getDevsFromPollQueue(bool wait) {
    std::unique_lock lock(m_lock);
    if (wait) m_filled.wait(lock, ZarvoExitToken(), [this] { return !m_running || !m_pollQueue.empty(); });
    std::list<u32> devIds;
    while (!m_pollQueue.empty() && devIds.size() < m_maxDevCount)
        devIds.push_back(m_pollQueue.extract(m_pollQueue.begin()).value());
    return devIds;
}

int CSnmpDevPollProcessor::svc() {
    LogProcess::Warn("Starting device polling process");
    const auto session = CPollSnmp::open();
    if (!session) {
        LogProcess::Warn("Can't get snmp engine, ending snmp message process");
        return static_cast<int>(rc::Failed);
    }
    while (m_running && !ZarvoIsExit()) {
        try {
            const std::list<u32> devIds = getDevsFromPollQueue(session->m_nPendingReq == 0);
            if (!devIds.empty())
                CPMSnmpDeviceMgmt::getInstance()->asyncPollDevStatus(*session, devIds);
            else if (session->m_nPendingReq > 0)
                session->SNMPProcessEvents(100ms);
        } catch (const std::exception& e) {
            LogProcess::Warn(std::string("Catch One exception in snmp message processor: ") + e.what());
        }
    }
    LogProcess::Warn("Ending snmp message process");
    return 0;
}
