// Tasks on a DLM device, with the real database.
#include "adapters/bulk_file/upload_request.h"
#include "bulk_engine/tasks/CNEUpgradeProcessor.h"
#include "dlm_fixture.h"
#include "files/ftp_accounts.h"
#include "files/testing/file_server.h"
#include "pm_common/clock.h"
#include "pm_common/settings.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

using namespace bulk_file;

// Among these periods 30 minutes has a code of its own, 360 and 1440 share one, and zero or
// negative values get the same code as 15 minutes.
TEST(DlmFamily, ConvertsPeriods) {
    for (const auto& [minutes, code] : {std::pair{15, 1}, {30, 2}, {60, 1}, {360, 5}, {1440, 5}, {0, 1}, {-30, 1}})
        EXPECT_EQ(dlm::CDLMAdapterCommonFunctions::getPeriodType(minutes), code) << minutes;
    const auto start = [](int minutes, int hour, int minute) {
        return dlm::CDLMAdapterCommonFunctions::getBulkFileCollectStartTime(minutes,
                                                                            refl::CDateTime(2026, 5, 4, hour, minute));
    };
    // A quarter-hour task starts at 00:00 whatever the time. A six-hour task starts at the next
    // multiple of six hours, and a time exactly on such a boundary counts as past it: 12:00 gives
    // 18:00. For a whole day the next boundary is midnight.
    EXPECT_EQ(start(15, 7, 40), "00:00");
    EXPECT_EQ(start(360, 5, 59), "06:00");
    EXPECT_EQ(start(360, 12, 0), "18:00");
    EXPECT_EQ(start(1440, 23, 15), "00:00");
}

TEST(DlmFamily, NamesTheFilesOfAnHour) {
    const refl::CDateTime hour(2026, 5, 17, 13);
    // The task is in row 3, and its current directory is the number passed in. The row's number
    // ends each file's number, so 533 is directory 53 of row 3.
    const auto files = [&](u32 period, std::int64_t current, int hoursAgo) {
        const StTaskDirectory task{3, "", period, current};
        return dlm::kFamily.upload(1234, {&task, 1}, hour, hoursAgo).clientFile;
    };
    // An hour has four quarter-hour directories. One hour back from 57 is 57 - 4 = 53, and the
    // hour's files run down from there to 50.
    EXPECT_EQ(files(15, 57, 1), "version2|533,523,513,503");
    // Here the count starts at 6 - 4 = 2. Directories below 1 don't exist, so two files are left
    // instead of four.
    EXPECT_EQ(files(15, 6, 1), "version2|23,13");
    // With the long periods the directory goes back by one for each hour asked: 57 - 2 = 55.
    EXPECT_EQ(files(360, 57, 2), "version2|553");
    // A 30-minute task has no files to ask for, and neither has a quarter-hour task whose count
    // would start at 2 - 4 = -2.
    EXPECT_EQ(files(30, 57, 1), "");
    EXPECT_EQ(files(15, 2, 1), "");
    // Several tasks share one request. Row 3 goes from directory 57 to 56 and row 4 from 9 to 8,
    // which gives 563 and 84. The part 171300 is the day 17 and the time 13:00.
    const std::vector<StTaskDirectory> both{{3, "", 360, 57}, {4, "", 1440, 9}};
    EXPECT_EQ(dlm::kFamily.upload(1234, both, hour, 1).destFile, "version2|bulk_statistics|1234|171300|563,84");

    // The pairs are the hours since the last collection and the hours to ask for. A gap of three
    // hours gives two and a gap of four gives three, which is also the limit, however long the
    // outage was. A time in the future gives none.
    const refl::CDateTime now(2026, 5, 17, 14, 5);
    for (const auto& [hours, asked] : {std::pair{0, 0}, {1, 1}, {2, 1}, {3, 2}, {4, 3}, {5000, 3}, {-1, 0}})
        EXPECT_EQ(hoursToMend(now - std::chrono::hours(hours), now), asked) << hours;
}

// Follows one row through its life: created for group 7, extended for group 8, suspended, resumed
// and removed with its last collection.
TEST_F(Dlm, GroupsShareARow) {
    const ManagedDevice device(installation);
    const CollectionPtr octets = collection(7, "1"), errorsOf1 = collection(8, "1"), errorsOf2 = collection(8, "2");
    enter({octets});
    ASSERT_EQ(adapter->handleAddMOsRequest({task(7, {octets})}, errors), rc::Ok);
    // The name consists of the device, the period and the group that created the row.
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "D12_G15_I7");
    // Indicator 1001 has the number 0 and 1002 the number 9, so bit 0 of the first byte and bit 1
    // of the second are set.
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x80\x40");
    EXPECT_EQ(onDevice(zxBulkFileTaskMode, 1), "2");
    EXPECT_EQ(onDevice(zxBulkFileTaskStatus, 1), "2") << "running";

    const LogCapture log;
    ASSERT_EQ(adapter->handleAddMOsRequest({task(8, {errorsOf1, errorsOf2})}, errors), rc::Ok);
    EXPECT_TRUE(log.has("Info not found for ME \"1004\"")) << "it has no column in the northbound file";
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "D12_G15_I7") << "it keeps its name";
    // Indicator 1003 has the number 3 and adds 10 hex to the first byte. The number 5 of 1004
    // would have made it 94 hex, but without a column this indicator is not measured.
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x90\x40");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "1");

    // One group is suspended, the other continues.
    const auto status = [&] { return installation.value("SELECT TASK_STATUS FROM PMS_BULK_DEV_TASK"); };
    // The first argument is false to suspend and true to resume. The row serves both groups, so
    // its status becomes 0 only when the second group is suspended as well.
    EXPECT_EQ(adapter->handleSuspend_ResumeRqst(false, {task(8, {errorsOf1, errorsOf2})}, errors), rc::Ok);
    EXPECT_EQ(status(), "1");
    EXPECT_EQ(adapter->handleSuspend_ResumeRqst(false, {task(7, {octets})}, errors), rc::Ok);
    // Modification creates the row again, which must not resume a suspended task.
    EXPECT_EQ(adapter->handleModifyRequest(task(7, {octets})), rc::Ok);
    EXPECT_EQ(status(), "0") << "even after its row was created again";
    EXPECT_EQ(adapter->handleSuspend_ResumeRqst(true, {task(7, {octets})}, errors), rc::Ok);
    EXPECT_EQ(status(), "1");
    enter({errorsOf1, errorsOf2});
    EXPECT_EQ(adapter->handleSuspend_ResumeRqst(false, {task(7, {octets}), task(8, {errorsOf1, errorsOf2})}, errors),
              rc::Ok);
    EXPECT_EQ(status(), "0") << "both at once";
    // This collection joins a suspended row, and the row runs again because one of its collections
    // now needs it.
    EXPECT_EQ(adapter->handleAddMOsRequest({task(7, {collection(7, "2")})}, errors), rc::Ok);
    EXPECT_EQ(status(), "1") << "a new one is not suspended";
    // A separate but equal object is enough to delete the collection. If it were not recognised,
    // the row would survive the deletions below.
    EXPECT_EQ(adapter->handleDelMOsRequest({task(7, {collection(7, "2")})}, errors), rc::Ok);

    // Group 7 has no collections after this, but the row remains for port 2 of group 8 and keeps
    // the name that it got from group 7.
    EXPECT_EQ(adapter->handleDelMOsRequest({task(7, {octets}), task(8, {errorsOf1})}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "D12_G15_I7") << "one collection is left";
    // With the last collection both the row and its record disappear.
    EXPECT_EQ(adapter->handleDelMOsRequest({task(8, {errorsOf2})}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "0");
    EXPECT_TRUE(errors.empty());
}

// The process may end between the changes of device, table and collection. The same command then works again.
TEST_F(Dlm, WorksAgainAfterARestart) {
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, {collection(7, "1")});
    ASSERT_EQ(adapter->handleAddMOsRequest({octets}, errors), rc::Ok);
    // The new objects know the task only from its record, and the repeated command has to succeed
    // without a second row.
    restart();
    ASSERT_EQ(adapter->handleAddMOsRequest({octets}, errors), rc::Ok) << "it has a record";
    // Now the record is missing as well, so the row has to be recognised on the device.
    installation.run("DELETE FROM PMS_BULK_DEV_TASK");
    restart();
    ASSERT_EQ(adapter->handleAddMOsRequest({octets}, errors), rc::Ok) << "only the device has it";
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "D12_G15_I7");
    // One task with index 1 shows that the existing row was adopted, not duplicated.
    EXPECT_EQ(tasks->getAllTaskInfo().size(), 1u);
    EXPECT_EQ(installation.value("SELECT DEVICE_TASK_INDEX FROM PMS_BULK_DEV_TASK"), "1");
}

// A device can lose a row when it is created again for an additional group. The next command creates it for all groups.
TEST_F(Dlm, RestoresARowForAllGroups) {
    // Only the collection of group 7 is entered beforehand, as group 8 is the additional one.
    const CollectionPtr octets = collection(7, "1");
    const CollectTaskPtr both = task(8, {collection(8, "1")});
    enter({octets});
    {
        const ManagedDevice device(installation);
        ASSERT_EQ(adapter->handleAddMOsRequest({task(7, {octets})}, errors), rc::Ok);
    }
    {
        // This device rejects the column with the indicators, so no row can be created. The error
        // set gets one entry for the one collection of the command.
        const ManagedDevice refusing(installation, "--refuse " + std::string(zxBulkFileCapItems));
        EXPECT_EQ(adapter->handleAddMOsRequest({both}, errors), rc::Failed);
        EXPECT_EQ(errors.size(), 1u);
    }
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->handleAddMOsRequest({both}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "D12_G15_I7");
    // The command named group 8 alone, yet the bits of 1001 and 1002 from group 7 are back next to
    // that of 1003.
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x90\x40");
    EXPECT_EQ(installation.value("SELECT DEVICE_TASK_INDEX FROM PMS_BULK_DEV_TASK"), "1");
}

// A device that has lost its rows uses the first one for another task. The PM server then deletes the task that had it
// before.
TEST_F(Dlm, ForgetsTasksWhoseRowWasReused) {
    // Group 9 writes the same type of file but belongs to another resource type, so its tasks
    // can't join the row of group 7.
    installation.run(
        "INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (9, 101, '');"
        "INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (9, 6)");
    const CollectTaskPtr both = task(7, {collection(7, "1"), collection(7, "2")}), one = task(7, {collection(7, "1")});
    {
        const ManagedDevice device(installation);
        ASSERT_EQ(adapter->handleAddMOsRequest({both}, errors), rc::Ok);
    }
    // The second device starts without the rows of the first, while the adapter still believes
    // that group 7 has row 1.
    const ManagedDevice device(installation);
    auto other = std::make_shared<_stPMCollectionInfo>(*collection(9, "1"));
    other->oPMRes.nMainType = 8;
    ASSERT_EQ(adapter->handleAddMOsRequest({task(9, {other})}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "D12_G15_I9");
    // The deletion succeeds without touching row 1, which now belongs to group 9. That the next
    // task gets row 2 confirms that row 1 is still taken.
    EXPECT_EQ(adapter->handleDelMOsRequest({both}, errors), rc::Ok);

    ASSERT_EQ(adapter->handleAddMOsRequest({one}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 2), "D12_G15_I7");
    EXPECT_EQ(adapter->handleDelMOsRequest({one}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 2), "");
}

TEST_F(Dlm, ReportsEachCollectionThatFailed) {
    const CollectTaskPtr two = task(7, {collection(7, "1"), collection(7, "2")});
    // Clears the errors of the previous case, runs the command, and checks that no record is left.
    // The result is the number of collections reported, which is two although they form a single
    // task.
    const auto failures = [&](const CollectTaskSet& wanted, u32 expected) {
        errors.clear();
        EXPECT_EQ(adapter->handleAddMOsRequest(wanted, errors), expected);
        EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "0");
        return errors.size();
    };
    {
        const ManagedDevice refusing(installation, "--refuse " + std::string(zxBulkFileCapItems));
        EXPECT_EQ(failures({two}, rc::Failed), 2u);
    }
    {
        // A device without room for rows has its own error code, so that an operator can tell it
        // from a refusal.
        const ManagedDevice full(installation, "--rows 0");
        EXPECT_EQ(failures({two}, rc::Failed), 2u);
        EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceTableFull);
    }
    const ManagedDevice device(installation);
    // Here the device accepts the row and the database then fails, so the adapter has to take the
    // row back.
    installation.run("ALTER TABLE PMS_BULK_DEV_TASK RENAME COLUMN DEV_VERSION TO AWAY");
    EXPECT_EQ(failures({two}, rc::Failed), 2u);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "") << "not left on the device";
    installation.run("ALTER TABLE PMS_BULK_DEV_TASK RENAME COLUMN AWAY TO DEV_VERSION");

    // The copy differs only in a device that is not in the inventory. One task succeeds and the
    // other fails, and the two errors are those of the unknown device's collections.
    auto unknown = std::make_shared<stCollectionTask>(*two);
    unknown->ulDevID = 77;
    errors.clear();
    EXPECT_EQ(adapter->handleAddMOsRequest({two, unknown}, errors), rc::PartlyFailed);
    EXPECT_EQ(errors.size(), 2u);
}

TEST_F(Dlm, FindsItsTasksDuringAnOutage) {
    installation.run("ALTER TABLE TDT_INDICATOR_GROUP RENAME TO AWAY");
    // The group's table can't be read, but the key must be the same as usual; with a different one
    // the adapter would not find the task it already has.
    EXPECT_EQ(adapter->keyOf(*task(7, {collection(7, "1")})), (stDevInfoKey{12, 15, 100, 0, {6, 1}}));
}

// The row measures the indicators of all templates, including those for the remote PM system.
TEST_F(Dlm, MeasuresTheIndicatorsOfAllTemplates) {
    // Indicator 1002 moves to template 2, which leaves template 1 with 1001 in group 7 and 1003 in
    // group 8.
    installation.run(R"(
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES (2, 100, 0, 'sent');
        UPDATE PMS_TEMPLATE_INDICATOR SET MONITOR_TMPL_ID = 2 WHERE INDICATOR_ID = 1002;
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
            VALUES (1, 100, 8, 1003);
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
            VALUES (100, 1003, 2, 8, '3@'))");
    const ManagedDevice device(installation);
    auto other = std::make_shared<_stPMCollectionInfo>(*collection(7, "2"));
    other->uTmplID = 2;
    // CCollectTaskInfo builds the tasks here instead of the fixture, because it takes the
    // indicators from the templates. The collection has to be entered before that.
    const auto apply = [&](const CollectionPtr& wanted) {
        CollectTaskSet made;
        enter({wanted});
        CCollectTaskInfo::getInstance()->getCollectTask({wanted}, made);
        EXPECT_EQ(adapter->handleAddMOsRequest(made, errors), rc::Ok);
        return onDevice(zxBulkFileCapItems, 1);
    };
    // Template 1 contributes bit 0. The second collection uses template 2 and adds bit 9, in the
    // second byte.
    EXPECT_EQ(apply(collection(7, "1")), "\x80");
    EXPECT_EQ(apply(other), "\x80\x40");

    // The collection leaves the memory and is put into the table instead, so its template can now
    // be found only through the database.
    CCollectTaskInfo::getInstance()->removeCollections({other});
    installation.run(
        "INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, "
        "MAIN_TYPE, SUB_TYPE, MONITOR_TMPL_ID, "
        "SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) VALUES ('NE=12,PORT=2', 7, 15, "
        "0, 12, 6, 1, 2, 1, 11, '2020-01-01 00:00:00', '2030-01-01 00:00:00', 3012, 0)");
    // Adding group 8 creates the row again. Bit 9 must stay, although the collection that needs it
    // is no longer in memory.
    EXPECT_EQ(apply(collection(8, "1")), "\x90\x40");
}

// The new version doesn't have one of the indicators, so the device must no longer measure it. Another group has
// created the row.
TEST_F(Dlm, FollowsAnUpgradeOfTheDevice) {
    // The pattern ties indicator 1002 to versions that begin with V1: V1R7 matches and V2R1 does
    // not.
    installation.run(R"(
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
            VALUES (1, 100, 8, 1003);
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
            VALUES (100, 1003, 2, 8, '3@');
        UPDATE TDT_DEVICE_TYPE_INDICATOR SET OS_VERSION = 'V1.*' WHERE INDICATOR_ID = 1002)");
    // An optional lets the test exchange the device for one that behaves differently.
    std::optional<ManagedDevice> device(installation);
    // The registered function captures nothing, so it reaches the local object through a static
    // pointer.
    static AdapterInterface* interface = nullptr;
    AdapterInterface own(dlm::kFamily, *tasks, *adapter);
    interface = &own;
    CAdapterFactory::getInstance()->registerAdapterInterface({100}, [](ADAPTER_INTER_FACE_TYPE, void*) -> void* {
        // The result travels as void*, which loses the type. It has to be converted to the
        // interface first, because the receiver gets a valid pointer only by casting back to that
        // same type.
        return static_cast<CDeviceAdaptorInterface*>(interface);
    });
    const CollectionPtr octets = collection(7, "1"), others = collection(8, "1");
    enter({octets, others});
    // Group 8 comes first, so the row has its name while group 7 owns the indicator that will
    // disappear.
    ASSERT_EQ(adapter->handleAddMOsRequest({task(8, {others})}, errors), rc::Ok);
    ASSERT_EQ(adapter->handleAddMOsRequest({task(7, {octets})}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x90\x40");

    installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = 'V2R1'");
    // The cached device information still has the old version and has to go, or the change would
    // not be noticed.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    CCollectTaskInfo::getInstance()->addNewPerfIndiForExistingCollectTaskMemory(12);
    const auto version = [&] { return installation.value("SELECT DEV_VERSION FROM PMS_BULK_DEV_TASK"); };
    device.reset();
    // The first attempt is meant to fail, as this device rejects the new indicators.
    device.emplace(installation, "--refuse " + std::string(zxBulkFileCapItems));
    CNEUpgradeProcessor upgrades;
    // Asks whether the device is due for another attempt. The clock is 16 minutes ahead, just past
    // the waiting time, and only during this one question.
    const auto comesAgain = [&] { // a quarter of an hour later
        struct : CollectClock {
            std::chrono::steady_clock::time_point steady() const override {
                return std::chrono::steady_clock::now() + std::chrono::minutes(16);
            }
        } later;
        CollectClock::replace(&later);
        u32 devId = 0;
        const bool isDue = upgrades.getDueDevice(devId);
        CollectClock::replace(nullptr);
        return isDue && devId == 12;
    };
    upgrades.processDevice(12);
    // The stored version stays the old one after a failure, which keeps the difference visible for
    // the next attempt.
    EXPECT_EQ(version(), "V1R7");
    EXPECT_TRUE(comesAgain());
    device.reset();
    device.emplace(installation);
    upgrades.processDevice(12);
    EXPECT_FALSE(comesAgain());
    // Bit 9 is gone and with it the whole second byte, so the string gets shorter.
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x90");
    EXPECT_EQ(version(), "V2R1");

    // The comparison of all devices after a start comes before the notification has been handled.
    installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = 'V1R7'");
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    // Zero stands for all devices. Nobody has updated the indicators in memory for this change,
    // yet the row must get bit 9 back.
    upgrades.processDevice(0);
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x90\x40");
    EXPECT_EQ(version(), "V1R7");

    // The database doesn't have the indicators of this version yet. Once it has them, the task has to follow.
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET OS_VERSION = 'V1.*'");
    // Now no indicator matches the device's version. Storing V3R1 at this point would hide the
    // difference, and the task would not be adapted later.
    installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = 'V3R1'");
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    upgrades.processDevice(0);
    EXPECT_EQ(version(), "V1R7");
}

// It starts after an outage, and the device still has the files of the missed hours.
TEST_F(Dlm, IsAPlugIn) {
    // The folder has to exist before the server and the device use it, and later the test counts
    // the files in it.
    const auto uploads = installation.root / "ftp/bulk_statistics";
    std::filesystem::create_directories(uploads);
    const FileServer ftp("ftp", installation.root / "ftpd", installation.root / "ftp");
    EXPECT_EQ(FTPAccountIF::SetFTPAccountInfo("PM", {.defaultServerAddress = ftp.host,
                                                     .rootDirectory = installation.root / "ftp",
                                                     .ftpUserName = ftp.user,
                                                     .ftpPassword = ftp.password}),
              0);
    const ManagedDevice device(installation, "--period 1 --ports " + std::to_string(ftp.port) + ",1");
    auto sixHours = std::make_shared<stCollectionTask>(*task(7, {collection(7, "1")}));
    sixHours->ulGranularity = 360;
    ASSERT_EQ(adapter->handleAddMOsRequest({sixHours}, errors), rc::Ok);
    // The files of three earlier hours are wanted, and with a long period each hour goes back by
    // one directory. From directory 4 these are 3, 2 and 1, so the test waits until the device has
    // got that far.
    eventually([&] { return std::atoi(onDevice(zxBulkFileCurrentDir, 1).c_str()) >= 4; });

    // A last collection four hours ago makes hoursToMend() ask for three hours.
    installation.run("UPDATE PMS_BULK_DEV_TASK SET COLL_TIME = '" +
                     (refl::CDateTime::Now() - std::chrono::hours(4)).AsString("%Y-%m-%d %H:%M:%S", true) + "'");
    // Both settings must be in place before findAdapter() starts the plug-in, which then looks for
    // missed files without delay.
    for (const auto& [key, value] :
         {std::pair{"PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED", "1"}, {"PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS", "0"}})
        CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", key, value, "PUBLIC");
    CDeviceAdaptorInterface* const plugIn = findAdapter({100});
    ASSERT_TRUE(plugIn);
    // Both kinds of interface lead to the same object, so there is just one plug-in with one set
    // of tasks.
    EXPECT_EQ(findAdapter({100, ADAPTER_INTER_FACE_TYPE::Data}), plugIn);
    const auto arrived = [&] {
        return std::distance(std::filesystem::directory_iterator(uploads), std::filesystem::directory_iterator());
    };
    eventually([&] { return arrived() >= 3; });
    // Waiting ends at three or more files; this check also rules out a surplus.
    EXPECT_EQ(arrived(), 3);
    EXPECT_EQ(tree(installation.share / "nbinterface/PMS_TEMP/DSL").size(), 3u) << "and northbound files without rows";
    EXPECT_EQ(plugIn->DeleteConfigOnDevice({sixHours}, errors), rc::Ok);

    // Row 1 is free again after the deletion of the six-hour task, so the quarter-hour task gets
    // it.
    const CollectTaskPtr octets = task(7, {collection(7, "1")});
    ASSERT_EQ(plugIn->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    std::map<int, taskInfo> rows;
    plugIn->getTsakIndexMap(12, rows);
    EXPECT_EQ(rows[1].strTaskName, "D12_G15_I7");

    auto fewer = std::make_shared<stCollectionTask>(*octets);
    fewer->vecIndicator.pop_back();
    // A change of the period leaves the indicators alone, even though the task passed in has one
    // fewer. Only the removal in the next step clears bit 9.
    EXPECT_EQ(plugIn->ModifyConfigOnDevice(fewer, EnTaskChange::CustomPeriod, 5u), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x80\x40");
    EXPECT_EQ(plugIn->ModifyConfigOnDevice(fewer, EnTaskChange::RemoveIndicators, {}), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileCapItems, 1), "\x80");
    int status = 0;
    PPSnmp session(status);
    constexpr int mark = 77; // disappears if the row is created again
    // The mark is written past the adapter, directly into a column of the row.
    EXPECT_EQ(CDevTable(session, ManagedDevice::record()).updateStatus(zxBulkFileResSubType, 1, mark), rc::Ok);
    EXPECT_EQ(plugIn->ModifyConfigOnDevice(fewer, EnTaskChange::AddIndicators, {}), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileResSubType, 1), "77") << "it measures them already";

    const CollectTaskPtr both = task(8, {collection(8, "1")});
    ASSERT_EQ(plugIn->ApplyConfigOnDevice({both}, errors), rc::Ok);
    // The key consists of device, group and period. Both groups must be found although the row has
    // the name of group 7 alone.
    std::map<_StCollectTaskDetails, std::string> versions;
    EXPECT_EQ(plugIn->getDevTaskVersion({octets, both}, versions), rc::Ok);
    EXPECT_EQ((versions[{12, 7, 15}]), "V1R7");
    EXPECT_EQ((versions[{12, 8, 15}]), "V1R7") << "it uses the same row";
    // One command removes both groups, and the row they share goes with them.
    EXPECT_EQ(plugIn->DeleteConfigOnDevice({octets, both}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, 1), "");
}
