#include "pm_common/threads.h"

#include "tracelog/tracelog.h"

#include <algorithm>
#include <system_error>

using namespace std::chrono;

void sleepUnlessStopping(milliseconds time) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, ZarvoExitToken(), time, [] { return false; });
}

bool callLogged(const char* where, const std::function<void()>& call) {
    try {
        call();
        return true;
    } catch (const std::exception& e) {
        LogProcess::Error(0, std::string("exception in ") + where + ": " + e.what());
    } catch (...) {
        LogProcess::Error(0, std::string("exception in ") + where);
    }
    return false;
}

// ---- leader and followers

LF_ThreadPool::~LF_ThreadPool() { wait(); }

int LF_ThreadPool::activate(int threads) {
    std::lock_guard lock(m_lock);
    if (!m_threads.empty()) return 0;
    try {
        for (int i = 0; i < std::max(threads, 1); ++i)
            m_threads.emplace_back([this] { callLogged("a thread pool", [this] { svc(); }); });
    } catch (const std::system_error& e) {
        LogProcess::Error(0, std::string("only ") + std::to_string(m_threads.size()) + " threads started: " + e.what());
    }
    return m_threads.empty() ? -1 : 0;
}

void LF_ThreadPool::wait() {
    std::vector<std::thread> threads;
    {
        std::lock_guard lock(m_lock);
        threads.swap(m_threads);
    }
    for (std::thread& thread : threads) thread.join();
}

bool LF_ThreadPool::become_leader() {
    std::unique_lock lock(m_lock);
    m_turn.wait(lock, ZarvoExitToken(), [this] { return m_leader == std::thread::id(); });
    if (ZarvoIsExit()) return false;
    m_leader = std::this_thread::get_id();
    return true;
}

void LF_ThreadPool::elect_new_leader() {
    {
        std::lock_guard lock(m_lock);
        if (m_leader != std::this_thread::get_id()) return;
        m_leader = {};
    }
    m_turn.notify_one();
}

// ---- semaphore

bool CReqSemaphore::acquireOne() {
    std::unique_lock lock(m_lock);
    m_released.wait(lock, ZarvoExitToken(), [this] { return m_units > 0; });
    if (ZarvoIsExit()) return false;
    --m_units;
    return true;
}

void CReqSemaphore::releaseOne() {
    {
        std::lock_guard lock(m_lock);
        ++m_units;
        ++m_signals;
    }
    m_released.notify_one();
    m_signalled.notify_one();
}

void CReqSemaphore::signal() {
    {
        std::lock_guard lock(m_lock);
        ++m_signals;
    }
    m_signalled.notify_one();
}

bool CReqSemaphore::waitFor(milliseconds time, const std::function<bool()>& ready) {
    const auto deadline = steady_clock::now() + time;
    std::unique_lock lock(m_lock);
    while (!ZarvoIsExit()) {
        const uint64_t seen = m_signals;
        lock.unlock(); // `ready` may need a lock that other threads hold while they signal
        if (ready()) return true;
        lock.lock();
        if (!m_signalled.wait_until(lock, ZarvoExitToken(), deadline, [&] { return m_signals != seen; })) break;
    }
    return false;
}

// ---- timers

// Each timer has its own thread, so that a slow one doesn't delay the others.
class CTimerHandlerTask::Timer {
public:
    Timer(std::function<void()> onTimeout, seconds first, seconds interval)
        : m_onTimeout(std::move(onTimeout)),
          m_interval(interval),
          m_next(steady_clock::now() + first) {}

    static void start(const std::shared_ptr<Timer>& timer) {
        std::lock_guard lock(timer->m_lock);
        if (!timer->m_dropped) timer->m_thread = std::thread([timer] { timer->run(); });
    }

    void drop() {
        std::thread thread;
        {
            std::lock_guard lock(m_lock);
            m_dropped = true;
            thread.swap(m_thread);
        }
        m_changed.notify_all();
        if (thread.get_id() == std::this_thread::get_id())
            thread.detach();
        else if (thread.joinable())
            thread.join();
    }

private:
    void run() {
        std::unique_lock lock(m_lock);
        while (!m_changed.wait_until(lock, ZarvoExitToken(), m_next, [this] { return m_dropped; }) && !ZarvoIsExit()) {
            lock.unlock();
            callLogged("a timer's call", m_onTimeout);
            lock.lock();
            if (m_interval <= seconds(0)) return;
            const auto late = std::max(steady_clock::now() - m_next, steady_clock::duration(0));
            m_next += (late / m_interval + 1) * m_interval; // missed calls are skipped
        }
    }

    const std::function<void()> m_onTimeout;
    const seconds m_interval;
    steady_clock::time_point m_next;
    std::mutex m_lock;
    std::condition_variable_any m_changed;
    std::thread m_thread;
    bool m_dropped = false;
};

CTimerHandlerTask* CTimerHandlerTask::instance() {
    static CTimerHandlerTask one;
    return &one;
}

void CTimerHandlerTask::activate(int) {
    std::lock_guard lock(m_lock);
    m_active = true;
    for (const auto& waiting : m_waiting)
        if (const auto timer = waiting.lock()) Timer::start(timer);
    m_waiting.clear();
}

CTimerHandlerTask::Registration CTimerHandlerTask::registerForTimer(std::function<void()> onTimeout, long firstSeconds,
                                                                    long intervalSeconds) {
    if (firstSeconds < 0) // adds whole intervals, which keeps the time of day
        firstSeconds = intervalSeconds > 0 ? (firstSeconds % intervalSeconds + intervalSeconds) % intervalSeconds : 0;
    const auto timer = std::make_shared<Timer>(std::move(onTimeout), seconds(firstSeconds), seconds(intervalSeconds));
    std::lock_guard lock(m_lock);
    if (m_active)
        Timer::start(timer);
    else
        m_waiting.push_back(timer);
    return Registration(timer.get(), [timer](void*) { timer->drop(); });
}

// ---- ports

CPortPoolMgr* CPortPoolMgr::instance() {
    static CPortPoolMgr one;
    return &one;
}

int CPortPoolMgr::createPortPool(const std::string& pool, uint16_t first, uint16_t last) {
    if (first == 0 && last == 0) return 0; // any free port is used, so there is no pool
    if (first == 0 || first > last) return -1;
    std::lock_guard lock(m_lock);
    const auto [it, created] = m_free.try_emplace(pool);
    if (!created) return -1;
    for (uint32_t port = first; port <= last; ++port) it->second.push_back(static_cast<uint16_t>(port));
    return 0;
}

int CPortPoolMgr::getAvailablePort(const std::string& pool, uint16_t& port) {
    std::lock_guard lock(m_lock);
    const auto it = m_free.find(pool);
    if (it == m_free.end()) {
        port = 0;
        return 0;
    }
    if (it->second.empty()) return 1;
    port = it->second.front();
    it->second.pop_front();
    return 0;
}

int CPortPoolMgr::releasePort(const std::string& pool, uint16_t port) {
    std::lock_guard lock(m_lock);
    const auto it = m_free.find(pool);
    if (it == m_free.end() || port == 0) return 0;
    // Added at the end, so that a port is not reused for as long as possible. This avoids confusion by late answers.
    if (std::ranges::find(it->second, port) == it->second.end()) it->second.push_back(port);
    return 0;
}

bool CPortPoolMgr::openOnAvailablePort(const std::string& pool, const std::function<bool(uint16_t)>& open) {
    std::unique_lock lock(m_lock);
    const auto known = m_free.find(pool);
    std::size_t tries = known != m_free.end() ? known->second.size() : 1;
    lock.unlock();
    for (uint16_t port = 0; tries > 0 && getAvailablePort(pool, port) == 0; --tries)
        if (open(port)) return true;
    return false;
}
