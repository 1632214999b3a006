/*
 * Creates collection tables for indicator groups in each database that bothDatabases supplies,
 * then checks the result through the lookup functions. The fixture owns an installation and one
 * session, and its helpers join the found names into a single string, so one comparison covers
 * names, number and order. The tests follow a table from creation through replacement by a higher
 * sequence number to recovery of its PMS_PARTITION_POLICY entry.
 */
#include "common/constants.h"
#include "common/result_codes.h"
#include "data_store/tables/data_tables.h"
#include "dbgate/testing/installation.h"

namespace {

class DataTables : public testing::TestWithParam<Database> {
protected:
    // Must stay above the session: members are built in this order and destroyed in reverse, so
    // the session exists only while the installation does.
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;

    u32 create(u32 group, int period, TableType type = TableType::Raw, int sequence = 20000,
               const std::string& name = "") {
        return createCollectionTable(group, period, int(type), sequence, session, false, name, refl::CDateTime::Now());
    }
    // A space follows each name, the last one too, so expected strings must end in a space. A
    // table that doesn't exist gives an empty string.
    std::string columns(const std::string& table) {
        std::string names;
        for (const auto& column : dao::TableColumns(session, "PMDataDB." + table)) names += column.name + " ";
        return names;
    }
    std::string tables(u32 group, int period, TableType type = TableType::Raw, refl::CDateTime from = MIN_VARDBDATE,
                       refl::CDateTime to = MAX_VARDBDATE) {
        std::vector<DataTable> found;
        CDBCollectionTableInterface::getPMDataTableNames(session, group, period, type, from, to, found);
        std::string names;
        for (const auto& table : found) names += table.name + " ";
        return names;
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, DataTables, bothDatabases, databaseName);

} // namespace

TEST_P(DataTables, ColumnsDependOnGroupAndType) {
    installation.run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, BITS_TYPE)"
                     " VALUES (9, 100, 'Clock', 1);"
                     "INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME)"
                     " VALUES (1009, 9, 'TIE', 'I1009')");
    const std::string fixed = "LOGIC_ID NET_ID COLLECT_TIME NE_COLLECT_TIME MEND_REASON ";
    // One request for Raw at 60 minutes also makes the A, MAX and MIN tables. MAX has an extra _T
    // column after each indicator.
    EXPECT_EQ(create(7, 60), rc::Ok);
    EXPECT_EQ(columns("PMS_7_60_R_20000"), fixed + "I1001 I1002 ");
    EXPECT_EQ(columns("PMS_7_60_A_20000"), fixed + "I1001 I1002 ");
    EXPECT_EQ(columns("PMS_7_60_MAX_20000"), fixed + "I1001 I1001_T I1002 I1002_T ");
    EXPECT_EQ(tables(7, 60, TableType::Minimum), "PMS_7_60_MIN_20000 ");

    // A request for 5 minutes ends up as the 15-minute table.
    EXPECT_EQ(create(7, 5), rc::Ok);
    EXPECT_EQ(tables(7, 15), "PMS_7_15_R_20000 ");
    // Both calls report Ok, but only the 60-minute one makes a table, so the result code alone
    // doesn't prove that a table exists.
    EXPECT_EQ(createPeakTable(7, 15, 2, 20000, session, "", {}), rc::Ok);
    EXPECT_EQ(createPeakTable(7, 60, 2, 20000, session, "", {}), rc::Ok);
    EXPECT_FALSE(isCollectionTableExists(7, 15, 2, session));
    EXPECT_TRUE(isCollectionTableExists(7, 60, 2, session));

    // The group with BITS_TYPE 1 gets OFFSET where other groups have NE_COLLECT_TIME, and it
    // refuses 60 minutes.
    EXPECT_EQ(create(9, 15), rc::Ok);
    EXPECT_EQ(columns("PMS_9_15_R_20000"), "LOGIC_ID NET_ID COLLECT_TIME OFFSET MEND_REASON I1009 ");
    EXPECT_EQ(create(9, 60), rc::ClockPeriodOnly);
    EXPECT_EQ(create(8, 15), rc::StatementFailed); // a group without indicators
}

TEST_P(DataTables, ANewTableReplacesTheOneInUse) {
    std::string table;
    EXPECT_EQ(getCurrentTable(7, 15, table), rc::NoRows);
    EXPECT_EQ(create(7, 15), rc::Ok);
    // Sequence 20000 is taken, so a second plain request fails. Naming the existing table is
    // accepted, while naming an unknown one gives NoRows.
    EXPECT_EQ(create(7, 15), rc::StatementFailed);
    EXPECT_EQ(create(7, 15, TableType::Raw, 20000, "PMS_7_15_R_20000"), rc::Ok);
    EXPECT_EQ(create(7, 15, TableType::Raw, 20000, "PMS_7_15_R_1"), rc::NoRows);

    // Lies before the creation of both tables. The search that ends here still finds 20000, so the
    // first table also covers earlier times, whereas 20001 starts with its own creation.
    const refl::CDateTime before = refl::CDateTime::Now() - std::chrono::minutes(1);
    EXPECT_EQ(create(7, 15, TableType::Raw, 20001), rc::Ok);
    EXPECT_EQ(create(7, 15, TableType::Raw, 20000, "PMS_7_15_R_20000"), rc::Ok); // changes nothing
    EXPECT_EQ(getCurrentTable(7, 15, table), rc::Ok);
    EXPECT_EQ(table, "PMS_7_15_R_20001");
    EXPECT_EQ(tables(7, 15), "PMS_7_15_R_20000 PMS_7_15_R_20001 ");
    EXPECT_EQ(tables(7, 15, TableType::Raw, MIN_VARDBDATE, before), "PMS_7_15_R_20000 ");

    installation.run("DELETE FROM PMS_PARTITION_POLICY"); // this can happen in a power failure
    // Creation fails because the table itself still exists, but the call puts 20000 back into the
    // policy, as the next line shows.
    EXPECT_EQ(create(7, 15), rc::StatementFailed);
    EXPECT_EQ(tables(7, 15), "PMS_7_15_R_20000 ");
}

TEST_P(DataTables, ThereIsOneTableOfMendReasons) {
    CDBCollectionTableInterface::InitMendReasonTable();
    EXPECT_EQ(tables(0, -1, TableType::MendReason), "PMS_MEND_REASON_20000 ");
    installation.run("DELETE FROM PMS_PARTITION_POLICY");
    CDBCollectionTableInterface::InitMendReasonTable();
    EXPECT_EQ(tables(0, -1, TableType::MendReason), "PMS_MEND_REASON_20000 ");

    // With 20000 gone and 20001 present, the call must accept the existing table and not create
    // 20000 again.
    CDBCollectionTableInterface::dropTable("PMDataDB.PMS_MEND_REASON_20000", session);
    installation.run("CREATE TABLE PMDataDB.PMS_MEND_REASON_20001 (LOGIC_ID BIGINT)");
    CDBCollectionTableInterface::InitMendReasonTable();
    EXPECT_EQ(columns("PMS_MEND_REASON_20000"), "");
}
