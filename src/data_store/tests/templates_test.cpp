#include "common/constants.h"
#include "common/result_codes.h"
#include "data_store/config/templates.h"
#include "dbgate/testing/installation.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

class Templates : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, Templates, bothDatabases, databaseName);

TEST_P(Templates, HavePropertiesByResourceTypeAndName) {
    installation.run(R"(
        INSERT INTO TDT_RESOURCE_TYPE
          (PMS_RES_TYPE_ID, TYPE_NAME, RES_STYLE, DEFAULT_TMPL_STYLE, GENERATION_POLICY, TEST_PATH_TYPE)
          VALUES (200, 'Path', 5, 3, 2, 10000), (201, 'Other', NULL, NULL, NULL, -2);
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, PERIOD_MINUTES, TMPL_NAME)
          VALUES (5, 100, 1, 15, 'It''s %s'))");
    EnPerfResStyle style{};
    EXPECT_EQ(getTemplateResStylefromDB(session, 200, style), rc::Ok);
    EXPECT_EQ(getTemplateResStylefromDB(session, 201, style), rc::NoResourceStyle);
    EXPECT_EQ(int(style), 5);
    int value = 8;
    EXPECT_EQ(getDefaultTmplSupportStyle(201, value, session), rc::Ok);
    EXPECT_EQ(value, 8);
    EXPECT_EQ(getDefaultTmplSupportStyle(200, value, session), rc::Ok);
    EXPECT_EQ(value, 3);
    EXPECT_EQ(getTestPathTypebyResTypeID(201, value, session), rc::NoRows);
    EXPECT_EQ(getTestPathTypebyResTypeID(200, value, session), rc::Ok);
    EXPECT_EQ(value, 10000);
    std::map<u32, int> policies;
    CDBStaticInfoInterfaceMgr::getGenerationPolicy(session, policies);
    EXPECT_THAT(policies, ElementsAre(Pair(200, 2)));

    int id = 0, period = 0;
    EXPECT_EQ(getTemplateInfoByTmplName(session, "It's %s", 100, id, 1, period), rc::Ok);
    EXPECT_EQ(std::pair(id, period), std::pair(5, 15));
    EXPECT_EQ(getTemplateInfoByTmplName(session, "It's %s", 100, id, 0, period), rc::UnknownTemplate);
}

TEST_P(Templates, AttributesAreReadFromTheirTable) {
    installation.run(R"(
        INSERT INTO TDT_RES_ATTR (PMS_RES_TYPE_ID, ATTR_NAME, ATTR_ID, ATTR_OID) VALUES
          (100, 'MIB_INDEX', 3, '1.3'), (100, 'RES_NAME', 4, '1.3'), (100, 'RES_ID FROM X; --', 5, '1.4'))");
    std::map<int, std::string> values{{1, "known"}};
    EXPECT_EQ(getAttrValueByAttrName({1, 2, 3}, 100, "RES_NAME", values), rc::Ok);
    EXPECT_THAT(values, ElementsAre(Pair(1, "known")));
    values.clear();
    EXPECT_EQ(getAttrValueByAttrName({1, 2, 3}, 100, "RES_NAME", values), rc::Ok);
    EXPECT_THAT(values, ElementsAre(Pair(1, "eth0")));
    EXPECT_EQ(getAttrValueByAttrName({}, 100, "RES_NAME", values), rc::Ok);
    EXPECT_EQ(getAttrValueByAttrName({1}, 100, "NE_ID", values), rc::NoRows);
    EXPECT_EQ(getAttrValueByAttrName({1}, 100, "RES_ID FROM X; --", values), rc::QueryFailed);

    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getAttrID("1.3", {"4", "9"}), 4);
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getAttrID("1.3", {}), -1);

    installation.run("INSERT INTO PMS_COLLECTOR VALUES (3012, 0, 'b'), (3011, 0, 'a'), (3011, 1, 'a')");
    std::list<int> collectors;
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getCollectorList(collectors), rc::Ok);
    EXPECT_THAT(collectors, ElementsAre(3011, 3012));
}

TEST_P(Templates, AggregationRulesIncludeTheMembers) {
    // Two instances of template 1, one with two periods and an end time, and the rules of two groups.
    installation.run(R"(
        INSERT INTO TDT_AGG_RULE VALUES (1, 7, 1002, 'SUM'), (1, 7, 1001, 'AVG'), (1, 2, 1001, 'MAX');
        INSERT INTO PMS_MONITOR_INSTANCE
          (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID, END_TIME) VALUES
          (31, 1, 'NE=12,PORT=1', 100, '2030-01-01 00:00:00'), (32, 1, 'TRUNK=5', 100, NULL);
        INSERT INTO PMS_INSTANCE_COLLECTION VALUES
          (31, 'A', 12, 7, 0, 15), (31, 'B', 12, 7, 0, 15), (31, 'A', 12, 7, 0, 60), (31, 'A', 12, 7, 1, 5),
          (32, 'A', 12, 7, 0, 15);
        INSERT INTO PMS_INSTANCE_MEMBER VALUES (31, 9), (31, 4), (32, 6))");
    AggregatorMap aggregators;
    EXPECT_EQ(getLogicResAggregatorInfo(aggregators, session), rc::Ok);
    ASSERT_EQ(aggregators.size(), 2u);
    const auto& [port, rules] = *aggregators.begin();
    EXPECT_EQ(port.strResID, "NE=12,PORT=1");
    ASSERT_EQ(rules.size(), 4u); // two groups of two periods
    EXPECT_EQ(rules.back().nGranularity, 60);
    EXPECT_EQ(rules.back().nAggGroup, 7);
    EXPECT_EQ(rules.back().strResName, "eth0");
    EXPECT_EQ(rules.back().varEndTime, refl::CDateTime(2030, 1, 1, 0, 0, 0, 0, true));
    EXPECT_THAT(rules.back().lstMemberLogicID, ElementsAre(4, 9));
    ASSERT_EQ(rules.back().lstAggFormula.size(), 2u);
    EXPECT_EQ(rules.back().lstAggFormula.back().strFormula, "SUM");
    EXPECT_EQ(rules.back().lstIndiFormula.back().columnName, "I1002");
    const auto& trunk = aggregators.rbegin()->second.front();
    EXPECT_THAT(trunk.lstMemberLogicID, ElementsAre(6));
    EXPECT_EQ(trunk.varEndTime, MAX_VARDBDATE);

    std::list<_stLogicResDataAggregator> ofTemplate;
    EXPECT_EQ(getLogicResAggregatorInfoForTmplID(ofTemplate, 1, session), rc::Ok);
    ASSERT_EQ(ofTemplate.size(), 2u);
    EXPECT_EQ(ofTemplate.front().nAggGroup, 2);
    EXPECT_EQ(ofTemplate.back().lstIndiFormula.size(), 2u);
    EXPECT_EQ(getLogicResAggregatorInfoForTmplID(ofTemplate, 9, session), rc::NoRows);
}
