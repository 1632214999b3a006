/*
 * Asks GetHisPM for historical records and compares them, written out as text, with the expected
 * answer. The fixture fills tables for 15 minutes, one hour and one day and for a clock group;
 * filters() turns the short Filter structs into the request, and ask() checks the result code and
 * formats the records. The tests cover the selection by filters, the outcome when some or all
 * filters fail, and connections that break during a query.
 */
#include "common/result_codes.h"
#include "data_store/queries/history.h"
#include "data_store/tables/data_tables.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include <cstdlib>
#include <ctime>
#include <sstream>

namespace {

constexpr int TEN = 1769853600; // 2026-01-31 10:00:00 UTC

// An optional without a value leaves its list out of the request, which differs from a list with
// an empty text: parameters {""} selects indicators without a parameter.
struct Filter {
    u32 neId;
    std::vector<std::string> objects;
    std::optional<std::vector<std::string>> periods = {}, parameters = {};
    std::optional<std::vector<int>> locations = {};
};

qpfmpms::QAsnPMFilterList filters(const std::vector<Filter>& all) {
    qpfmpms::QAsnPMFilterList list;
    for (const Filter& one : all) {
        auto& filter = list.Append();
        filter.neID = one.neId;
        for (const auto& fdn : one.objects) {
            auto& object = filter.monObj.Append().monObj;
            object.strFDN = fdn;
            object.strMOC = "Port";
            object.neID = one.neId;
        }
        // The comma expression creates the period list before the loop, so even an empty vector
        // sends a list that is present but empty. The two loops below create theirs only with the
        // first element.
        if (one.periods)
            for (const auto& text : (filter.periodList.getOrCreate(), *one.periods)) filter.periodList->push_back(text);
        if (one.parameters)
            for (const auto& text : *one.parameters) filter.parameterNameList.getOrCreate().push_back(text);
        if (one.locations)
            for (const int location : *one.locations) filter.pmLocationList.getOrCreate().push_back(location);
    }
    return list;
}

class History : public testing::TestWithParam<Database> {
protected:
    History() {
        // In POSIX notation this is five and a half hours east of UTC. The stored times and TEN
        // are both UTC, so any conversion through local time would move the 10:00 rows out of the
        // window and fail the tests.
        setenv("TZ", "IST-5:30", 1);
        tzset();
        // Indicator 1001 alone gets a parameter, with a quote in it, and location 2. Resource 5
        // has the name that results from joining device 12, 'NE=12,PORT=1' and 'Port', which query
        // mode 4 looks for.
        installation.run(R"(
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, BITS_TYPE) VALUES
              (9, 200, 'Clock', 1);
            INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES
              (3001, 9, 'TIE', 'I3001');
            UPDATE TDT_INDICATOR SET PM_PARAMETER = 'it''s in', PM_LOCATION = 2 WHERE INDICATOR_ID = 1001;
            DELETE FROM PMS_RESOURCE;
            INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES
              (1, 'NE=12,PORT=1', 100, 12), (2, 'NE=12,PORT=2', 100, 12), (3, 'NE=12', 200, 12),
              (4, 'NE=13,PORT=1', 100, 13), (5, '12NE=12,PORT=1Port', 100, 12))");
        // The tables must exist before the rows below can be inserted.
        dao::CSqlSession session;
        for (const auto& [group, period] : {std::pair(7, 15), {7, 60}, {7, 1440}, {9, 15}})
            EXPECT_EQ(createCollectionTable(group, period, 1, FIRST_TABLE, session, true, "", {}), rc::Ok);
        // The 09:45 row and the row of device 13 must stay out of the answers. -1879048191 and
        // NULL both come back as an empty value, and offset -1 as an empty offset. The column name
        // is quoted because OFFSET is a reserved word in PostgreSQL.
        installation.run(R"(
            INSERT INTO PMDataDB.PMS_7_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001, I1002) VALUES
              (1, 12, '2026-01-31 10:00:00', 1, 2), (2, 12, '2026-01-31 10:00:00', -1879048191, NULL),
              (1, 12, '2026-01-31 09:45:00', 9, 9), (4, 13, '2026-01-31 10:00:00', 9, 9),
              (5, 12, '2026-01-31 10:00:00', 5, 5);
            INSERT INTO PMDataDB.PMS_7_60_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001) VALUES
              (1, 12, '2026-01-31 10:00:00', 60);
            INSERT INTO PMDataDB.PMS_7_1440_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001) VALUES
              (1, 12, '2026-01-31 10:00:00', 24);
            INSERT INTO PMDataDB.PMS_9_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, "offset", I3001) VALUES
              (3, 12, '2026-01-31 10:00:00', 0.05, 7), (3, 12, '2026-01-31 10:00:00', -1, 8))");
    }
    // The time zone belongs to the whole process, so it is reset for the tests that follow.
    ~History() override {
        unsetenv("TZ");
        tzset();
    }

    // "PORT=1 15min 1001=1 1002=2|"
    std::string ask(const std::vector<Filter>& all, int queryMode = 3, u32 expected = rc::Ok) {
        qpfmpms::QAsnPMRecordList records;
        EXPECT_EQ(GetHisPM(filters(all), TEN, TEN + 900, queryMode, records), expected);
        std::ostringstream out;
        for (const auto& record : records) {
            EXPECT_EQ(record.startTime, TEN);
            EXPECT_EQ(record.endTime, TEN);
            EXPECT_EQ(record.moObj.monObj.strMOC, "Port");
            out << record.moObj.monObj.strFDN << " " << record.period;
            for (const auto& value : record.recordList) {
                out << " " << value.indicatorID.asUnsigned() << "=" << value.value;
                if (value.offset) out << "@" << *value.offset;
            }
            out << "|";
        }
        return out.str();
    }

    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, History, bothDatabases, databaseName);

} // namespace

TEST_P(History, FiltersSelectTheRecords) {
    const std::string port1 = "NE=12,PORT=1", port2 = "NE=12,PORT=2";
    // Port 2 comes first in the first case because it is asked for first. "NA" is skipped when
    // other periods are usable. The parameter "it's in" leaves only 1001, and location 0 only
    // 1002. Asking for 'NE=12' returns the device and everything on it. A port of another device,
    // an unknown device or no objects give an empty answer, not an error.
    const struct {
        Filter filter;
        std::string records;
    } cases[] = {
        {{12, {port2, port1}, {{"15"}}}, port2 + " 15min 1001= 1002=|" + port1 + " 15min 1001=1 1002=2|"},
        {{12, {port1}, {{"1", "NA", "24"}}}, port1 + " 1h 1001=60 1002=|" + port1 + " 24h 1001=24 1002=|"},
        {{12, {port1}, {{"15"}}, {{"it's in"}}}, port1 + " 15min 1001=1|"},
        {{12, {port1}, {{"15"}}, {}, {{0}}}, port1 + " 15min 1002=2|"},
        {{12, {"NE=12"}, {{"15"}}, {{""}}},
         port1 + " 15min 1002=2|" + port2 + " 15min 1002=|12NE=12,PORT=1Port 15min 1002=5|" +
             "NE=12 15min 3001=8@|NE=12 15min 3001=7@0.05|"},
        {{12, {"NE=13,PORT=1"}}, ""},
        {{99, {port1}}, ""}, // an unknown device
        {{12, {}}, ""},
    };
    for (const auto& one : cases) {
        // The pointer difference is the index of the case, which a failure message then shows.
        SCOPED_TRACE(&one - cases);
        EXPECT_EQ(ask({one.filter}), one.records);
        // Mode 5 must give the same answers as mode 3.
        EXPECT_EQ(ask({one.filter}, 5), one.records);
    }
    // Mode 4 joins device, name and class into '12NE=12,PORT=1Port' and so finds resource 5
    // instead of resource 1.
    EXPECT_EQ(ask({{12, {port1}, {{"15"}}}}, 4), "12NE=12,PORT=1Port 15min 1001=5 1002=5|");
    EXPECT_EQ(ask({{99, {port1}, {{"15"}}, {{"it's in"}}, {{2}}}}), ""); // no such port, whatever the device
    installation.run(R"(INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES (6, 'Köln', 100, 12);
        INSERT INTO PMDataDB.PMS_7_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001) VALUES
          (6, 12, '2026-01-31 10:00:00', 7))");
    EXPECT_EQ(ask({{12, {"K\xf6ln"}, {{"15"}}, {{"it's in"}}}}), "Köln 15min 1001=7|"); // requested in Latin-1
}

TEST_P(History, TheQueryFailsOnlyIfAllFiltersFail) {
    // The second filter fails because "NA" is its only period.
    const Filter good{12, {"NE=12,PORT=2"}, {{"15"}}}, bad{12, {"NE=12,PORT=1"}, {{"NA"}}};
    EXPECT_EQ(ask({}), "");
    // The failed filter comes first and must not stop the good one.
    EXPECT_EQ(ask({bad, good}), "NE=12,PORT=2 15min 1001= 1002=|");
    EXPECT_EQ(ask({bad, bad}, 3, rc::Failed), "");
    EXPECT_EQ(ask({good}, 6, rc::Failed), "");
    // A missing table must be reported as a failure, not as an empty answer.
    installation.run("DROP TABLE PMDataDB.PMS_7_15_R_20000");
    EXPECT_EQ(ask({{12, {"NE=12,PORT=2"}, {{"15"}}, {{"it's in"}}}}, 3, rc::Failed), "");
}

TEST_P(History, IsNeverIncompleteWhileConnectionsBreak) {
    if (GetParam() != Database::Postgresql) GTEST_SKIP();
    const BreakingConnections trouble;
    int answers = 0;
    // Runs at least 50 rounds, then goes on until one query has succeeded, up to 2000 rounds.
    for (int i = 0; i < 2000 && (i < 50 || answers == 0); ++i) {
        qpfmpms::QAsnPMRecordList records;
        // The two filters ask for one hour, one day and 15 minutes, so a full answer has three
        // records. An unusable filter may be skipped, but a broken connection must not pass for
        // one: the query either fails or returns all three.
        const auto asked = filters({{12, {"NE=12,PORT=1"}, {{"1", "24"}}}, {12, {"NE=12,PORT=1"}, {{"15"}}}});
        if (GetHisPM(asked, TEN, TEN + 900, 3, records) != rc::Ok) continue;
        ASSERT_EQ(records.size(), 3u);
        ++answers;
    }
    // Without a success the loop would have checked nothing.
    EXPECT_GT(answers, 0);
}
