// The tasks on devices, in memory and in the database.
#include "adapters/bulk_file/device_tasks.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "dbgate/testing/installation.h"
#include "messages/commands.h"
#include "messages/qpmsservercollectorbase.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "zarvo_taskmgr/task.h"

#include <gtest/gtest.h>

using namespace bulk_file;

namespace {

class DeviceTasks : public testing::TestWithParam<Database> {
protected:
    // Groups 81 and 82 share the type 600, while 83 has 601. A task is kept per device, period and
    // type, so it serves both groups of type 600.
    DeviceTasks() {
        installation.run(R"(
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES
                (81, 600, 'lines'), (82, 600, 'errors'), (83, 601, 'ports'))");
    }
    // Without this, the application manager of one case would live on into the next one.
    ~DeviceTasks() override { ZarvoAppMgr::Destroy(); }
    // Another process number makes a collection that must not be counted as one of the bulk
    // collector.
    void addCollection(int group, int period, const std::string& resource, int process = kBulkCollectorProcess) const {
        installation.run(
            "INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, "
            "MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) "
            "VALUES ('" +
            resource + "', " + std::to_string(group) + ", " + std::to_string(period) +
            ", 0, 12, 1, 1, 1, '2020-01-01 00:00:00', '2030-01-01 00:00:00', " + std::to_string(process) + ", 0)");
    }
    // A task of a known type has 0 as the last part of its key. With type -1 the group takes that
    // place, or two unknown types of the same period would share a key: task(2, 84, -1) gets {12,
    // 15, -1, 84} and the name D12_G15_I84.
    static StDeviceTask task(int row, int group, int resType, u32 period = 15) {
        return {.key = {12, period, resType, resType == -1 ? group : 0},
                .iDevTaskIndex = row,
                .iIndicatorGrpId = group,
                .strTaskName = "D12_G" + std::to_string(period) + "_I" + std::to_string(group),
                .strDevVersion = "V1"};
    }
    // Uses a new table object for each call, so a later load has to rely on the database.
    u32 store(const StDeviceTask& task) {
        std::vector<std::string> none;
        return BulkTaskTable("dlm").UpdtTaskInfoInDB(task, none);
    }

    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, DeviceTasks, bothDatabases, databaseName);

} // namespace

TEST_P(DeviceTasks, AreLoadedAfterARestart) {
    addCollection(81, 15, "a");
    addCollection(82, 15, "a");
    addCollection(82, 15, "b");
    addCollection(82, 30, "c");
    addCollection(83, 15, "d");
    addCollection(82, 15, "polled", 3011);
    // Groups 84 and 85 have no entry among the indicator groups, hence the type -1.
    for (const StDeviceTask& stored : {task(1, 81, 600), task(2, 84, -1), task(3, 85, -1)})
        EXPECT_EQ(store(stored), rc::Ok);
    // The key equals that of the first task, so row 4 takes the place of row 1 and three tasks
    // remain.
    EXPECT_EQ(store(task(4, 81, 600)), rc::Ok) << "created again in another row";
    // Without escaping, the second name would match every row. The status 1 of the first task
    // below shows that it was left alone.
    EXPECT_EQ(BulkTaskTable("dlm").updateTaskMonitoringStatus({"D12_G15_I84", "x' OR '1'='1"}, false), rc::Ok);
    // A task of another adapter in the same table, which is neither loaded nor deleted here.
    installation.run("INSERT INTO PMS_BULK_DEV_TASK (ADAPTER, NE_ID, TASK_INDEX, DEVICE_TASK_INDEX, INDI_GRP, "
                     "GRANULARITY) VALUES ('kz', 13, 'D13_G15_I81', 1, 81, 15)");

    CDevInfoMgmt tasks(std::make_unique<BulkTaskTable>("dlm"));
    ASSERT_EQ(tasks.init(), rc::Ok);
    EXPECT_EQ(tasks.getAllTaskInfo().size(), 3u);
    const TaskPtr lines = tasks.find({12, 15, 600});
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->iDevTaskIndex, 4);
    EXPECT_EQ(lines->strDevVersion, "V1");
    EXPECT_EQ(lines->iTaskStatus, 1);
    ASSERT_TRUE(tasks.find({12, 15, -1, 84}) && tasks.find({12, 15, -1, 85})) << "unknown types are kept apart";
    EXPECT_EQ(tasks.find({12, 15, -1, 84})->iTaskStatus, 0);

    // Group 82 counts although no task was stored for it, since it shares the type 600.
    EXPECT_EQ(tasks.users().groups(12, lines->strTaskName), (std::set<u32>{81, 82}));
    // Resource a is also collected by group 81, and polled belongs to process 3011, which leaves
    // b.
    EXPECT_EQ(tasks.users().usedOnlyBy({82, 15}, 12, lines->strTaskName, {"a", "b", "polled"}),
              std::vector<std::string>{"b"});

    EXPECT_EQ(tasks.table().deleteTaskInfo(*lines), rc::Ok);
    // Three own tasks and the one of the other adapter, less the deleted one.
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "3");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_RES_INFO"), "2");
}

// A row on the device holds one task. Storing the task of type 601 in row 1 removes that of type
// 600 from the database, and the collections that relied on it are reported to the server as lost.
TEST_P(DeviceTasks, AreReplacedByTheTaskInTheirRow) {
    StandIns server({{3010, cmd::CMD_FWD_DELETE_COLLECTIONS_TO_PMSDM}});
    addCollection(81, 15, "a");
    addCollection(82, 15, "b");
    addCollection(83, 15, "c");
    EXPECT_EQ(store(task(1, 81, 600)), rc::Ok);
    EXPECT_EQ(store(task(1, 83, 601)), rc::Ok);
    EXPECT_EQ(installation.value("SELECT TASK_INDEX FROM PMS_BULK_DEV_TASK"), "D12_G15_I83");
    EXPECT_EQ(installation.value("SELECT RES_TYPE_ID FROM PMS_BULK_RES_INFO"), "601");

    // Resources a and b belong to groups 81 and 82 of the replaced type. Resource c, of group 83,
    // is served by the new task.
    qPMSServerCollectorBase::QAsnCollectionList lost;
    ASSERT_TRUE(AsnDecode(lost, server.take(cmd::CMD_FWD_DELETE_COLLECTIONS_TO_PMSDM).body));
    ASSERT_EQ(lost.size(), 2u) << "the other groups had the same row";
    EXPECT_EQ(lost.begin()->resID.strFDN.text(), "a");
    EXPECT_EQ(lost.begin()->extAttrList->begin()->paramValue.text(), "12");
}

// Renaming the table makes its statements fail. A failed init must leave the object in a state in
// which a second init succeeds and finds the task that was stored before.
TEST_P(DeviceTasks, AreLoadedAfterAnOutage) {
    CDevInfoMgmt tasks(std::make_unique<BulkTaskTable>("dlm"));
    EXPECT_EQ(store(task(1, 81, 600)), rc::Ok);
    installation.run("ALTER TABLE PMS_BULK_DEV_TASK RENAME TO AWAY");
    EXPECT_EQ(tasks.init(), rc::QueryFailed);
    EXPECT_NE(store(task(2, 83, 601)), rc::Ok);
    EXPECT_NE(tasks.table().deleteTaskInfo(task(1, 81, 600)), rc::Ok);
    installation.run("ALTER TABLE AWAY RENAME TO PMS_BULK_DEV_TASK");
    EXPECT_EQ(tasks.init(), rc::Ok);
    EXPECT_TRUE(tasks.find({12, 15, 600}));
}

TEST(DeviceTaskMap, HasOneTaskInARow) {
    CDevInfoMgmt tasks(std::make_unique<BulkTaskTable>("dlm"));
    // The type doubles as the name, so a row shows which task holds it.
    const auto put = [&](u32 devId, int type, int row) {
        tasks.UpdtTaskInfo(std::make_shared<StDeviceTask>(
            StDeviceTask{.key = {devId, 15, type}, .iDevTaskIndex = row, .strTaskName = std::to_string(type)}));
    };
    put(12, 1, 1);
    put(12, 2, 2);
    put(13, 1, 1);
    // Takes row 1 from type 1, which can still be found by its key but has row 0 from then on.
    put(12, 3, 1);
    // Moves type 2 from row 2 to row 5. Row 2 must not linger, so only rows 1 and 5 are left.
    put(12, 2, 5);
    tasks.updateCurrDirInTaskIndexMap(12, 5, "17");
    std::map<int, taskInfo> rows;
    tasks.getTsakIndexMap(12, rows);
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[1].strTaskName, "3");
    EXPECT_EQ(rows[5].strCurDir, "17");
    EXPECT_EQ(tasks.find({12, 15, 1})->iDevTaskIndex, 0) << "lost to the third";
    tasks.remove({12, 15, 2});
    EXPECT_FALSE(tasks.find({12, 15, 2}));
}
