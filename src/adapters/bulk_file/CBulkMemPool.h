#pragma once

#include "zarvo_taskmgr/process.h"

#include <condition_variable>
#include <cstddef>
#include <cstring>
#include <memory>
#include <memory_resource>
#include <mutex>
#include <vector>

namespace bulk_file {

// Memory for many small objects that are freed together, taken from blocks that are reused. Single objects are never
// freed. Only one thread may allocate at a time. Not used yet, like the parser of statistics files in ../kz, which
// stores its results here.
class CBulkMemPool : public std::pmr::memory_resource {
public:
    void resetMemPool() { // frees everything
        m_largeBlocks.clear();
        m_next = m_room = 0;
    }
    void freeAllBlocks() {
        resetMemPool();
        m_blocks.clear();
    }

private:
    static constexpr std::size_t kBlockSize = 65536;
    using Block = std::unique_ptr<std::byte[]>;

    void* do_allocate(std::size_t size, std::size_t alignment) override { // filled with zeros
        if (size + alignment > kBlockSize) return m_largeBlocks.emplace_back(std::make_unique<std::byte[]>(size)).get();
        if (m_room == 0 || !std::align(alignment, size, m_free, m_room)) {
            if (m_next == m_blocks.size()) m_blocks.push_back(std::make_unique_for_overwrite<std::byte[]>(kBlockSize));
            m_free = m_blocks[m_next++].get();
            m_room = kBlockSize;
            std::align(alignment, size, m_free, m_room);
        }
        void* const memory = m_free;
        m_free = static_cast<std::byte*>(m_free) + size;
        m_room -= size;
        return std::memset(memory, 0, size);
    }
    void do_deallocate(void*, std::size_t, std::size_t) override {}
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

    std::vector<Block> m_blocks, m_largeBlocks;
    std::size_t m_next = 0; // block after the current one
    void* m_free = nullptr; // position in the current block
    std::size_t m_room = 0;
};
using MemPoolPtr = std::shared_ptr<CBulkMemPool>;

// The pools of a plug-in, 25 at most. Each exists until its last reference is released.
class BulkMemPools {
public:
    // Returns an empty pool, which is released with its last reference. Waits while all are in use; null: the process
    // is stopping.
    MemPoolPtr getMemPool() {
        std::unique_lock lock(m_lock);
        m_released.wait(lock, ZarvoExitToken(), [this] { return !m_free.empty() || m_made < kMostPools; });
        if (ZarvoIsExit()) return {};
        if (m_free.empty()) {
            m_free.push_back(std::make_unique<CBulkMemPool>());
            ++m_made;
        }
        std::unique_ptr<CBulkMemPool> pool = std::move(m_free.back());
        m_free.pop_back();
        return {pool.release(), [this](CBulkMemPool* used) { release(used); }};
    }

private:
    static constexpr int kMostPools = 25;

    void release(CBulkMemPool* used) {
        std::unique_ptr<CBulkMemPool> pool(used);
        pool->resetMemPool();
        {
            const std::lock_guard lock(m_lock);
            m_free.push_back(std::move(pool));
        }
        m_released.notify_one();
    }

    std::mutex m_lock;
    std::condition_variable_any m_released;
    std::vector<std::unique_ptr<CBulkMemPool>> m_free;
    int m_made = 0;
};

} // namespace bulk_file
