/*
 * Keeps each object alive in one process-wide table, under a mutex, until take hands it out or
 * drop discards it, so a token yields its object at most once.
 */
#include "zarvo_taskmgr/hand_over.h"

#include <array>
#include <cstdint>
#include <cstdio>
#include <mutex>
#include <random>
#include <unordered_map>

namespace {

struct Entry {
    std::shared_ptr<void> object;
    std::type_index type;
};

struct Table {
    std::mutex mutex;
    std::unordered_map<std::string, Entry> entries;
    std::random_device random;
};

Table& table() {
    static auto& instance = *new Table; // never destroyed: tasks may end after static objects were destroyed
    return instance;
}

} // namespace

std::string HandOverTable::put(std::shared_ptr<void> object, std::type_index type) {
    auto& all = table();
    const std::lock_guard lock(all.mutex);
    for (;;) {
        // "0x", 16 digits and the terminating null fill the 19 characters exactly.
        std::array<char, 19> token;
        std::snprintf(token.data(), token.size(), "0x%08x%08x", all.random(), all.random());
        // If the token is already in use, its entry stays untouched and the loop draws another.
        const auto [entry, isNew] = all.entries.try_emplace(token.data(), object, type);
        if (isNew) return entry->first;
    }
}

std::shared_ptr<void> HandOverTable::take(const std::string& token, std::type_index type) {
    auto& all = table();
    const std::lock_guard lock(all.mutex);
    const auto entry = all.entries.find(token);
    // After a request with the wrong type the entry stays, so the right one can still take it.
    if (entry == all.entries.end() || entry->second.type != type) return nullptr;
    return std::move(all.entries.extract(entry).mapped().object);
}

void HandOverTable::drop(const std::string& token) {
    auto& all = table();
    std::unique_lock lock(all.mutex);
    // For an unknown or already taken token this is an empty node, and nothing happens.
    const auto dropped = all.entries.extract(token);
    lock.unlock(); // the object may be destroyed here, and its destructor may do anything
}
