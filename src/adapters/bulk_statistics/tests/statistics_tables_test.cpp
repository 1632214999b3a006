// The tables on a device, reached directly and over the NE channel.
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/bulk_statistics/statistics_tables.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/texts.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gtest/gtest.h>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace bulk_statistics;
using CPMSCommonFunctions::EncodeAscii;

namespace {

struct Tables : UploadTable { // gives tests access to protected functions
    using StatisticsTable::addResource, StatisticsTable::addTask, StatisticsTable::addTaskStatus;
    using UploadTable::addFileList, UploadTable::addServer, UploadTable::addUpload, UploadTable::addVpnType;
    using UploadTable::UploadTable;
    int write() {
        Pdu sent;
        return sendLogged("The device refuses", sent);
    }
    std::string cell(const MibObject& column, const std::string& row) {
        Pdu pdu;
        pdu += Vb(Oid(std::string(column) + '.' + row));
        return exchange(pdu, Pdu::Get) == 0 ? pdu.get_vb(0).get_printable_value() : "none";
    }
};

class StatisticsTables : public testing::TestWithParam<bool> { // whether the NE channel is used
protected:
    static void SetUpTestSuite() { // the process only finds the other services in one installation
        s_installation.emplace();
        s_outside.emplace();
    }
    static void TearDownTestSuite() {
        s_outside.reset();
        s_installation.reset();
    }
    Tables tables() {
        auto record = std::make_shared<StDeviceInfo>(*ManagedDevice::record());
        record->bIsProxyCollector = GetParam();
        return {session, std::move(record)};
    }

    inline static std::optional<TestInstallation> s_installation;
    inline static std::optional<StandIns> s_outside;
    const TestInstallation& installation = *s_installation;
    int status = 0;
    PPSnmp session{status};
};
INSTANTIATE_TEST_SUITE_P(Roads, StatisticsTables, testing::Bool(),
                         [](const auto& road) { return road.param ? "NeChannel" : "Direct"; });

} // namespace

TEST_P(StatisticsTables, StoreTasks) {
    ManagedDevice device(installation, "--period 1");
    Tables table = tables();
    const std::string row = EncodeAscii("n1_g15");
    StFile file{.task = "n1_g15"};
    EXPECT_EQ(table.getCurFileIndex(file), 2u) << "no task";
    table.addTask("n1_g15", 15, 4);
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(kTaskGranularity, row) + ' ' + table.cell(kTaskTransfer, row), "15 4");
    table.addTask("n1_g15", 30, 2);
    const int again = table.write();
    EXPECT_TRUE(again != 0 && isAsWanted(again, kCreateAndGo)) << again;
    EXPECT_FALSE(isAsWanted(again, kDestroy)) << "the device keeps a row that is in use";
    EXPECT_EQ(table.cell(kTaskGranularity, row), "15");

    table.addResource("n1_g15", 22, "*", kCreateAndGo);
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(zxPMStatisticsTaskInstanceType, row + ".22.1.42"), "22");
    table.addResource("unknown", 22, "*", kCreateAndGo);
    EXPECT_FALSE(isAsWanted(table.write(), kCreateAndGo));

    eventually([&] { return table.getCurFileIndex(file) == rc::Ok; });
    EXPECT_EQ(table.getFileName(file), rc::Ok);
    EXPECT_TRUE(file.name.starts_with("A_")) << file.name;

    for (const bool stands : {true, false}) {
        table.addTaskStatus("n1_g15", kDestroy);
        const int result = table.write();
        EXPECT_EQ(result == 0, stands);
        EXPECT_TRUE(isAsWanted(result, kDestroy)) << result;
    }
    device.pause();
    Tables silent = tables();
    silent.addTaskStatus("n1_g15", kDestroy);
    EXPECT_FALSE(isAsWanted(silent.write(), kDestroy));
    EXPECT_GT(silent.getCurFileIndex(file), 2u);
    device.resume();
}

TEST_P(StatisticsTables, SetTheUploadServer) {
    const ManagedDevice device(installation, "--ports 1,1");
    Tables table = tables();
    const std::string row = EncodeAscii("PMS_127001");
    _StxFtpConfigInfo server{.strServerIP = "127.0.0.1", .strUserName = "pm", .strPassword = "not encrypted"};
    EXPECT_FALSE(table.addServer("PMS_127001", server, "ftproot", true));
    ZARVOAESCipher::encryptEx("open Sesame", server.strPassword);
    ASSERT_TRUE(table.addServer("PMS_127001", server, "ftproot", false));
    EXPECT_NE(table.write(), 0) << "no such row";
    ASSERT_TRUE(table.addServer("PMS_127001", server, "ftproot", true));
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(kServerPassword, row), "open Sesame");
    server.nPort = 2121;
    ASSERT_TRUE(table.addServer("PMS_127001", server, "ftproot", false));
    table.addVpnType("PMS_127001", 2);
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(kServerPort, row) + ' ' + table.cell(kServerVpnType, row), "2121 2");

    table.addUpload("PMS_127001", 0);
    EXPECT_NE(table.write(), 0) << "no such row";
    table.addUpload("PMS_127001", kCreateAndGo);
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(kUploadServer, row), "PMS_127001");
    table.addFileList("PMS_127001", {{"t", 1, ""}, {"t", 10, ""}, {"t", 1, ""}});
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(kFileList, row), "t:1,t:10");
    table.addUpload("PMS_127001", kDestroy);
    EXPECT_EQ(table.write(), 0);
    EXPECT_EQ(table.cell(kUploadServer, row), "");
}

TEST(UploadFolder, IsCreatedForADevice) {
    const TestInstallation installation;
    _StxFtpConfigInfo account{.strBaseDir = installation.root / "ftp"};
    const std::string folder = uploadFolder("KSL", 12);
    EXPECT_EQ(folder, "Bulk_Stat/KSL/12");
    EXPECT_EQ(makeUploadFolder(account, folder), rc::Ok);
    for (const char* user : {"daemon", "nobody"}) { // the account's user changes
        account.strUserName = user;
        EXPECT_EQ(makeUploadFolder(account, folder), rc::Ok);
        struct stat status {};
        EXPECT_EQ(::stat((account.strBaseDir + "/Bulk_Stat/KSL/12").c_str(), &status), 0);
        const bool givesAway = ::geteuid() == 0;
        EXPECT_EQ(status.st_uid, givesAway ? ::getpwnam(user)->pw_uid : ::geteuid());
    }
    EXPECT_NE(makeUploadFolder({.strBaseDir = "/proc"}, folder), rc::Ok);
}

// The upload account could create links there.
TEST(UploadFolder, DoesNotFollowLinks) {
    const TestInstallation installation;
    namespace fs = std::filesystem;
    const _StxFtpConfigInfo account{.strBaseDir = installation.root / "ftp", .strUserName = "nobody"};
    for (const char* link : {"Bulk_Stat", "Bulk_Stat/KSL", "Bulk_Stat/KSL/12"}) {
        const fs::path own = installation.root / "etc" / link;
        fs::create_directories(own);
        fs::remove_all(account.strBaseDir);
        fs::create_directories((account.strBaseDir / fs::path(link)).parent_path());
        fs::create_directory_symlink(own, account.strBaseDir / fs::path(link));
        EXPECT_NE(makeUploadFolder(account, uploadFolder("KSL", 12)), rc::Ok) << link;
        EXPECT_TRUE(fs::is_empty(own)) << link;
        struct stat status {};
        ::stat(own.c_str(), &status);
        EXPECT_EQ(status.st_uid, ::geteuid()) << link;
        fs::remove_all(installation.root / "etc/Bulk_Stat");
    }
}

TEST(FileNames, AreNotPaths) {
    for (const char* name : {"", ".", "..", "../A_1.txt", "/A_1.txt", "A/"}) EXPECT_FALSE(isFileName(name)) << name;
    EXPECT_FALSE(isFileName(std::string("..\0_1.txt", 8)));
    EXPECT_TRUE(isFileName("..A_1.txt"));
}
