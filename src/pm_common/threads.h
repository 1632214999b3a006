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

// Threads, queues and timers. Every wait ends when the process is told to stop.

class ZARVO_API LF_ThreadPool { // leader and followers
public:
    virtual ~LF_ThreadPool();
    int activate(int threads); // 0; at least one thread; a second call starts nothing
    void wait();               // joins; the most derived class calls it in its destructor
    virtual int svc() = 0;     // the body of each thread

protected:
    bool become_leader();    // waits for its turn; false: the process is stopping
    void elect_new_leader(); // by a thread that does not lead: nothing

private:
    std::mutex m_lock;
    std::condition_variable_any m_turn;
    std::thread::id m_leader;
    std::vector<std::thread> m_threads;
};

// Makes the call. Whatever it throws is logged with the place, and the answer is false.
ZARVO_API bool callLogged(const char* where, const std::function<void()>& call);

class ZARVO_API CReqSemaphore {
public:
    explicit CReqSemaphore(int units = 0) : m_units(units) {}
    bool acquireOne(); // waits for a unit; false: the process is stopping
    void releaseOne();
    void signal(); // wakes one waiter of waitFor, adds no unit
    bool waitFor(std::chrono::milliseconds, const std::function<bool()>& ready); // true when ready

private:
    std::mutex m_lock;
    std::condition_variable_any m_released, m_signalled;
    int m_units;
    uint64_t m_signals = 0;
};

template <class T> class WorkQueue { // no size limit
public:
    void push(T item) {
        {
            std::lock_guard lock(m_lock);
            m_items.push_back(std::move(item));
        }
        m_filled.notify_one();
    }
    void pushFront(T item) {
        {
            std::lock_guard lock(m_lock);
            m_items.push_front(std::move(item));
        }
        m_filled.notify_one();
    }
    std::optional<T> pop() { // waits; empty: closed, or the process is stopping
        std::unique_lock lock(m_lock);
        m_filled.wait(lock, ZarvoExitToken(), [this] { return m_closed || !m_items.empty(); });
        return m_closed || ZarvoIsExit() ? std::nullopt : takeFirst();
    }
    std::optional<T> tryPop() {
        std::lock_guard lock(m_lock);
        return m_closed ? std::nullopt : takeFirst();
    }
    void close() { // wakes everyone; what is left is destroyed with the queue
        {
            std::lock_guard lock(m_lock);
            m_closed = true;
        }
        m_filled.notify_all();
    }

private:
    std::optional<T> takeFirst() {
        if (m_items.empty()) return std::nullopt;
        std::optional<T> first(std::move(m_items.front()));
        m_items.pop_front();
        return first;
    }

    std::mutex m_lock;
    std::condition_variable_any m_filled;
    std::deque<T> m_items;
    bool m_closed = false;
};

// A queue with threads that live as long as it. Lower lists are served first.
template <class Request, std::size_t Lists = 1> class RequestWorkers : public LF_ThreadPool {
public:
    void addMsgToQueue(Request request, std::size_t list = 0, bool first = false) {
        {
            std::lock_guard lock(m_lock);
            m_lists[list].insert(first ? m_lists[list].begin() : m_lists[list].end(), std::move(request));
        }
        m_filled.notify_one();
    }
    std::deque<Request> removeFromParsingQueue(std::size_t list = 0) { // all that wait in one list
        std::lock_guard lock(m_lock);
        return std::exchange(m_lists[list], {});
    }
    void stop() { // first in the destructor of every heir; what still waits is dropped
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

// The items of one command, worked off side by side; then the threads end.
template <class Item> class ItemPool : public LF_ThreadPool {
public:
    void open(std::vector<Item> items, int threads) { // then wait()
        for (Item& item : items) m_items.push(std::move(item));
        if (activate(threads) != 0) svc(); // no thread could be started
    }

protected:
    virtual void process(Item&) = 0; // what it throws fails this item alone
    virtual void failed(Item&) {}    // after a throw: stores the item's result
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

// Interval 0 fires once. A first delay of 0 fires at once, a negative one moves up by whole intervals. Calls of one
// registration never overlap, a slow one holds up no other, and one that throws is logged and stays. Registrations made
// before activate wait for it. Dropping the registration ends the timer and waits for a call in progress, unless it
// happens inside that call: a plug-in lets go in its unload entry.
class ZARVO_API CTimerHandlerTask {
public:
    static CTimerHandlerTask* instance(); // never null
    void activate(int threads);           // each registration has a thread of its own, whatever the number
    using Registration = std::shared_ptr<void>;
    [[nodiscard]] Registration registerForTimer(std::function<void()> onTimeout, long firstSeconds,
                                                long intervalSeconds);

private:
    class Timer;
    std::mutex m_lock;
    bool m_active = false;
    std::vector<std::weak_ptr<Timer>> m_waiting;
};

// Local UDP ports. A pool that nobody created, and the range 0 to 0, give port 0, "any free port", without limit.
class ZARVO_API CPortPoolMgr {
public:
    static CPortPoolMgr* instance();
    int createPortPool(const std::string& pool, uint16_t first, uint16_t last);
    int getAvailablePort(const std::string& pool, uint16_t& port); // 0: taken; 1: all in use
    int releasePort(const std::string& pool, uint16_t port);

    // Another process may have some of the ports, such as a second collector on this machine. `open` is called until it
    // can use one, and gives back the others. False: it can use none.
    bool openOnAvailablePort(const std::string& pool, const std::function<bool(uint16_t)>& open);

private:
    std::mutex m_lock;
    std::map<std::string, std::deque<uint16_t>> m_free;
};
