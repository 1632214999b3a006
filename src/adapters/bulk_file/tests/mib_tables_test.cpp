// The tables on a device, for a family with its own rules.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/mib_tables.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_file/upload_request.h"
#include "pm_common/capabilities.h"
#include "snmp/testing/agent.h"

#include <gtest/gtest.h>

using namespace bulk_file;

namespace {

// These rules make a row predictable: the mode is the attribute's code, which is 3 in the database
// row below, and a granularity of 30 gives period type 2, others 1.
const Family kFamily{
    .adapter = "test",
    .name = "Test",
    .fillRow =
        [](StTaskRow& row, const stCollectionTask& task, const StDeviceInfo&, const structBulkDevTypeAttr& attributes) {
            row.mode = attributes.attrCode;
            row.period = task.ulGranularity == 30 ? 2 : 1;
        },
};

class MibTables : public testing::Test {
protected:
    MibTables() {
        installation.run("INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, TASK_TYPE, ATTR_CODE) VALUES (100, 4, 3)");
    }
    static CollectTaskPtr taskOf(int mainType) {
        _stPMCollectionInfo collection;
        collection.oPMRes.nMainType = mainType;
        collection.oPMRes.nSubType = 1;
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->ulGranularity = 30;
        task->ulIndiGroupID = 7;
        task->lstCollection = {std::make_shared<const _stPMCollectionInfo>(collection)};
        return task;
    }
    // Each call starts with a new table, whose init must succeed before a task is added. The error
    // of the first step that fails is returned.
    u32 add(int mainType, StDeviceTask& task) {
        TaskMibTable table(kFamily, session, ManagedDevice::record(), taskOf(mainType));
        const u32 code = table.init({0, 9});
        return code != rc::Ok ? code : table.AddTaskInfoOnDevice(task);
    }
    // A value that can't be read stays -1, which tells the tests that a row or column isn't set.
    int number(const MibObject& column, int row) {
        int value = -1;
        CDevTable(session, ManagedDevice::record()).read(std::string(column) + '.' + std::to_string(row), value);
        return value;
    }

    TestInstallation installation;
    int status = 0;
    PPSnmp session{status};
};

} // namespace

// Item 0 is the highest bit of the first byte. Item 9 is the second bit of the second byte, hence
// 0x40, and item 773 lies in byte 96, so 97 bytes are needed.
TEST(CapItems, AreBits) {
    EXPECT_EQ(getCapItemBitArray({0, 9}), "\x80\x40");
    EXPECT_EQ(getCapItemBitArray({3}), "\x10");
    EXPECT_EQ(getCapItemBitArray({-4, 0, 1'000'000}), "\x80") << "invalid items are skipped";
    EXPECT_EQ(getCapItemBitArray({750, 773}).size(), 97u);
}

TEST_F(MibTables, StoreTasks) {
    ManagedDevice device(installation, "--rows 3");
    StDeviceTask first{.strTaskName = "first"}, second{.strTaskName = "second"}, third{.strTaskName = "third"};
    ASSERT_EQ(add(6, first), rc::Ok);
    ASSERT_EQ(add(7, second), rc::Ok);
    EXPECT_EQ(second.iDevTaskIndex, 2);
    EXPECT_EQ(number(zxBulkFileTaskType, 2), 4);
    EXPECT_EQ(number(zxBulkFileTaskMode, 2), 3);
    EXPECT_EQ(number(zxBulkFilePeriodType, 2), 2);

    // A row with these resources already exists on the device. It is replaced, unless it belongs to a known task.
    TaskMibTable table(kFamily, session, ManagedDevice::record(), taskOf(7));
    ASSERT_EQ(table.init({1}), rc::Ok);
    EXPECT_NE(table.AddTaskInfoOnDevice(third), rc::Ok);
    // Row 2 has the same resources and belongs to the known task named second, so it must stay.
    EXPECT_EQ(table.reCreateTaskOnDevice(third, {{1, {"first"}}, {2, {"second"}}}), rc::Failed);
    ASSERT_EQ(table.deleteTaskInfoOnDevice(1), rc::Ok) << "which leaves a gap";
    // No task is known now, so row 2 is deleted, and the new row fills the gap at index 1.
    ASSERT_EQ(table.reCreateTaskOnDevice(third, {}), rc::Ok);
    EXPECT_EQ(third.iDevTaskIndex, 1);
    EXPECT_EQ(number(zxBulkFileResMainType, 2), -1);
    // The row in the way is listed under the task's own name, so it may be replaced.
    ASSERT_EQ(table.reCreateTaskOnDevice(third, {{1, {"third"}}}), rc::Ok) << "its own";

    EXPECT_EQ(table.setTaskOnDeviceToRunning(1), rc::Ok);
    EXPECT_EQ(number(zxBulkFileTaskStatus, 1), 2);
    std::int64_t directory = 0;
    EXPECT_EQ(table.getCurDirPath(1, directory), rc::Ok);
    EXPECT_EQ(directory, 1);
    EXPECT_NE(table.getCurDirPath(3, directory), rc::Ok);
    EXPECT_NE(table.setTaskOnDeviceToRunning(3), rc::Ok);

    StDeviceTask more;
    // Together with the task in row 1, these two fill the three rows, so the next one is refused.
    EXPECT_EQ(add(8, more), rc::Ok);
    EXPECT_EQ(add(9, more), rc::Ok);
    EXPECT_EQ(add(10, more), rc::DeviceTableFull);
    device.pause();
    EXPECT_EQ(add(10, more), rc::DeviceTimeout);
}

// The device has created or deleted the row, but its answer was lost, and it refuses the repeated request.
TEST_F(MibTables, RecognizeARowWhoseAnswerWasLost) {
    SnmpAgent device;
    ManagedDevice::manage(installation, device.port());
    device.put(Vb(Oid(zxBulkFileTableNextIndex.oid), std::int32_t(3)));
    constexpr int inconsistentValue = 12;
    // Storing the row and still returning an error is what the sender sees when its first request
    // worked and only the repeated one was answered.
    device.onSet = [&](const Pdu& request) {
        for (const Vb& binding : request) device.put(binding);
        return inconsistentValue;
    };
    StDeviceTask task{.strTaskName = "first"}, other{.strTaskName = "first_7_1"};
    EXPECT_EQ(add(6, task), rc::Ok);
    EXPECT_EQ(task.iDevTaskIndex, 3);
    // Nothing is stored now. Row 3 still has main type 6, so it can't be taken for the task with
    // main type 7.
    device.onSet = [](const Pdu&) { return inconsistentValue; };
    EXPECT_NE(add(7, other), rc::Ok) << "the row measures other resources";

    TaskMibTable table(kFamily, session, ManagedDevice::record());
    // Both deletions are refused. Row 3 still exists, so its deletion has failed, while row 4 is
    // absent, which is all that was wanted.
    EXPECT_NE(table.deleteTaskInfoOnDevice(3), rc::Ok);
    EXPECT_EQ(table.deleteTaskInfoOnDevice(4), rc::Ok) << "it was deleted";
}

TEST_F(MibTables, RequestUploads) {
    const ManagedDevice device(installation, "--ports 1,1");
    FtpMibTable table(kFamily, session, ManagedDevice::record());
    // The password has to be encrypted. Plain text stops the request before it reaches the device,
    // so the next free row is still 1.
    _StxFtpConfigInfo server{.strServerIP = "127.0.0.1", .strUserName = "pm", .strPassword = "not encrypted"};
    int row = 0;
    ASSERT_EQ(table.getFTPClientNextIndex(row), rc::Ok);
    EXPECT_NE(table.AddFtpInfoOnDevice(server, {row, "version2|6/3", "there"}), rc::Ok);
    ASSERT_EQ(table.getFTPClientNextIndex(row), rc::Ok);
    EXPECT_EQ(row, 1) << "nothing was sent";
    EXPECT_NE(table.AddFtpInfoOnDevice({}, {row, "", ""}), rc::Ok);

    ZARVOAESCipher::encryptEx("open Sesame", server.strPassword);
    // Fills the four rows. Protocol 3 gets port 22, while for protocol 1 the column stays unset
    // and reads as -1.
    for (const u32 protocol : {1, 3, 3, 1}) {
        server.nProtocolType = protocol;
        ASSERT_EQ(table.getFTPClientNextIndex(row), rc::Ok);
        EXPECT_EQ(table.AddFtpInfoOnDevice(server, {row, "version2|6/3", "there"}), rc::Ok);
        EXPECT_EQ(number(zxFtpClientProtocol, row), static_cast<int>(protocol));
        EXPECT_EQ(number(zxFtpClientServerPort, row), protocol == 3 ? 22 : -1);
    }
    EXPECT_EQ(table.getFTPClientNextIndex(row), rc::DeviceTableFull);
    table.resetFTPClientTable();
    EXPECT_EQ(table.getFTPClientNextIndex(row), rc::Ok);
}

// The upload of the first hour gets the last free row. For the others, rows of an earlier outage are deleted.
TEST_F(MibTables, RequestEachUploadOfAnOutage) {
    const ManagedDevice device(installation, "--ports 1,1");
    Family family = kFamily;
    // The local file is named after the hour, so the column shows which upload is in which row.
    family.upload = [](u32, std::span<const StTaskDirectory>, refl::CDateTime, int hoursAgo) {
        return StFtpClientRow{.clientFile = std::to_string(hoursAgo), .destFile = "there"};
    };
    _StxFtpConfigInfo server{.strServerIP = "127.0.0.1", .strUserName = "pm"};
    ZARVOAESCipher::encryptEx("open Sesame", server.strPassword);
    // The first outage puts hours 1, 2 and 3 into rows 1 to 3. In the second, hour 1 gets row 4,
    // then the three older rows are deleted, and hours 2 and 3 go into rows 1 and 2. Row 3 stays
    // empty, so the files read 2, 3, 1.
    for (int earlier = 0; earlier < 2; ++earlier) {
        UploadDevice asked{family, session, ManagedDevice::record()};
        for (const int hour : {1, 2, 3})
            EXPECT_EQ(requestUpload(asked, server, {}, refl::CDateTime::Now(), hour), rc::Ok);
    }
    std::string files;
    for (const char* row : {"1", "2", "3", "4"}) files += ManagedDevice::at(zxFtpClientLocalFile, row);
    EXPECT_EQ(files, "231");

    // The upload in the last free row has begun, but the answer was lost, and the device refuses the repeated request.
    SnmpAgent full;
    ManagedDevice::manage(installation, full.port());
    full.put(Vb(Oid(zxFtpClientNextIndex.oid), std::int32_t(4)));
    // The agent stores what it is sent, then offers no free row and returns an error, so hour 1
    // gets row 4 without a confirmation.
    full.onSet = [&](const Pdu& request) {
        for (const Vb& binding : request) full.put(binding);
        full.put(Vb(Oid(zxFtpClientNextIndex.oid), std::int32_t(-1)));
        return 12;
    };
    UploadDevice asked{family, session, ManagedDevice::record()};
    // The results don't matter, as the agent refuses each request. Hour 2 finds no free row and
    // clears older ones, but must spare row 4, where the upload of hour 1 has begun.
    for (const int hour : {1, 2}) requestUpload(asked, server, {}, refl::CDateTime::Now(), hour);
    EXPECT_EQ(number(zxFtpClientRowStatus, 3), kDestroy);
    EXPECT_EQ(number(zxFtpClientRowStatus, 4), kCreateAndGo);
}
