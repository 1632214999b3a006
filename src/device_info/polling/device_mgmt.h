#pragma once

#include "common/device_records.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <map>
#include <set>
#include <string>

enum EnDevPollStatus { DEV_POLL_STATUS_ONLINE = 1, DEV_POLL_STATUS_OFFLINE = 3 };

// Whether devices answer SNMP, their SNMPv3 registration, and the Y.1731 mode of NEs.
class ZARVO_API CPMSnmpDeviceMgmt {
public:
    static CPMSnmpDeviceMgmt* getInstance();

    // The last known state; ONLINE for a device that was never polled. With pollNow the device is asked first.
    int getDevPollingStatus(u32 devId, bool pollNow);
    int getDevPollingStatus(const std::list<std::string>& nodeIds, std::map<u32, int>& statuses, bool pollNow); // 0
    void removeDevPollingStatus(u32 devId);

    // 0: an SNMPv3 device can be asked now; also for every other device, and for null. Repeated calls cost nothing.
    u32 handleV3Registration(const StDeviceInfo*);
    // SNMPv3_MP_OK: forgotten, the next registration asks the device for its engine anew. 0: no engine known.
    int removeSnmpv3RegInfo(const StDeviceInfo*);

    // Y.1731 mode: 1 enabled, 2 not
    int getPMModeStatusforNE(u32 neId); // the last known one
    u32 fetchPMModeStatusForNE(const std::set<u32>& neIds);
    u32 GetPmModeByQcmd(u32 neId, int& mode); // asks now; a failure leaves the mode alone
};
