#include "collect_core/formula/formula.h"
#include "collect_core/formula/indicator_formulas.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "tracelog/log_capture.h"
#include <gtest/gtest.h>

namespace {

constexpr long double NONE = FORMULA_INVALID_VALUE;

std::string joined(const std::vector<std::string>& texts) {
    std::string all;
    for (const std::string& text : texts) all += (all.empty() ? "" : " ") + text;
    return all;
}

StructIndicatorInfo prepared(const std::string& formula, u32& code, const std::string& mibIndex = "") {
    std::vector<StructIndicatorInfo> indicators(1);
    indicators[0].strFormula = formula;
    code = updatePerfVarListForIndicator(indicators, mibIndex);
    return indicators[0];
}

struct Case {
    std::string formula, operands, normalised, tokens;
    std::vector<long double> values;
    long double result;
    std::string warning = "";
};

const Case CASES[] = {
    {"(A@1 + B@2) * 8", "A@1 B@2", "([1]+[2])*{8}", "[1] [2] + {8} *", {3, 5}, 64},
    {"B@2 / A@1 - B@2", "B@2 A@1", "[1]/[2]-[1]", "[1] [2] / [1] -", {6, 3}, -4},
    {"(A@1-B@2)/(A@1)*100", "A@1 B@2", "([1]-[2])/([1])*{100}", "[1] [2] - [1] / {100} *", {8, 2}, 75},
    {"A@1/B@2", "A@1 B@2", "[1]/[2]", "[1] [2] /", {7, 0}, 0},
    {"LG(A@1)", "A@1", "L([1])", "[1] L", {100}, 2},
    {"LG A@1 + 1", "A@1", "L[1]+{1}", "[1] {1} + L", {99}, 2},
    {"LG(A@1)", "A@1", "L([1])", "[1] L", {0}, NONE, "Stack empty."},
    {"A@1 + B@2 Exp 3", "A@1 B@2", "[1]+[2]E{3}", "[1] [2] + {3} E", {1, 2}, 3000},
    {"A@1 <= 5", "A@1", "[1]#{5}", "[1] {5} #", {5}, 1},
    {"A@1 == B@2", "A@1 B@2", "[1]~[2]", "[1] [2] ~", {5, 6}, 0},
    {"A@1 <> B@2 * 2", "A@1 B@2", "[1]$[2]*{2}", "[1] [2] {2} * $", {4, 2}, 0},
    // A tag is part of its operand, whatever it contains. A longer operand is not confused with a shorter one.
    {"1.3.6.<index>@x / <TRAFFIC_LIMIT>", "1.3.6.<INDEX>@x <TRAFFIC_LIMIT>", "[1]/[2]", "[1] [2] /", {9, 4}, 2.25},
    {"A@1 + A@1<A-B>", "A@1 A@1<A-B>", "[1]+[2]", "[1] [2] +", {1, 2}, 3},
    {"A@1 >= 100 ? A@1 - B@2 : C@3",
     "A@1 B@2 C@3",
     "[1]&{100}?[1]-[2]:[3]",
     "[1] {100} & ? [1] [2] - : [3]",
     {100, 1, 7},
     99},
    {"(A@1 > 2 ? A@1 > 4 ? 3 : 2 : 1 * B@2)",
     "A@1 B@2",
     "[1]>{2}?[1]>{4}?{3}:{2}:{1}*[2]",
     "[1] {2} > ? [1] {4} > ? {3} : {2} : {1} [2] *",
     {3, 9},
     2},
    {"A@1 > 2 ? 3 : 4 ? 5",
     "A@1",
     "[1]>{2}?{3}:{4}?{5}",
     "[1] {2} > ? {3} : {4} ? {5}",
     {1},
     NONE,
     "Wrong Variate in formula !!!"},
    {"MAX/MIN,(A@1 - B@2) * 100", "A@1 B@2", "([1]-[2])*{100}", "[1] [2] - {100} *", {3, 1}, 200},
    // The stack has room for ten values.
    {"A@1+(2+(3+(4+(5+(6+(7+(8+(9+10))))))))",
     "A@1",
     "[1]+({2}+({3}+({4}+({5}+({6}+({7}+({8}+({9}+{10}))))))))",
     "[1] {2} {3} {4} {5} {6} {7} {8} {9} {10} + + + + + + + + +",
     {1},
     55},
    // Mistakes that are skipped, and values that cannot be calculated.
    {"A@1 + C * 2", "A@1", "[1]+*{2}", "[1] {2} +", {1}, 3, "Formula for endtag is wrong  !!!"},
    {"-A@1", "A@1", "-[1]", "[1]", {4}, 4, "Formula for endtag is wrong  !!!"},
    {"(A@1+2", "A@1", "([1]+{2}", "[1] {2} +", {4}, 6, "' () '  are not matched in the formula !!!"},
    {"A@1 * 0x1F", "A@1", "[1]*{0x1F}", "[1] *", {4}, NONE, "Formula is wrong  !!!"},
    {"A@1 + B@2", "A@1 B@2", "[1]+[2]", "[1] [2] +", {4}, NONE, "Wrong Variate in formula !!!"},
    {"A@1 + B@2", "A@1 B@2", "[1]+[2]", "[1] [2] +", {4, NONE}, NONE, "Wrong Variate in formula !!!"},
    {"", "", "", "", {1}, 0, "Formula for endtag is wrong  !!!"},
};

} // namespace

TEST(Formula, IsConvertedAndEvaluated) {
    for (const Case& c : CASES) {
        SCOPED_TRACE(c.formula);
        LogCapture log(4);
        u32 code;
        const StructIndicatorInfo indicator = prepared(c.formula, code);
        EXPECT_EQ(joined(*indicator.perfVarList), c.operands);
        EXPECT_EQ(indicator.strFormula, c.normalised);
        EXPECT_EQ(joined(indicator.postfixTokens), c.tokens);
        EXPECT_NEAR(CFormulaExcept::compute(indicator.formulaItems, c.values), c.result, 1e-9);
        if (c.warning.empty())
            EXPECT_TRUE(log.lines().empty()) << log.lines()[0].text;
        else
            EXPECT_TRUE(log.has(c.warning));
    }
}

TEST(Formula, InvalidTextsAreRejected) {
    u32 code;
    for (const char* formula : {"A@1 + C", "A@1 (B@2)", "no text", "A@1 + (C)", "{"}) {
        SCOPED_TRACE(formula);
        const StructIndicatorInfo indicator = prepared(formula, code);
        EXPECT_EQ(code, rc::FormulaInvalid);
        EXPECT_TRUE(indicator.perfVarList->empty());
        EXPECT_TRUE(indicator.formulaItems.empty());
    }
    prepared("A@1 ? 2", code);
    EXPECT_EQ(code, rc::FormulaNotPrepared);
    // The other parts of a condition are kept.
    EXPECT_EQ(joined(prepared("A@1 > 1 ? x : B@2", code).postfixTokens), "[1] {1} > ? : [2]");
    EXPECT_EQ(code, rc::FormulaInvalid);
}

TEST(Formula, TheModeOfTheResourceSelectsTheBranch) {
    u32 code;
    for (const auto& [mibIndex, operand] :
         {std::pair("MODE=1/4.1", "A@1"), {"MODE=2/4.1", "B@2"}, {"", "B@2"}, {"MODE=1", "B@2"}})
        EXPECT_EQ(joined(*prepared("(1==<MODE>)?A@1:B@2", code, mibIndex).perfVarList), operand) << mibIndex;
    EXPECT_EQ(code, rc::Ok);
}

TEST(Formula, IsOnlyPreparedOnceAndIfItIsEvaluated) {
    std::vector<StructIndicatorInfo> indicators(3);
    indicators[0].strFormula = "MAX/MIN,A@1";
    indicators[1].strFormula = "A@1";
    indicators[1].collectProtocol = EnCollectorType::Qx;
    indicators[2].strFormula = "Y1731";
    for (int call = 0; call < 2; ++call) {
        EXPECT_EQ(updatePerfVarListForIndicator(indicators, ""), rc::Ok);
        EXPECT_TRUE(indicators[0].bMaxMinSupport);
        EXPECT_EQ(indicators[0].strFormula, "[1]");
        EXPECT_EQ(indicators[0].formulaItems.size(), 1u);
        EXPECT_FALSE(indicators[1].perfVarList || indicators[2].perfVarList);
    }
}
