/*
 * Checks how stored performance data is queried: which tables are read, how rows of several groups
 * are merged or aggregated, and how conditions filter them. The fixture lets the library create
 * the tables, fills them with a few rows around ten o'clock and gives each test a session. The
 * tests call getPMData() and mostly compare the rows as text made by text(). The catalogue, the
 * partition policy and the tables depend on each other, so the order of the steps in the fixture
 * matters. The last test needs no database and passes rows straight to the filter.
 */
#include "common/result_codes.h"
#include "data_store/queries/pm_data.h"
#include "data_store/store/data_processor.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include <gmock/gmock.h>
#include <numeric>
#include <sstream>

using namespace std::chrono_literals;

namespace {

using enum EnPerfDataQueryType;
using Formulas = std::list<structIndiFormulaInfo>;

// Queries from here to 10:15 must include both ends. The rows at 09:45 and 10:30 lie just outside
// and must never show up.
const refl::CDateTime TEN(2026, 1, 31, 10, 0, 0, 0, true);

// Builds one request per indicator, in the given order. Only 2002 gets value type 12, as in the
// catalogue, and its text '0A0B' must come back unchanged; the others are numbers with one
// decimal.
Formulas columns(std::initializer_list<u32> indicators) {
    Formulas all;
    for (const u32 id : indicators) {
        auto& one = all.emplace_back();
        one.indicatorId = id;
        one.columnName = "I" + std::to_string(id);
        one.valueType = id == 2002 ? 12 : 2;
        one.precision = 1;
    }
    return all;
}

// Writes a missing value as "-" and an offset, where a row has one, as "at" after the time. The
// order of rows is kept, so comparisons check it as well.
std::string text(const PMRows& rows) { // "1 10:00 1.5 2.0|"
    std::ostringstream out;
    for (const auto& row : rows) {
        out << row.logicId << " " << row.collectTime.AsString("%H:%M", true);
        if (!row.offsetText.empty()) out << " at " << row.offsetText;
        for (const auto& value : row.valueList) out << " " << (value.empty() ? "-" : value);
        out << "|";
    }
    return out.str();
}

// Two groups and a clock. The library creates their tables; group 8 got new indicators after its first one.
class PMData : public testing::TestWithParam<Database> {
protected:
    // A table gets columns for the indicators known when it is created. So table 20000 of group 8
    // has only I2001, 20001 also has I2002, and 2003, added last, has a column in neither. The
    // policy is then changed to let 20000 end and 20001 begin at 10:10, which puts the rows of
    // 10:00 and 10:15 into different tables. Resource 4 has data but is not asked for.
    PMData() {
        installation.run(R"(
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, BITS_TYPE) VALUES
              (8, 100, 'Errors', 0), (9, 100, 'Clock', 1);
            INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, VALUE_TYPE, COLUMN_NAME) VALUES
              (2001, 8, 'errors', 2, 'I2001'), (3001, 9, 'TIE', 2, 'I3001'))");
        create(7, 15);
        create(8, 15);
        create(9, 15);
        installation.run(R"(INSERT INTO TDT_INDICATOR
            (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, VALUE_TYPE, COLUMN_NAME) VALUES (2002, 8, 'last', 12, 'I2002'))");
        create(8, 15, 20001);
        installation.run(R"(
            INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES
              (2003, 8, 'newest', 'I2003');
            UPDATE PMS_PARTITION_POLICY SET END_TIME = '2026-01-31 10:10:00' WHERE TABLE_NAME = 'PMS_8_15_R_20000';
            UPDATE PMS_PARTITION_POLICY SET BEGIN_TIME = '2026-01-31 10:10:00' WHERE TABLE_NAME = 'PMS_8_15_R_20001';
            INSERT INTO PMDataDB.PMS_7_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001, I1002) VALUES
              (1, 12, '2026-01-31 09:45:00', 9, 9), (1, 12, '2026-01-31 10:30:00', 9, 9),
              (1, 12, '2026-01-31 10:00:00', 1.5, 10), (2, 12, '2026-01-31 10:00:00', 2, NULL),
              (1, 12, '2026-01-31 10:15:00', 3, -1879048191), (3, 12, '2026-01-31 10:15:00', 6, 7),
              (4, 12, '2026-01-31 10:15:00', 9, 9);
            INSERT INTO PMDataDB.PMS_8_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I2001) VALUES
              (1, 12, '2026-01-31 10:00:00', 100), (3, 12, '2026-01-31 10:00:00', 300);
            INSERT INTO PMDataDB.PMS_8_15_R_20001 (LOGIC_ID, NET_ID, COLLECT_TIME, I2001, I2002) VALUES
              (3, 12, '2026-01-31 10:15:00', 101, '0A0B');
            INSERT INTO PMDataDB.PMS_9_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, "offset", I3001) VALUES
              (2, 12, '2026-01-31 10:00:00', 2, 5), (1, 12, '2026-01-31 10:15:00', 0.05, 3),
              (1, 12, '2026-01-31 10:00:00', 0.1, 2), (1, 12, '2026-01-31 10:00:00', 0.05, 1))");
    }
    // The table is named after its arguments: group 8, period 15 and sequence 20001 give
    // PMS_8_15_R_20001. For period 60, tests also use the _A_ and _MAX_ tables that exist
    // afterwards.
    void create(u32 group, int period, int sequence = FIRST_TABLE) {
        EXPECT_EQ(createCollectionTable(group, period, 1, sequence, session, false, "", {}), rc::Ok);
    }

    TestInstallation installation{GetParam()};
    // Declared after the installation, so it is created later and destroyed earlier than the
    // database it uses.
    dao::CSqlSession session;
    const std::list<long> resources{1, 2, 3};
};
INSTANTIATE_TEST_SUITE_P(Databases, PMData, bothDatabases, databaseName);

} // namespace

TEST_P(PMData, SupportsAllQueryTypes) {
    // Rows of several groups are joined by resource and time. A row that exists only in the second
    // group comes after those of the first, as "3 10:00" does, and values are ordered by group,
    // not as requested: 1001, 2001, 1002 gives 1001, 1002, 2001. Rows with an offset stay separate
    // from those without. An indicator without a column gives "-", and an unknown query type gives
    // Ok without rows.
    const struct {
        EnPerfDataQueryType kind;
        Formulas indicators;
        std::string rows;
    } questions[] = {
        {Raw, columns({1001, 1002}), "1 10:00 1.5 10.0|2 10:00 2.0 -|1 10:15 3.0 -1879048191.0|3 10:15 6.0 7.0|"},
        {Raw, columns({1001, 2001, 1002}),
         "1 10:00 1.5 10.0 100.0|2 10:00 2.0 - -|1 10:15 3.0 -1879048191.0 -|3 10:15 6.0 7.0 101.0|3 10:00 - - 300.0|"},
        {Raw, columns({2002, 2003, 2001}), "1 10:00 - - 100.0|3 10:00 - - 300.0|3 10:15 0A0B - 101.0|"},
        {Raw, columns({3001}),
         "1 10:00 at 0.050000 1.0|1 10:00 at 0.100000 2.0|1 10:15 at 0.050000 3.0|2 10:00 at 2.000000 5.0|"},
        {Sum, columns({1001, 1002, 2001}), "1 10:00 3.500000 10.0 400.000000|1 10:15 9.000000 7.0 101.0|"},
        {Average, columns({1001, 1002, 2001}), "1 10:00 1.750000 10.0 200.000000|1 10:15 4.500000 7.0 101.0|"},
        {Maximum, columns({1001, 2002}), "1 10:00 2 -|1 10:15 6 0A0B|"},
        {Minimum, columns({1001}), "1 10:00 1.5|1 10:15 3|"},
        {Trend, columns({2001, 2002}), "1 10:00 100.0 -|3 10:00 300.0 -|3 10:15 101.0 0A0B|"},
        {ActiveTrend, columns({1001, 3001}),
         "1 10:00 1.5 -|2 10:00 2.0 -|1 10:15 3.0 -|3 10:15 6.0 -|"
         "1 10:00 at 0.050000 - 1.0|1 10:00 at 0.100000 - 2.0|"
         "2 10:00 at 2.000000 - 5.0|1 10:15 at 0.050000 - 3.0|"},
        {EnPerfDataQueryType(5), columns({1001}), ""},
    };
    // Aggregates give one row per time under the first resource. At 10:00, 1001 has 1.5 and 2, so
    // the sum is 3.5 and the average 1.75. At 10:15, 1002 has -1879048191 and 7; the aggregates
    // skip the former and give 7.0, whereas a raw query shows it. A single remaining value keeps
    // its one decimal, while computed ones have six.
    for (const auto& [kind, indicators, expected] : questions) {
        SCOPED_TRACE(int(kind));
        PMRows rows;
        EXPECT_EQ(getPMData(resources, TEN, TEN + 15min, 15, EnumLogicType::Or, indicators, rows, false, kind), rc::Ok);
        EXPECT_EQ(text(rows), expected);
    }

    // Half of the 2000 resources have 0 and half have 0.0004 for 1001: the sum is 1000 * 0.0004 =
    // 0.4 and the average 0.4 / 2000 = 0.0002. For 1002 the sum is 2000 * 412345.67 = 824691340,
    // so small and large values must both stay exact.
    installation.run(R"(
        WITH RECURSIVE N (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 2000)
        INSERT INTO PMDataDB.PMS_7_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001, I1002)
        SELECT I, 12, '2026-01-31 11:00:00', CASE WHEN I > 1000 THEN 0.0004 ELSE 0 END, 412345.67 FROM N)");
    std::list<long> many(2000);
    std::iota(many.begin(), many.end(), 1);
    Formulas precise = columns({1001, 1002});
    // With one decimal, 0.0004 could not be told from 0.
    for (auto& column : precise) column.precision = 4;
    for (const auto& [kind, expected] : {std::pair(Average, "1 11:00 0.000200 412345.670000|"),
                                         std::pair(Sum, "1 11:00 0.400000 824691340.000000|")}) {
        PMRows rows;
        EXPECT_EQ(getPMData(many, TEN + 1h, TEN + 1h, 15, EnumLogicType::Or, precise, rows, false, kind), rc::Ok);
        EXPECT_EQ(text(rows), expected);
    }
}

// An incomplete answer would look like missing data.
TEST_P(PMData, IsNeverIncompleteWhileConnectionsBreak) {
    if (GetParam() != Database::Postgresql) GTEST_SKIP();
    const BreakingConnections trouble;
    int answers = 0, refusals = 0;
    // Runs at least 50 queries and goes on, up to 2000, until there was both an answer and a
    // refusal. Odd rounds ask for raw data and even ones for a trend.
    for (int i = 0; i < 2000 && (i < 50 || answers == 0 || refusals == 0); ++i) {
        PMRows rows;
        const auto kind = i % 2 ? Raw : Trend;
        const u32 code =
            getPMData(resources, TEN, TEN + 15min, 15, EnumLogicType::Or, columns({1001, 2001}), rows, false, kind);
        ++(code == rc::Ok ? answers : refusals);
        if (code != rc::Ok) continue;
        // A query over two groups needs several tables, so a connection lost in between must lead
        // to an error code and not to "-" in place of values.
        ASSERT_EQ(text(rows), "1 10:00 1.5 100.0|2 10:00 2.0 -|1 10:15 3.0 -|3 10:15 6.0 101.0|3 10:00 - 300.0|");
    }
    // If one of the two outcomes never occurred, the loop would have proved nothing.
    EXPECT_GT(answers, 0);
    EXPECT_GT(refusals, 0);
}

TEST_P(PMData, CanBeReadAfterItWasStored) {
    CDataProcessorInterface store(CDataProcessorInterface::Database);
    // The store receives resource names, while the query below uses the numbers 1 and 2 that
    // belong to them.
    for (const auto& [resId, value] : {std::pair("NE=12,PORT=1", "1.5"), {"NE=12,PORT=2", "2"}}) {
        auto record = std::make_unique<StructResourceData>();
        record->uDevID = 12;
        record->strResID = resId;
        record->varMonitorTime = TEN + 1h;
        record->uIndiGroupID = 7;
        record->uGranularity = 15;
        record->lstIndiValue.emplace_back().uIndiID = 1001;
        record->lstIndiValue.back().strValue = value;
        EXPECT_EQ(store.insertPMSAggData(record), rc::Ok);
    }
    // Records may still be waiting until this returns, so the query has to come after it.
    store.finish();
    PMRows rows;
    // Two resources at one time give 1.5 + 2 = 3.5.
    EXPECT_EQ(getPMData({1, 2}, TEN + 1h, TEN + 1h, 15, EnumLogicType::Or, columns({1001}), rows, false, Sum), rc::Ok);
    EXPECT_EQ(text(rows), "1 11:00 3.500000|");
}

TEST_P(PMData, AggregatedAndCollectedDataShareARow) {
    create(7, 60);
    // Resource 1 has both a collected row (1 and 2) and an aggregated one (9 for 1001 only), while
    // resource 2 has just a collected row.
    installation.run(R"(
        INSERT INTO PMDataDB.PMS_7_60_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001, I1002) VALUES
          (1, 12, '2026-01-31 10:00:00', 1, 2), (2, 12, '2026-01-31 10:00:00', 3, 4);
        INSERT INTO PMDataDB.PMS_7_60_A_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001) VALUES
          (1, 12, '2026-01-31 10:00:00', 9))");
    const auto ask = [&](EnPerfDataQueryType kind) {
        PMRows rows;
        EXPECT_EQ(getPMData(resources, TEN, TEN, 60, EnumLogicType::Or, columns({1001, 1002}), rows, true, kind),
                  rc::Ok);
        return text(rows);
    };
    // The aggregated value wins where there is one, and the collected row fills the gaps: 9
    // replaces 1, and 2 stays. The sums build on these merged rows: 9 + 3 = 12 and 2 + 4 = 6.
    EXPECT_EQ(ask(Raw), "1 10:00 9.0 2.0|2 10:00 3.0 4.0|");
    EXPECT_EQ(ask(Sum), "1 10:00 12.000000 6.000000|");
    // Tables are found through the policy, so without this entry the collected table is not read
    // although it still exists.
    installation.run("DELETE FROM PMS_PARTITION_POLICY WHERE TABLE_NAME = 'PMS_7_60_R_20000'");
    EXPECT_EQ(ask(Raw), "1 10:00 9.0 -|"); // nothing is collected in this period
}

TEST_P(PMData, ExtremesAreFollowedByTheirTimes) {
    create(7, 60);
    create(8, 60);
    // The group number doubles as the value of resource 1 and as the resource of the maximum.
    // Group 7 thus stores 7 for resource 1 and a maximum for resource 7, group 8 does the same
    // with 8, and resource 2 has 20 in both.
    for (const std::string group : {"7", "8"}) {
        const std::string column = group == "7" ? "I1002" : "I2001";
        installation.run("INSERT INTO PMDataDB.PMS_" + group + "_60_A_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, " +
                         column + ") VALUES (1, 12, '2026-01-31 10:00:00', " + group +
                         "), (2, 12, '2026-01-31 10:00:00', 20)");
        installation.run("INSERT INTO PMDataDB.PMS_" + group + "_60_MAX_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, " +
                         column + ", " + column + "_T) VALUES (" + group +
                         ", 12, '2026-01-31 10:00:00', 9, '2026-01-31 09:20:00')");
    }
    Formulas indicators = columns({1002, 2001});
    // Operator 1 keeps values below the threshold. In the second indicator, 8 passes and 20 does
    // not, so resource 2 disappears from the rows.
    indicators.back().compareOp = 1;
    indicators.back().thresholdText = "10";
    PMRows rows, maxima, minima;
    EXPECT_EQ(getPMData({1, 2, 7, 8}, TEN, TEN, 60, EnumLogicType::And, indicators, rows, maxima, minima, true),
              rc::Ok);
    EXPECT_EQ(text(rows), "1 10:00 7.0 8.0|");
    // Each indicator takes two cells here, the extreme value and its time, so a missing one leaves
    // two dashes. No minima were stored, hence the empty list below.
    EXPECT_EQ(text(maxima), "7 10:00 9.0 2026-01-31 09:20:00 - -|8 10:00 - - 9.0 2026-01-31 09:20:00|");
    EXPECT_EQ(text(minima), "");
}

TEST_P(PMData, LongRangesAreReadInParts) {
    // Removes the rows of the fixture, so that only the generated ones are counted.
    installation.run("DELETE FROM PMDataDB.PMS_7_15_R_20000; DELETE FROM PMDataDB.PMS_9_15_R_20000");
    std::string data, clock;
    // One row per hour for 40 days and two resources makes 2 * 24 * 40 = 1920 rows in each table.
    for (int hour = 0; hour < 24 * 40; ++hour) {
        const std::string time = (TEN + hour * 1h).AsString("'%Y-%m-%d %H:%M:%S'", true);
        for (const char* id : {"1", "2"}) {
            data += std::string(data.empty() ? "(" : ", (") + id + ", 12, " + time + ")";
            clock += std::string(clock.empty() ? "(" : ", (") + id + ", 12, " + time + ", 1)";
        }
    }
    installation.run("INSERT INTO PMDataDB.PMS_7_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME) VALUES " + data +
                     "; INSERT INTO PMDataDB.PMS_9_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, \"offset\") VALUES " +
                     clock);
    PMRows rows, clockRows;
    // The range extends far beyond the data on both sides, from about 30 years earlier to the year
    // 9999.
    const refl::CDateTime first = TEN - 24h * 365 * 30, last(9999, 12, 31, 0, 0, 0, 0, true);
    EXPECT_EQ(getPMData(resources, first, last, 7, 15, EnumLogicType::Or, {}, rows, session, false), rc::Ok);
    EXPECT_EQ(getPMData(resources, first, last, 9, 15, EnumLogicType::Or, {}, clockRows, session, false), rc::Ok);
    // Ordinary rows are expected by time and then resource, rows with an offset by resource and
    // then time.
    const auto byTime = [](const auto& row) { return std::pair(row.collectTime, row.logicId); };
    const auto byResource = [](const auto& row) { return std::pair(row.logicId, row.collectTime); };
    EXPECT_EQ(rows.size(), 2 * 24 * 40);
    EXPECT_EQ(clockRows.size(), 2 * 24 * 40);
    // Finds the first neighbours that are equal or in the wrong order. Finding none means strictly
    // ascending keys, so no row was delivered twice where two parts meet.
    EXPECT_EQ(std::ranges::adjacent_find(rows, std::greater_equal(), byTime), rows.end());
    EXPECT_EQ(std::ranges::adjacent_find(clockRows, std::greater_equal(), byResource), clockRows.end());
}

TEST_P(PMData, InvalidQueriesAreRejected) {
    PMRows rows;
    const auto ask = [&](Formulas indicators, int period = 15, bool aggregated = false) {
        return getPMData(resources, TEN, TEN + 15min, period, EnumLogicType::Or, indicators, rows, aggregated, Raw);
    };
    Formulas outside = columns({1001});
    // A column name that contains more than a name must be refused before it becomes part of a
    // statement.
    outside.front().columnName = "I1001 FROM PMS_RESOURCE --";
    EXPECT_EQ(ask(outside), rc::Failed);
    EXPECT_EQ(ask(columns({99})), rc::NoRows);   // no such indicator
    EXPECT_EQ(ask(columns({1001}), 60), rc::Ok); // no table for this period: nothing collected
    // The policy still lists the dropped table, so reading it fails, unlike period 60 above, for
    // which no table was ever created.
    installation.run("DROP TABLE PMDataDB.PMS_7_15_R_20000");
    EXPECT_EQ(ask(columns({1001})), rc::StatementFailed);
    EXPECT_EQ(rows.size(), 0);
    // With a second group that can be read the query succeeds, and the unreadable group shows as
    // "-".
    EXPECT_EQ(ask(columns({1001, 2001})), rc::Ok);
    EXPECT_EQ(text(rows), "1 10:00 - 100.0|3 10:00 - 300.0|3 10:15 - 101.0|");

    rows.clear();
    // An unknown resource name is ignored and does not make the query fail.
    const std::list<std::string> resIds{"NE=12,PORT=1", "unknown"};
    EXPECT_EQ(getPMData(resIds, TEN, TEN, 8, 15, EnumLogicType::Or, columns({2001}), rows, session, false), rc::Ok);
    EXPECT_EQ(text(rows), "1 10:00 100.0|");

    std::list<int> templates;
    EXPECT_EQ(CDBCollectionTableInterface::getTrendTmplIDList(100, templates), rc::NoRows);
    // Two rows are added, but template 1 must be listed once.
    installation.run("INSERT INTO PMS_TREND_INDICATOR VALUES (1, 7, 1001, 1, 1, 5, 2), (1, 7, 1001, 2, 1, 9, 1)");
    EXPECT_EQ(CDBCollectionTableInterface::getTrendTmplIDList(100, templates), rc::Ok);
    EXPECT_THAT(templates, testing::ElementsAre(1));
}

TEST(Conditions, FilterRows) {
    // OR_WITH_CONDITION differs from OR in how it treats indicators without a condition (NONE):
    // they satisfy OR, but are passed over here as long as another indicator has a condition.
    constexpr int OR = 0, AND = 1, OR_WITH_CONDITION = 2, NONE = 6;
    using Conditions = std::vector<std::pair<int, const char*>>; // operator, threshold
    // The condition at each position judges the value at the same position. An empty value counts
    // as a match, so AND keeps {"12", ""} but drops {"3", "", "12"} because of the 3. Equality
    // allows a tiny difference: 0.1000000001 equals 0.1 for operator 0 and is therefore not
    // unequal for operator 5. A row without values stays with AND and goes with OR_WITH_CONDITION.
    const struct {
        int logicType;
        Conditions conditions;
        std::vector<std::string> values;
        bool stays;
    } cases[] = {
        {AND, {{2, "10"}, {1, "5"}}, {"12", "3"}, true},
        {AND, {{2, "10"}, {1, "5"}}, {"12", "7"}, false},
        {AND, {{2, "10"}, {1, "5"}}, {"12", ""}, true},
        {AND, {{2, "10"}, {2, "10"}, {2, "10"}}, {"3", "", "12"}, false},
        {AND, {{2, "10"}}, {}, true},
        {OR, {{2, "10"}, {1, "5"}}, {"9", "9"}, false},
        {OR, {{2, "10"}, {NONE, "0"}}, {"9", "9"}, true},
        {OR, {{0, "0.1"}}, {"0.1000000001"}, true},
        {OR, {{5, "0.1"}}, {"0.1000000001"}, false},
        {OR, {{3, "9"}}, {"9.000"}, true},
        {OR, {{4, "9.5"}}, {"9.000"}, false},
        {OR, {{0, nullptr}}, {"9"}, true},
        {OR_WITH_CONDITION, {{NONE, "0"}, {2, "10"}}, {"1", "5"}, false},
        {OR_WITH_CONDITION, {{NONE, "0"}, {2, "10"}}, {"1", "11"}, true},
        {OR_WITH_CONDITION, {{NONE, "0"}, {2, "10"}}, {"1", ""}, true},
        {OR_WITH_CONDITION, {{NONE, "0"}}, {"1"}, true},
        {OR_WITH_CONDITION, {{2, "10"}}, {}, false},
    };
    for (const auto& one : cases) {
        Formulas conditions;
        for (const auto& [compareOp, threshold] : one.conditions) {
            conditions.emplace_back().compareOp = u32(compareOp);
            // A null threshold leaves the text as it is by default, and the row is expected to
            // stay.
            if (threshold) conditions.back().thresholdText = threshold;
        }
        PMRows rows(1);
        rows.front().valueList = one.values;
        CDBCollectionTableInterface::keepMatching(rows, conditions, one.logicType);
        // There is one row, so its size afterwards is 1 or 0 and can be compared with the flag.
        // The pointer difference gives the index of the case that failed.
        EXPECT_EQ(rows.size(), one.stays) << "case " << &one - cases;
    }
}
