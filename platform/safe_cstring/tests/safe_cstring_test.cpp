#include "safe_cstring/safe_cstring.h"

#include <gtest/gtest.h>

#include <cerrno>

namespace {

TEST(SafeCstring, TruncatesTexts) {
    char text[8] = "";
    EXPECT_EQ(snprintf_s(text, sizeof text, 7, "%d%s", 12, "34567"), 7);
    EXPECT_EQ(snprintf_s(text, sizeof text, 7, "%s", "12345678"), -1);
    EXPECT_STREQ(text, "1234567");
    EXPECT_EQ(snprintf_s(text, sizeof text, 3, "%s", "12345678"), -1);
    EXPECT_STREQ(text, "123");
    EXPECT_EQ(snprintf_s(text, 2, 100, "%s", "abc"), -1);
    EXPECT_STREQ(text, "a");

    EXPECT_EQ(strncpy_s(text, sizeof text, "abcdef", 3), 0);
    EXPECT_STREQ(text, "abc");
    EXPECT_EQ(strncat_s(text, sizeof text, "defg", 10), 0);
    EXPECT_EQ(strncat_s(text, sizeof text, "h", 1), ERANGE);
    EXPECT_STREQ(text, "abcdefg");
    EXPECT_EQ(strncpy_s(text, sizeof text, "123456789", 9), ERANGE);
    EXPECT_STREQ(text, "1234567");
    EXPECT_EQ(strncpy_s(text, 0, "x", 1), ERANGE);
    EXPECT_EQ(strncpy_s(nullptr, 8, "x", 1), EINVAL);
}

TEST(SafeCstring, WritesNothingBeyondTheLimit) {
    char bytes[4] = {1, 2, 3, 4};
    EXPECT_EQ(memcpy_s(bytes, 2, "abc", 3), ERANGE);
    EXPECT_EQ(memset_s(bytes, 2, 0, 3), ERANGE);
    EXPECT_EQ(bytes[0], 1);
    EXPECT_EQ(memset_s(bytes, 4, 0, 3), 0);
    EXPECT_EQ(bytes[2], 0);
    EXPECT_EQ(bytes[3], 4);
    EXPECT_EQ(memcpy_s(bytes, 4, nullptr, 1), EINVAL);
}

} // namespace
