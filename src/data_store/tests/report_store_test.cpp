/*
 * Sends records through the data processor into a real database and reads the resulting tables
 * back with SQL, for both kinds of database. A test builds records, passes them to store, which
 * runs a processor from start to finish, and then compares single values as text. Since finish
 * comes before the queries, no test has to wait for a writer. Some tests change tables, resources
 * or the server between two rounds to check that cached knowledge is renewed.
 */
#include "data_store/library.h"
#include "data_store/store/data_processor.h"
#include "data_store/store/report_store.h"
#include "data_store/store/table_writer.h"
#include "data_store/tables/data_tables.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "tracelog/log_capture.h"
#include <random>

using namespace std::chrono_literals;

namespace {

const refl::CDateTime TEN(2026, 1, 31, 10, 0, 0, 0, true);

// Group 7 and period 15 lead to the tables that value() reads. The kind selects among them: 0 and
// 2 go to R, 3 to A, 4 to MAX and 5 to MIN.
ReportPtr record(const std::string& resId, std::vector<std::pair<u32, std::string>> values, u32 kind = 0,
                 refl::CDateTime time = TEN) {
    auto one = std::make_unique<StructResourceData>();
    one->uDevID = 12;
    one->strResID = resId;
    one->strResName = "port";
    one->varMonitorTime = time;
    one->uIndiGroupID = 7;
    one->uGranularity = 15;
    one->uReportKind = kind;
    for (auto& [id, text] : values) {
        auto& value = one->lstIndiValue.emplace_back();
        value.uIndiID = id;
        value.strValue = std::move(text);
        // Five minutes before TEN whatever the record's own time is, so that the time of a value
        // can be told from that of its record.
        value.varTime = TEN - 5min;
    }
    return one;
}

class ReportStore : public testing::TestWithParam<Database> {
protected:
    // Ok from insertPMSAggData means that a record was accepted, not that it can be stored;
    // ABadRecordDoesNotAffectOthers relies on this. After finish, a record is refused and stays
    // with the caller.
    void store(std::vector<ReportPtr> records) {
        CDataProcessorInterface processor(CDataProcessorInterface::Database);
        for (ReportPtr& one : records) EXPECT_EQ(processor.insertPMSAggData(one), rc::Ok);
        processor.finish();
        auto late = record("late", {});
        EXPECT_EQ(processor.insertPMSAggData(late), rc::ProcessStopping);
        EXPECT_TRUE(late);
    }
    // Records are move-only and can't come from an initializer list, so they are moved in one by
    // one. The final call passes a vector, which picks the overload above and doesn't recurse.
    template <class... Records> void store(ReportPtr first, Records... others) {
        std::vector<ReportPtr> all;
        all.push_back(std::move(first));
        (all.push_back(std::move(others)), ...);
        store(std::move(all));
    }
    // resId is put between quotes unescaped. Tests use this to add conditions: they close the
    // quote, and end with 'a' = 'a so that the last quote fits.
    std::string value(const std::string& column, const std::string& resId, const std::string& table = "R") {
        return installation.value("SELECT " + column + " FROM PMDataDB.PMS_7_15_" + table +
                                  "_20000 T JOIN PMS_RESOURCE R ON R.LOGIC_ID = T.LOGIC_ID WHERE RES_ID = '" + resId +
                                  "'");
    }

    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, ReportStore, bothDatabases, databaseName);

} // namespace

TEST_P(ReportStore, WritesAndUpdatesAllKindsOfValues) {
    // The collection of 'new' supplies the MIB_INDEX that is expected in its row below.
    installation.run(R"(
        INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, VALUE_TYPE, COLUMN_NAME) VALUES
          (1003, 7, 'since', 6, 'I1003'), (1004, 7, 'address', 7, 'I1004');
        INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MAIN_TYPE,
          MIB_INDEX, MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE)
        VALUES ('new', 7, 15, 0, 12, 6, '.17', 1, 1, 1, '2026-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 15))");
    LogCapture log;
    // Accepted together, the records cover a 64-bit maximum, a time with an offset, values that
    // are no numbers, an indicator without a column, and text in Latin-1.
    store(record("NE=12,PORT=1", {{1002, "18446744073709551615"}, {1001, "2.500000"}}),
          record("new", {{1001, "-1879048191"}, {1003, "2026-01-31 11:00:00+02:00"}, {1004, "0A0B"}}, 2),
          record("odd", {{1001, "nan"}, {1002, "--"}, {1003, ""}, {9, "1"}}), //
          record("mean", {{1001, "3"}}, 3), record("top", {{1001, "4"}}, 4), record("low", {{1001, "5"}}, 5),
          record("K\xf6ln", {{1001, "6"}, {1004, "M\xfcnchen"}})); // in Latin-1

    EXPECT_EQ(value("T.LOGIC_ID", "NE=12,PORT=1"), "1");
    EXPECT_EQ(value("COLLECT_TIME", "NE=12,PORT=1"), "2026-01-31 10:00:00");
    // The bound leaves room for rounding: as a double, 18446744073709551615 becomes
    // 18446744073709551616.
    EXPECT_EQ(value("COUNT(*)", "NE=12,PORT=1' AND I1001 = 2.5 AND I1002 > 18446744073709550000 AND 'a' = 'a"), "1");
    EXPECT_EQ(value("MEND_REASON", "new"), "1");
    EXPECT_EQ(value("I1001", "new"), "-1879048191");
    // 11:00 at +02:00 is 09:00 in UTC.
    EXPECT_EQ(value("I1003", "new"), "2026-01-31 09:00:00");
    EXPECT_EQ(value("I1004", "new"), "0A0B");
    EXPECT_EQ(value("MIB_INDEX", "new"), ".17");
    // COUNT of a column skips NULL, so 0 means that "nan", "--" and the empty text left no value
    // behind.
    EXPECT_EQ(value("COUNT(I1001) + COUNT(I1002) + COUNT(I1003)", "odd"), "0");
    EXPECT_EQ(value("I1001", "mean", "A"), "3");
    // The column with _T has the time of the value, 10:00 less five minutes, not that of the
    // record.
    EXPECT_EQ(value("I1001_T", "top", "MAX"), "2026-01-31 09:55:00");
    EXPECT_EQ(value("I1001", "low", "MIN"), "5");
    EXPECT_EQ(value("I1001", "Köln") + value("I1004", "Köln"), "6München");
    EXPECT_TRUE(log.has("odd, 1001=nan"));
    EXPECT_TRUE(log.has("no column for some indicators of odd"));

    // The same period again, with other values and without some, and the next period.
    store(record("new", {{1001, "1"}}), record("new", {{1001, "2"}}), record("new", {{1001, "3"}}, 0, TEN + 15min));
    // One row for 10:00 and one for 10:15. The first has 2, from the later of its two records, so
    // the minimum is 2 and not 1.
    EXPECT_EQ(value("COUNT(*)", "new"), "2");
    EXPECT_EQ(value("MIN(I1001)", "new"), "2");
    // The new records had no value for 1004, and the update kept the old one.
    EXPECT_EQ(value("MIN(I1004)", "new"), "0A0B");

    // An indicator that is added to the group later
    installation.run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES"
                     " (1005, 7, 'added', 'I1005')");
    // Both tables exist already, so they need a new column, and MAX needs one for the time as
    // well.
    store(record("new", {{1005, "6"}}), record("top", {{1005, "7"}}, 4));
    EXPECT_EQ(value("MAX(I1005)", "new"), "6");
    EXPECT_EQ(value("I1005_T", "top", "MAX"), "2026-01-31 09:55:00");
}

TEST_P(ReportStore, ClockMeasurementsHaveARowForEachOffset) {
    // With this setting, the value of indicator 0 becomes the offset and part of what identifies a
    // row.
    installation.run("UPDATE TDT_INDICATOR_GROUP SET BITS_TYPE = 3 WHERE INDICATOR_GRP_ID = 7");
    store(record("clock", {{1001, "1"}, {0, "0.050000"}}), record("clock", {{1001, "2"}, {0, "0.100000"}}),
          record("clock", {{1001, "3"}, {0, "0.050000"}}));
    // Three records but two offsets: the third has 0.05 like the first and replaces its 1 with 3.
    // Comparing with 0.07 avoids testing a fraction for equality.
    EXPECT_EQ(value("COUNT(*)", "clock"), "2");
    EXPECT_EQ(value("I1001", "clock' AND \"offset\" < 0.07 AND 'a' = 'a"), "3");
}

TEST_P(ReportStore, UsesTheTableForTheTimeOfARecord) {
    store(record("a", {{1001, "1"}}));
    dao::CSqlSession session;
    ASSERT_EQ(createCollectionTable(7, 15, 1, 20001, session, true, "", {}), rc::Ok);
    // The policy stays when the table is dropped, so the store still knows which period 20001 is
    // for.
    installation.run(
        "UPDATE PMS_PARTITION_POLICY SET BEGIN_TIME = '2030-01-01 00:00:00' WHERE TABLE_NAME LIKE '%20001'");
    installation.run("DROP TABLE PMDataDB.PMS_7_15_R_20001"); // it is created again
    const refl::CDateTime begin(2030, 1, 1);
    // The begin belongs to the new table, one second earlier to the old one. That makes two rows
    // in 20000, together with the first record.
    store(record("a", {{1001, "2"}}, 0, begin), record("a", {{1001, "3"}}, 2, begin - 1s));
    EXPECT_EQ(value("COUNT(*)", "a"), "2");
    EXPECT_EQ(installation.value("SELECT I1001 FROM PMDataDB.PMS_7_15_R_20001"), "2");

    // The elements are const, so the writer can't take the records, and the same ones serve for
    // both steps.
    const ReportPtr late[] = {record("a", {{1001, "4"}})};
    TableWriter writer(7, 15);
    EXPECT_EQ(writer.prepare(late).GetErrCode(), 0);
    installation.run("DROP TABLE PMDataDB.PMS_7_15_R_20000");
    // The table vanished after prepare had succeeded. This must count as temporary, or the records
    // would be given up.
    EXPECT_EQ(writer.write(late).GetErrCode(), dao::CExecStatus::MayWorkLater);
}

TEST_P(ReportStore, DoesNotMistakeAnOutageForAMissingTable) {
    if (GetParam() != Database::Postgresql) GTEST_SKIP();
    store(record("a", {{1001, "1"}}));
    const ReportPtr waiting[] = {record("a", {{1001, "2"}})};
    PostgresqlServer::instance().stop();
    const auto status = TableWriter(7, 15).prepare(waiting);
    // Started again before anything is checked, because the fixture and later tests need the
    // server.
    PostgresqlServer::instance().start();
    EXPECT_EQ(status.GetErrCode(), dao::CExecStatus::MayWorkLater);
    EXPECT_EQ(status.GetErrText(), "it is unavailable");
}

TEST_P(ReportStore, UsesTheNewIdOfARecreatedResource) {
    store(record("back", {{1001, "1"}}), record("gone", {{1001, "2"}}), record("a", {{1001, "3"}}));
    installation.run(
        "DELETE FROM PMS_RESOURCE WHERE RES_ID IN ('back', 'gone');"
        "INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES (70, 'back', 100, 12)");
    // The ids from the first round are outdated for 'back' and 'gone'. As value() joins by
    // LOGIC_ID, rows written under an old id would not be found.
    store(record("back", {{1001, "4"}}), record("gone", {{1001, "5"}}), record("a", {{1001, "6"}}));
    EXPECT_EQ(value("I1001", "back") + value("I1001", "gone") + value("I1001", "a"), "456");
}

// The counter of ids doesn't include them.
TEST_P(ReportStore, ManuallyAddedResourcesDoNotBlockOthers) {
    installation.run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES "
                     "(2, 'NE=12,PORT=2', 100, 12), (3, 'NE=12,PORT=3', 100, 12), (9, 'NE=12,PORT=9', 100, 12)");
    // The first two need new ids, which must skip 2, 3 and 9; the third has to use its existing
    // row.
    store(record("a", {{1001, "1"}}), record("b", {{1001, "2"}}), record("NE=12,PORT=3", {{1001, "3"}}));
    EXPECT_EQ(value("I1001", "a") + value("I1001", "b") + value("I1001", "NE=12,PORT=3"), "123");
}

TEST_P(ReportStore, ABadRecordDoesNotAffectOthers) {
    LogCapture log;
    std::vector<ReportPtr> records;
    for (int i = 0; i < 1000; ++i) records.push_back(record("NE=" + std::to_string(i), {{1001, std::to_string(i)}}));
    records[500]->varMonitorTime = refl::CDateTime::Null();
    // The default seed gives the same letters in each run. They are random because PostgreSQL can
    // compress long values, and a repeated letter might then fit.
    std::minstd_rand letters;
    for (int i = 0; i < 4000; ++i) records[600]->strResID += char('a' + letters() % 26); // too long for PostgreSQL
    records.push_back(record("stranger", {{1, "1"}}));
    records.back()->uIndiGroupID = 99;
    store(std::move(records));
    // Of the 1000 records in group 7, number 500 lacks a time and is missing everywhere; number
    // 600 is also missing in PostgreSQL.
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_7_15_R_20000"),
              GetParam() == Database::Postgresql ? "998" : "999");
    // The log has to name the resource and its values, as they exist nowhere else afterwards.
    EXPECT_TRUE(log.has("NE=500, indicator group 7, period 15,"));
    EXPECT_TRUE(log.has("1001=500"));
    EXPECT_TRUE(log.has("1 records cannot be stored, indicator group 99"));
}

TEST(DataProcessor, ChoosesTheKindOfStoreOnce) {
    struct Case {
        const char* style; // of the installation
        int storeType, before, after;
    };
    for (const auto& [style, storeType, before, after] : {Case{"1", 0, 1, 1}, {"1", 1, 1, 2}, {"2", 0, 2, 2}}) {
        const TestInstallation installation;
        installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'DATA_SAVE_STYLE', '" + std::string(style) + "')");
        EXPECT_EQ(getDataStoreType(), before);
        CDataProcessorInterface::getInstance(storeType);
        EXPECT_EQ(getDataStoreType(), after);
        // A second call must not switch the kind. This matters in the first case, where 1 would
        // otherwise lead to 2, as it does in the second.
        CDataProcessorInterface::getInstance(1);
        EXPECT_EQ(getDataStoreType(), after);
        // Ends the shared instance, so that the next case can choose again.
        PMSFinishDataAccessInfoLib();
    }
}
