#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/collect_task.h"

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <vector>

// Threads for work on collections that waits for databases and devices: loading the stored collections in groups, and
// later writing to devices what new collections and changed templates need.
class CSNMPCollectionProcessor : public RequestWorkers<std::function<void()>> {
public:
    static CSNMPCollectionProcessor& getInstance();
    CSNMPCollectionProcessor();
    ~CSNMPCollectionProcessor() override { stop(); }

    // Doesn't wait. If the device is silent, this is repeated when it responds again.
    void writeDeviceConfiguration(const std::vector<ScheduledTask>& ofOneDevice);
    void writeWhatWasMissed(); // called in each pass of the schedule

private:
    void processMsg(std::function<void()>& work) override;

    std::mutex m_lock;
    std::map<u32, std::set<ScheduledTask>> m_missed; // by device
};
