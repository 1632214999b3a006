#include "outside-services/stand_ins/stand_ins.h"

#include "outside-services/stand_ins/inventory.h"
#include "outside-services/stand_ins/services.h"

#include <boost/asio/post.hpp>
#include <boost/asio/thread_pool.hpp>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <stdexcept>

namespace {
constexpr int kWorkers = 8; // handlers may wait for devices
constexpr std::size_t kMaxKept = 1000;
constexpr std::chrono::seconds kPatience{60};
} // namespace

struct StandIns::Impl {
    std::map<std::pair<u16, u32>, Handler> handlers;

    std::mutex mutex;
    std::condition_variable arrived;
    std::deque<CmdMSG> untaken;
    std::map<u16, std::unique_ptr<MessageBus>> buses;
    bool isEnding = false;

    boost::asio::thread_pool workers{kWorkers};

    ~Impl() {
        std::unique_lock lock(mutex);
        isEnding = true;
        lock.unlock();
        workers.join();
        buses.clear();
    }

    void serve(u16 process, CmdMSG msg) {
        std::unique_lock lock(mutex); // held until all processes are registered
        if (isEnding) return;
        MessageBus& bus = *buses.at(process);
        const auto handler = handlers.find({process, msg.header.cmdCode});
        if (handler == handlers.end()) {
            lock.unlock();
            return bus.refuse(msg);
        }
        untaken.push_back(msg);
        if (untaken.size() > kMaxKept) untaken.pop_front();
        arrived.notify_all();
        lock.unlock();
        if (!handler->second) return;
        boost::asio::post(workers, [&bus, &handler = handler->second, msg = std::move(msg)] {
            if (auto body = handler(msg)) bus.send(msg.answer(std::move(*body), 1));
        });
    }
};

StandIns::StandIns(const std::vector<Service>& services) : m_impl(std::make_unique<Impl>()) {
    const std::lock_guard lock(m_impl->mutex);
    for (const auto& [process, cmdCode, handler] : services) {
        m_impl->handlers.insert_or_assign({process, cmdCode}, handler);
        auto& bus = m_impl->buses[process];
        if (!bus)
            bus = std::make_unique<MessageBus>(
                CProcID{process, 0}, [this, process = process](CmdMSG msg) { m_impl->serve(process, std::move(msg)); });
    }
}

StandIns::~StandIns() = default;

CmdMSG StandIns::take(u32 cmdCode) {
    std::unique_lock lock(m_impl->mutex);
    auto& untaken = m_impl->untaken;
    auto found = untaken.end();
    const bool hasCome = m_impl->arrived.wait_for(lock, kPatience, [&] {
        found = std::ranges::find(untaken, cmdCode, [](const CmdMSG& msg) { return msg.header.cmdCode; });
        return found != untaken.end();
    });
    if (!hasCome) throw std::runtime_error("nobody sent command " + std::to_string(cmdCode));
    CmdMSG msg = std::move(*found);
    untaken.erase(found);
    return msg;
}

bool StandIns::send(u16 fromProcess, CmdMSG msg) { return m_impl->buses.at(fromProcess)->send(std::move(msg)); }

MessageBus::Outcome StandIns::ask(u16 fromProcess, CmdMSG request, CmdMSG& answer, std::chrono::seconds timeout) {
    return m_impl->buses.at(fromProcess)->ask(std::move(request), answer, timeout);
}

std::vector<Service> outsideServices(u16 without) {
    std::vector<Service> services;
    const auto add = [&](std::vector<Service> rows) { std::ranges::move(rows, std::back_inserter(services)); };
    add(pmServices());
    add(deviceServices());
    for (const u16 process : installed::neManagers()) add(neManagerServices(process));
    std::erase_if(services, [&](const Service& service) { return service.process == without; });
    return services;
}
