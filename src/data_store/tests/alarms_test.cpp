/*
 * Checks how threshold alarms are stored, closed, moved between tables and cleared, running the
 * fixture's tests on each of two databases. The fixture fills a test installation with ports, and
 * raise() inserts alarms into whichever table is active at that moment. The tests then call the
 * closing, moving and status functions and compare the rows left in the tables. Clearing by
 * instance also sends requests to a fault service, so that test starts a small server and runs
 * this same program again as a child process. The fixture must finish the access library before
 * its session and installation go away.
 */
#include "common/result_codes.h"
#include "data_store/alarms/instance_status.h"
#include "data_store/library.h"
#include "data_store/tables/alarm_tables.h"
#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/testing/child_process.h"
#include <fstream>
#include <gmock/gmock.h>
#include <iostream>
#include <json/json.h>
#include <thread>

using namespace CDBTCATableInterface;
using testing::ElementsAre;

namespace {

const refl::CDateTime RAISED(2026, 1, 1, 10, 15, 0, 0, true);

// Two alarms with the same arguments are equal in time, value and key, so a second call with the
// same port gives the record that closes the first. Level and indicator can be varied to get
// alarms of the same port that must be kept apart.
StructTCAAlarmInfo alarm(int port, int level = 3, u32 indicatorId = 1001) {
    StructTCAAlarmInfo record;
    record.alarmTime = RAISED;
    record.strIndicatorValue = "-2.5";
    record.alarmLevel = level;
    // The text before the port number is 11 characters long, and raise() cuts the number out at
    // that position.
    record.stAlarmKey = {"NE=12,PORT=" + std::to_string(port), 15, 7, indicatorId, true, false};
    // The value is above 2147483647, so it survives storing and reading only if no step treats it
    // as a signed 32-bit number.
    record.ulQorvaneAlarmId = 4000000000;
    return record;
}

class Alarms : public testing::TestWithParam<Database> {
protected:
    // Ports 2 to 20 get a LOGIC_ID equal to their port number. raise() relies on this when it
    // derives the ID from the resource ID. Monitoring instances are added just for LOGIC_ID 1 and
    // 2.
    Alarms() {
        std::string ports;
        for (int port = 2; port <= 20; ++port)
            ports += (port > 2 ? ", (" : " (") + std::to_string(port) + ", 'NE=12,PORT=" + std::to_string(port) +
                     "', 100, 'eth', 12)";
        installation.run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID) VALUES" +
                         ports + "; INSERT INTO PMS_SV_100_MONINST (MONITOR_INST_ID, LOGIC_ID) VALUES (1, 1), (2, 2)");
    }
    // The body of a destructor runs before the members are destroyed, so the library finishes
    // while the session and the installation still exist.
    ~Alarms() override { PMSFinishDataAccessInfoLib(); }
    // Takes the LOGIC_ID from the end of the resource ID: "NE=12,PORT=7" gives 7. The part before
    // the number must be 11 characters long and a number must follow, otherwise substr() or stol()
    // throws. The rows get resource type 100, whatever the resource is.
    void raise(const std::list<StructTCAAlarmInfo>& alarms) {
        std::vector<long> logicIds;
        for (const auto& record : alarms) logicIds.push_back(std::stol(record.stAlarmKey.strResID.substr(11)));
        std::string table;
        // The table is asked for on each call, because a test may have replaced it since the last
        // one.
        getActualTableForTCAlarm(session, table);
        EXPECT_EQ(singleInsertTCAInfo(alarms, logicIds, std::vector<long>(logicIds.size(), 100), table, session),
                  rc::Ok);
    }
    std::string count(const std::string& rows) { return installation.value("SELECT COUNT(*) FROM " + rows); }

    // Declared before the session, so it is set up first and destroyed last.
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, Alarms, bothDatabases, databaseName);

} // namespace

// Of the 14 alarms, three belong to port 1 and differ in level or indicator. Closing has to tell
// these apart, and it has to cope with a resource that does not exist and with a record without a
// time.
TEST_P(Alarms, AreClosedByTheirKey) {
    std::list<StructTCAAlarmInfo> all;
    for (int port = 1; port <= 12; ++port) all.push_back(alarm(port));
    raise(all);
    raise({alarm(1, 2), alarm(1, 3, 1002)});
    // The 14 rows have the same trigger value, so it does not matter from which row it is read.
    EXPECT_EQ(installation.value("SELECT TRIGGER_VALUE FROM PMDataDB.TCA_ALARM_20000"), "-2.5");

    auto unset = alarm(2), unknown = alarm(99);
    unset.alarmTime = refl::CDateTime::Null();
    // Only the last of the three records closes a row. The unknown port and the record without a
    // time are skipped, and neither turns the result into an error or stops the record after them.
    EXPECT_EQ(updateTCAToDataAccessLib({unknown, unset, all.front()}), rc::Ok);
    EXPECT_EQ(installation.value("SELECT MIN(LOGIC_ID) FROM PMDataDB.TCA_ALARM_20000 WHERE CLEARED_TIME IS NOT NULL"
                                 " AND CLEAR_VALUE = -2.5 AND QORVANE_CLEAR_ALARM_ID = 4000000000"),
              "1");
    // 12 + 2 alarms were raised and one was closed.
    EXPECT_EQ(count("PMDataDB.TCA_ALARM_20000 WHERE CLEARED_TIME IS NULL"), "13");

    // MIN ignores NULL, so the two alarms of port 1 that are still open do not affect this value.
    const std::string closed = "SELECT MIN(CLEARED_TIME) FROM PMDataDB.TCA_ALARM_20000 WHERE LOGIC_ID = 1";
    const std::string before = installation.value(closed);
    // Port 2 is now in the list twice, once with a time and once without. The record without a
    // time must not keep the other from closing the alarm.
    all.push_back(unset);
    LogCapture log;
    EXPECT_EQ(updateTCAToDataAccessLib(all), rc::Ok); // through a work table
    EXPECT_FALSE(log.has("failed"));
    // 14 alarms less the 12 with a matching key. The level 2 alarm and the one of indicator 1002,
    // both of port 1, stay open.
    EXPECT_EQ(count("PMDataDB.TCA_ALARM_20000 WHERE CLEARED_TIME IS NULL"), "2");
    EXPECT_EQ(installation.value(closed), before);

    // The policies now end at midnight, before the alarm time of 10:15 on the same day, and the
    // call reports that there is no table.
    installation.run("UPDATE PMS_PARTITION_POLICY SET END_TIME = '2026-01-01 00:00:00'");
    EXPECT_EQ(updateTCAToDataAccessLib(all), rc::NoAlarmTable);
}

TEST_P(Alarms, StayOpenWhenTheirTableIsReplaced) {
    // This name hides the fixture's count(), which is therefore called through this-> below.
    constexpr int count = 300;
    std::thread raising([&] { // as another process does
        dao::CSqlSession session;
        for (int i = 0; i < count; ++i) {
            std::string table;
            // The table can be replaced between this call and the insert. The alarm then lands in
            // a table that is no longer active, which is why the changes are repeated after the
            // thread has ended.
            getActualTableForTCAlarm(session, table);
            EXPECT_EQ(singleInsertTCAInfo({alarm(1)}, {1}, {100}, table, session), rc::Ok);
        }
    });
    const std::vector<std::string> tables{"TCA_ALARM_20000", "TCA_ALARM_20001", "TCA_ALARM_20002"};
    // The new table and its index are created first. The switch of the policy and the move of the
    // open alarms share one transaction, so other sessions see both or neither. The function is
    // also called for a target that already exists and is active, and each step must succeed then
    // too.
    const auto change = [&](const std::string& from, const std::string& to) {
        EXPECT_EQ(createTCATable(session, to), rc::Ok);
        EXPECT_EQ(createIndexonTCATable(session, to), rc::Ok);
        dao::CTransaction transaction(session);
        EXPECT_EQ(updateTCAPartitionPolicyTable(session, from, to), rc::Ok);
        EXPECT_EQ(moveNotClearedTCAAlarm(session, from, to), rc::Ok);
        EXPECT_EQ(transaction.Commit().GetErrCode(), 0);
    };
    change(tables[0], tables[1]);
    change(tables[1], tables[2]);
    // After this no more alarms arrive, so the repeated changes below find the last stragglers.
    raising.join();
    EXPECT_EQ(updateTCAToDataAccessLib({alarm(1)}), rc::Ok);
    raise({alarm(2)});
    for (const int i : {0, 1}) change(tables[i], tables[2]); // again, for alarms that were raised in the meantime

    std::string active;
    u32 rows = 0;
    getActualTableForTCAlarm(session, active);
    EXPECT_EQ(active, tables[2]);
    // Repeating a change to the active table must not leave a second policy row with this end
    // time.
    EXPECT_EQ(this->count("PMS_PARTITION_POLICY WHERE TABLE_TYPE = 10 AND END_TIME = '2037-01-01 12:00:00'"), "1");
    for (const int i : {0, 1}) EXPECT_EQ(this->count("PMDataDB." + tables[i] + " WHERE CLEARED_TIME IS NULL"), "0");
    EXPECT_EQ(getSizeofTCATable(session, active, rows), rc::Ok);
    // The 300 alarms of port 1, open or closed, and the one of port 2. A smaller number would mean
    // that alarms were lost on the way, a larger one that some were copied twice.
    EXPECT_EQ(rows, u32(count) + 1);
    dao::CCursorTable found;
    IsActiveAlarm__ExecSql(found, 1001, 2, active, session);
    EXPECT_EQ(found.GetRowNum(), 1);

    // A table made by createTCATable() must have as many columns as the one from the installation.
    // This has to be compared before the first table is dropped.
    EXPECT_EQ(dao::TableColumns(session, "PMDataDB." + tables[2]).size(),
              dao::TableColumns(session, "PMDataDB." + tables[0]).size());
    EXPECT_EQ(dropTable(tables[0], session), rc::Ok);
    // The target no longer exists, so the move fails, and the source must keep its rows.
    EXPECT_EQ(moveNotClearedTCAAlarm(session, active, tables[0]), rc::StatementFailed);
    EXPECT_EQ(this->count("PMDataDB." + active), std::to_string(rows));
}

TEST_P(Alarms, InstancesHaveTheirLowestOpenLevel) {
    const auto status = [&] {
        // Starts with a number that is not expected anywhere, so a call that leaves it untouched
        // is noticed.
        int found = -1;
        EXPECT_EQ(getAlarmStatusForInstance(found, getSVMonInstTableName(100), 1, session), rc::Ok);
        return found;
    };
    // No alarm has been raised in this test yet: the update compares the given level with the
    // stored status and does not need alarm rows.
    EXPECT_EQ(::updateInstAlarmStatus({alarm(1, 5)}), rc::Ok);
    EXPECT_EQ(status(), 5);
    LogCapture log;
    // Level 3 replaces 5 because it is lower. Level 4 is then higher than the stored 3, so it is
    // just logged.
    EXPECT_EQ(::updateInstAlarmStatus({alarm(1, 3), alarm(1, 4)}), rc::Ok);
    EXPECT_TRUE(log.has("Current AlarmLevel:3,new AlarmLevel:4,Logic_ID:1.No need to update Alarm Status."));
    EXPECT_EQ(status(), 3);

    raise({alarm(1, 5), alarm(1, 4, 1002), alarm(2, 1)});
    // Clearing works out the status again from the open alarms. Port 1 has levels 5 and 4, which
    // gives 4. Level 1 belongs to port 2 and does not count.
    EXPECT_EQ(::clearInstAlarmStatus({alarm(99), alarm(1)}), rc::Ok);
    EXPECT_EQ(status(), 4);
    EXPECT_EQ(updateTCAToDataAccessLib({alarm(1, 5), alarm(1, 4, 1002)}), rc::Ok);
    // The unknown port comes last here and the result is Failed, while above it came first and the
    // result was Ok. The instance of port 1 is updated in both cases.
    EXPECT_EQ(::clearInstAlarmStatus({alarm(1), alarm(99)}), rc::Failed);
    EXPECT_EQ(status(), NO_OPEN_ALARM);
    // Level 7 must count as lower than NO_OPEN_ALARM, or an instance without alarms would not take
    // it.
    EXPECT_EQ(::updateInstAlarmStatus({alarm(1, 7)}), rc::Ok);
    EXPECT_EQ(status(), 7);
}

TEST_P(Alarms, RecreatedResourcesHaveTheirNewId) {
    raise({alarm(3)});
    EXPECT_EQ(updateTCAToDataAccessLib({alarm(3)}), rc::Ok); // now its id is cached
    installation.run("UPDATE PMS_RESOURCE SET LOGIC_ID = 30 WHERE LOGIC_ID = 3;"
                     "INSERT INTO PMS_SV_100_MONINST (MONITOR_INST_ID, LOGIC_ID) VALUES (3, 30);"
                     "UPDATE PMDataDB.TCA_ALARM_20000 SET LOGIC_ID = 30, CLEARED_TIME = NULL");
    // There is no instance with LOGIC_ID 3, so using the cached ID would update nothing. The ID
    // has to be read again to reach the instance of 30.
    EXPECT_EQ(::updateInstAlarmStatus({alarm(3)}), rc::Ok);
    EXPECT_EQ(count("PMS_SV_100_MONINST WHERE ALARM_STATUS = 3"), "1");
    EXPECT_EQ(updateTCAToDataAccessLib({alarm(3)}), rc::Ok);
    EXPECT_EQ(count("PMDataDB.TCA_ALARM_20000 WHERE CLEARED_TIME IS NULL"), "0");
}

// The connection to the fault service is a setting that a process reads only once, so another process clears the
// instances.
TEST(ClearingProcess, DISABLED_ClearsInstances) {
    // The parent process looks for the line that starts with "code ". Instance 4 is left out, so
    // its alarm must survive.
    std::cout << "code " << ClearTCADataByInstIDLst({1, 2, 3}) << std::endl;
}

TEST_P(Alarms, AreClearedByInstanceAndInTheFaultService) {
    const std::filesystem::path requests = installation.root / "requests";
    // The numbers are HTTP status codes, used up one per request. The first clearing sends three
    // requests, and the 503 is left for the last one.
    ChildProcess service("/usr/bin/python3", {PM_SOURCE_DIR "/src/data_store/tests/fault_service.py", requests, "200",
                                              "200", "200", "503"});
    // The server prints its port as its first line. The settings must be on disk before a child
    // process starts, and the temporary stream closes the file at the end of this statement.
    std::ofstream(installation.root / "etc/platform.json")
        << R"({"restGateway": "http://127.0.0.1:)" << service.readLine() << "\"}";
    const auto clear = [] {
        ChildProcess process(std::filesystem::read_symlink("/proc/self/exe"),
                             {"--gtest_also_run_disabled_tests", "--gtest_filter=ClearingProcess.*"});
        std::string line;
        // Skips what the test framework prints. An empty line also ends the loop, so a child that
        // gives no code leads to a failed comparison.
        do line = process.readLine();
        while (!line.empty() && !line.starts_with("code "));
        return line;
    };

    // 2,500 open alarms of two resource types, a closed one, and one of a resource that is not requested
    installation.run(R"(
        INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID) VALUES (50, 'NE=12,PORT=2', 50, 'portA', 12),
          (60, 'NE=13,PORT=60', 100, 'portB', 13);
        INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID, IS_NE_LEVEL) VALUES
          (1, 1, 'NE=12,PORT=1', 100, 0), (2, 1, 'NE=12,PORT=2', 50, 0), (3, 1, 'NE=13', 100, 1),
          (4, 1, 'NE=12,PORT=3', 100, 0);
        CREATE TABLE PMS_SV_50_MONINST (MONITOR_INST_ID BIGINT, LOGIC_ID BIGINT, ALARM_STATUS INTEGER);
        INSERT INTO PMS_SV_50_MONINST VALUES (2, 50, 3);
        UPDATE PMS_SV_100_MONINST SET ALARM_STATUS = 3;
        INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME, ALARM_ID)
          VALUES (7, 7, 'rxRate', 'I7', NULL), (8, 7, 'txRate', 'I8', 77))");
    std::list<StructTCAAlarmInfo> alarms;
    // 1250 granularities for two ports make 2500 different keys. The last one is port 2 with
    // granularity 1250, which is checked in the last request.
    for (int granularity = 1; granularity <= 1250; ++granularity)
        for (const int port : {1, 2}) alarms.emplace_back(alarm(port, 3, 7)).stAlarmKey.nGranularity = granularity;
    raise(alarms);
    // raise() stores type 100, but instance 2 is of type 50.
    installation.run("UPDATE PMDataDB.TCA_ALARM_20000 SET PMS_RES_TYPE_ID = 50 WHERE LOGIC_ID = 2");
    // Adds an alarm that is closed next, one of port 3, whose instance is not requested, and a
    // second row with the key of the first alarm.
    raise({alarm(1, 2, 8), alarm(3), alarms.front()});
    EXPECT_EQ(updateTCAToDataAccessLib({alarm(1, 2, 8)}), rc::Ok);
    EXPECT_EQ(clear(), "code 0");

    std::ifstream received(requests);
    std::vector<Json::Value> sent;
    for (std::string line; std::getline(received, line);) std::istringstream(line) >> sent.emplace_back();
    // 2500 alarms are sent as 1000 + 1000 + 500, so the doubled key is sent once.
    ASSERT_EQ(sent.size(), 3u);
    EXPECT_EQ(sent[0]["path"], "/rest/fault/v1/alarms");
    EXPECT_EQ(sent[0]["alarms"].size(), 1000u);
    EXPECT_EQ(sent[2]["alarms"].size(), 500u);
    const Json::Value& last = sent[2]["alarms"][499];
    // Indicator 7 has no ALARM_ID, so this number is used instead. Indicator 8 has 77, which is
    // checked further down.
    EXPECT_EQ(last["alarmId"], "4099");
    EXPECT_EQ(last["nativeMeDn"], "NE=12");
    EXPECT_EQ(last["nativeMoDn"], "NE=12,PORT=2");
    EXPECT_EQ(last["moi"], "Resource Name=portA, Indicator Name=rxRate, Granularity=1250Minutes, Threshold Type=High, "
                           "Indicator ID=7");
    EXPECT_EQ(installation.value("SELECT MAX(LOGIC_ID) FROM PMDataDB.TCA_ALARM_20000 WHERE CLEARED_TIME IS NULL"), "3");
    // The rows of the cleared alarms are deleted. The alarm closed earlier and the open one of
    // port 3 remain.
    EXPECT_EQ(count("PMDataDB.TCA_ALARM_20000"), "2");
    EXPECT_EQ(installation.value("SELECT ALARM_STATUS FROM PMS_SV_50_MONINST"), "8");
    EXPECT_EQ(installation.value("SELECT ALARM_STATUS FROM PMS_SV_100_MONINST WHERE LOGIC_ID = 1"), "8");
    // Instance 2 is of type 50, so the row with its port's LOGIC_ID in the table of type 100 keeps
    // its status.
    EXPECT_EQ(installation.value("SELECT ALARM_STATUS FROM PMS_SV_100_MONINST WHERE LOGIC_ID = 2"), "3");

    // Nothing is open for these instances now. No request is sent either, so the 503 is still
    // unused.
    EXPECT_EQ(clear(), "code " + std::to_string(rc::NoRows));
    StructTCAAlarmInfo ofElement = alarm(60); // an instance applies to all ports of this network element
    ofElement.stAlarmKey.strResID = "NE=13,PORT=60";
    raise({alarm(1, 3, 8), ofElement});
    EXPECT_EQ(clear(), "code " + std::to_string(rc::SendFailed)); // rejected by the fault service, but cleared here
    // Reading reached the end of the file before. Without resetting that state, getline() would
    // not see the line added since.
    received.clear();
    std::string line;
    std::getline(received, line);
    EXPECT_THAT(line, testing::HasSubstr("\"alarmId\": \"77\""));
    EXPECT_EQ(count("PMDataDB.TCA_ALARM_20000"), "2");
}
