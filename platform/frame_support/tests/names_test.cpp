/*
 * Checks how names are qualified, how key=value texts are parsed and how quotes are doubled, with
 * literal inputs and results.
 */
#include "frame_support/Names.h"

#include <gtest/gtest.h>

namespace {

TEST(Names, QualifiedNames) {
    struct Case {
        const char *db, *object, *qualified;
    };
    for (const auto& [db, object, qualified] : {Case{"PMSDB", "PMS_RESOURCE", "PMSDB.PMS_RESOURCE"},
                                                {"pmsdb.", "PMS_RESOURCE", "PMSDB.PMS_RESOURCE"},
                                                {"PMDataDB", "T", "PMDataDB.T"},
                                                {"PMSDB", "PMDataDB.T", "PMDataDB.T"},
                                                {"", "T", "T"}})
        EXPECT_EQ(FrameUtil::CombineDbNameObject(db, object), qualified);
}

TEST(Names, IdentifierTexts) {
    FrameUtil::StrUIDParser parser;
    // This covers a second "=", a part without "=", a repeated key and an empty value.
    ASSERT_TRUE(parser.Parse("neid=12,ifname=GE0/0/1=a,plain,neid=13,none="));
    EXPECT_EQ(parser.GetValue("neid"), "12");
    EXPECT_EQ(parser.GetValue("ifname"), "GE0/0/1=a");
    EXPECT_EQ(parser.GetValue("none") + parser.GetValue("NEID"), "");
    // A failed Parse also discards the pairs of the previous text.
    EXPECT_FALSE(parser.Parse("plain"));
    EXPECT_EQ(parser.GetValue("neid"), "");
}

TEST(Names, QuotesInLiteralsAreDoubled) {
    using namespace std::string_literals;
    // The suffix s keeps the text after the zero byte; without it, the argument would already end
    // there.
    EXPECT_EQ(ZARVOCommonUtils::transDBUpdateString("it's\0 over"s), "it''s");
}

} // namespace
