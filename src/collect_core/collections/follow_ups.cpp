/*
 * Runs queued work one item at a time on a thread of each instance, while callers of add wait a
 * limited time for their own item. An item stays in the queue until it has finished, so its
 * absence means that it is done, and an empty queue means that nothing is running.
 */
#include "collect_core/collections/follow_ups.h"

#include "tracelog/tracelog.h"

#include <algorithm>

using namespace std::chrono_literals;

FollowUps& FollowUps::inDatabase() {
    static FollowUps instance;
    return instance;
}

FollowUps& FollowUps::fromInventory() {
    static FollowUps instance;
    return instance;
}

FollowUps::FollowUps() : m_thread([this](const std::stop_token& stop) { run(stop); }) {}

void FollowUps::add(std::function<void()> work, std::chrono::seconds patience) {
    // The shared pointer gives the work an identity that isDone can search for; functions cannot
    // be compared.
    const auto item = std::make_shared<std::function<void()>>(std::move(work));
    std::unique_lock lock(m_lock);
    m_waiting.push_back(item);
    m_changed.notify_all();
    if (m_isHeldUp || patience.count() == 0) return; // thousands of these would block all threads for commands
    const auto isDone = [&] { return std::ranges::find(m_waiting, item) == m_waiting.end(); };
    if (!m_changed.wait_for(lock, patience, isDone)) m_isHeldUp = true;
}

void FollowUps::settle() {
    std::unique_lock lock(m_lock);
    m_changed.wait_for(lock, 10s, [&] { return m_waiting.empty(); });
}

void FollowUps::run(const std::stop_token& stop) {
    std::unique_lock lock(m_lock);
    // After a stop request this still returns true while work is waiting, so the rest is run
    // before the thread ends.
    while (m_changed.wait(lock, stop, [&] { return !m_waiting.empty(); })) {
        const auto work = m_waiting.front();
        lock.unlock();
        try {
            (*work)();
        } catch (const std::exception& error) {
            LogProcess::Warn(std::string("The follow-up work of a notification failed: ") + error.what());
        }
        lock.lock();
        m_waiting.pop_front();
        m_isHeldUp &= !m_waiting.empty();
        m_changed.notify_all();
    }
}
