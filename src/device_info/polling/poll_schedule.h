#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

struct StDevPollTask {
    u32 devId = 0;
    refl::CDateTime time; // UTC: when the device's state is needed
};

// Polls devices a few minutes before their state is needed; CPMSnmpDeviceMgmt then knows it.
class ZARVO_API CSnmpDevPollSchedule {
public:
    static CSnmpDevPollSchedule* getInstance();
    void pushDevPollTask(const StDevPollTask&);
    void removeDevPollingStatus(u32 devId); // from the schedule, and its state with it
};
