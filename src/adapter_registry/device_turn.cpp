#include "adapter_registry/adapter_interface.h"

#include <utility>

// Whether this thread has no turn. It is not the other way round, because mold 1.10 creates programs that don't start
// if their only thread-local variable is a byte with the initial value 0.
static thread_local bool isFree = true;

static std::mutex& turnsOf(u32 devId) {
    static std::mutex lock;
    static auto& turns = *new std::map<u32, std::mutex>; // entries are never removed
    const std::lock_guard guard(lock);
    return turns[devId];
}

DeviceTurn::DeviceTurn(u32 devId) {
    if (std::exchange(isFree, false)) m_lock = std::unique_lock(turnsOf(devId));
}

DeviceTurn::~DeviceTurn() {
    if (m_lock.owns_lock()) isFree = true;
}

bool DeviceTurn::isTaken() { return !isFree; }
