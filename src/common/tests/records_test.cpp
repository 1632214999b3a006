#include "common/cache.h"
#include "common/collection_records.h"
#include "common/mem_pool.h"
#include "common/report_records.h"
#include "common/schedule.h"
#include "common/text.h"

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <set>
#include <thread>

namespace {

structCollectionIndex key(const char* resource, const char* mibIndex = "", u32 device = 1, u32 instance = 0) {
    return {.strResID = resource,
            .ulGranularity = 15,
            .ulIndiGroupID = 7,
            .uNeID = device,
            .strMibIndex = mibIndex,
            .uMonitorInstID = instance};
}

TEST(CollectionIndex, KeyAndSearch) {
    const struct {
        structCollectionIndex a, b;
        bool equal, same;
    } cases[] = {
        {key("r"), key("r", "4"), true, true},            // loaded without its MIB index
        {key("r", "4"), key("r", "5"), true, false},      // a different row on the device
        {key("r", "4", 1), key("r", "4", 2), true, true}, // the resource was moved
        {key("r"), key("s"), false, false},
        {key("r", "", 1, 1), key("r", "", 1, 2), false, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.a == c.b, c.equal);
        EXPECT_EQ(c.a < c.b || c.b < c.a, !c.equal);
        EXPECT_EQ(sameCollection(c.a, c.b), c.same);
        EXPECT_EQ(sameCollection(c.b, c.a), c.same);
    }

    std::vector keys{key("r"), key("s"), key("r", "", 1, 2), key("t", "4")};
    const std::set<structCollectionIndex> ordered(keys.begin(), keys.end());
    std::ranges::sort(keys);
    do {
        EXPECT_TRUE(std::ranges::equal(std::set(keys.begin(), keys.end()), ordered));
    } while (std::ranges::next_permutation(keys).found);
}

TEST(CollectionStatus, FormsForQdvs) {
    const int stored[] = {15, 11, 13, 18, 20, 11, 11, 11, 11, 11, 11, 11,
                          11, 13, 13, 15, 15, 11, 18, 18, 20, 20, 11, 11};
    for (u32 status = 0; status < std::size(stored); ++status)
        EXPECT_EQ(int(qdvsStatus(EnCollectionStatus(status))), stored[status]) << status;
}

TEST(Text, OfNumbers) {
    EXPECT_EQ(convertToString(-1), "-1");
    EXPECT_EQ(convertToString(4294967295u), "4294967295");
    EXPECT_EQ(convertToString(1000000L), "1000000");
    EXPECT_EQ(convertToString(0.5), "0.5");
    EXPECT_EQ(convertToString(1e7), "1e+07");
    EXPECT_EQ(convertToString(1234567.0L), "1.23457e+06");
    EXPECT_EQ(convertToString("text"), "text");
}

TEST(SharedRecord, ReadersNeverSeeAPartialChange) {
    CSharedRecord<std::pair<int, int>> record({0, 0});
    std::atomic<bool> done = false;
    {
        std::vector<std::jthread> threads;
        for (int reader = 0; reader < 3; ++reader)
            threads.emplace_back([&] {
                while (!done) {
                    const auto seen = record.get();
                    ASSERT_EQ(seen->first, seen->second);
                }
            });
        for (int writer = 0; writer < 2; ++writer)
            threads.emplace_back([&] {
                for (int i = 0; i < 2000; ++i) record.change([](auto& pair) { ++pair.first, ++pair.second; });
                if (record.get()->first == 4000) done = true;
            });
    }
    EXPECT_EQ(record.get()->first, 4000);
}

TEST(Cache, LoadsOnceAndCachesOnlySuccessfulResults) {
    Cache<int, std::string> cache;
    Cache<int, std::string>::Ptr value;
    EXPECT_EQ(cache.get(1, value, [](std::string&) -> u32 { return rc::QueryFailed; }), rc::QueryFailed);

    std::atomic<int> loads = 0;
    const auto load = [&](std::string& text) -> u32 {
        ++loads;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        text = "loaded";
        return rc::Ok;
    };
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&] {
                Cache<int, std::string>::Ptr mine;
                EXPECT_EQ(cache.get(1, mine, load), rc::Ok);
                EXPECT_EQ(*mine, "loaded");
            });
    }
    EXPECT_EQ(loads, 1);

    EXPECT_EQ(cache.get(1, value, load), rc::Ok);
    cache.put(1, "new");
    EXPECT_EQ(*value, "loaded"); // the old record can still be used
    cache.get(1, value, load);
    EXPECT_EQ(*value, "new");
    EXPECT_TRUE(cache.drop(1));
    EXPECT_FALSE(cache.drop(1));
    cache.get(1, value, load);
    EXPECT_EQ(loads, 2);
}

TEST(Cache, AChangeDuringALoadIsNotOverwritten) {
    Cache<int, int> cache;
    Cache<int, int>::Ptr value;
    const auto changed = [&](auto change) {
        cache.clear();
        cache.get(1, value, [&](int& loaded) -> u32 {
            loaded = 1; // read before the change
            change();
            return rc::Ok;
        });
        cache.get(1, value, [](int& loaded) -> u32 {
            loaded = 3;
            return rc::Ok;
        });
        return *value;
    };
    EXPECT_EQ(changed([&] { cache.put(1, 2); }), 2);
    EXPECT_EQ(changed([&] { cache.drop(1); }), 3);
    EXPECT_EQ(changed([&] { cache.clear(); }), 3);
}

TEST(MemPool, AllocatesCellsFromPagesAndReusesThem) {
    CSmartMemPool<4104> pool("test");
    const struct {
        std::size_t index, cell, perPage;
    } cases[] = {{0, 16, 256}, {2, 24, 171}, {35, 400, 10}, {47, 1032, 3}};
    for (const auto& c : cases) {
        CAllocatorBase& cells = pool.at(c.index);
        std::vector<std::byte*> page;
        for (std::size_t i = 0; i < c.perPage; ++i) {
            page.push_back(static_cast<std::byte*>(cells.allocate(0)));
            std::fill_n(page.back(), c.cell, std::byte{0xff}); // the caller may use all of it
            if (i > 0) {
                EXPECT_EQ(page[i - 1] - page[i], std::ptrdiff_t(c.cell));
            }
        }
        cells.deallocate(nullptr);
        cells.deallocate(page[1]);
        cells.deallocate(page[0]);
        EXPECT_EQ(cells.allocate(0), page[0]);
        EXPECT_EQ(cells.allocate(0), page[1]);
        EXPECT_NE(cells.allocate(0), nullptr); // from a second page
    }
    void* any = pool.at(48).allocate(100000);
    pool.at(48).deallocate(any);
    EXPECT_THROW(pool.at(49), std::out_of_range);
}

} // namespace
