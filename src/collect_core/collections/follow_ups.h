#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

// What notifications change in the database or ask of the inventory: nobody would tell them again, so it waits for the
// end of an outage. That is done here, one after the other, and not on the threads of the commands, which others need.
class ZARVO_API FollowUps {
public:
    static FollowUps& inDatabase();
    static FollowUps& fromInventory(); // which may be away by itself

    FollowUps();
    // Returns when it is done, or then; at once while others have waited in vain. `work` must not add others.
    void add(std::function<void()> work, std::chrono::seconds patience = std::chrono::seconds(1));
    void settle(); // at the end of the process: gives it some seconds

private:
    void run(const std::stop_token&);

    std::mutex m_lock;
    std::condition_variable_any m_changed;
    std::deque<std::shared_ptr<std::function<void()>>> m_waiting; // the first one is being done
    bool m_isHeldUp = false;                                      // somebody has lost patience
    std::jthread m_thread;
};
