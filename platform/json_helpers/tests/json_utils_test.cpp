/*
 * Checks that converted values survive writing and parsing, and that unusable texts give null.
 */
#include "json_helpers/json_utils.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <list>
#include <vector>

namespace {

using JsonUtils::ObjectToJsonConverter;

TEST(JsonUtils, ConvertsInBothDirections) {
    Json::Value value;
    // 4294967295 is the largest 32-bit unsigned number; as a signed one it would be written as -1.
    EXPECT_EQ(ObjectToJsonConverter::ToJson(value["ids"], std::list<std::uint32_t>{7, 4294967295}), 0);
    EXPECT_EQ(ObjectToJsonConverter::ToJson(value["names"], std::vector<std::string>{"a\"b", "\xc3\xa4"}), 0);
    EXPECT_EQ(ObjectToJsonConverter::ToJson(value["none"], std::vector<std::string>{}), 0);
    EXPECT_EQ(ObjectToJsonConverter::ToJson(value["limit"], 1000L), 0);
    const std::string text = JsonUtils::ToText(value);
    // Members are written in the order of their names, not of their insertion, and the umlaut as
    // an escape.
    EXPECT_EQ(text, R"({"ids":[7,4294967295],"limit":1000,"names":["a\"b","\u00e4"],"none":[]})"
                    "\n");
    Json::Value parsed;
    ASSERT_EQ(JsonUtils::ParseToJson(parsed, text), 0);
    EXPECT_EQ(JsonUtils::ToText(parsed), text);
}

TEST(JsonUtils, InvalidTextResultsInNull) {
    // The 5000 brackets exceed the nesting limit of jsoncpp, which reports this with an exception.
    for (const std::string& text : {std::string(), std::string(R"({"a": 1, )"), std::string(5000, '[')}) {
        Json::Value out = 5;
        EXPECT_NE(JsonUtils::ParseToJson(out, text), 0);
        EXPECT_TRUE(out.isNull());
    }
}

} // namespace
