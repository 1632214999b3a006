#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/collect_task.h"

#include <functional>
#include <thread>
#include <vector>

// Threads for work on collections that waits for databases and devices: the stored collections at start, a group each,
// and later what new collections and changed templates need on the device.
class CSNMPCollectionProcessor {
public:
    static CSNMPCollectionProcessor& getInstance();
    CSNMPCollectionProcessor();
    ~CSNMPCollectionProcessor();

    void addMsgToQueue(std::function<void()> work) { m_queue.push(std::move(work)); }
    void writeDeviceConfiguration(const std::vector<ScheduledTask>& ofOneDevice); // ends when the device is silent

private:
    void svc();

    WorkQueue<std::function<void()>> m_queue;
    std::vector<std::thread> m_threads;
};
