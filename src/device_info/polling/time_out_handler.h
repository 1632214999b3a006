#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

#include <set>
#include <unordered_map>

// SNMPv3 devices that stop responding, or report errors, may have a new engine. This registers them again.
class CDeviceTimeOutHandler : public LF_ThreadPool {
public:
    static CDeviceTimeOutHandler* getInstance();
    CDeviceTimeOutHandler(); // starts its threads
    ~CDeviceTimeOutHandler() override;

    void addTimeOutDevice(u32 devId);
    u32 resetEngineID(const StDeviceInfo*); // immediately

private:
    int svc() override;
    std::set<u32> takeTimeOutDevices(); // waits for at least one; empty: it is stopped
    void processDeviceTimeOut(const std::set<u32>& devIds);
    bool isNeedResetEngineID(u32 devId);

    const int m_resetInterval; // minutes
    std::mutex m_queueLock;
    std::condition_variable_any m_filled;
    std::set<u32> m_timeOutDevices;
    bool m_running = true;

    std::mutex m_resetTimesLock;
    std::unordered_map<u32, refl::CDateTime> m_resetTimes; // of successful resets
};
