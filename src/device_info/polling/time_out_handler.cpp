/*
 * Renews the SNMPv3 registrations of devices in background threads. addTimeOutDevice() puts an ID
 * into a set, which a waiting thread takes as a whole. The thread leaves out devices that were
 * reset too recently, asks the others for their engine IDs over one session and resets those that
 * answer. The queue and the reset times have separate locks, and neither is held during network
 * requests.
 */
#include "device_info/polling/time_out_handler.h"

#include "common/result_codes.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/polling/poll_snmp.h"
#include "device_info/polling/polled_devices.h"
#include "device_info/polling/settings.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "snmp/v3.h"

using std::to_string;

CDeviceTimeOutHandler* CDeviceTimeOutHandler::getInstance() {
    static OnePerInstallation<CDeviceTimeOutHandler> instance; // destroyed at the end, so that its threads are joined
    return &instance.get([] { return std::make_unique<CDeviceTimeOutHandler>(); });
}

CDeviceTimeOutHandler::CDeviceTimeOutHandler() : m_resetInterval(setting("DEV_TIMEOUT_HANDLER_INTERVAL")) {
    activate(setting("DEV_TIMEOUT_HANDLER_THRD_CNT"));
}

CDeviceTimeOutHandler::~CDeviceTimeOutHandler() {
    {
        // The flag is changed under the queue's lock; otherwise a thread could miss the
        // notification between its check and its wait. The threads are joined here, before the
        // members they use are destroyed.
        const std::lock_guard lock(m_queueLock);
        m_running = false;
    }
    m_filled.notify_all();
    wait();
}

void CDeviceTimeOutHandler::addTimeOutDevice(u32 devId) {
    {
        const std::lock_guard lock(m_queueLock);
        // A device that is added several times before a thread takes the set is handled once.
        m_timeOutDevices.insert(devId);
    }
    m_filled.notify_one();
}

std::set<u32> CDeviceTimeOutHandler::takeTimeOutDevices() {
    std::unique_lock lock(m_queueLock);
    m_filled.wait(lock, ZarvoExitToken(), [this] { return !m_running || !m_timeOutDevices.empty(); });
    // Taking everything at once lets one discovery round cover all waiting devices. Devices still
    // queued at shutdown are dropped, because the empty result ends the loop in svc().
    return m_running && !ZarvoIsExit() ? std::exchange(m_timeOutDevices, {}) : std::set<u32>();
}

int CDeviceTimeOutHandler::svc() {
    LogProcess::Warn("Starting CDeviceTimeOutHandler thread");
    for (std::set<u32> devIds; !(devIds = takeTimeOutDevices()).empty();)
        callLogged("CDeviceTimeOutHandler", [&] { processDeviceTimeOut(devIds); });
    LogProcess::Warn("Ending CDeviceTimeOutHandler thread");
    return 0;
}

// Discovers the engines of all these devices at the same time, because most of them won't respond. A device that
// responds is reset.
void CDeviceTimeOutHandler::processDeviceTimeOut(const std::set<u32>& devIds) {
    std::list<u32> due;
    for (const u32 devId : devIds)
        if (isNeedResetEngineID(devId)) due.push_back(devId);
    if (due.empty()) return;
    const auto session = CPollSnmp::open();
    if (!session) return; // their next polls add them again

    const PolledDevices devices(due);
    std::list<DevicePtr> answering;
    for (const u32 devId : due) {
        DevicePtr device;
        if (const u32 code = devices.getDevSNMPInfoByDevID(devId, device)) {
            failure(code, "Get device info,failed. dev Id:" + to_string(devId));
            continue;
        }
        // The callback refers to the local list, so the event loop below must run until no request
        // is left.
        ZARVOGetEngineID(device->pTarget->get_address(), *session, [&answering, device](const OctetStr& engineId) {
            if (!engineId.empty()) answering.push_back(device);
        });
    }
    while (session->SNMPProcessEvents() > 0)
        ;
    // Each reset performs its own blocking discovery. It is done after the loop, because inside a
    // callback it would hold up the answers of the other devices.
    for (const DevicePtr& device : answering)
        if (const u32 code = resetEngineID(device.get()))
            failure(code, "resetEngineID failed. dev Id:" + to_string(device->ulDevId));
}

bool CDeviceTimeOutHandler::isNeedResetEngineID(u32 devId) {
    const std::lock_guard lock(m_resetTimesLock);
    const auto last = m_resetTimes.find(devId);
    // With an interval of 30 minutes, a device that was reset at 10:00 is left alone until 10:30
    // and is due again from that moment.
    if (last == m_resetTimes.end() || last->second <= refl::CDateTime::Now().AddMin(-m_resetInterval)) return true;
    if (last->second > refl::CDateTime::Now()) return true; // the clock was set back
    LogProcess::Warn("Last EngineID Reset was within ONE DAY...Time: " + last->second.AsString("%Y-%m-%d %H:%M:%S"));
    return false;
}

u32 CDeviceTimeOutHandler::resetEngineID(const StDeviceInfo* device) {
    if (!device) return failure(rc::MissingRecord, "NULL pointer found in pDeviceInfo");
    // A failed reset isn't recorded, so the device can be tried again as soon as it is added
    // again.
    if (const u32 code = CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(*device)) return code;
    const std::lock_guard lock(m_resetTimesLock);
    m_resetTimes[device->ulDevId] = refl::CDateTime::Now();
    return rc::Ok;
}
