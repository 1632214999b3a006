#pragma once

#include "pm_common/threads.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <atomic>
#include <list>
#include <set>

// Threads that poll devices, each with its own session. A thread continues with the next devices while silent ones
// still have time to answer.
class CSnmpDevPollProcessor : public LF_ThreadPool {
public:
    explicit CSnmpDevPollProcessor(u32 maxDevCount) : m_maxDevCount(maxDevCount) {}
    ~CSnmpDevPollProcessor() override;

    void addDevToPollQueue(const std::set<u32>& devIds);

private:
    int svc() override;
    std::list<u32> getDevsFromPollQueue(bool wait); // those with the lowest ids

    const u32 m_maxDevCount; // number of devices that a thread polls at a time
    std::mutex m_lock;
    std::condition_variable_any m_filled;
    std::set<u32> m_pollQueue;
    std::atomic<bool> m_running = true;
};
