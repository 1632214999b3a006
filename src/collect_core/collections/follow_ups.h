#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

// Changes in the database and queries to the inventory that follow from notifications. Notifications are only sent
// once, so this work waits for the end of an outage. It runs here in order, not on the threads for commands, which
// others need.
class ZARVO_API FollowUps {
public:
    static FollowUps& inDatabase();
    static FollowUps& fromInventory(); // which may be unavailable while the database is not

    FollowUps();
    // Returns when the work is done, or after this time. Returns immediately while earlier work is stuck. `work` must
    // not call add.
    void add(std::function<void()> work, std::chrono::seconds patience = std::chrono::seconds(1));
    void settle(); // on shutdown: allows some seconds for the remaining work

private:
    void run(const std::stop_token&);

    std::mutex m_lock;
    std::condition_variable_any m_changed;
    std::deque<std::shared_ptr<std::function<void()>>> m_waiting; // the first one is running
    bool m_isHeldUp = false;                                      // a caller has stopped waiting
    std::jthread m_thread;
};
