#include "device_info/polling/device_mgmt.h"

#include "device_info/polling/poll_snmp.h"
#include "device_info/polling/settings.h"
#include "pm_common/loaded.h"

#include <cstdlib>

CPMSnmpDeviceMgmt* CPMSnmpDeviceMgmt::getInstance() {
    static auto& instance = *new OnePerInstallation<CPMSnmpDeviceMgmt>;
    return &instance.get([] { return std::make_unique<CPMSnmpDeviceMgmt>(); });
}

CPMSnmpDeviceMgmt::CPMSnmpDeviceMgmt()
    : m_usPollRetryTimes(static_cast<u16>(setting("POLL_RETRY_TIMES"))),
      m_usPollTimeoutSecond(static_cast<u16>(setting("POLL_TIMEOUT_SECOND"))) {}

int CPMSnmpDeviceMgmt::getDevPollingStatus(u32 devId, bool pollNow) {
    if (pollNow) syncPollDevStatusAndUpdateMemory(devId);
    const std::shared_lock lock(m_mtxDevPollStatus);
    const auto found = m_mapDevPollStatus.find(devId);
    return found != m_mapDevPollStatus.end() ? found->second : DEV_POLL_STATUS_ONLINE;
}

int CPMSnmpDeviceMgmt::getDevPollingStatus(const std::list<std::string>& nodeIds, std::map<u32, int>& statuses,
                                           bool pollNow) {
    std::list<u32> devIds;
    for (const std::string& nodeId : nodeIds)
        devIds.push_back(static_cast<u32>(std::strtol(nodeId.c_str(), nullptr, 10)));
    if (pollNow)
        if (const auto session = CPollSnmp::open()) {
            session->m_registersSilent = true;
            asyncPollDevStatus(*session, devIds);
            while (session->m_nPendingReq > 0) session->SNMPProcessEvents();
        }
    for (const u32 devId : devIds) statuses[devId] = getDevPollingStatus(devId, false);
    return 0;
}

void CPMSnmpDeviceMgmt::addDevPollingStatus(u32 devId, EnDevPollStatus status) {
    const std::lock_guard lock(m_mtxDevPollStatus);
    m_mapDevPollStatus[devId] = status;
}

void CPMSnmpDeviceMgmt::removeDevPollingStatus(u32 devId) {
    {
        const std::lock_guard lock(m_mtxDevPollStatus);
        m_mapDevPollStatus.erase(devId);
    }
    LogProcess::Info("removeDevPollingStatus, Device ID:" + std::to_string(devId));
}
