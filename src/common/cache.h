#pragma once

#include "zarvo_sdk/types.h"
#include <array>
#include <boost/functional/hash.hpp>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

// Records by key. Readers share them and they never change: an update replaces the record.
template <class Key, class Value, class Hash = boost::hash<Key>> class Cache {
public:
    using Ptr = std::shared_ptr<const Value>;
    // Returns the cached value, or else what load(Value&) produces. Only successful results are cached.
    template <class Load> u32 get(const Key& key, Ptr& out, const Load& load) {
        Shard& shard = shardOf(key);
        {
            std::shared_lock lock(shard.mutex);
            const auto it = shard.slots.find(key);
            if (it != shard.slots.end() && (out = it->second->value)) return 0;
        }
        const std::shared_ptr<Slot> slot = [&] {
            std::unique_lock lock(shard.mutex);
            auto& place = shard.slots[key];
            return place ? place : place = std::make_shared<Slot>();
        }();
        std::lock_guard loading(slot->loading); // for this key only: no other lock is held during the query
        {
            std::shared_lock lock(shard.mutex);
            if ((out = slot->value)) return 0;
        }
        auto fresh = std::make_shared<Value>();
        if (const u32 code = load(*fresh); code != 0) return code;
        std::unique_lock lock(shard.mutex);
        out = slot->value = std::move(fresh);
        return 0;
    }
    void put(const Key& key, Value value) {
        auto slot = std::make_shared<Slot>();
        slot->value = std::make_shared<const Value>(std::move(value));
        Shard& shard = shardOf(key);
        std::unique_lock lock(shard.mutex);
        shard.slots[key].swap(slot);
    }
    // False: the key was not cached. The result of a load in progress is not cached either.
    bool drop(const Key& key) {
        Shard& shard = shardOf(key);
        std::shared_ptr<Slot> old; // destroyed after unlocking
        std::unique_lock lock(shard.mutex);
        const auto it = shard.slots.find(key);
        if (it == shard.slots.end()) return false;
        old = std::move(it->second);
        shard.slots.erase(it);
        return old->value != nullptr;
    }
    void clear() {
        for (Shard& shard : m_shards) {
            decltype(shard.slots) old;
            std::unique_lock lock(shard.mutex);
            old.swap(shard.slots);
        }
    }

private:
    struct Slot {
        std::mutex loading;
        Ptr value;
    };
    struct alignas(64) Shard {
        std::shared_mutex mutex;
        std::unordered_map<Key, std::shared_ptr<Slot>, Hash> slots;
    };
    Shard& shardOf(const Key& key) { return m_shards[Hash{}(key) % m_shards.size()]; }
    std::array<Shard, 16> m_shards;
};
