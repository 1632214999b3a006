#include "adapters/kz/statistics_file.h"
#include "dbgate/testing/installation.h"

#include <gmock/gmock.h>

using namespace kz;
using testing::ElementsAre;

TEST(StatisticsFile, IsReadLineByLine) {
    const TestInstallation installation;
    bulk_file::BulkMemPools pools;
    const auto path = installation.root / "statistics";
    const std::string longValue(100'000, '7');
    std::ofstream(path) << "1,2\r\n3,,\r\r\n" << longValue << "\n\n5" << '\0' << "6,7";
    {
        CKZBulkDataFileParser file(path, pools.getMemPool());
        ASSERT_TRUE(file.getLine(3));
        EXPECT_THAT(file.values(), ElementsAre("1", "2"));
        ASSERT_TRUE(file.getLine(3));
        EXPECT_THAT(file.values(), ElementsAre("3", "", ""));
        ASSERT_TRUE(file.getLine(3));
        EXPECT_THAT(file.values(), ElementsAre(longValue));
        ASSERT_TRUE(file.getLine(3));
        EXPECT_THAT(file.values(), ElementsAre(""));
        ASSERT_TRUE(file.getLine(3)) << "a last line without an end";
        EXPECT_THAT(file.values(), ElementsAre(std::string_view("5\0006", 3), "7"));
        EXPECT_FALSE(file.getLine(3));
    }
    std::ofstream(path) << "1,2,3,4\n1,2\n";
    CKZBulkDataFileParser file(path, pools.getMemPool());
    EXPECT_FALSE(file.getLine(3));
    EXPECT_FALSE(file.getLine(3)) << "the file is not read further";
    EXPECT_FALSE(CKZBulkDataFileParser(installation.root / "missing", pools.getMemPool()).getLine(3));
}

TEST(StatisticsFile, CountersGrow) {
    const auto counter = [](std::uint64_t value) { return StCounterValue(value); };
    EXPECT_EQ(getValueForCounterType(counter(140), counter(100)), 40);
    EXPECT_EQ(getValueForCounterType(std::int64_t(-5), std::int64_t(5)), -10);
    EXPECT_EQ(getValueForCounterType(2.5, 1.0), 1.5);
    EXPECT_EQ(getDoubleAdjValue(counter(7)), 7);
    for (const StCounterValue& missing : {counter(0xFFFFFFFF), StCounterValue(std::int64_t(0x7FFFFFFF)),
                                          StCounterValue(4294967295.0), StCounterValue()}) {
        EXPECT_EQ(getDoubleAdjValue(missing), kNoCounterValue);
        EXPECT_EQ(getValueForCounterType(missing, counter(1)), kNoCounterValue);
    }
    EXPECT_TRUE(getIfOverTurn(counter(40), counter(100)));
    EXPECT_FALSE(getIfOverTurn(counter(40), counter(40)));
    EXPECT_FALSE(getIfOverTurn(counter(40), 100.0));
}

TEST(StatisticsFile, HasFormulas) {
    const std::vector<double> values{5, 7};
    const struct {
        std::vector<std::string> tokens;
        u32 code;
        double result;
    } cases[] = {{{"[1]", "[2]", "-"}, rc::Ok, 0},
                 {{"[1]", "[2]", "+", "{0.5}", "*"}, rc::Ok, 6},
                 {{"[3]"}, rc::NoSuchOperand, -1},
                 {{"[0]"}, rc::NoSuchOperand, -1},
                 {{"["}, rc::NoSuchOperand, -1},
                 {{"[1]", "+"}, rc::FormulaEmpty, -1},
                 {{}, rc::FormulaEmpty, -1},
                 {{"[1]", "[2]"}, rc::FormulaMalformed, -1},
                 {{"[1]", "x"}, rc::FormulaMalformed, -1},
                 {{""}, rc::FormulaMalformed, -1}};
    for (const auto& c : cases) {
        double result = -1;
        EXPECT_EQ(computeIndiValue(c.tokens, values, result), c.code) << testing::PrintToString(c.tokens);
        EXPECT_EQ(result, c.result);
    }
}
