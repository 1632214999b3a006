#include "pm_common/texts.h"

#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

using namespace CPMSCommonFunctions;
using testing::ElementsAre;

TEST(Texts, RegularExpressionsOfTables) {
    EXPECT_TRUE(isRegexMatch("-1879048191.000", "-1879048191.*"));
    EXPECT_FALSE(isRegexMatch("x-1879048191", "-1879048191.*"));
    EXPECT_FALSE(isRegexMatch("x-1879048191", "-1879048191"));

    LogCapture log;
    EXPECT_FALSE(isRegexMatch("(", "("));
    EXPECT_FALSE(isRegexMatch("(", "("));
    EXPECT_EQ(log.lines().size(), 1u); // logged once

    // Even the longest accepted text needs little stack and time, whatever the pattern.
    EXPECT_TRUE(isRegexMatch(std::string(4096, 'a'), "((a|b)*)*"));
    EXPECT_FALSE(isRegexMatch(std::string(4095, 'a') + 'c', "((a|b)*)*"));
    EXPECT_FALSE(isRegexMatch(std::string(4097, 'a'), ".*"));
}

TEST(Texts, Numbers) {
    for (const char* text : {"0", "-12", "3.5", "-0.25"}) EXPECT_TRUE(isNumeric(text)) << text;
    for (const char* text : {"", "-", ".", "3.", ".5", "1e5", "1.2.3", " 1", "0x1F"})
        EXPECT_FALSE(isNumeric(text)) << text;

    std::list<uint32_t> ids;
    convertStringToList("7, 4294967295,,x,-1,4294967296,9", ',', ids);
    EXPECT_THAT(ids, ElementsAre(7u, 4294967295u, 9u));
    EXPECT_THAT(convertStrToIntListBySep("1;-2;+3;", ';'), ElementsAre(1, -2, 3));
    std::list<int> days{5};
    createIntFromString("", days);
    EXPECT_TRUE(days.empty());

    double value = 123456789.0;
    convDatatoScientific(value);
    EXPECT_EQ(value, 123457000.0);
    value = -0.000123456789;
    convDatatoScientific(value);
    EXPECT_EQ(value, -0.000123457);
}

TEST(Texts, Identifiers) {
    EXPECT_THAT(SplitStr("a,,b,", ","), ElementsAre("a", "", "b", ""));
    EXPECT_THAT(SplitStr("a,b", ""), ElementsAre("a,b"));
    EXPECT_EQ(EncodeAscii(""), "0");
    EXPECT_EQ(EncodeAscii("a\xFF"), "2.97.255");

    for (const auto& [element, neId] :
         {std::pair("NE=123", "123"), {"EMS=1,NE=123,PORT=4", "123"}, {"123", "123"}, {"NE=abc", ""}, {"", ""}})
        EXPECT_EQ(convertMEToNEID(element), neId) << element;

    const struct {
        const char* moc;
        int mainType, subType;
    } types[] = {
        {"6,-1", 6, -1}, {"6-3", 6, 3}, {"MainType=7340552;SubType=204", 7340552, 204}, {"6", 6, -1}, {"", -1, -1}};
    for (const auto& t : types) {
        int mainType = 0, subType = 0;
        ParseAndGetMainTypeAndSubType(t.moc, mainType, subType);
        EXPECT_EQ(std::pair(mainType, subType), std::pair(t.mainType, t.subType)) << t.moc;
    }

    EXPECT_EQ(CResourceCommonFunc::getMOCFromResID("NE=12,PORT=3"), "PORT");
    EXPECT_EQ(CResourceCommonFunc::getMOCFromResID("NE=12"), "NE");
    EXPECT_EQ(CResourceCommonFunc::getMOCFromResID(""), "");
}

TEST(Texts, EveryCodeHasAText) {
    EXPECT_EQ(getErrorMsg(0x39000109), "Nothing found in the database");
    EXPECT_EQ(getErrorMsg(0x41FB0007), "Error 0x41FB0007");
    for (const int64_t code : {0, -5, -12, 2, 6678}) EXPECT_FALSE(getErrorMsg(code).empty()) << code;
}
