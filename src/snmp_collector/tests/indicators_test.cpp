/*
 * Checks the way from a configured operand to the value of an indicator. Templates and MIB indexes
 * become OIDs, the bindings of an answer become samples, and evaluate() combines two successive
 * samples according to the operand's rule and the formula. Resource builds a plan by hand to test
 * the calculation alone, while the test of plans gets one from planFor() and the MIB OIDs in the
 * database. In both, the objects of a resource have to be in the same order as the templates of
 * its plan, because operands refer to them by position.
 */
#include "collect_core/formula/formula.h"
#include "common/constants.h"
#include "dbgate/testing/installation.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/indicators/CSnmpIndi.h"
#include "snmp_collector/indicators/indicator_values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace CDataCollectionCommonFunctions;
using namespace std::chrono_literals;

namespace {

TEST(Oids, AreCreatedFromTemplateAndMibIndex) {
    const std::string column = "1.3.6.1.2.1.2.2.1.10";
    // A MIB index is either a plain number, with or without a leading dot, or a list of
    // /NAME=value parts. With index 5, period 15 and history 3, "<INDEX>.<GRANULARITY>" becomes
    // "5.15.3". HQOS_TYPE=1 removes its component, so the result is "1.3.7". HQOS_TYPE=2 gives the
    // value of CAR_BW instead of an OID, and if that is missing, the placeholder that remains
    // counts as zero.
    struct Case {
        std::string mibIndex, oidTemplate;
        std::optional<int> history;
        std::string oid;
        MibIndexType type;
    } const cases[] = {
        {"5", column + ".<INDEX>", {}, column + ".5", RealOid},
        {".5", column + ".<INDEX>", {}, column + ".5", RealOid},
        {"5", column + ".<INDEX>.<GRANULARITY>", 3, column + ".5.15.3", RealOid},
        {"/INDEX=.7.1/CAR_BW=100", column + ".<INDEX>", {}, column + ".7.1", RealOid},
        {"/INDEX=7/HQOS_TYPE=1", "1.3.<HQOS_TYPE>.<INDEX>", {}, "1.3.7", RealOid},
        {"/INDEX=7/HQOS_TYPE=2/CAR_BW=100", "1.3.<HQOS_TYPE>.<INDEX>", {}, "100", ConstantNumber},
        {"/INDEX=7/HQOS_TYPE=2", "1.3.<HQOS_TYPE>.<INDEX>", {}, "<CAR_BW>", ConstantZero},
        {"/INDEX=7", "1.3.<INDEX>.<CARTYPE>", {}, "<CAR_BW>", ConstantZero},
        {"/<TRAFFIC_LIMIT>=1000/<GRANULARITY>=5", "<TRAFFIC_LIMIT>", {}, "1000", ConstantNumber},
        {"/INDEX=<INDEX>1", "1.3.<INDEX>", {}, "1.3.<INDEX>1", RealOid}, // a value that contains its own placeholder
        {"", "<QUEUE_BW>", {}, "<QUEUE_BW>", ConstantZero},
    };
    for (const Case& c : cases) {
        const std::string oid = CalculateTotalOid(c.mibIndex, c.oidTemplate, c.history, 15);
        EXPECT_EQ(oid, c.oid) << c.oidTemplate << " with " << c.mibIndex;
        // The type is derived from the finished text, not from the template: "100" has no dots and
        // is a constant, and a lone placeholder is a zero.
        EXPECT_EQ(getMibIndexType(oid), c.type) << oid;
    }
    // 501 slashes without a name or value between them must give an empty result.
    EXPECT_EQ(parseComplexMibIndex('/' + std::string(500, '/')).size(), 0u);
}

TEST(Oids, CanReferToTheLatestData) {
    // The part in brackets is itself the OID of an index that has to be read first. Its value then
    // takes the place of the brackets: with index 7 and the value ".12" the final OID is
    // "1.3.6.9.1.7.12.4".
    const std::string slaTemplate = "1.3.6.9.1.<INDEX>.[1.3.6.9.2.<INDEX>].4";
    std::string oid;
    EXPECT_EQ(getSLALastestDataIndexOID(slaTemplate, "7", oid), rc::Ok);
    EXPECT_EQ(oid, "1.3.6.9.2.7");
    // Both spellings of the index give the same OID, without a doubled dot.
    for (const char* mibIndex : {"7", ".7"}) {
        EXPECT_EQ(getSLADataOID(slaTemplate, mibIndex, ".12", oid), rc::Ok);
        EXPECT_EQ(oid, "1.3.6.9.1.7.12.4");
    }
    // For a template without brackets the two functions return different codes. The first says
    // that there is nothing to look up, the second that it can't be used here.
    EXPECT_EQ(getSLALastestDataIndexOID("1.3.6.<INDEX>", "7", oid), rc::PlainTemplate);
    EXPECT_EQ(getSLADataOID("1.3.6.<INDEX>", "7", ".12", oid), rc::NoSlaTemplate);
    // Brackets in the wrong order are rejected, and so is a pair with no <INDEX> inside.
    EXPECT_EQ(getSLALastestDataIndexOID("1.]3[", "7", oid), rc::NoSlaTemplate);
    EXPECT_EQ(getSLALastestDataIndexOID("1.[3.6]", "7", oid), rc::NoSlaTemplate);
}

TEST(Samples, OfADevice) {
    struct Case {
        Vb binding;
        int hexType;
        StSnmpValue value;
    } const cases[] = {
        {Vb(Oid("1.3"), 5), 0, std::int64_t{5}},
        {Vb(Oid("1.3"), Gauge32{7}), 0, Unsigned{7}},
        {Vb(Oid("1.3"), OctetStr("text")), 0, std::string("text")},
        {Vb(Oid("1.3"), OctetStr("\0\x1a", 2)), 11, std::string("001A")},
        {Vb(Oid("1.3"), OctetStr("\0\x1a", 2)), 7, std::string("00.1A")},
        {Vb(Oid("1.3"), OctetStr("\0\x1a", 2)), 0, std::string("\0\x1a", 2)},
    };
    // hexType matters for octet strings: the same two bytes become "001A" with 11, "00.1A" with 7
    // and stay unchanged with 0. The bytes are given with their length because the first one is
    // zero and would end a C string.
    for (const Case& c : cases) {
        StSnmpValue value;
        EXPECT_TRUE(vbValueToString(c.binding, value, c.hexType));
        EXPECT_EQ(value, c.value) << c.binding.get_printable_value();
    }
    // Starts with a value to show that a binding without one clears it, so that an old sample
    // can't pass for a new one.
    StSnmpValue value = std::string("old");
    EXPECT_FALSE(vbValueToString(Vb(Oid("1.3")), value, 0));
    EXPECT_TRUE(std::holds_alternative<std::monostate>(value));
}

// A resource with one indicator over the operands "O0@<rule>", "O1@<rule>", …
struct Resource : StBaseRes {
    // Gives the operand at position i the template, the object and the samples with the same
    // position. The samples must therefore follow the order in which the operands are found in the
    // formula, with at least one pair for each.
    Resource(const std::string& formula, std::vector<std::pair<StSnmpValue, StSnmpValue>> samples, int valueType) {
        StructIndicatorInfo info;
        info.nValueType = valueType;
        info.strFormula = formula;
        info.perfVarList.emplace();
        // The parser gets a copy that it may change. It also fills perfVarList, which the loop
        // below depends on.
        std::string normalised = formula;
        std::vector<std::string> tokens;
        EXPECT_EQ(CFormulaExcept::FormartIndictorFormula(normalised, *info.perfVarList, tokens), rc::Ok);
        CFormulaExcept::convertStrVecToCItemVec(tokens, info.formulaItems);

        auto plan = std::make_shared<CollectPlan>();
        CollectPlan::Indicator indicator{nullptr, {}};
        pMibObjList = std::make_unique<CSnmpMibObjList>();
        for (std::size_t i = 0; i < info.perfVarList->size(); ++i) {
            const std::string& text = (*info.perfVarList)[i];
            plan->templates.push_back(CSnmpIndi::getPlaceholderPart(text));
            const std::string_view rule = CSnmpIndi::getRulePart(text);
            CollectPlan::Operand operand{.object = static_cast<std::uint16_t>(i)};
            // An operand with nothing after the "@" is a rate. Otherwise the first character is
            // the rule, since the enumerators have the values of these characters.
            operand.rule = rule.empty() ? CollectPlan::Rule::Rate : static_cast<CollectPlan::Rule>(rule[0]);
            indicator.operands.push_back(operand);
            CSnmpMibObj object;
            object.stPrevValue = samples[i].first;
            object.stCurValue = samples[i].second;
            pMibObjList->objects.push_back(std::move(object));
        }
        // Only after the loop, which still reads the operands from info.
        indicator.pInfo = std::make_shared<const StructIndicatorInfo>(std::move(info));
        plan->lstSnmpIndiConf.push_back(std::move(indicator));
        pPlan = std::move(plan);
        // Otherwise the previous samples would be ignored and a rate would be invalid.
        bFirstCollection = false;
    }
    // With the default interval a counter that goes from 1000 to 4000 has a rate of 3000 / 300 =
    // 10 per second.
    IndicatorResult value(std::chrono::milliseconds interval = 300s) const {
        return evaluate(pPlan->lstSnmpIndiConf.front(), *this, interval);
    }
};

TEST(Values, AreCalculatedFromSamples) {
    using enum IndicatorResult::Kind;
    // The length is given because the text contains zero bytes.
    const std::string dateAndTime("\x07\xEA\x01\x1F\x0A\x0F\0\0+\x01\0", 11);
    // Unsigned marks a 32-bit value, for which a decrease is taken as a wrap: from 4294967290 to 5
    // is an increase of 11. The same kind of decrease in a std::uint64_t or a signed value is
    // reported as Backwards.
    const auto counter = [](std::uint64_t v) { return StSnmpValue(Unsigned{v}); };
    // The value type matters as well: -1 is invalid with type 2 and an ordinary number with type
    // 5. A division by zero gives the number 0 and not an invalid result.
    struct Case {
        const char* formula;
        std::vector<std::pair<StSnmpValue, StSnmpValue>> samples;
        int valueType;
        IndicatorResult::Kind kind;
        long double value;
        const char* text = "";
    } const cases[] = {
        {"A@", {{counter(1000), counter(4000)}}, 2, Number, 10},     // per second
        {"A@D", {{counter(1000), counter(4000)}}, 2, Number, 3000},  // the increase
        {"A@D", {{counter(4294967290), counter(5)}}, 2, Number, 11}, // a 32-bit counter wraps around
        {"A@D", {{~0ull - 5, std::uint64_t{4}}}, 2, Backwards, 0},   // a 64-bit counter does not
        {"A@D", {{std::int64_t{5}, std::int64_t{-3}}}, 2, Backwards, 0},
        {"A@D", {{counter(4), counter(4294967295)}}, 2, Number, 0}, // "no value"
        {"A@A", {{{}, std::int64_t{1}}}, 2, Number, 1},
        {"A@A", {{{}, std::int64_t{-1}}}, 2, Invalid, 0},
        {"A@A", {{{}, std::int64_t{-1}}}, 5, Number, -1},
        {"A@A", {{{}, std::string("12.5")}}, 2, Number, 12.5L, "12.5"},
        {"A@A", {{{}, std::string("up")}}, 2, Text, 0, "up"},
        {"A@T", {{{}, std::string("07EA011F0A0F00002B0100")}}, 2, Text, 0, "2026-01-31 10:15:00+01:00"},
        {"A@T", {{{}, dateAndTime}}, 6, Text, 0, "2026-01-31 10:15:00+01:00"},
        {"A@T", {{{}, std::string(11, '\0')}}, 6, Text, 0, "0000-00-00 00:00:00+00:00"},
        {"A@T", {{{}, std::string("07.EA.01.1F.0A.0F.00.00.2B.01.00")}}, 6, Text, 0, "2026-01-31 10:15:00+01:00"},
        {"A@T", {{{}, std::string("07EA")}}, 2, Text, 0, "--"},
        {"(A@A + B@A) * 8", {{{}, counter(3)}, {{}, counter(5)}}, 2, Number, 64},
        {"A@A / B@A", {{{}, counter(3)}, {{}, counter(0)}}, 2, Number, 0},
    };
    for (const Case& c : cases) {
        const IndicatorResult result = Resource(c.formula, c.samples, c.valueType).value();
        EXPECT_EQ(result.kind, c.kind) << c.formula << " = " << c.value;
        // The value column is compared only for numbers. For the other kinds its 0 just fills the
        // place.
        if (c.kind == Number) {
            EXPECT_NEAR(static_cast<double>(result.value), static_cast<double>(c.value), 1e-9) << c.formula;
        }
        EXPECT_EQ(result.text, c.text);
    }
    Resource first("A@", {{counter(1000), counter(4000)}}, 2);
    first.bFirstCollection = true;
    EXPECT_EQ(first.value().kind, Invalid);
    // An interval of zero gives the current sample itself, even in the first collection, instead
    // of dividing by it.
    EXPECT_EQ(first.value(0s).value, 4000); // a test only has one sample
    EXPECT_EQ(valueText(Resource("A@A * 0.001", {{{}, counter(1000)}}, 1).value().value, true), "1");
}

// Creates a plan from the configured operands, and calculates values with it.
TEST(Plans, DescribeHowOperandsAreRead) {
    const TestInstallation installation;
    // An operand is accepted if the part before its "@" is listed here, whatever rule follows.
    installation.run("INSERT INTO TDT_MIB_OID (OID) VALUES ('1.3.7.<INDEX>@'), ('1.3.8.<INDEX>@'), ('8'),"
                     " ('1.3.7.<HQOS_TYPE>.<INDEX>@'), ('1.3.7.<INDEX>.<GRANULARITY>@')");
    // The formula is nothing but the indicator's single operand, so the result shows directly how
    // that operand was read.
    const auto indicator = [](u32 id, std::vector<std::string> operands) {
        StructIndicatorInfo info{.ulIndicatorID = id, .perfVarList = std::move(operands)};
        info.formulaItems = {{.type = 'I', .variable = 1}};
        return std::make_shared<const StructIndicatorInfo>(std::move(info));
    };
    // The samples below are 1000 and 1600 for the numeric objects. The default rule gives 600 /
    // 300 = 2 per second, "d" and "D" the increase of 600, and "s" the current 1600. Of the text
    // "3;7;9", "S" returns all and "f2" the field 9, as fields count from 0. There is no field 3.
    const struct {
        const char* operand;
        const char* value;
    } cases[] = {
        {"1.3.7.<HQOS_TYPE>.<INDEX>@D", "600"}, // has no value, so the plain one in the next line is used
        {"1.3.7.<INDEX>@", "2"},
        {"1.3.7.<INDEX>@d", "600"},
        {"1.3.7.<INDEX>.<GRANULARITY>@", "2"},
        {"1.3.7.<INDEX>@s", "1600"},
        {"1.3.8.<INDEX>@S", "3;7;9"},
        {"1.3.8.<INDEX>@v{;\"f2}", "9"},
        {"1.3.8.<INDEX>@v{;\"f3}", "none"},
        {"1.3.8.<INDEX>@v{;}", "none"},
        {"8", "8"},
    };
    // Placed first on purpose. The plan has to move it to the end, which also lets positions 0 to
    // 9 in the plan match the cases.
    IndicatorList indicators{indicator(17021, {"1.3.7.<INDEX>@"})};
    for (const auto& c : cases) indicators.push_back(indicator(static_cast<u32>(indicators.size()), {c.operand}));
    PlanPtr plan, same;
    ASSERT_EQ(planFor(indicators, plan), rc::Ok);
    EXPECT_EQ(planFor(indicators, same), rc::Ok);
    // The same list of indicators gives the same plan object, not just an equal one.
    EXPECT_EQ(plan, same);
    EXPECT_EQ(plan->lstSnmpIndiConf.back().pInfo->ulIndicatorID, 17021u) << "needs the others' values";
    // The eleven indicators share five objects, because operands that differ only in their rule
    // read the same one.
    EXPECT_EQ(plan->templates.size(), 5u);

    StBaseRes resource;
    resource.pPlan = plan;
    resource.bFirstCollection = false;
    resource.pMibObjList = std::make_unique<CSnmpMibObjList>();
    // Follows the order of the templates. The one with <HQOS_TYPE> gets no sample, which makes its
    // operand use the plain object instead.
    for (const std::string& name : plan->templates) {
        CSnmpMibObj& object = resource.pMibObjList->objects.emplace_back();
        if (name.starts_with("1.3.7.<INDEX>")) object.stPrevValue = Unsigned{1000}, object.stCurValue = Unsigned{1600};
        // The length of 6 includes a zero byte at the end, which must not appear in the values.
        if (name == "1.3.8.<INDEX>") object.stCurValue = std::string("3;7;9\0", 6);
        if (name == "8") object.stCurValue = Unsigned{8};
    }
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const IndicatorResult result = evaluate(plan->lstSnmpIndiConf[i], resource, 300s);
        const std::string value = result.kind == IndicatorResult::Number ? fixedText(result.value, 0) : result.text;
        EXPECT_EQ(value.empty() ? "none" : value, cases[i].value) << cases[i].operand;
    }
    // A column that isn't in TDT_MIB_OID makes the whole call fail.
    EXPECT_EQ(planFor({indicator(1, {"1.3.99.<INDEX>@"})}, plan), rc::UnknownMibOid);
}

// Its rate starts again with the next value, and doesn't include two periods.
TEST(Samples, ObjectsMissingFromAnAnswerHaveNoValue) {
    CSnmpMibObjList list(2);
    // Two complete answers give both objects a previous and a current value.
    for (const std::uint32_t value : {10u, 20u}) {
        for (CSnmpMibObj& object : list.objects) {
            object.pushValue(Unsigned{value});
            object.bUsed = true;
        }
        list.endOfAnswer(std::vector<std::uint16_t>{0, 1});
    }
    // Only object 0 is in the third answer. The test doesn't clear bUsed for object 1, so
    // endOfAnswer must have reset it after the second answer, or the gap would go unnoticed.
    list.objects[0].pushValue(Unsigned{30});
    list.objects[0].bUsed = true;
    list.endOfAnswer(std::vector<std::uint16_t>{0, 1});
    EXPECT_EQ(list.objects[0].stPrevValue, StSnmpValue(Unsigned{20}));
    EXPECT_EQ(list.objects[1].stCurValue, StSnmpValue());
    // After the gap the new value is stored as the previous one too. The difference is then 0 and
    // doesn't cover the missed period.
    list.objects[1].pushValue(Unsigned{40});
    EXPECT_EQ(list.objects[1].stPrevValue, StSnmpValue(Unsigned{40}));
}

TEST(Values, AreFormattedLikePrintf) {
    // A fixed seed, so that a failure can be repeated.
    std::mt19937_64 random(7);
    std::uniform_real_distribution<double> exponent(-8, 17);
    for (int i = 0; i < 200000; ++i) {
        // Covers magnitudes from about 1e-9 to 1e17. Every third value is negative, and the
        // divisors 1 to 7 add digits that don't end.
        const long double value = std::pow(10.0L, exponent(random)) * (i % 3 ? 1 : -1) / (i % 7 + 1);
        const int decimals = i % 11;
        char expected[96];
        std::snprintf(expected, sizeof expected, "%.*Lf", decimals, value);
        // Stops at the first difference instead of reporting up to 200000 of them.
        ASSERT_EQ(fixedText(value, decimals), expected);
    }
    // Exact halves go to the even neighbour, as in printf: 0.5 becomes 0 and 1.5 becomes 2.
    EXPECT_EQ(fixedText(0.5L, 0), "0");
    EXPECT_EQ(fixedText(1.5L, 0), "2");
    // Rounding the last decimal carries through all the others into the integer part.
    EXPECT_EQ(fixedText(0.9999999L, 6), "1.000000");
    EXPECT_EQ(fixedText(FORMULA_INVALID_VALUE, 6), "-1879048191.000000");
}

} // namespace
