/*
 * Checks, on both databases, the tables that hold the latest indicator values of a resource type.
 * The fixture fills the catalogue and the monitor instances, the tests call the library's
 * functions, and rows() reads the resulting table back as text. Whatever a test wants the library
 * to find has to be in the database before its first library call, because that call may already
 * create and fill the table.
 */
#include "common/result_codes.h"
#include "data_store/library.h"
#include "data_store/tables/kpi_tables.h"
#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class KpiTables : public testing::TestWithParam<Database> {
protected:
    KpiTables() {
        // Type 100 has KPI support and indicators, 200 has an indicator but no support, 300 has
        // support and a group but no indicator. Instances 1 and 2 name the same resource and
        // template and must give one row, 1/5. Instance 3 gives 1/6, and instance 4 gives none for
        // the resource 'gone'.
        installation.run(R"(
            UPDATE TDT_RESOURCE_TYPE SET KPI_SUPPORT = 1 WHERE PMS_RES_TYPE_ID = 100;
            INSERT INTO TDT_RESOURCE_TYPE (PMS_RES_TYPE_ID, TYPE_NAME, KPI_SUPPORT) VALUES (200, 'No KPI', 0), (300, 'Empty', 1);
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES
              (8, 100, 'More'), (20, 200, 'Other'), (30, 300, 'Empty');
            INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, VALUE_TYPE, DECIMALS, COLUMN_NAME) VALUES
              (2001, 8, 'Total', 1, 0, 'I2001'), (2002, 8, 'Since', 6, 0, 'I2002'), (2003, 8, 'Rate', 3, 2, 'I2003'),
              (2004, 8, 'Label', 12, 0, 'I2004'), (2005, 20, 'x', 2, 0, 'I2005');
            INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID) VALUES
              (1, 5, 'NE=12,PORT=1', 100), (2, 5, 'NE=12,PORT=1', 100), (3, 6, 'NE=12,PORT=1', 100), (4, 5, 'gone', 100))");
    }
    // Lists LOGIC_ID/MONITOR_TMPL_ID pairs in sorted order, each followed by a space, so a table
    // without rows gives an empty string.
    std::string rows() {
        dao::CSqlSession session;
        dao::CCursorTable found;
        session.ExecSql_OnlyForFrame("test", dao::SQL_SELECT,
                                     "SELECT LOGIC_ID, MONITOR_TMPL_ID FROM PMS_100_KPI_DATA"
                                     " ORDER BY LOGIC_ID, MONITOR_TMPL_ID",
                                     {}, &found);
        std::string all;
        while (found.FetchNextRow()) all += found[0].AsString() + "/" + found[1].AsString() + " ";
        return all;
    }
    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, KpiTables, bothDatabases, databaseName);

} // namespace

TEST_P(KpiTables, AreCreatedForTypesWithIndicators) {
    initCDBCollectTabIface(true);
    EXPECT_EQ(rows(), "1/5 1/6 ");
    EXPECT_TRUE(isKPIIndiSupported(100));
    EXPECT_FALSE(isKPIIndiSupported(200));
    EXPECT_FALSE(isKPIIndiSupported(300));
    EXPECT_TRUE(IsKPISupportForIndiGroup(8));
    EXPECT_FALSE(IsKPISupportForIndiGroup(20));
    // Group 30 has no indicators, yet its type supports KPIs and that decides here, unlike in
    // isKPIIndiSupported(300).
    EXPECT_TRUE(IsKPISupportForIndiGroup(30));
    std::string table = "as before";
    // A failed call must leave the output argument as it was.
    EXPECT_EQ(getKPIIndiDataTableName(table, 300), rc::Failed);
    EXPECT_EQ(table, "as before");
    EXPECT_EQ(getKPIIndiDataTableName(table, 100), rc::Ok);
    EXPECT_EQ(table, "PMS_100_KPI_DATA");
}

TEST_P(KpiTables, ExistingTablesAreNotChanged) {
    // The table exists before the library is used. The library must then not fill it from the
    // monitor instances, so it stays empty.
    installation.run("CREATE TABLE PMS_100_KPI_DATA (LOGIC_ID BIGINT, MONITOR_TMPL_ID BIGINT, COLLECT_TIME TIMESTAMP)");
    EXPECT_TRUE(isKPIIndiSupported(100));
    EXPECT_EQ(rows(), "");
}

TEST_P(KpiTables, ContainTheLatestValues) {
    EXPECT_EQ(addResourceToKPIIndiDataTable({{1, 5}, {2, 5}, {3, 5}}, 100), rc::Ok); // the first one already exists
    EXPECT_EQ(rows(), "1/5 1/6 2/5 3/5 ");
    // Both numbers identify a row: 1/6 goes while 1/5 stays.
    EXPECT_EQ(removeResourceFromKPIIndiDataTable({{1, 6}, {3, 5}}, 100), rc::Ok);
    EXPECT_EQ(rows(), "1/5 2/5 ");

    // 4294967296 is 2^32, so it would not survive a conversion to 32 bits.
    installation.run("UPDATE PMS_100_KPI_DATA SET COLLECT_TIME = '2026-01-01 00:00:00', I2001 = 4294967296,"
                     " I2002 = '2026-01-01 10:15:00', I2003 = 1.25, I2004 = 'abc'");
    const auto values = [](u32 logicId, const std::list<std::string>& names, u32 expected = rc::Ok) {
        std::list<structKPIIndicatorColumnInfo> columns;
        for (const std::string& name : names) {
            columns.emplace_back().strIndiTBLColName = name;
            columns.back().ulPMSResTypeID = 100;
        }
        std::list<structKPIIndicatorInfo> found;
        EXPECT_EQ(getKPIIndiDataForCustKPIColumns(found, columns, logicId), expected);
        std::string all;
        for (const auto& value : found) all += value.strIndiTBLColName + "=" + value.strIndiValue + " ";
        return all;
    };
    // The values come back in the order of the request, not in that of the table's columns.
    EXPECT_EQ(values(1, {"I2003", "I2001", "I2002", "I2004"}),
              "I2003=1.25 I2001=4294967296 I2002=2026-01-01 10:15:00 I2004=abc ");
    // One unusable column name makes the call fail, but the value of the other column is still
    // delivered.
    EXPECT_EQ(values(1, {"I1 FROM X", "I2003"}, rc::StatementFailed), "I2003=1.25 ");
    // A resource without a row is no error; its value is empty.
    EXPECT_EQ(values(9, {"I2003"}), "I2003= ");
    EXPECT_EQ(values(1, {}, rc::Failed), "");

    // A reset keeps the row, empties its values and gives it a later time. Resource 2 still has
    // exactly midnight, which the strict comparison below leaves out, so the count is 1.
    EXPECT_EQ(resetResourceForKPIIndiDataTable({{1, 5}}, 100), rc::Ok);
    EXPECT_EQ(values(1, {"I2003", "I2004"}), "I2003= I2004= ");
    EXPECT_EQ(values(2, {"I2004"}), "I2004=abc ");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_100_KPI_DATA WHERE COLLECT_TIME > '2026-01-01 00:00:00'"),
              "1");

    // Adding nothing succeeds, while removing or resetting nothing is reported as empty input.
    EXPECT_EQ(addResourceToKPIIndiDataTable({}, 100), rc::Ok);
    EXPECT_EQ(addResourceToKPIIndiDataTable({{1, 5}}, 200), rc::Failed);
    EXPECT_EQ(removeResourceFromKPIIndiDataTable({}, 100), rc::EmptyInput);
    EXPECT_EQ(resetResourceForKPIIndiDataTable({}, 100), rc::EmptyInput);
}
