#pragma once

#include "pm_common/threads.h"
#include "zarvo_sdk/types.h"

#include <list>
#include <set>

// Updates the tasks on devices some time after an upgrade, to match the new software. Failures are repeated every
// quarter of an hour.
class ZARVO_API CNEUpgradeProcessor : public LF_ThreadPool {
public:
    static CNEUpgradeProcessor* getInstance();
    CNEUpgradeProcessor(); // starts its thread
    ~CNEUpgradeProcessor() override;

    void addDevice(u32 devId, bool retry); // 0: all devices
    bool getDueDevice(u32& devId);
    void processDevice(u32 devId);

private:
    struct Entry {
        u32 devId;
        std::chrono::steady_clock::time_point due;
    };
    int svc() override;
    static std::set<u32> processForAllDevice(); // returns those that failed

    std::mutex m_lock;
    std::condition_variable_any m_stopping;
    bool m_running = true;
    std::list<Entry> m_entries;
};
