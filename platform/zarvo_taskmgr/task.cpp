/*
 * Runs tasks on the thread pool of their manager. A message is wrapped in a Delivery and posted to
 * the task's lane, a strand that also runs the timer ticks, so the handlers of one lane never
 * overlap. A queued message owns its task, the task owns the manager's Impl, and this owns the
 * queue; the destructor of the manager has to break that ring. Once the manager is closed or the
 * exit flag is set, messages still waiting are discarded without reaching their task.
 */
#include "zarvo_taskmgr/task.h"

#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/bus_directory.h"
#include "zarvo_taskmgr/hand_over.h"
#include "zarvo_taskmgr/task_creator.h"

#include <boost/asio/bind_executor.hpp>
#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/strand.hpp>

#include <algorithm>
#include <array>
#include <cassert>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace asio = boost::asio;

namespace {

constexpr unsigned kFailed = 0x39000003;

thread_local ZarvoTask* t_current = nullptr;

u16 nextId() {
    static std::atomic<u16> last{0};
    // The counter wraps from 65535 to 0, which is skipped because ids start at 1.
    for (;;)
        if (const u16 id = ++last) return id;
}

// A message on its way to a task. If the handler doesn't take an object that the message refers to, it is dropped.
struct Delivery {
    explicit Delivery(CmdMSG message) : msg(std::move(message)) {}
    Delivery(Delivery&&) = default;
    // This also runs when the handler was skipped because the manager had ended.
    ~Delivery() {
        if (msg.isInternal() && !msg.body.empty()) HandOverTable::drop(msg.body);
    }
    CmdMSG msg;
};

// An exception must not get past this point: it would leave io_context::run and terminate the
// process. t_current is reset because the thread serves other tasks next.
template <class Handler> void call(ZarvoTask& task, const std::string& name, Handler handler) {
    t_current = &task;
    try {
        handler();
    } catch (const std::exception& e) {
        LogProcess::Error(kFailed, "Task " + name + " failed: " + e.what());
    } catch (...) {
        LogProcess::Error(kFailed, "Task " + name + " failed");
    }
    t_current = nullptr;
}

} // namespace

using Lane = asio::strand<asio::io_context::executor_type>; // runs messages and ticks one at a time

struct ZarvoTaskMgr::Impl {
    u16 id;
    int threadCount;
    asio::io_context context;
    // Without this, run() would return as soon as nothing is queued, and the threads would end.
    asio::executor_work_guard<asio::io_context::executor_type> work{context.get_executor()};
    std::atomic<bool> closed{false};
    std::vector<std::jthread> threads;

    std::mutex mutex;
    // Entries stay for the life of the manager, so a later command with the same key meets the
    // same strand.
    std::map<std::array<u32, 3>, Lane> lanes; // for commands that are handled in order: by sender or laneOf
    std::map<u16, std::shared_ptr<ZarvoTask>> staticTasks;
    std::map<ZarvoTask*, std::shared_ptr<ZarvoTask>> keptTasks; // until they set their state to finished

    Impl(u16 number, int count) : id(number), threadCount(std::max(count, 1)) {}
    bool ended() const { return closed || ZarvoIsExit(); }
};

struct ZarvoTask::Impl {
    struct Timer {
        asio::steady_timer timer;
        std::chrono::seconds interval;
    };

    std::string name;
    u16 id = nextId();
    std::shared_ptr<ZarvoTaskMgr::Impl> manager;
    // Empty if the task has no manager. Otherwise it starts as a strand of its own, which
    // startTask may replace by a shared one.
    std::optional<Lane> lane;

    std::mutex mutex;
    std::map<long, Timer> timers;

    Impl(const char* taskName, std::shared_ptr<ZarvoTaskMgr::Impl> owner) : name(taskName), manager(std::move(owner)) {
        if (manager) lane.emplace(manager->context.get_executor());
    }

    using Handler = void (*)(ZarvoTask&, CmdMSG*);
    // The queued handler owns the task, which keeps a per-command task alive until its turn. If
    // nothing else owns it, it is destroyed together with the handler.
    void post(std::shared_ptr<ZarvoTask> task, CmdMSG msg, Handler handler) {
        asio::post(*lane, [task = std::move(task), delivery = Delivery(std::move(msg)), handler]() mutable {
            auto& self = *task->m_impl;
            if (!self.manager->ended()) call(*task, self.name, [&] { handler(*task, &delivery.msg); });
        });
    }

    // The timer belongs to the task, so its handler holds only a weak pointer; otherwise a
    // repeating timer would keep its own task alive for ever.
    void arm(long timerId, Timer& timer, std::weak_ptr<ZarvoTask> owner) {
        timer.timer.async_wait(asio::bind_executor(*lane, [timerId, owner](boost::system::error_code cancelled) {
            if (const auto task = owner.lock(); task && !cancelled) task->m_impl->tick(*task, timerId);
        }));
    }

    void tick(ZarvoTask& task, long timerId) {
        if (manager->ended()) return;
        {
            const std::lock_guard lock(mutex);
            // The timer may have been deleted after it expired, while this tick was waiting in the
            // lane.
            if (!timers.contains(timerId)) return;
        }
        // The mutex is free during the call, so the handler can add and delete timers. Therefore
        // the timer is looked up again afterwards.
        call(task, name, [&] { task.ZarvoTaskTimeInterval(timerId); });
        const std::lock_guard lock(mutex);
        const auto timer = timers.find(timerId);
        if (timer == timers.end()) return;
        // After a slow tick, the next one follows immediately; any others that were missed are skipped. Later ticks
        // keep to the original times.
        auto& [clock, interval] = timer->second;
        // With an interval of 10 s and an expiry at 100: if the tick ends at 104, due is 0 and the
        // next expiry is 110. If it ends at 135, due is 3 and the expiry is 130, which has passed,
        // so a tick follows at once and the one after it is at 140.
        const auto due = (std::chrono::steady_clock::now() - clock.expiry()) / interval;
        clock.expires_at(clock.expiry() + interval * std::max<long>(due, 1));
        arm(timerId, timer->second, task.weak_from_this());
    }
};

// ---- task

ZarvoTask::ZarvoTask(ZarvoTaskMgr* manager, const char* name)
    : m_impl(std::make_unique<Impl>(name, manager ? manager->m_impl : nullptr)) {}
ZarvoTask::~ZarvoTask() = default;

u16 ZarvoTask::GetTaskID() const { return m_impl->id; }

void ZarvoTask::ZarvoSetTaskState(int state) {
    constexpr int finished = 3;
    if (state != finished || !m_impl->manager) return;
    auto& manager = *m_impl->manager;
    std::unique_lock lock(manager.mutex);
    // The entry leaves the map under the lock, but the task must be released after it, as a
    // destructor that calls the manager would lock the mutex a second time.
    const auto released = manager.keptTasks.extract(this);
    lock.unlock(); // this task may be destroyed here
}

long ZarvoTask::SetTaskTimeInterval(long seconds) {
    static std::atomic<long> last{0};
    // The weak pointer is expired until a shared_ptr owns the task, so timers are refused in a
    // task's constructor.
    if (seconds < 0 || !m_impl->manager || weak_from_this().expired()) return -1;
    const long id = ++last;
    const auto first = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    const std::lock_guard lock(m_impl->mutex);
    // For 0, the first tick comes at once and the others every second. tick divides by the
    // interval, so it must not be zero. The lock is held until the timer is armed, so that an
    // early tick waits for it.
    Impl::Timer timer{asio::steady_timer(m_impl->manager->context, first), std::chrono::seconds(std::max(seconds, 1L))};
    m_impl->arm(id, m_impl->timers.emplace(id, std::move(timer)).first->second, weak_from_this());
    return id;
}

void ZarvoTask::DelTaskTimeInterval(long timerId) {
    const std::lock_guard lock(m_impl->mutex);
    // Destroying the timer cancels its wait. An unknown id changes nothing.
    m_impl->timers.erase(timerId);
}

int ZarvoTask::ZarvoCmdSynSendCB(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout) {
    return ZarvoAppMgr::Instance()->ZarvoSendSynMsgToMDP(std::move(request), reply, timeout);
}

ZarvoTask* ZarvoGetCurrentTask() { return t_current; }

// ---- task manager

ZarvoTaskMgr::ZarvoTaskMgr(u16 id, int threads) : m_impl(std::make_shared<Impl>(id, threads)) {}

ZarvoTaskMgr::~ZarvoTaskMgr() {
    close();
    // Waiting messages own their tasks, and these own the context in which the messages wait.
    m_impl->context.restart();
    // As closed is set, the waiting handlers only release their tasks and messages here. A stopped
    // context would run none of them without the restart.
    m_impl->context.poll();
    std::unique_lock lock(m_impl->mutex);
    // The tasks in these maps own the Impl that contains the maps. Moving them to locals ends
    // this, and destroys them after the mutex is released.
    const auto statics = std::exchange(m_impl->staticTasks, {});
    const auto kept = std::exchange(m_impl->keptTasks, {});
    lock.unlock();
}

u16 ZarvoTaskMgr::id() const { return m_impl->id; }

void ZarvoTaskMgr::open() {
    for (int i = 0; i < m_impl->threadCount; ++i) m_impl->threads.emplace_back([this] { m_impl->context.run(); });
}

void ZarvoTaskMgr::close() {
    m_impl->closed = true;
    // Running handlers are completed, then run() returns and clear() joins the threads. A thread
    // can't join itself, so this must not be called from a handler of the same manager. A second
    // call does nothing more.
    m_impl->context.stop();
    m_impl->threads.clear();
}

int ZarvoTaskMgr::TMInsertStaticTask(std::shared_ptr<ZarvoTask> task, u16 staticId) {
    assert(task && task->m_impl->manager == m_impl);
    const std::lock_guard lock(m_impl->mutex);
    return m_impl->staticTasks.try_emplace(staticId, std::move(task)).second;
}

void ZarvoTaskMgr::TMInitInsertTask(std::shared_ptr<ZarvoTask> task) {
    assert(task && task->m_impl->manager == m_impl);
    const std::lock_guard lock(m_impl->mutex);
    // Read before the move, since the pointer could otherwise already be null when the key is
    // evaluated.
    auto* key = task.get();
    m_impl->keptTasks.emplace(key, std::move(task));
}

std::shared_ptr<ZarvoTask> ZarvoTaskMgr::FindTaskByName(const char* name) {
    const std::lock_guard lock(m_impl->mutex);
    const auto bearsName = [&](const auto& entry) { return entry.second->m_impl->name == name; };
    if (const auto found = std::ranges::find_if(m_impl->staticTasks, bearsName); found != m_impl->staticTasks.end())
        return found->second;
    const auto found = std::ranges::find_if(m_impl->keptTasks, bearsName);
    return found != m_impl->keptTasks.end() ? found->second : nullptr;
}

u16 ZarvoTaskMgr::AllocReqID(ZarvoTask*) { return nextId(); }

bool ZarvoTaskMgr::sendToStaticTask(u16 staticId, CmdMSG msg) {
    std::unique_lock lock(m_impl->mutex);
    const auto found = m_impl->staticTasks.find(staticId);
    if (found == m_impl->staticTasks.end()) return false;
    // This copy keeps the task alive after the mutex is released.
    const auto task = found->second;
    lock.unlock();
    task->m_impl->post(task, std::move(msg), [](ZarvoTask& t, CmdMSG* m) { t.ZarvoTaskCmdResp(0, m); });
    return true;
}

void ZarvoTaskMgr::startTask(std::shared_ptr<ZarvoTask> task, CmdMSG command, const ZarvoTaskRow& row) {
    assert(task && task->m_impl->manager == m_impl);
    auto& impl = *task->m_impl;
    if (row.inOrder) {
        // The header could be forged.
        const auto sender = BusAddress::parse(command.m_returnAddress).value_or(BusAddress());
        // The last number separates the two kinds of key: it is 0 for senders, and laneOf
        // returning 0 gives 1. Commands without a readable return address share one lane.
        const std::array key =
            row.laneOf ? std::array{0u, 0u, 1 + row.laneOf(command)} : std::array{sender.proc, sender.handle, 0u};
        const std::lock_guard lock(m_impl->mutex);
        // Copies of a strand share one queue. The lane must be set before post, which uses it.
        impl.lane = m_impl->lanes.try_emplace(key, m_impl->context.get_executor()).first->second;
    }
    impl.post(std::move(task), std::move(command), [](ZarvoTask& t, CmdMSG* m) { t.ZarvoTaskCmdRecv(m); });
}
