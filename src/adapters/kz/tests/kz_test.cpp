// Tasks on a KZ device, with the real database.
#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/mib_tables.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_file/upload_request.h"
#include "adapters/kz/data_collection.h"
#include "adapters/kz/statistics_file.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "files/testing/file_server.h"
#include "pm_common/capabilities.h"
#include "pm_common/tests/fixed_clock.h"
#include "snmp/testing/agent.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gtest/gtest.h>

using namespace bulk_file;

namespace {

// Gives each test its own installation, task list and adapter. The order of the members matters:
// the database must exist before `tasks` uses it, and `tasks` before the adapter that refers to
// it. They are destroyed in the opposite order.
class Kz : public testing::Test {
protected:
    Kz() {
        // Assigns the plug-in to device type 100, sets 77 as the interface index for it, and adds
        // a group 8 with the resource type of group 7, so that tests can put two groups on one
        // device.
        installation.run(R"(
            INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_adapter_kz');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, TASK_TYPE, IF_INDEX) VALUES (100, 4, '77');
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME)
                SELECT 8, PMS_RES_TYPE_ID, 'errors' FROM TDT_INDICATOR_GROUP WHERE INDICATOR_GRP_ID = 7)");
        setCollectorType(EnCollectorType::Bulk);
        EXPECT_EQ(tasks.init(), rc::Ok);
    }
    // Runs before the members are destroyed, so the factory is finalised while the database still
    // exists.
    ~Kz() override { CAdapterFactory::finalise(); }
    // Makes a 15-minute task on device 12 with one collection and one indicator. Tasks that differ
    // only in their group can share a row on the device.
    static CollectTaskPtr task(u32 group, const std::string& variable) {
        _stPMCollectionInfo record;
        record.oPMRes.strResID = record.oCollectionIndex.strResID = "NE=12,PORT=1";
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = 12;
        record.oCollectionIndex.ulIndiGroupID = group;
        record.oCollectionIndex.ulGranularity = 15;
        StructIndicatorInfo indicator;
        indicator.perfVarList = {variable};
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->ulGranularity = 15;
        task->ulIndiGroupID = group;
        task->lstCollection = {std::make_shared<const _stPMCollectionInfo>(record)};
        task->vecIndicator = {std::make_shared<const StructIndicatorInfo>(indicator)};
        return task;
    }
    static std::string onDevice(const MibObject& column, const std::string& row) {
        return ManagedDevice::at(column, row);
    }

    TestInstallation installation;
    kz::CKZDevInfoMgmt tasks{std::make_unique<kz::CKZDBInterface>("kz")};
    kz::CKZDeviceNormalTaskAdapter adapter{kz::kFamily, tasks};
    CollectionErrorSet errors;
};

} // namespace

// A release decides how many columns are written: 9 for V1E523 and V1E524, 8 for V1E521, and 6 for
// plain V1, which is also the only one here with mode 2.
TEST(KzFamily, WritesTheColumnsOfARelease) {
    for (const auto& [version, columns, mode] :
         {std::tuple{"V1E523", 9u, 1}, {"V1E524", 9u, 1}, {"V1E521", 8u, 1}, {"V1", 6u, 2}}) {
        StDeviceInfo device;
        device.strDevDetailVersion = version;
        StTaskRow row;
        kz::kFamily.fillRow(row, {}, device, {});
        EXPECT_EQ(row.mode, mode) << version;
        EXPECT_EQ(kz::kFamily.rowColumns(device).size(), columns) << version;
    }
    // The codes don't rise with the period: 15 and 60 minutes share code 1, while 30 has code 2.
    // They can't be compared or converted back to minutes.
    for (const auto& [minutes, code] : {std::pair{15, 1}, {30, 2}, {60, 1}, {360, 4}, {1440, 5}})
        EXPECT_EQ(kz::getBulkPollingPeriod(minutes), code) << minutes;
}

// The table is full because a crash has left an unknown row.
TEST_F(Kz, IsAPlugInThatClearsTheTable) {
    // The table has room for one row, which the first task takes.
    const ManagedDevice device(installation, "--rows 1");
    ASSERT_EQ(adapter.handleAddMOsRequest({task(7, "5")}, errors), rc::Ok);
    // Only the database forgets the task. Its row stays on the device, where nobody knows it any
    // more.
    installation.run("DELETE FROM PMS_BULK_DEV_TASK");
    // Looks the plug-in up by the device type that the fixture has registered.
    CDeviceAdaptorInterface* const plugIn = findAdapter({100});
    ASSERT_TRUE(plugIn);
    // This can only succeed if the unknown row is removed first. The new task then gets the same
    // index 1.
    ASSERT_EQ(plugIn->ApplyConfigOnDevice({task(8, "6")}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, "1"), "D12_G15_I8");
    EXPECT_EQ(plugIn->DeleteConfigOnDevice({task(8, "6")}, errors), rc::Ok);
}

// If a device has lost its rows in an upgrade, they are created again as the new release needs them.
TEST_F(Kz, FollowsTheRelease) {
    const ManagedDevice device(installation);
    // A copy, which gets a second collection on another port with subtype 2. If the release knows
    // types, the two need separate rows.
    auto both = std::make_shared<stCollectionTask>(*task(7, "5"));
    auto other = std::make_shared<_stPMCollectionInfo>(*both->lstCollection.front());
    other->oPMRes.nSubType = 2;
    other->oPMRes.strResID = other->oCollectionIndex.strResID = "NE=12,PORT=2";
    both->lstCollection.push_back(other);
    ASSERT_EQ(adapter.handleAddMOsRequest({both}, errors), rc::Ok);
    // The first release gives the second row its subtype. With plain V1 there must be no subtype
    // in row 2.
    for (const auto& [version, secondType] : {std::pair{"V2E523", "2"}, {"V1", ""}}) {
        std::list<u32> changed;
        CDeviceInfoMgr::getInstance()->modifyDeviceInfoByDevIdAndDevTypeId(12, 100, version, changed);
        int status = 0;
        PPSnmp session(status);
        // Deletes the rows directly on the device, without the adapter. The stored tasks remain,
        // which is what a device looks like after it has lost its rows.
        for (const TaskPtr& row : tasks.tasksOf(12))
            TaskMibTable(kz::kFamily, session, ManagedDevice::record()).deleteTaskInfoOnDevice(row->iDevTaskIndex);
        // findLostTasks() must notice the missing rows; if it returned nothing, row 1 would still
        // be empty below.
        ASSERT_EQ(adapter.handleAddMOsRequest(adapter.findLostTasks({both}), errors), rc::Ok);
        EXPECT_NE(onDevice(zxBulkFileTaskName, "1"), "") << version;
        EXPECT_EQ(onDevice(zxBulkFileResSubType, "2"), secondType) << version;
    }
    // The rows have been created again under other releases, but the original task must still be
    // enough to remove them.
    EXPECT_EQ(adapter.handleDelMOsRequest({both}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, "1"), "");
}

TEST_F(Kz, ReportsRefusedIndicators) {
    // The device accepts the task's row but refuses its indicators, so the failure comes when the
    // task is already half created. It must then be taken back on the device and in the database.
    const ManagedDevice device(installation, "--refuse " + std::string(zxBulkFileIndicatorRowStatus));
    EXPECT_EQ(adapter.handleAddMOsRequest({task(7, "5")}, errors), rc::Failed);
    EXPECT_EQ(errors.size(), 1u);
    EXPECT_EQ(onDevice(zxBulkFileTaskName, "1"), "") << "not left on the device";
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "0");
}

// The device has created its rows, but the answers were lost, and it refuses the repeated requests.
TEST_F(Kz, KeepsATaskWhoseAnswersWereLost) {
    // A plain agent that only stores values, because the device must answer differently from what
    // it does.
    SnmpAgent device;
    ManagedDevice::manage(installation, device.port());
    // The values that are read before a row is created: the table is empty, and the next free
    // index is 1.
    device.put(Vb(Oid(zxBulkFileTableTaskCount.oid), std::int32_t(0)));
    device.put(Vb(Oid(zxBulkFileTableNextIndex.oid), std::int32_t(1)));
    // Stores every value and still answers with an error. The adapter can only learn that the row
    // exists by reading it back.
    device.onSet = [&](const Pdu& request) {
        for (const Vb& binding : request) device.put(binding);
        // The SNMP error status inconsistentValue.
        constexpr int inconsistentValue = 12;
        return inconsistentValue;
    };
    EXPECT_EQ(adapter.handleAddMOsRequest({task(7, "5")}, errors), rc::Ok);
    // The row must also have been remembered as usable, or the second group couldn't join it.
    EXPECT_EQ(adapter.handleAddMOsRequest({task(8, "6")}, errors), rc::Ok) << "joins it";
}

// KZ devices always use FTP, and only upload for active collections.
TEST_F(Kz, UploadsTheFilesOfMissedHours) {
    // Turns on the mending of missed files, which the rest of this test depends on.
    installation.run(
        "INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED', '1')");
    const auto uploads = installation.root / "ftp/bulk_statistics";
    std::filesystem::create_directories(uploads);
    const FileServer ftp("ftp", installation.root / "ftpd", installation.root / "ftp");
    // The device gets the port of the FTP server, because it uploads to a port that is free on
    // this machine and not to the standard one.
    const ManagedDevice device(installation,
                               "--period 1 --user op authpass1 --ports " + std::to_string(ftp.port) + ",1");
    // Switches the device's SNMP access to version 3 with the user that the device was started
    // with. The database holds the passwords encrypted.
    std::string password;
    ZARVOAESCipher::encryptEx("authpass1", password);
    installation.run("UPDATE INV_SNMP_PARA SET VERSION = 3, USER_NAME = 'op', AUTH_PROTOCOL = 3, PRIV_PROTOCOL = 4, "
                     "AUTH_PWD = '" +
                     password + "', PRIV_PWD = '" + password + "'");
    ASSERT_EQ(adapter.handleAddMOsRequest({task(7, "5")}, errors), rc::Ok);
    // Waits until the device has written for several periods, because files of four different
    // hours are requested below.
    eventually([&] { return std::atoi(onDevice(zxBulkFileCurrentDir, "1").c_str()) >= 5; });

    // Static, because the callback below captures nothing and couldn't reach a local variable.
    static std::string emptyFiles;
    // A copy, so that the callback can be replaced without changing the family that the adapter
    // uses.
    Family family = kz::kFamily;
    family.emptyFiles = [](u32, refl::CDateTime end) { emptyFiles += end.AsString("%H "); };
    const refl::CDateTime now(2026, 5, 9, 14, 25);
    // A copy of the stored task whose last time is 10:25, four hours before `now`. The hours that
    // end at 11:00, 12:00, 13:00 and 14:00 have passed since then.
    auto late = std::make_shared<StDeviceTask>(*tasks.getAllTaskInfo().front());
    late->dtTaskTime = now - std::chrono::hours(4);
    _StxFtpConfigInfo server{.strServerIP = ftp.host, .strUserName = ftp.user};
    ZARVOAESCipher::encryptEx(ftp.password, server.strPassword);
    // Replaces the collection by one with this status and requests the missed files. The list is
    // cleared first, so each call is checked on its own.
    const auto mend = [&](int status) {
        emptyFiles.clear();
        installation.run(
            "DELETE FROM PMS_COLLECTION; INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, "
            "COLLECTION_TYPE, NE_ID, MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, "
            "PROC_HANDLE) VALUES ('/NE=12,TYPE=100', 7, 15, 0, 12, 1, 1, " +
            std::to_string(status) + ", '2020-01-01 00:00:00', '2030-01-01 00:00:00', 3012, 0)");
        const FixedClock clock(now + std::chrono::hours(1)); // it is this device's turn after the next hour has begun
        sendFileMendingReqToDev(family, tasks, {late}, server, now);
        // Newest first, and whatever the status is. 14:00 isn't among them, although its file is
        // uploaded below.
        EXPECT_EQ(emptyFiles, "13 12 11 ");
    };
    // With this status the collection isn't active: empty files are still reported, but no upload
    // row may appear on the device.
    mend(2);
    EXPECT_EQ(onDevice(zxFtpClientRowStatus, "1"), "");
    mend(1);
    const auto arrived = [&](const char* name) { return std::filesystem::exists(uploads / name); };
    // Waits for the oldest file and then checks the others without waiting, which relies on
    // uploads going from the newest to the oldest.
    eventually([&] { return arrived("D12_G15_I7_091100"); });
    for (const char* name : {"D12_G15_I7_091400", "D12_G15_I7_091300", "D12_G15_I7_091200", "D12_G15_I7_091100"})
        EXPECT_TRUE(arrived(name)) << name;

    // Another task has replaced the one with missing files.
    ASSERT_EQ(adapter.handleDelMOsRequest({task(7, "5")}, errors), rc::Ok);
    ASSERT_EQ(adapter.handleAddMOsRequest({task(8, "6")}, errors), rc::Ok);
    eventually([&] { return std::atoi(onDevice(zxBulkFileCurrentDir, "1").c_str()) >= 2; });
    mend(1);
    // The name comes from the row that is on the device now, not from `late`.
    eventually([&] { return arrived("D12_G15_I8_091400"); });
    EXPECT_TRUE(arrived("D12_G15_I8_091400"));

    // Files that the PM server is missing.
    const refl::CDateTime anHourAgo = refl::CDateTime::Now() - std::chrono::hours(1);
    // The second entry belongs to device 13, for which no task is due here.
    installation.run("INSERT INTO PMS_FILE_MEND VALUES (12, 15, 7, 1, 'f', '" +
                     anHourAgo.AsString("%Y-%m-%d %H:%M:%S", true) + "'), (13, 15, 7, 1, 'f', '2026-05-09 00:00:00')");
    // A copy with the server's address and login, which the due task has to bring along.
    auto due = std::make_shared<stCollectionTask>(*task(7, "5"));
    due->oXFtpConfig = server;
    kz::CKZAsyncRequestProcessor processor;
    kz::CKZDataCollection::processReqToDiffQueue({due}, processor, tasks);
    // The entry and the due task are for group 7, but the file has the name of the current row,
    // with the hour rounded down: 13:20 on the 9th gives D12_G15_I8_091300.
    const std::string missed = "D12_G15_I8_" + anHourAgo.AsString("%d%H00");
    eventually([&] { return arrived(missed.c_str()); });
    EXPECT_TRUE(arrived(missed.c_str())) << missed;
}

TEST_F(Kz, StoresWhichFilesTheServerIsMissing) {
    // Twelve files, from f0 at 00:00 to f11 at 11:00. The hour gets a leading zero to be a valid
    // time.
    for (int hour = 0; hour < 12; ++hour)
        installation.run("INSERT INTO PMS_FILE_MEND VALUES (12, 15, 7, 1, 'f" + std::to_string(hour) +
                         "', '2026-05-09 " + (hour < 10 ? "0" : "") + std::to_string(hour) + ":00:00')");
    // This read also deletes: the newest 9 of the 12 are returned and kept, and f0 to f2 are
    // removed from the table.
    const std::vector<kz::stKZColReqKey> files = kz::CKZDBInterface::getPendingFileInfo();
    ASSERT_EQ(files.size(), 9u);
    // The newest comes first.
    EXPECT_EQ(files.front().strDestFileName, "f11");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_FILE_MEND"), "9") << "older ones are discarded";
    EXPECT_TRUE(kz::CKZDBInterface::isFileInfoPresentInDB(files.front()));
    EXPECT_EQ(kz::CKZDBInterface::deleteFileInfoFromDB({files.front()}), rc::Ok);
    EXPECT_FALSE(kz::CKZDBInterface::isFileInfoPresentInDB(files.front()));
    // Sets the same time for all 8 files that are left of device 12, so only one distinct time
    // remains.
    EXPECT_EQ(kz::CKZDBInterface::updateFileCollectionTime(12, refl::CDateTime(2026, 5, 9)), rc::Ok);
    EXPECT_EQ(installation.value("SELECT COUNT(DISTINCT COLLECTION_TIME) FROM PMS_FILE_MEND"), "1");
    // The key is that of device 12 with 15 minutes, and the group is that of the files. Deleting
    // the task must take its files along.
    EXPECT_EQ(tasks.table().deleteTaskInfo({.key = {12, 15, 100}, .iIndicatorGrpId = 7}), rc::Ok);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_FILE_MEND"), "0") << "they are deleted with their task";
}

TEST_F(Kz, HaveNoUploadRow255) {
    SnmpAgent device;
    ManagedDevice::manage(installation, device.port());
    int status = 0, index = 0;
    PPSnmp session(status);
    FtpMibTable uploads(kz::kFamily, session, ManagedDevice::record());
    // 254 is the last index that can be used. 255 and a negative answer both mean that the table
    // is full, and must not be taken for an index.
    for (const auto& [next, code] : {std::pair{254, rc::Ok}, {255, rc::DeviceTableFull}, {-1, rc::DeviceTableFull}}) {
        // Replaces the answer of the previous round, so one agent serves all three cases.
        device.put(Vb(Oid(std::string(zxFtpClientNextIndex)), std::int32_t(next)));
        EXPECT_EQ(uploads.getFTPClientNextIndex(index), code) << next;
    }
}
