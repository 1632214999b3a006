// The adapter's classes and its plug-in, with a real device, file servers and database.
#include "adapters/bulk_file/plug_in.h"
#include "adapters/bulk_file/testing/every_family.h"
#include "adapters/bulk_file/testing/every_plug_in.h"
#include "adapters/y1731ext/adapter_interface.h"
#include "adapters/y1731ext/settings.h"
#include "adapters/y1731ext/task_table.h"
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "files/testing/file_server.h"
#include "files/vyk.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gmock/gmock.h>

using namespace y1731ext;
using bulk_file::StDeviceTask;
using bulk_file::StTaskDirectory;
using testing::ElementsAre;

namespace {

struct Y1731Ext : bulk_file::PlugIn<kFamily, CY1731ExtBulkDBInterface, CY1731ExtBulkDeviceTaskAdapter,
                                    CY1731ExtBulkAdapterInterface> {
    static constexpr EnCollectorType kCollectorType = EnCollectorType::Y1731;
    static constexpr const char* kLibrary = "pm_adapter_y1731ext";
    static constexpr std::span<const NumberSetting> kSettings = kY1731ExtSettings;
    static void prepare(const TestInstallation&) {}
};
INSTANTIATE_TYPED_TEST_SUITE_P(Y1731Ext, EveryFamily, Y1731Ext);
INSTANTIATE_TYPED_TEST_SUITE_P(Y1731Ext, EveryPlugIn, Y1731Ext);

// A real server with an account for the devices' files.
class Y1731Devices : public EveryFamily<Y1731Ext> {
protected:
    Y1731Devices() { VYK::init(); }
    // Ends a period. The devices get this account on the server.
    void endPeriod(const FileServer& server, u32 protocol, const std::string& password) {
        CollectTaskSet tasks;
        CCollectTaskInfo::getInstance()->getCollectTask({collection(7)}, tasks);
        ASSERT_EQ(tasks.size(), 1u);
        auto task = std::make_shared<stCollectionTask>(**tasks.begin());
        task->oXFtpConfig = {.strBaseDir = home,
                             .strServerIP = server.host,
                             .strUserName = server.user,
                             .strPassword = ManagedDevice::enciphered(password),
                             .nProtocolType = protocol};
        EXPECT_EQ(started->interface.getPerfData({task}, *CFWDataReportListener::getInstance()), rc::Ok);
    }
    bool aFileArrives() const { // deletes the file
        return eventually([this] {
            for (const auto& file : std::filesystem::directory_iterator(home / "bulk_statistics"))
                return std::filesystem::remove(file);
            return false;
        });
    }

    // A device with a task table and directory 6. Tests can read the requests that it gets.
    void answer(SnmpAgent& device) const {
        ManagedDevice::manage(installation, device.port());
        device.put(Vb(Oid(bulk_file::zxBulkFileTableNextIndex.oid), std::int32_t(1)));
        device.put(Vb(Oid(std::string(bulk_file::zxBulkFileCurrentDir) + ".1"), std::int32_t(6)));
    }
    // Returns the values that were written to objects below an OID, with the rest of their OIDs.
    static std::vector<std::string> sent(const SnmpAgent& device, std::string_view arc) {
        std::vector<std::string> values;
        for (const Pdu& pdu : device.requests())
            for (int i = 0; i < pdu.get_vb_count(); ++i)
                if (const std::string oid = pdu.get_vb(i).get_oid().get_printable();
                    pdu.get_type() == Pdu::Set && oid.starts_with(arc))
                    values.push_back(oid.substr(arc.size()) + ' ' + pdu.get_vb(i).get_printable_value());
        return values;
    }

    const std::filesystem::path home = installation.root / "ftp";
};

class Y1731TaskTable : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    CY1731ExtBulkDBInterface table{""};
};
INSTANTIATE_TEST_SUITE_P(Databases, Y1731TaskTable, bothDatabases, databaseName);

} // namespace

TEST(Y1731Family, NamesTheNewestFiles) {
    const refl::CDateTime hour(2026, 12, 18, 10);
    const auto files = [&](std::vector<StTaskDirectory> tasks) { return kFamily.upload(1201, tasks, hour, 0); };
    StTaskDirectory task;
    task.iDevTaskIndex = 3;
    for (const auto& [current, expected] :
         {std::pair{6, "6/3,5/3,4/3,3/3"}, {2, "2/3,1/3"}, {10, "10/3,9/3,8/3,7/3"}}) {
        task.current = current;
        EXPECT_EQ(files({task}).clientFile, std::string("version2|") + expected);
        EXPECT_EQ(files({task}).destFile, std::string("version2|ftproot/bulk_statistics|1201|181000|") + expected);
    }
    for (const int none : {0, -1}) {
        task.current = none;
        EXPECT_EQ(files({task}).clientFile, "");
    }
}

TEST(Y1731Family, ParsesTraps) {
    StBulkTrapInfo info;
    EXPECT_EQ(
        getTrapInfoFrmFileName("f1@FTPINDEX7@FTPCLIENTFILEc1@FTPSTATUS2@TRAPTYPE1@CURRTIME10:00:00 18/12/2026@", info),
        rc::Ok);
    EXPECT_EQ(info.strFileName, "f1");
    EXPECT_EQ(info.nFtpIndex, 7);
    EXPECT_EQ(info.strFtpClientFile, "c1");
    EXPECT_EQ(info.nFtpStatus, 2);
    EXPECT_EQ(info.oCurrTime, refl::CDateTime(2026, 12, 18, 10));
    const struct {
        const char* text;
        u32 code;
        int index, type;
    } cases[] = {{"f1@TRAPTYPE3", rc::Ok, -1, 3},      {"FTPINDEX5@", rc::Ok, 5, 1}, {"f1@FTPINDEXab@", rc::Ok, 0, 1},
                 {"f1@FTPINDEX12", rc::Failed, -1, 1}, {"f1", rc::Failed, -1, 1},    {"", rc::Failed, -1, 1}};
    for (const auto& [text, code, index, type] : cases) {
        StBulkTrapInfo cut;
        EXPECT_EQ(getTrapInfoFrmFileName(text, cut), code) << text;
        EXPECT_EQ(cut.nFtpIndex, index) << text;
        EXPECT_EQ(cut.nTrapType, type) << text;
    }
}

TEST_P(Y1731TaskTable, HasARowForEachResource) {
    const StDeviceTask task{.key = {12, 0, 6, 1}, .iDevTaskIndex = 3, .strTaskName = "D12_G15_I7"};
    StDeviceTask other{.key = {12, 0, 6, 2}, .iDevTaskIndex = 4, .strTaskName = "D12_G15_I8"};
    std::vector<std::string> three{"a", "b", "c"}, one{"a"};
    EXPECT_EQ(table.UpdtTaskInfoInDB(task, three), rc::Ok);
    EXPECT_EQ(table.UpdtTaskInfoInDB(other, one), rc::Ok);
    EXPECT_EQ(table.deleteResIDFromDBByDevID(task, {"a", "c", "x"}), rc::Ok);
    const auto rows = [&] { return installation.value("SELECT COUNT(*) FROM PMS_Y1731EXT_TASK_RES WHERE NE_ID = 12"); };
    EXPECT_EQ(rows(), "2") << "b, and a of the other type";

    installation.run("ALTER TABLE PMS_Y1731EXT_TASK_RES RENAME TO AWAY");
    EXPECT_EQ(table.addResources(task, three), rc::InsertFailed);
    EXPECT_TRUE(three.empty());
    installation.run("ALTER TABLE AWAY RENAME TO PMS_Y1731EXT_TASK_RES");

    CY1731ExtBulkInfo tasks(std::make_unique<CY1731ExtBulkDBInterface>(""));
    EXPECT_EQ(tasks.init(), rc::Ok);
    ASSERT_TRUE(tasks.find({12, 0, 6, 1}));
    EXPECT_EQ(tasks.find({12, 0, 6, 1})->iDevTaskIndex, 3);
    EXPECT_EQ(tasks.find({12, 0, 6, 2})->strTaskName, "D12_G15_I8");

    other.iDevTaskIndex = 3; // the device now uses the first task's row for it
    EXPECT_EQ(table.UpdtTaskInfoInDB(other, one), rc::Ok);
    EXPECT_EQ(installation.value("SELECT DEVICE_TASK_INDEX FROM PMS_Y1731EXT_TASK_RES WHERE SUB_TYPE = 1"), "0");
    EXPECT_EQ(table.deleteTaskInfo(other), rc::Ok);
    EXPECT_EQ(rows(), "1");
}

TEST_F(Y1731Devices, GetATaskOnlyOnce) {
    SnmpAgent device;
    answer(device);
    ASSERT_EQ(create({collection(7)}), 0u);
    const auto told = [&] { return sent(device, bulk_file::zxBulkFileTable); };
    const std::vector<std::string> once = told();
    std::string items;
    for (int octet = 0; octet < 93; ++octet) items += "00 ";
    EXPECT_THAT(once, ElementsAre(".4.1 2", ".2.1 D12_G15_I7", ".3.1 4", ".5.1 1", ".11.1 4", ".13.1 00:00", ".9.1 6",
                                  ".10.1 1", ".15.1 " + items + "03 FF FF FC", ".7.1 2"));
    EXPECT_EQ(create({collection(8), collection(8, 2)}), 0u) << "another group, another resource";
    EXPECT_EQ(remove({collection(7), collection(8, 2)}), 0u);
    EXPECT_EQ(told(), once);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_Y1731EXT_TASK_RES"), "1");
    EXPECT_EQ(remove({collection(8)}), 0u);
    EXPECT_EQ(told().back(), ".11.1 6");
}

TEST_F(Y1731Devices, HaveARowForEachTypeOfACommand) {
    const ManagedDevice device(installation);
    _stPMCollectionInfo ofOtherType = *collection(7, 2);
    ofOtherType.oPMRes.nSubType = 2;
    const CollectionPtr first = collection(7), second = std::make_shared<const _stPMCollectionInfo>(ofOtherType);
    const auto measured = [&] { // sub types, in any order
        rows();
        return std::set{at(bulk_file::zxBulkFileResSubType, 1), at(bulk_file::zxBulkFileResSubType, 2)};
    };
    EXPECT_EQ(create({first, second}), 0u);
    EXPECT_EQ(measured(), (std::set<std::string>{"1", "2"}));
    EXPECT_NE(rows()[1], rows()[2]);
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask({first, second}, tasks);
    EXPECT_EQ(CY1731ExtDataCollectSender::groupTasksByDevice(tasks)[12].tasks.size(), 2u);
    EXPECT_EQ(remove({first}), 0u);
    EXPECT_EQ(measured(), (std::set<std::string>{"", "2"}));
    EXPECT_EQ(remove({second}), 0u);
    EXPECT_EQ(rows(), none);
}

// After a reset, the device uses the row for another task.
TEST_F(Y1731Devices, FindAnotherRowForALostTask) {
    const ManagedDevice device(installation);
    EXPECT_EQ(create({collection(7)}), 0u);
    lose(Row);
    EXPECT_EQ(create({otherType(1)}), 0u);
    restart();
    EXPECT_EQ(create({collection(8)}), 0u);
    const Rows both{{1, "D12_G30_I7"}, {2, "D12_G15_I7"}};
    EXPECT_EQ(rows(), both);
    EXPECT_EQ(remove({collection(8)}), 0u);
    EXPECT_EQ(rows(), both);
    EXPECT_EQ(remove({collection(7), otherType(1)}), 0u);
    EXPECT_EQ(rows(), none);
}

TEST_F(Y1731Devices, KeepTheShortestPeriodInALostRow) {
    const ManagedDevice device(installation);
    EXPECT_EQ(create({collection(7)}), 0u);
    lose(Row);
    _stPMCollectionInfo ofHalfAnHour = *collection(7, 2);
    ofHalfAnHour.oCollectionIndex.ulGranularity = 30;
    EXPECT_EQ(create({std::make_shared<const _stPMCollectionInfo>(ofHalfAnHour)}), 0u);
    EXPECT_EQ(at(bulk_file::zxBulkFilePeriodType, 1), "1");
}

// After a reset, the device uses the row for a task of its other adapter.
TEST_F(Y1731Devices, KeepRowsOfOtherAdapters) {
    const ManagedDevice device(installation);
    const auto name = [&](int row) { return at(bulk_file::zxBulkFileTaskName, row); };
    const auto giveAway = [&](int row) {
        lose(Row, row);
        int status = 0;
        PPSnmp session(status);
        CDevTable table(session, ManagedDevice::record());
        table.addToVBList(bulk_file::zxBulkFileTaskName, std::to_string(row), OctetStr("D12_G15_I80313"));
        table.addToVBList(bulk_file::zxBulkFileRowStatus, std::to_string(row), std::int32_t(kCreateAndGo));
        EXPECT_EQ(table.write(), rc::Ok);
    };
    EXPECT_EQ(create({collection(7)}), 0u);
    giveAway(1);
    EXPECT_EQ(create({collection(8)}), 0u);
    EXPECT_EQ(name(1) + ' ' + name(2), "D12_G15_I80313 D12_G15_I7");
    giveAway(2);
    EXPECT_EQ(remove({collection(7), collection(8)}), 0u);
    EXPECT_EQ(name(1) + ' ' + name(2), "D12_G15_I80313 D12_G15_I80313");
}

TEST_F(Y1731Devices, UploadInEachPeriod) {
    const FileServer ftp("ftp", installation.root / "ftpd", home), sftp("sftp", installation.root / "sftpd", home);
    const ManagedDevice device(installation, "--ports " + std::to_string(ftp.port) + ',' + std::to_string(sftp.port));
    ASSERT_EQ(create({collection(7)}), 0u);
    int row = 0;
    for (const auto& [server, protocol] : {std::pair(&ftp, 1u), {&sftp, 3u}}) {
        for (const std::string& password : {std::string("wrong"), server->password}) {
            endPeriod(*server, protocol, password);
            ++row;
            eventually([&] { return !at(bulk_file::zxFtpClientRowStatus, row).empty(); });
            EXPECT_EQ(at(bulk_file::zxFtpClientProtocol, row), std::to_string(protocol));
            EXPECT_EQ(at(bulk_file::zxFtpClientLocalFile, row), "version2|1/1");
        }
        EXPECT_TRUE(aFileArrives()) << protocol;
        EXPECT_TRUE(std::filesystem::is_empty(home / "bulk_statistics")) << "nothing arrives with the wrong password";
    }
    endPeriod(ftp, 1, ftp.password); // the device's table is full, so it deletes finished uploads
    EXPECT_TRUE(aFileArrives());
    std::map<int, taskInfo> rows;
    EXPECT_EQ(started->interface.getTsakIndexMap(12, rows), rc::Ok);
    EXPECT_EQ(rows[1].strCurDir, "1");
}

// If the device can't accept an upload, the request waits until the one for the next period replaces it.
TEST_F(Y1731Devices, GetRequestsWhenTheyHaveRoom) {
    SnmpAgent device;
    answer(device);
    const auto nextRow = [&](int row) { device.put(Vb(Oid(bulk_file::zxFtpClientNextIndex.oid), std::int32_t(row))); };
    nextRow(-1);
    ASSERT_EQ(create({collection(7)}), 0u);

    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask({collection(7)}, tasks);
    StHisFileReq request = CY1731ExtDataCollectSender::groupTasksByDevice(tasks)[12];
    request.oXFtpConfig = {.strServerIP = "127.0.0.1", .strPassword = ManagedDevice::enciphered("secret")};
    CY1731ExtHisFileReqProcessor requests(started->tasks, 1);
    requests.activate(1);
    const auto sentTo = [&](const MibObject& column) { return sent(device, column.oid); };
    for (const int hour : {10, 11}) {
        request.oCollectTime = refl::CDateTime(2026, 12, 18, hour);
        requests.addMsgToQueue(request);
        const std::size_t before = sentTo(bulk_file::zxFtpClientRowStatus).size();
        eventually([&] { return sentTo(bulk_file::zxFtpClientRowStatus).size() >= before + 4; });
    }
    nextRow(2);
    eventually([&] { return !sentTo(bulk_file::zxFtpClientRemoteFile).empty(); });
    EXPECT_THAT(sentTo(bulk_file::zxFtpClientRemoteFile),
                ElementsAre(".2 version2|ftproot/bulk_statistics|12|181100|6/1,5/1,4/1,3/1"));

    device.put(Vb(Oid(std::string(bulk_file::zxBulkFileCurrentDir) + ".1"), std::int32_t(-1)));
    EXPECT_EQ(CY1731ExtDataCollectSender::sendDataCollectionReq(started->tasks, request), rc::NoCurrentDirectory);

    device.beSilent(true);
    const std::size_t heard = device.requests().size();
    EXPECT_NE(CY1731ExtDataCollectSender::sendDataCollectionReq(started->tasks, request), rc::Ok);
    EXPECT_EQ(device.requests().size(), heard + 2) << "one request and its repetition";
}

TEST_F(Y1731Devices, IgnoreOtherChanges) {
    CDeviceAdaptorInterface& adapter = started->interface;
    CDataReportListener& listener = *CFWDataReportListener::getInstance();
    CollectionErrorSet errors;
    std::map<_StCollectTaskDetails, std::string> versions;
    EXPECT_EQ(adapter.ModifyConfigOnDevice({}, EnTaskChange::AddIndicators, {}), rc::Ok);
    EXPECT_EQ(adapter.DeleteForExport({}, errors), rc::Ok);
    EXPECT_EQ(adapter.ApplyConfigOnDevice({}, errors), rc::NoTasks);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({}, errors), rc::NoTasks);
    EXPECT_EQ(adapter.getDevTaskVersion({}, versions), rc::Failed);
    EXPECT_EQ(adapter.parseBulkFile({}, listener, "f1@FTPINDEX7@"), rc::Ok);
    EXPECT_EQ(adapter.parseBulkFile({}, listener, "f1"), rc::Failed);
}
