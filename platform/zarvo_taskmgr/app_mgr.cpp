#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/process_state.h"
#include "zarvo_taskmgr/task_creator.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace {
constexpr unsigned kFailed = 0x39000003;

// Requests with a callback, and the threads that run the callbacks.
struct Callbacks {
    explicit Callbacks(std::shared_ptr<MessageBus> connection) : bus(std::move(connection)) {
        constexpr int threadCount = 8;
        for (int i = 0; i < threadCount; ++i)
            threads.emplace_back([this](const std::stop_token& stop) { exchange.callBack(stop); });
    }
    const std::shared_ptr<MessageBus> bus;
    MessageBus::Exchange exchange{*bus};
    std::vector<std::jthread> threads;
};
} // namespace

struct ZarvoAppMgr::Impl {
    std::mutex mutex;
    std::map<u16, std::unique_ptr<ZarvoTaskMgr>> managers;
    std::shared_ptr<MessageBus> bus;
    std::unique_ptr<Callbacks> callbacks; // created with the first such request
    bool isOpen = false;                  // the event loop is running
    std::vector<CmdMSG> earlyRequests;    // from other processes, received before it started

    // The caller must hold the mutex.
    ZarvoTaskMgr* insert(u16 id, std::unique_ptr<ZarvoTaskMgr> manager) {
        const auto [entry, isNew] = managers.try_emplace(id, std::move(manager));
        if (!isNew) return nullptr;
        if (isOpen) entry->second->open();
        return entry->second.get();
    }

    // Uses the creation table. Returns false if no task handles the command, or not from this sender. The message is
    // then unchanged.
    bool startCommand(CmdMSG&& msg) {
        const u32 code = msg.header.cmdCode;
        const auto row = ZarvoTaskCreator::Instance()->find(code);
        const bool isInternalOnly = row && row->source == CmdSource::ownProcess && !msg.isInternal();
        if (!row || isInternalOnly) { // log it only for senders that may send commands: others could fill the log
            if (MessageBus::mayCommand(msg))
                LogProcess::Warn(row ? "Command " + std::to_string(code) +
                                           " from another process was dropped: only this process may send it"
                                     : "No task handles command " + std::to_string(code));
            return false;
        }
        std::unique_lock lock(mutex);
        const auto found = managers.find(row->taskMgr);
        ZarvoTaskMgr* manager = found != managers.end()
                                    ? found->second.get()
                                    : insert(row->taskMgr, std::make_unique<ZarvoTaskMgr>(row->taskMgr, 1));
        lock.unlock();
        const auto start = [&](CmdMSG command) {
            manager->startTask(row->create(manager, row->taskName), std::move(command), *row);
        };
        if (!row->divide)
            start(std::move(msg));
        else
            for (CmdMSG& part : row->divide(msg)) start(std::move(part));
        return true;
    }

    // Called for a request from another process.
    void takeRequest(CmdMSG request) {
        std::unique_lock lock(mutex);
        if (!isOpen) {
            if (MessageBus::mayCommand(request)) earlyRequests.push_back(std::move(request));
            return;
        }
        MessageBus& connection = *bus; // called from its own thread, so it still exists
        lock.unlock();
        if (ZarvoIsExit() || !startCommand(std::move(request))) connection.refuse(request);
    }
};

ZarvoAppMgr::ZarvoAppMgr() : m_impl(std::make_unique<Impl>()) {}
ZarvoAppMgr::~ZarvoAppMgr() = default;

ZarvoAppMgr* ZarvoAppMgr::Instance() {
    static auto* const instance = new ZarvoAppMgr; // never destroyed: threads may use it until the very end
    return instance;
}

void ZarvoAppMgr::Destroy() {
    auto& self = *Instance()->m_impl;
    ZarvoSetExitFlag();

    // Tasks may still look up managers and send answers while they finish.
    std::unique_lock lock(self.mutex);
    std::vector<ZarvoTaskMgr*> running;
    for (const auto& [id, manager] : self.managers) running.push_back(manager.get());
    lock.unlock();
    for (auto* manager : running) manager->close();

    lock.lock();
    auto managers = std::exchange(self.managers, {});
    auto callbacks = std::exchange(self.callbacks, nullptr);
    auto bus = std::exchange(self.bus, nullptr);
    self.isOpen = false;
    self.earlyRequests.clear();
    lock.unlock();
    callbacks.reset(); // they use objects that the tasks own
    bus.reset();
    managers.clear();

    ZarvoTaskCreator::Instance()->clear();
    setProcess({});
    clearExitFlag();
}

int ZarvoAppMgr::InitProcessEnv(u16 procId, u16 procHandle) {
    const CProcID process{procId, procHandle};
    try {
        auto bus = std::make_shared<MessageBus>(process, [this](CmdMSG msg) { m_impl->takeRequest(std::move(msg)); });
        const std::lock_guard lock(m_impl->mutex);
        m_impl->bus = std::move(bus);
    } catch (const std::exception& error) {
        LogProcess::Error(kFailed, std::string("This process cannot be registered: ") + error.what());
        return 0;
    }
    setProcess(process);
    return 1;
}

int ZarvoAppMgr::SetProcHandle(u16 procHandle) {
    const CProcID process{ZarvoGetProcId(), procHandle};
    if (process.procId == 0) return 0;
    if (procHandle == ZarvoGetProcHandle()) return 1;
    try {
        bus()->addAddress(process);
    } catch (const std::exception& error) {
        LogProcess::Error(kFailed, std::string("This process cannot use a second address: ") + error.what());
        return 0;
    }
    setProcess(process);
    return 1;
}

std::shared_ptr<MessageBus> ZarvoAppMgr::bus() {
    const std::lock_guard lock(m_impl->mutex);
    if (!m_impl->bus) {
        try {
            m_impl->bus = std::make_shared<MessageBus>(CProcID{}, [](const CmdMSG&) {});
        } catch (const std::exception& error) {
            LogProcess::Error(kFailed, std::string("No connection to other processes: ") + error.what());
        }
    }
    return m_impl->bus;
}

ZarvoTaskMgr* ZarvoAppMgr::FindTaskMgrByID(u16 id) {
    const std::lock_guard lock(m_impl->mutex);
    const auto found = m_impl->managers.find(id);
    return found != m_impl->managers.end() ? found->second.get() : nullptr;
}

int ZarvoAppMgr::TMInsertTaskMgr(std::unique_ptr<ZarvoTaskMgr> manager) {
    const u16 id = manager->id();
    const std::lock_guard lock(m_impl->mutex);
    return m_impl->insert(id, std::move(manager)) != nullptr;
}

int ZarvoCreateGnlTaskmgrFromDesc(std::initializer_list<ZarvoGnlTaskMgrDesc> managers) {
    int result = 0;
    for (const auto& [id, threads] : managers) {
        auto manager = std::make_unique<ZarvoTaskMgr>(static_cast<u16>(id), static_cast<int>(threads));
        if (!ZarvoAppMgr::Instance()->TMInsertTaskMgr(std::move(manager))) result = -1;
    }
    return result;
}

void ZarvoAppMgr::ExitThreads() { ZarvoSetExitFlag(); }

void ZarvoAppMgr::runEventLoop() {
    std::unique_lock lock(m_impl->mutex);
    m_impl->isOpen = true;
    for (const auto& [id, manager] : m_impl->managers) manager->open();
    auto early = std::exchange(m_impl->earlyRequests, {});
    lock.unlock();
    for (auto& request : early) m_impl->takeRequest(std::move(request));

    std::condition_variable_any never;
    lock.lock();
    never.wait(lock, ZarvoExitToken(), [] { return false; });
}

void ZarvoRunEventLoop() { ZarvoAppMgr::Instance()->runEventLoop(); }

int ZarvoAppMgr::ZarvoOutSendMsg(CmdMSG msg, u16 taskMgr) {
    if (ZarvoIsExit()) return 0;
    const u16 staticTask = msg.header.dstCmdHandle;
    if (staticTask == 0) return m_impl->startCommand(std::move(msg));
    ZarvoTaskMgr* manager = FindTaskMgrByID(taskMgr);
    return manager && manager->sendToStaticTask(staticTask, std::move(msg));
}

int ZarvoAppMgr::ZarvoSendSynMsgToMDP(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout) {
    reply.reset();
    CmdMSG answer;
    const auto connection = bus();
    if (!connection || connection->ask(std::move(request), answer, timeout) != MessageBus::Outcome::answered) return 0;
    reply = std::make_unique<CmdMSG>(std::move(answer));
    return 1;
}

bool ZarvoAppMgr::ask(CmdMSG request, std::chrono::seconds timeout, std::function<void(const CmdMSG*)> answered) {
    auto connection = bus();
    const std::lock_guard lock(m_impl->mutex);
    if (!connection || ZarvoIsExit()) return false;
    if (!m_impl->callbacks) m_impl->callbacks = std::make_unique<Callbacks>(std::move(connection));
    m_impl->callbacks->exchange.ask(
        std::move(request), timeout, [answered = std::move(answered)](const MessageBus::Exchange::Result& result) {
            answered(result.outcome == MessageBus::Outcome::answered ? &result.answer : nullptr);
        });
    return true;
}

void ZarvoTask::ZarvoCmdSendAnsFrameCB(CmdMSG answer) {
    const auto connection = ZarvoAppMgr::Instance()->bus();
    if (!connection || !connection->send(std::move(answer)))
        LogProcess::Warn("An answer was dropped, because the sender of the request is no longer running");
}
