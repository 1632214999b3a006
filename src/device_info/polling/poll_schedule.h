#pragma once

#include "device_info/polling/poll_processor.h"
#include "typereflect/DateTime.h"

#include <map>

struct StDevPollTask {
    u32 devId = 0;
    refl::CDateTime time; // when the device's state is needed, in UTC
};

// Polls devices a few minutes before their state is needed. CPMSnmpDeviceMgmt stores the result.
class ZARVO_API CSnmpDevPollSchedule {
public:
    static CSnmpDevPollSchedule* getInstance();
    CSnmpDevPollSchedule();

    void pushDevPollTask(const StDevPollTask&);
    void removeDevPollingStatus(u32 devId); // deletes it from the schedule, and its state

    void handle_timeout(refl::CDateTime now); // every minute: polls the devices that are due

private:
    const int m_leadMinutes;
    std::mutex m_lock;
    std::map<refl::CDateTime, std::set<u32>> m_schedule; // by the time of the poll
    CSnmpDevPollProcessor m_onlineDevPollProcessor, m_offlineDevPollProcessor;
    CTimerHandlerTask::Registration m_tick;
};
