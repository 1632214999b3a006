/*
 * Checks that a pool hands out aligned, zeroed memory and reuses it after a reset, and that a set
 * of 25 pools makes the next user wait until one of them has no more references.
 */
#include "adapters/bulk_file/CBulkMemPool.h"

#include <gtest/gtest.h>

#include <future>
#include <numeric>

using namespace bulk_file;

TEST(BulkMemPool, ReusesItsMemory) {
    CBulkMemPool pool;
    void* const first = pool.allocate(7, 1);
    const auto aligned = reinterpret_cast<std::uintptr_t>(pool.allocate(35, 8));
    EXPECT_EQ(aligned % 8, 0u);
    std::pmr::vector<std::pmr::string> texts(&pool);
    for (int i = 0; i < 5000; ++i) texts.emplace_back("text " + std::string(static_cast<std::size_t>(i % 50), 'x'));
    // The last i is 4999, which adds 49 times x to the five characters of the prefix.
    EXPECT_EQ(texts.back().size(), 54u);
    // The strings must be gone before the reset takes back the memory under them.
    texts = std::pmr::vector<std::pmr::string>(&pool);
    std::memset(pool.allocate(1'000'000, 1), 1, 1'000'000);
    std::memset(first, 1, 7);
    pool.resetMemPool();
    const auto* const again = static_cast<const char*>(pool.allocate(7, 1));
    EXPECT_EQ(again, first);
    EXPECT_EQ(std::accumulate(again, again + 7, 0), 0);
}

TEST(BulkMemPool, MakesFurtherUsersWait) {
    BulkMemPools pools;
    std::vector<MemPoolPtr> taken;
    for (int i = 0; i < 25; ++i) taken.push_back(pools.getMemPool());
    // This second reference keeps the first pool in use when the one in the list is dropped.
    const MemPoolPtr shared = taken.front();
    auto next = std::async(std::launch::async, [&] { return pools.getMemPool(); });
    taken.front().reset();
    EXPECT_EQ(next.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout) << "all pools are in use";
    CBulkMemPool* const released = taken[7].get();
    taken[7].reset();
    EXPECT_EQ(next.get().get(), released);
}
