#pragma once

#include "pm_common/threads.h"
#include "zarvo_sdk/types.h"

#include <atomic>
#include <set>

// Keeps the Y.1731 mode of devices up to date in the background. Its user starts the threads with activate().
class ZARVO_API CPWGetDevPMMode : public LF_ThreadPool {
public:
    static CPWGetDevPMMode* getInstance();
    ~CPWGetDevPMMode() override;
    void addDevToPollList(u32 devId); // asked once with the next pass
    std::set<u32> getDevIdFromList(); // empties the list
    void process(const std::set<u32>& devIds);
    int svc() override;

private:
    std::mutex m_lock;
    std::set<u32> m_pollList;
    std::atomic<bool> m_running = true;
};
