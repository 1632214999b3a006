#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/process.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <utility>
#include <vector>

// Threads, queues and timers. All waits end when the process is stopped.

class ZARVO_API LF_ThreadPool { // implements the leader/followers pattern
public:
    virtual ~LF_ThreadPool();
    int activate(int threads); // starts at least one; -1: none could be started. A second call does nothing
    void wait();               // waits for the threads; the most derived class must call it in its destructor
    virtual int svc() = 0;     // runs in each thread

protected:
    bool become_leader();    // waits for its turn; false: the process is stopping
    void elect_new_leader(); // does nothing in a thread that isn't the leader

private:
    std::mutex m_lock;
    std::condition_variable_any m_turn;
    std::thread::id m_leader;
    std::vector<std::thread> m_threads;
};

// Sleeps, but returns at once if the process is stopped.
ZARVO_API void sleepUnlessStopping(std::chrono::milliseconds);

// Calls the function. Exceptions are logged with the place, and false is returned.
ZARVO_API bool callLogged(const char* where, const std::function<void()>& call);

class ZARVO_API CReqSemaphore {
public:
    explicit CReqSemaphore(int units = 0) : m_units(units) {}
    bool acquireOne(); // waits for a unit; false: the process is stopping
    void releaseOne();
    void signal(); // wakes one waiter of waitFor without adding a unit
    bool waitFor(std::chrono::milliseconds, const std::function<bool()>& ready); // returns true when ready

private:
    std::mutex m_lock;
    std::condition_variable_any m_released, m_signalled;
    int m_units;
    uint64_t m_signals = 0;
};

template <class T> class WorkQueue { // for threads that end when nothing is left
public:
    void push(T item) {
        std::lock_guard lock(m_lock);
        m_items.push_back(std::move(item));
    }
    std::optional<T> tryPop() {
        std::lock_guard lock(m_lock);
        if (m_items.empty()) return std::nullopt;
        std::optional<T> first(std::move(m_items.front()));
        m_items.pop_front();
        return first;
    }

private:
    std::mutex m_lock;
    std::deque<T> m_items;
};

// A queue with its own threads. Lists with lower numbers are served first.
template <class Request, std::size_t Lists = 1> class RequestWorkers : public LF_ThreadPool {
public:
    void addMsgToQueue(Request request, std::size_t list = 0, bool first = false) {
        {
            std::lock_guard lock(m_lock);
            m_lists[list].insert(first ? m_lists[list].begin() : m_lists[list].end(), std::move(request));
        }
        m_filled.notify_one();
    }
    // Removes all requests that are waiting in a list.
    std::deque<Request> removeFromParsingQueue(std::size_t list = 0) {
        std::lock_guard lock(m_lock);
        return std::exchange(m_lists[list], {});
    }
    void stop() { // must be called first in the destructor of every derived class; waiting requests are discarded
        {
            std::lock_guard lock(m_lock);
            m_stopped = true;
        }
        m_filled.notify_all();
        wait();
    }

protected:
    virtual void processMsg(Request&) = 0;
    int svc() override {
        while (std::optional<Request> request = next()) callLogged("a request", [&] { processMsg(*request); });
        return 0;
    }

private:
    std::optional<Request> next() {
        std::unique_lock lock(m_lock);
        const auto filled = [this] {
            return std::ranges::find_if(m_lists, [](const auto& list) { return !list.empty(); });
        };
        const bool isWoken =
            m_filled.wait(lock, ZarvoExitToken(), [&] { return m_stopped || filled() != m_lists.end(); });
        if (!isWoken || m_stopped || ZarvoIsExit()) return std::nullopt;
        const auto list = filled();
        std::optional<Request> request(std::move(list->front()));
        list->pop_front();
        return request;
    }

    std::mutex m_lock;
    std::condition_variable_any m_filled;
    std::array<std::deque<Request>, Lists> m_lists;
    bool m_stopped = false;
};

// Processes the items of a command in parallel. Then the threads end.
template <class Item> class ItemPool : public LF_ThreadPool {
public:
    void open(std::vector<Item> items, int threads) { // call wait() afterwards
        for (Item& item : items) m_items.push(std::move(item));
        if (activate(threads) != 0) svc(); // no thread could be started
    }

protected:
    virtual void process(Item&) = 0; // an exception only affects this item
    virtual void failed(Item&) {}    // called after an exception, to store the item's result
    virtual bool isLeftOut(const Item&) const { return ZarvoIsExit(); }
    int svc() override {
        while (std::optional<Item> item = m_items.tryPop()) {
            if (isLeftOut(*item)) continue;
            if (!callLogged("an item of a command", [&] { process(*item); })) failed(*item);
        }
        return 0;
    }

private:
    WorkQueue<Item> m_items;
};

// Interval 0: called only once. A first delay of 0: called immediately; a negative one is increased by whole intervals.
// Calls for the same registration never overlap, and a slow one doesn't delay others. Exceptions are logged, and the
// timer continues. Timers that are registered before activate start then. Destroying the registration stops the timer
// and waits for a call in progress, unless this happens inside that call. Plug-ins do this in their unload function.
class ZARVO_API CTimerHandlerTask {
public:
    static CTimerHandlerTask* instance(); // never null
    void activate(int threads);           // each registration has its own thread, regardless of the number
    using Registration = std::shared_ptr<void>;
    [[nodiscard]] Registration registerForTimer(std::function<void()> onTimeout, long firstSeconds,
                                                long intervalSeconds);

private:
    class Timer;
    std::mutex m_lock;
    bool m_active = false;
    std::vector<std::weak_ptr<Timer>> m_waiting;
};

// Local UDP ports. For an unknown pool, or the range 0 to 0, the port is always 0, which means any free port.
class ZARVO_API CPortPoolMgr {
public:
    static CPortPoolMgr* instance();
    int createPortPool(const std::string& pool, uint16_t first, uint16_t last);
    int getAvailablePort(const std::string& pool, uint16_t& port); // 0: reserved; 1: all are in use
    int releasePort(const std::string& pool, uint16_t port);

    // Other processes, such as a second collector on this machine, may use some of the ports. `open` is called with
    // different ports until it succeeds; the others are released. False: it failed for all.
    bool openOnAvailablePort(const std::string& pool, const std::function<bool(uint16_t)>& open);

private:
    std::mutex m_lock;
    std::map<std::string, std::deque<uint16_t>> m_free;
};
