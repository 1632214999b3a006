/*
 * Keeps the address of this process and its exit flag in globals that other threads read. The flag
 * exists twice: an atomic that is cheap to poll, and a stop source that wakes waiting threads.
 */
#include "zarvo_taskmgr/process_state.h"

#include "zarvo_sdk/node.h"

#include <atomic>
#include <json/value.h>
#include <mutex>

namespace {

constinit std::atomic<CProcID> g_self{};
constinit std::atomic<bool> g_exit{false};

struct ExitSource {
    std::mutex mutex;
    std::stop_source source;
};

// Never destroyed: worker threads use it until the very end.
ExitSource& exitSource() {
    static auto& instance = *new ExitSource;
    return instance;
}

} // namespace

void setProcess(CProcID self) { g_self = self; }

u16 ZarvoGetProcId() { return g_self.load().procId; }
u16 ZarvoGetProcHandle() { return g_self.load().procHandle; }

u16 ZarvoGetDeskId() {
    static const u16 id = [] {
        const Json::Value& setting = ns_zarvosdk_wrap::NodeSettings()["deskId"];
        // A missing or negative number gives 1. A larger one keeps its low 16 bits: 65538 becomes
        // 2.
        return static_cast<u16>(setting.isUInt() ? setting.asUInt() : 1);
    }();
    return id;
}

bool ZarvoIsExit() noexcept { return g_exit.load(std::memory_order_relaxed); }

std::stop_token ZarvoExitToken() {
    auto& exit = exitSource();
    const std::lock_guard lock(exit.mutex);
    return exit.source.get_token();
}

void ZarvoSetExitFlag() {
    auto& exit = exitSource();
    std::unique_lock lock(exit.mutex);
    g_exit = true;
    // The copy shares the stop state, so tokens handed out earlier are stopped even if
    // clearExitFlag replaces the member meanwhile.
    auto source = exit.source;
    lock.unlock(); // callbacks may ask for the token again
    source.request_stop();
}

void clearExitFlag() {
    auto& exit = exitSource();
    const std::lock_guard lock(exit.mutex);
    // A stop request can't be withdrawn, hence a new source. Tokens of the old one stay stopped.
    exit.source = {};
    g_exit = false;
}
