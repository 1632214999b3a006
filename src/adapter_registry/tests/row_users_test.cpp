#include "adapter_registry/row_users.h"

#include <gtest/gtest.h>

// Two groups share a row on a device, and one of its two resources.
TEST(RowUsers, KeepRowsThatAnotherGroupNeeds) {
    using List = std::vector<std::string>;
    constexpr u32 kDevice = 12;
    const std::string task = "D12_G15_I7";
    const RowUser first{7, 15}, second{8, 15};
    RowUsers<std::string> users;
    EXPECT_EQ(users.missing(kDevice, task, {"a"}), List{"a"});
    users.add(first, kDevice, task, {"a"});
    EXPECT_EQ(users.missing(kDevice, task, {"a", "b"}), List{"b"});
    users.add(second, kDevice, task, {"a", "b"});
    EXPECT_EQ(users.groups(kDevice, task), (std::set<u32>{7, 8}));
    EXPECT_TRUE(users.groups(13, task).empty());

    EXPECT_EQ(users.usedOnlyBy(first, kDevice, task, {"a"}), List{});
    EXPECT_EQ(users.usedOnlyBy(second, kDevice, task, {"a", "b"}), List{"b"});
    EXPECT_EQ(users.resources(kDevice, task), (List{"a", "b"}));
    users.remove(first, kDevice, task, {"a", "b"});
    EXPECT_EQ(users.groups(kDevice, task), std::set<u32>{8});
    EXPECT_EQ(users.usedOnlyBy(second, kDevice, task, {"a", "b"}), (List{"a", "b"}));
    users.remove(second, kDevice, task, {"a", "b"});
    EXPECT_TRUE(users.groups(kDevice, task).empty()) << "the row goes";
}
