#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <atomic>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <shared_mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>

class CPollSnmp;
class Pdu;

enum EnDevPollStatus { DEV_POLL_STATUS_ONLINE = 1, DEV_POLL_STATUS_OFFLINE = 3 };

// Whether devices answer SNMP, their SNMPv3 registration, and the Y.1731 mode of NEs.
//   device_mgmt.cpp       the states
//   status_polls.cpp      the polls that determine them
//   v3_registration.cpp   SNMPv3 engines and users
//   pm_modes.cpp          Y.1731 modes
class ZARVO_API CPMSnmpDeviceMgmt {
public:
    static CPMSnmpDeviceMgmt* getInstance();
    CPMSnmpDeviceMgmt();

    // Returns the last known state; ONLINE for a device that was never polled. With pollNow, the device is polled
    // first.
    int getDevPollingStatus(u32 devId, bool pollNow);
    int getDevPollingStatus(const std::list<std::string>& nodeIds, std::map<u32, int>& statuses, bool pollNow); // 0
    void addDevPollingStatus(u32 devId, EnDevPollStatus);
    void removeDevPollingStatus(u32 devId);

    u32 syncPollDevStatusAndUpdateMemory(u32 devId); // 0, or the reason for the state
    // Polls all devices without waiting. The session's events set the states.
    void asyncPollDevStatus(CPollSnmp&, const std::list<u32>& devIds);

    // 0: an SNMPv3 device can be queried now; always 0 for other devices and null. Repeated calls are cheap.
    u32 handleV3Registration(const StDeviceInfo*);
    // Returns SNMPv3_MP_OK if an engine was deleted; the next registration discovers it again. 0: there was none. If
    // the device has never registered, asksDevice discovers its engine first, which takes long if it is switched off.
    int removeSnmpv3RegInfo(const StDeviceInfo*, bool asksDevice = true);
    // Does both, for a device whose engine may have changed. 0: it responds.
    u32 resetV3Registration(const StDeviceInfo&);

    // Y.1731 mode: 1 enabled, 2 disabled
    int getPMModeStatusforNE(u32 neId); // the last known one
    u32 fetchPMModeStatusForNE(const std::set<u32>& neIds);
    u32 GetPmModeByQcmd(u32 neId, int& mode); // queries it now; not changed if this fails

private:
    void startPoll(CPollSnmp&, const DevicePtr&);
    void sendPoll(CPollSnmp&, const DevicePtr&);
    void registerAndPollAgain(CPollSnmp&, const DevicePtr&);
    void handleSnmpCallback(CPollSnmp&, int reason, const Pdu& answer, const DevicePtr&);
    SnmpTarget pollTarget(const StDeviceInfo&) const;

    bool needsV3Registration(const StDeviceInfo&);
    Result registerV3User(const StDeviceInfo&, const std::string& engineId);

    u32 GetPmModeByQcmdBatch(const std::list<u32>& neIds);

    const u16 m_usPollRetryTimes, m_usPollTimeoutSecond;
    std::shared_mutex m_mtxDevPollStatus;
    std::unordered_map<u32, EnDevPollStatus> m_mapDevPollStatus;

    std::mutex m_registrationMutex; // never held during a request to a device
    std::unordered_set<u32> m_lstV3RegisteredDev;
    std::unordered_map<u32, std::string> m_mapDevEngineID;
    std::unordered_map<std::string, u32> m_mapEngineIDDev; // the device that was last found with an engine

    std::mutex m_mtxPmMode;
    std::unordered_map<u32, int> m_mapPmMode; // only NEs that were enabled at some time
    std::atomic<u32> m_lastPmModeNe = 0;      // the last one in the latest query of several
};
