/*
 * Checks templates, thresholds, schedules and trends by writing rows through the library or with
 * plain SQL and reading them back. The Templates tests run once per database parameter and share
 * the manager singleton, which is released after each of them. Steps depend on their order: a read
 * can fill a cache, and a later SQL change then stays hidden until a change or deletion is
 * reported. The last two tests need no database.
 */
#include "collect_core/library.h"
#include "collect_core/templates/schedules.h"
#include "collect_core/templates/template_checks.h"
#include "collect_core/templates/template_loading.h"
#include "collect_core/templates/template_writes.h"
#include "common/result_codes.h"
#include "data_store/config/indicator_groups.h"
#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"
#include <gtest/gtest.h>

namespace {

namespace Reader = CDBConfigReaderInterface;

// The template number follows from the type: 0, 1 and 2 give 30, 31 and 32. Indicators are sent
// out of order, while a read returns them ascending. The first threshold triggers at 12.5 and
// clears at 10, for high values; the second triggers at 2 and clears at 4, for low ones. Only type
// 1 gets its thresholds back.
_stTmplOperateInfo request(int type) {
    return {.dataTmplInfo = {{{7, {1002, 1001}}}},
            .TCATmplInfo = {{{7, {{1001, {{"12.5", "10", 1, 3, 1, 2}, {"2", "4", 2, 0, 0, 4}}}}}}},
            .nTmplID = 30 + type,
            .nTmplType = type,
            .PmsResTypeID = 100,
            .nPeriod = 15};
}

class Templates : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    // The manager outlives the test, so its records could otherwise reach the next one, which has
    // another installation. gtest calls this before destroying the fixture's members, so the
    // installation still exists here.
    void TearDown() override { finalize(); }
    static void finalize() { CCollectorLibInterfaceMgr::getInstance().release(); }
};
INSTANTIATE_TEST_SUITE_P(Databases, Templates, bothDatabases, databaseName);

} // namespace

TEST_P(Templates, AreReadAsTheyWereWritten) {
    for (const int type : {0, 1, 2}) {
        SCOPED_TRACE(type);
        _stTmplOperateInfo sent = request(type);
        ASSERT_EQ(InsertandUpdateTemplateDBInfo(sent), rc::Ok);
        sent.TCATmplInfo.lstTCAIndiGrpInfo.front().lstTCAIndiID.front().lstTCADetailInfo.front().strTriggerValue = "13";
        sent.dataTmplInfo.lstDataIndiGrpInfo.clear(); // rows that are no longer in the request are kept
        ASSERT_EQ(InsertandUpdateTemplateDBInfo(sent), rc::Ok);

        _stTemplateInfo info;
        ASSERT_EQ(Reader::getTemplateInfoByTmplID(u32(sent.nTmplID), info), rc::Ok);
        EXPECT_EQ(info.nTmplType, type);
        EXPECT_EQ(info.ulPmsResTypeID, 100u);
        ASSERT_EQ(info.lstDataIndiGrp.size(), 1u);
        EXPECT_EQ(info.lstDataIndiGrp[0].ulIndiGroupID, 7u);
        EXPECT_EQ(info.lstDataIndiGrp[0].lstIndicatorID, (std::vector<u32>{1001, 1002}));
        EXPECT_EQ(installation.value("SELECT PERIOD_MINUTES FROM PMS_MONITOR_TEMPLATE WHERE MONITOR_TMPL_ID = " +
                                     std::to_string(sent.nTmplID)),
                  type == 0 ? "" : "15");

        ASSERT_EQ(info.lstTCAIndiGrp.size(), type == 1 ? 1u : 0u);
        std::vector<structTCATmplIndiInfo> thresholds;
        EXPECT_EQ(getTCATmplInfoByTmplID(u32(sent.nTmplID), thresholds), rc::Ok);
        ASSERT_EQ(thresholds.size(), info.lstTCAIndiGrp.size());
        if (type == 1) {
            const auto& [id, list] = thresholds[0];
            EXPECT_EQ(id, 1001u);
            ASSERT_EQ(list.size(), 2u);
            EXPECT_EQ(list[0].dTriggerValue, 13);
            EXPECT_TRUE(list[0].bIsHighOrLow);
            EXPECT_EQ(list[0].iCrossValue, 3);
            EXPECT_EQ(list[1].dClearValue, 4);
            EXPECT_FALSE(list[1].bIsHighOrLow);
        }
        EXPECT_EQ(DelTemplateInfoInRemoteNodeDB(u32(sent.nTmplID)), rc::Ok);
        EXPECT_EQ(Reader::getTemplateInfoByTmplID(u32(sent.nTmplID), info), rc::QueryFailed);
    }
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_TEMPLATE_THRESHOLD"), "0");
}

TEST_P(Templates, AreWrittenCompletelyOrNotAtAll) {
    _stTmplOperateInfo broken = request(1);
    // Only the last clear value is not a number; the first threshold is valid. The write still
    // fails as a whole: not even the row of template 31 is kept, so the type lookup below finds no
    // rows.
    broken.TCATmplInfo.lstTCAIndiGrpInfo.front().lstTCAIndiID.front().lstTCADetailInfo.back().strClearValue = "none";
    LogCapture log(5);
    EXPECT_EQ(InsertandUpdateTemplateDBInfo(broken), rc::StatementFailed);
    EXPECT_TRUE(log.has("insert tml TCA failed in InsertandUpdateTemplateDBInfo, PMsResType: 100, TmlType: 1"));
    int type;
    EXPECT_EQ(Reader::getTemplateTypeByTmplID(31, type), rc::NoRows);
}

TEST_P(Templates, HaveTypesStylesAndThresholds) {
    // The first statement has no WHERE and changes every template present so far, but not template
    // 9, which is inserted later. The collection ties port 1 to template 1 at 15 minutes; template
    // 9 covers the whole NE at 60.
    installation.run(
        "UPDATE PMS_MONITOR_TEMPLATE SET TRAFFIC_LIMIT = '12.5', TMPL_STYLE = 4;"
        "INSERT INTO PMS_TREND_INDICATOR VALUES (1, 7, 1001, 1, 0, 90, 2);"
        "INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MAIN_TYPE,"
        " MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE)"
        " VALUES ('NE=12,PORT=1', 7, 15, 1, 12, 6, 1, 5, 1, '2026-01-01 00:00:00', '2030-01-01 00:00:00', 3011, 15);"
        "INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, PERIOD_MINUTES, TMPL_NAME)"
        " VALUES (9, 100, 1, 60, 'whole NE');"
        "INSERT INTO PMS_TEMPLATE_THRESHOLD VALUES (9, 100, 7, 1001, 1, 3, 0, 80, 70, 2);"
        "INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID, IS_NE_LEVEL)"
        " VALUES (1, 9, 'NE=12', 100, 1)");
    // The check type decides whether the number is looked up as a template or as a schedule. The
    // collection has template 1, schedule 5 and process 3011, so 1 is unused as a schedule and
    // also for process 3012.
    EXPECT_TRUE(checkIfTemplateUsed(1, 3011, 15, EnCheckType::Template));
    EXPECT_FALSE(checkIfTemplateUsed(1, 3012, 15, EnCheckType::Template));
    EXPECT_FALSE(checkIfTemplateUsed(1, 3011, 15, EnCheckType::SchedulePolicy));
    EXPECT_TRUE(checkIfTemplateUsed(5, 3011, 15, EnCheckType::SchedulePolicy));

    bool trend = false;
    EXPECT_EQ(Reader::isTemplateTrendOrNot(1, trend), rc::Ok);
    EXPECT_TRUE(trend);
    std::vector<structTCATmplIndiInfo> trends;
    EXPECT_EQ(Reader::getTrendTmplInfoByTmplId(1, trends), rc::Ok);
    ASSERT_EQ(trends.size(), 1u);
    EXPECT_EQ(trends[0].lstThreshold[0].dClearValue, 90);

    int style = 0;
    EXPECT_EQ(Reader::getTCATemplateStylebyTemplID(1, style), rc::Ok);
    EXPECT_EQ(style, 4);
    EXPECT_EQ(Reader::getTrendTemplateStylebyTemplID(99, style), rc::NoStyle);
    structTmplSummaryInfo summary;
    EXPECT_EQ(Reader::getTmplInfoByTmplID(9, summary), rc::Ok);
    EXPECT_EQ(summary.strTmplName, "whole NE");

    u32 id = 0;
    std::string name;
    // At 15 minutes the collection of port 1 leads to template 1. At 60 minutes it has no row, and
    // the NE-level instance of NE=12 leads to template 9, whose period is 60. A trend key finds
    // neither.
    StTmplKey key{"NE=12,PORT=1", 7, 15, 0};
    EXPECT_EQ(Reader::getTCATemplateNameIDbyTemplKey(key, id, name), rc::Ok);
    EXPECT_EQ(id, 1u);
    key.nGranularity = 60; // there is none for the resource itself
    EXPECT_EQ(Reader::getTCATemplateNameIDbyTemplKey(key, id, name), rc::Ok);
    EXPECT_EQ(name, "whole NE");
    key.nIsTrend = 1;
    EXPECT_EQ(Reader::getTCATemplateNameIDbyTemplKey(key, id, name), rc::NoStyle);

    // The list is input and output: the caller names the indicators and the call fills in their
    // thresholds in place. The order stays, so the row for 1001 lands in the last entry.
    std::list<structIndiThresholdConf> thresholds{{1002, {}}, {1001, {}}};
    EXPECT_EQ(Reader::getThresholdConfByIndiGrpID(7, thresholds), rc::Ok);
    ASSERT_EQ(thresholds.back().lstThreshold.size(), 1u);
    EXPECT_EQ(thresholds.back().lstThreshold.front().iAlarmLevel, 2);
    EXPECT_FALSE(thresholds.back().lstThreshold.front().bIsHighOrLow);

    std::string table;
    EXPECT_EQ(Reader::getActiveTCATable(table), rc::Ok);
    EXPECT_EQ(table, "PMDataDB.TCA_ALARM_20000");

    // This comes last because the checks above need the table. No collection with template 8 was
    // inserted, so the result stems from the failed query, not from a match.
    installation.run("DROP TABLE PMS_COLLECTION");
    EXPECT_TRUE(checkIfTemplateUsed(8, 3011, 15, EnCheckType::Template)); // this is unknown, so the template is kept
}

TEST_P(Templates, AreCachedUntilACommandReportsAChange) {
    TemplatePtr first, second;
    ASSERT_EQ(getTemplateInfoByTmplID(1, first), rc::Ok);
    installation.run("UPDATE PMS_MONITOR_TEMPLATE SET PMS_RES_TYPE_ID = 101, TRAFFIC_LIMIT = '12.5'");
    ASSERT_EQ(getTemplateInfoByTmplID(1, second), rc::Ok);
    // The database already says 101, so equal pointers show that the second read came from the
    // cache.
    EXPECT_EQ(first, second);
    EXPECT_EQ(updateTempateInfo(1), rc::Ok);
    ASSERT_EQ(getTemplateInfoByTmplID(1, second), rc::Ok);
    EXPECT_EQ(second->ulPmsResTypeID, 101u);
    EXPECT_EQ(first->ulPmsResTypeID, 100u); // the old record can still be used
    EXPECT_EQ(updateTempateInfo(99), rc::Ok);
    EXPECT_EQ(getTemplateInfoByTmplID(99, second), rc::QueryFailed);

    long double limit = 0;
    EXPECT_EQ(getHaapTrafficLimitByTemplateId(1, limit), rc::Ok);
    EXPECT_EQ(limit, 12.5L);
    EXPECT_EQ(updateHaapTrafficLimitByTemplateId(2, 7), rc::Ok);
    EXPECT_EQ(getHaapTrafficLimitByTemplateId(2, limit), rc::Ok);
    EXPECT_EQ(limit, 7);
    EXPECT_EQ(getHaapTrafficLimitByTemplateId(99, limit), rc::QueryFailed);
    // The deletion drops what was cached for template 1 but leaves its row, so the next read takes
    // 70 from the table instead of returning 12.5.
    installation.run("UPDATE PMS_MONITOR_TEMPLATE SET TRAFFIC_LIMIT = '70'");
    EXPECT_EQ(delMonitoringTemplate({1}), rc::Ok);
    EXPECT_EQ(getHaapTrafficLimitByTemplateId(1, limit), rc::Ok);
    EXPECT_EQ(limit, 70) << "a new template with this number";

    CCollectorLibInterfaceMgr::GroupPtr group;
    ASSERT_EQ(getIndicatorGroupDetailByID(7, group), rc::Ok);
    EXPECT_EQ(group->strGroupText1, "Interface traffic");
    EXPECT_FALSE(group->bSetPeriod);
    EXPECT_EQ(getIndicatorGroupDetailByID(99, group), rc::IndicatorGroupFailed);
    // The row is added after group 7 was read, yet the call below sees it: the flag is set once
    // the group is listed in this table.
    installation.run("INSERT INTO TDT_NE_MGR_INDI_GROUP (DEV_TYPE_ID, INDICATOR_GRP_ID, NE_INDICATOR_GRP_ID)"
                     " VALUES (1, 7, 70)");
    StIndicatorGroupInfo managed;
    EXPECT_EQ(getIndiGroupInfoByIndiGroupID(7, managed), rc::Ok);
    EXPECT_TRUE(managed.bSetPeriod);
}

TEST_P(Templates, SchedulesAreWrittenReadAndCached) {
    ASSERT_EQ(InsertandUpdateScheduleDBInfo({"1", {{"08:30", "12:00"}}, 4, 1}), rc::Ok);
    // Replaces schedule 4. Empty parts and the x in the day list are skipped, which gives 2 and 4.
    // Segments keep their positions: the empty third one is read back at index 2 and not closed up
    // by the fourth.
    ASSERT_EQ(InsertandUpdateScheduleDBInfo(
                  {",2,x, 4,", {{"08:30", "12:00"}, {"13:00", "00:00"}, {"", ""}, {"22:00", "23:00"}}, 4, 1}),
              rc::Ok);
    CCollectorLibInterfaceMgr::PolicyPtr policy, changed;
    ASSERT_EQ(getSchedulePolicyByID(4, policy), rc::Ok);
    EXPECT_EQ(policy->nScheduleType, 1);
    EXPECT_EQ(policy->lstDays, (std::list<int>{2, 4}));
    EXPECT_EQ(policy->arrTimeSegment[1].strEndTime, "00:00");
    EXPECT_EQ(policy->arrTimeSegment[2].strBeginTime, "");

    stSchedulePolicyInfo daily = defaultSchedulePolicy(4);
    EXPECT_EQ(updateMonitorPlan(daily), rc::Ok);
    ASSERT_EQ(getSchedulePolicyByID(4, changed), rc::Ok);
    EXPECT_EQ(changed->nScheduleType, 0);
    EXPECT_EQ(policy->nScheduleType, 1);
    // Schedule 5 was not cached, and deleting it is no error. updateMonitorPlan changes only
    // cached plans and so refuses 4 from here on, while addMonitorPlan accepts 5 as a new one.
    EXPECT_EQ(delSchedulePolicy({4, 5}), rc::Ok);
    EXPECT_EQ(updateMonitorPlan(daily), rc::PlanNotCached);
    EXPECT_EQ(getSchedulePolicyByID(5, policy), rc::NoRows);
    daily.ulSchedulePolicyID = 5;
    EXPECT_EQ(addMonitorPlan(daily), rc::Ok);
    EXPECT_EQ(getSchedulePolicyByID(5, policy), rc::Ok);
}

TEST_P(Templates, CommandsChangeActiveTrends) {
    installation.run(
        "INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID, TREND_ACTIVE)"
        " VALUES (1, 1, 'a', 100, 1), (2, 1, 'b', 100, 0);"
        "INSERT INTO PMS_INSTANCE_COLLECTION VALUES (1, 'a', 12, 7, 0, 15), (2, 'b', 12, 7, 0, 15)");
    CActiveTrendStatusSet trends;
    EXPECT_EQ(trends.initializeActiveTrendStatusSetFromDB(), rc::Ok);
    EXPECT_TRUE(trends.isTrendStatusActive({"a", 7, 15}));
    EXPECT_FALSE(trends.isTrendStatusActive({"b", 7, 15}));
    // Neither the repeated key nor the unknown one at 60 minutes does harm. Operation 3 removes
    // keys. Resource b is active when operation 4 runs, so a wrong removal would show.
    trends.updateTrendStatus({{"b", 7, 15}, {"b", 7, 15}}, EnTrendOperateType::Add);
    trends.updateTrendStatus({{"a", 7, 15}, {"a", 7, 60}}, EnTrendOperateType(3));
    trends.updateTrendStatus({{"b", 7, 15}}, EnTrendOperateType(4)); // unknown operation: no effect
    EXPECT_TRUE(trends.isTrendStatusActive({"b", 7, 15}));
    EXPECT_FALSE(trends.isTrendStatusActive({"a", 7, 15}));
}

TEST_P(Templates, TrendValuesAreReadWithTheirIndicators) {
    // The policy row registers the table for group 7 and 15 minutes. Column names carry the
    // indicators: I1001 with 3 is read as indicator 1001 with the text "3".
    installation.run("CREATE TABLE PMDataDB.PMS_7_15_R_20000 (LOGIC_ID BIGINT, NET_ID BIGINT, COLLECT_TIME TIMESTAMP,"
                     " NE_COLLECT_TIME TIMESTAMP, MEND_REASON INTEGER, I1001 INTEGER, I1002 INTEGER);"
                     "INSERT INTO PMS_PARTITION_POLICY (TABLE_NAME, TABLE_TYPE, INDICATOR_GRP_ID, PERIOD_MINUTES, "
                     "BEGIN_TIME) VALUES ('PMS_7_15_R_20000', 1, 7, 15, '2024-01-01 00:00:00');"
                     "INSERT INTO PMDataDB.PMS_7_15_R_20000 VALUES (5, 12, '2026-01-31 10:15:00', NULL, 0, 3, 4)");
    const StTrendDataKey key{"", 5, 15, 7, refl::CDateTime(2026, 1, 31, 10, 15, 0, 0, true)};
    CIdStringListCache cache;
    for (int call = 0; call < 2; ++call) {
        TrendValues values;
        cache.getTrendValue(key, values);
        EXPECT_EQ(values, (TrendValues{{1001, "3"}, {1002, "4"}}));
    }
}

TEST(Schedules, SegmentsAreConvertedToTimes) {
    // With 15 minutes a begin of 08:10 moves to 08:15; with 0 it stays. The move doesn't stop at
    // the end: 01:30 with 45 becomes 02:15, past 02:00. An end of 00:00 becomes 23:59, still on
    // the same day, and text without a comma gives 00:00 twice.
    struct {
        std::string segment;
        int granularity;
        std::string begin, end;
    } const cases[] = {{"08:10,09:00", 15, "08:15", "09:00"},
                       {"08:00,00:00", 15, "08:00", "23:59"},
                       {"01:30,02:00", 45, "02:15", "02:00"},
                       {"08:10,09:00", 0, "08:10", "09:00"},
                       {"08:10", 15, "00:00", "00:00"}};
    const refl::CDateTime reference(2026, 1, 31, 17, 40);
    for (const auto& [segment, granularity, begin, end] : cases) {
        std::list<refl::CDateTime> begins, ends;
        getVarTimeListFromStrList({segment, "no segment"}, begins, ends, granularity, reference);
        ASSERT_EQ(begins.size(), 2u);
        EXPECT_EQ(begins.front().AsString("%d %H:%M:%S"), "31 " + begin + ":00") << segment;
        EXPECT_EQ(ends.back().AsString("%d %H:%M:%S"), "31 " + end + ":00") << segment;
    }
}

TEST(RepeatCounter, ReportsStartingAtTheThirdTime) {
    CIdStringListCache cache;
    const StRepeatKey key{.strText = "x"};
    // Joins the results of four calls: 0011 means that the first two report nothing and the other
    // two do.
    const auto calls = [&](int kind) {
        std::string results;
        for (int i = 0; i < 4; ++i) results += std::to_string(cache.checkRepeat(key, kind));
        return results;
    };
    // A reset returns 0 if nothing was counted yet, and 1 if it removed a count, as it does
    // further down.
    EXPECT_EQ(cache.resetRepeat(key, 1), 0);
    EXPECT_EQ(calls(1), "0011");
    EXPECT_EQ(calls(2), "0011");
    EXPECT_EQ(calls(7), "1111"); // shares the counter with 2
    EXPECT_EQ(cache.resetRepeat(key, 1), 1);
    EXPECT_EQ(calls(1), "0011");
}
