#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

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
//   status_polls.cpp      polls, which find them out
//   v3_registration.cpp   SNMPv3 engines and users
//   pm_modes.cpp          Y.1731 modes
class ZARVO_API CPMSnmpDeviceMgmt {
public:
    static CPMSnmpDeviceMgmt* getInstance();
    CPMSnmpDeviceMgmt();

    // The last known state; ONLINE for a device that was never polled. With pollNow the device is asked first.
    int getDevPollingStatus(u32 devId, bool pollNow);
    int getDevPollingStatus(const std::list<std::string>& nodeIds, std::map<u32, int>& statuses, bool pollNow); // 0
    void addDevPollingStatus(u32 devId, EnDevPollStatus);
    void removeDevPollingStatus(u32 devId);

    u32 syncPollDevStatusAndUpdateMemory(u32 devId); // 0, or why the state is what it was
    // Asks all devices and waits for none: the session's events bring the states.
    void asyncPollDevStatus(CPollSnmp&, const std::list<u32>& devIds);

    // 0: an SNMPv3 device can be asked now; also for every other device, and for null. Repeated calls cost nothing.
    u32 handleV3Registration(const StDeviceInfo*);
    // SNMPv3_MP_OK: forgotten, the next registration asks the device for its engine anew. 0: no engine known. Without
    // asksDevice the engine of a device that never registered stays unknown: one that is off would hold up its caller.
    int removeSnmpv3RegInfo(const StDeviceInfo*, bool asksDevice = true);
    // Both, for a device whose engine may have changed. 0: it answers.
    u32 resetV3Registration(const StDeviceInfo&);

    // Y.1731 mode: 1 enabled, 2 not
    int getPMModeStatusforNE(u32 neId); // the last known one
    u32 fetchPMModeStatusForNE(const std::set<u32>& neIds);
    u32 GetPmModeByQcmd(u32 neId, int& mode); // asks now; a failure leaves the mode alone

private:
    void startPoll(CPollSnmp&, const DevicePtr&);
    void sendPoll(CPollSnmp&, const DevicePtr&);
    void handleSnmpCallback(int reason, const Pdu& answer, const StDeviceInfo&);
    SnmpTarget pollTarget(const StDeviceInfo&) const;

    bool needsV3Registration(const StDeviceInfo&);
    Result registerV3User(const StDeviceInfo&, const std::string& engineId);

    u32 GetPmModeByQcmdBatch(const std::list<u32>& neIds);

    const u16 m_usPollRetryTimes, m_usPollTimeoutSecond;
    std::shared_mutex m_mtxDevPollStatus;
    std::unordered_map<u32, EnDevPollStatus> m_mapDevPollStatus;

    std::mutex m_registrationMutex; // never held while a device is asked
    std::unordered_set<u32> m_lstV3RegisteredDev;
    std::unordered_map<u32, std::string> m_mapDevEngineID;
    std::unordered_map<std::string, u32> m_mapEngineIDDev; // the device that was last found at an engine

    std::mutex m_mtxPmMode;
    std::unordered_map<u32, int> m_mapPmMode; // of NEs that were ever found enabled
};
