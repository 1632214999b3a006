// upgrade.sql on tables of an earlier version that hold the tasks of devices.
#include "dbgate/testing/installation.h"

#include <fstream>
#include <string>

namespace {

class Upgrade : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, Upgrade, bothDatabases, databaseName);

// Only lines that are exactly BEGIN; or COMMIT; are left out. If the file can't be opened the text
// is empty, and the old tables then fail the expectations.
std::string statements() { // without their transaction, since run() makes one
    std::ifstream file(PM_SOURCE_DIR "/database/upgrade.sql");
    std::string text;
    for (std::string line; std::getline(file, line);)
        if (line != "BEGIN;" && line != "COMMIT;") text += line + '\n';
    return text;
}

TEST_P(Upgrade, keepsTheTasksOfDevices) {
    // First the tables get their earlier columns back, then they get one case each. NE 13 has
    // collections of a single type, 6/2. NE 14 has two types, 6/1 and 6/2, so its task could
    // belong to either. NE 15 has a task but no collection. NE 12 has two collections with the
    // same MIB index 1, of which only 'port' is in the task's group 7.
    installation.run(R"(
        ALTER TABLE PMS_BULK_DEV_TASK DROP COLUMN MAIN_TYPE;
        ALTER TABLE PMS_BULK_DEV_TASK DROP COLUMN SUB_TYPE;
        DROP TABLE PMS_KSL8_RES_INFO;
        CREATE TABLE PMS_KSL8_RES_INFO (
          NE_ID BIGINT NOT NULL, NE_TASK_TABLE_INDEX TEXT NOT NULL, MIB_INDEX TEXT NOT NULL,
          SUB_TYPE_ID INTEGER NOT NULL DEFAULT 0, COLLECTION_TYPE INTEGER NOT NULL,
          PRIMARY KEY (NE_ID, NE_TASK_TABLE_INDEX, MIB_INDEX, COLLECTION_TYPE));
        DELETE FROM PMS_CONFIG;
        INSERT INTO PMS_BULK_DEV_TASK (ADAPTER, NE_ID, TASK_INDEX, INDI_GRP, GRANULARITY)
          VALUES ('dlm', 13, 'D13', 80313, 15), ('dlm', 14, 'D14', 80313, 15), ('ksl8', 12, 'n1_g15_i100_t0', 7, 15);
        INSERT INTO PMS_BULK_DEV_TASK (ADAPTER, NE_ID, TASK_INDEX, INDI_GRP, GRANULARITY, DEV_VERSION)
          VALUES ('kz', 15, 'D15', 80313, 15, 'V1E523');
        INSERT INTO PMS_KSL8_RES_INFO VALUES (12, 'n1_g15_i100_t0', '1', 0, 0);
        INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MAIN_TYPE, SUB_TYPE,
            MIB_INDEX, MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE)
          VALUES ('line', 80313, 15, 0, 13, 6, 2, '1', 1, 0, 1, '2020-01-01', '2037-01-01', 3012, 0),
                 ('one type', 80313, 15, 0, 14, 6, 1, '1', 1, 0, 1, '2020-01-01', '2037-01-01', 3012, 0),
                 ('another', 80313, 15, 0, 14, 6, 2, '2', 1, 0, 1, '2020-01-01', '2037-01-01', 3012, 0),
                 ('port', 7, 15, 0, 12, 6, 0, '1', 1, 0, 1, '2020-01-01', '2037-01-01', 3012, 0),
                 ('measurement point', 17310, 15, 0, 12, 1731, 0, '1', 1, 0, 1, '2020-01-01', '2037-01-01', 3012, 0))");
    installation.run(statements());
    // The type comes from the only collection of NE 13, with main type 6 and subtype 2.
    EXPECT_EQ(installation.value("SELECT MAIN_TYPE || '/' || SUB_TYPE FROM PMS_BULK_DEV_TASK WHERE NE_ID = 13"), "6/2");
    // Only the devices know their types.
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK WHERE NE_ID > 13"), "0");
    // The ksl8 task stays but gets no type from its collections, although 'port' has main type 6.
    EXPECT_EQ(installation.value("SELECT MAIN_TYPE FROM PMS_BULK_DEV_TASK WHERE NE_ID = 12"), "-1");
    // Count and name in one text: one row, and it belongs to 'port'. If the script matched by MIB
    // index alone, 'measurement point' could appear here too.
    EXPECT_EQ(installation.value("SELECT COUNT(*) || MAX(RES_ID) FROM PMS_KSL8_RES_INFO"), "1port");
    // The table was emptied above, so this value comes from the script.
    EXPECT_EQ(installation.value("SELECT CFG_VALUE FROM PMS_CONFIG"), "1");
}

} // namespace
