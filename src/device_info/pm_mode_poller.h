#pragma once

#include "device_info/polling/device_mgmt.h"
#include "pm_common/threads.h"

#include <atomic>

// Updates the Y.1731 mode of devices in the background. Call activate() to start its threads.
class ZARVO_API CPWGetDevPMMode : public LF_ThreadPool {
public:
    using Query = std::function<void(const std::set<u32>& devIds)>;

    static CPWGetDevPMMode* getInstance() {
        static CPWGetDevPMMode instance(
            [](const std::set<u32>& devIds) { CPMSnmpDeviceMgmt::getInstance()->fetchPMModeStatusForNE(devIds); });
        return &instance;
    }
    explicit CPWGetDevPMMode(Query query) : m_query(std::move(query)) {}
    ~CPWGetDevPMMode() override;

    void addDevToPollList(u32 devId); // queried once, in the next pass

private:
    int svc() override;
    std::set<u32> getDevIdFromList(); // clears the list; waits a short time if it is empty
    void process(const std::set<u32>& devIds);

    const Query m_query;
    std::mutex m_lock;
    std::condition_variable_any m_ended;
    std::set<u32> m_pollList;
    std::atomic<bool> m_running = true;
};
