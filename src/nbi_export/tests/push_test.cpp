// Sends finished files to real FTP and SFTP servers.
#include "data_set.h"
#include "files/testing/file_server.h"
#include "nbi_export/kwts_writer.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <csignal>
#include <gmock/gmock.h>

namespace fs = std::filesystem;
using namespace nbi_export;
using testing::ElementsAre;

namespace {

class Push : public testing::TestWithParam<const char*> {
protected:
    Push() { fs::create_directories(installation.root / "run"); }

    StPushDestination destination(const FileServer& server, const std::string& directory) {
        std::string password;
        CPMSCommonFunctions::encryptPassword(server.password, password);
        const std::string protocol = GetParam() == std::string("ftp") ? "FTP" : "SFTP";
        return {server.host, server.user, password, directory, protocol, 0, server.port};
    }
    int attempts(const LogCapture& log) {
        int count = 0;
        for (const LogLine& line : log.lines()) count += line.text.starts_with("Error in pushing file: ");
        return count;
    }

    const NbiInstallation installation;
    const fs::path home = installation.root / "home";
    const FileServer server{GetParam(), installation.root / "state", home};
};

INSTANTIATE_TEST_SUITE_P(Servers, Push, testing::Values("ftp", "sftp"),
                         [](const auto& info) { return std::string(info.param); });

} // namespace

TEST_P(Push, SendsFilesOrTriesAgain) {
    const LogCapture log;
    const std::string text = "a\0b\r\n" + std::string(300'000, 'x');
    write(installation.root / "a b.csv", text);
    fs::create_directories(home / "in");
    StPushDestination there = destination(server, home / "in"), missing = destination(server, "missing");
    missing.retryCount = 2;
    StPushDestination noProtocol = there, noUser = there, wrong = there, tooLong = there, nobody = there;
    noProtocol.protocol = "ftp ";
    noUser.user = "";
    wrong.password = missing.password;
    CPMSCommonFunctions::encryptPassword("wrong", wrong.password);
    CPMSCommonFunctions::encryptPassword(std::string(256, 'p'), tooLong.password);
    nobody.port = 1;
    nobody.retryCount = -3;

    CPushFilesTask task;
    const std::vector<StPushFileEntry> files = {{installation.root / "a b.csv", ""}, {installation.root / "none", "b"}};
    task.addMsgToQueue({{noProtocol, noUser, wrong, tooLong, nobody, missing, there}, files});
    EXPECT_TRUE(eventually([&] { return attempts(log) == 7; }))
        << attempts(log); // 3 for each file, and 1 for the missing file
    EXPECT_EQ(read(home / "in/a b.csv"), text);
    EXPECT_THAT(tree(home), ElementsAre("in/a b.csv"));
    EXPECT_TRUE(log.has("CPushFilesTask::pushFiles-Invalid protocol: ftp "));
    EXPECT_TRUE(log.has("CPushFilesTask::pushFiles-Invalid push file destination info"));
    EXPECT_TRUE(log.has("Decrypted p**d length exceeds 256 characters,host:" + there.host));
    EXPECT_FALSE(log.has(server.password));
}

TEST_P(Push, SendsCompleteKwtsFiles) {
    KWTSCommonFileWriter_R writer;
    const StPushDestination to = destination(server, home);
    CNBIConfigData config;
    config.pushHost = to.host;
    config.pushUser = to.user;
    config.pushPassword = to.password;
    config.pushRemoteDir = to.remoteDirectory;
    config.pushProtocol = to.protocol;
    config.pushPort = to.port;
    config.fileTimeOffsetMins = 15;

    CNBIDataHandle data = dataSet(12, {2024, 3, 5, 0, 10});
    data.headText = "PO/RT";
    data.nameTagText = "ALL PORTS";
    EXPECT_EQ(writer.createFolderHandle(config, data, 1), 0u);
    EXPECT_EQ(data.folderPath, installation.share / "nbiinterface/20240305");
    for (const bool success : {false, true}) {
        NBIFilePtr file = writer.createHandle(config, data, 1);
        writer.writeData(file, "1\n2\n", 2);
        EXPECT_EQ(writer.finishHandle(file, data, success, 1) == 0, success);
        writer.PrepareForPushOrPull(file, config, 1);
    }
    const std::string type = installation.value("SELECT DEV_TYPE_NAME FROM TDT_DEVICE_TYPE WHERE DEV_TYPE_ID = (SELECT "
                                                "DEV_TYPE_ID FROM INV_DEVICE WHERE DEV_ID = 12)");
    std::string name = "PO_RT_" + type + "_ALL_PORTS_2355.csv";
    std::ranges::replace(name, ' ', '_');
    EXPECT_TRUE(eventually([&] { return fs::exists(home / name) && fs::file_size(home / name) > 0; })) << name;
    EXPECT_EQ(read(home / name), " PO/RT,S," + type + ",ALL PORTS,2024-03-05 00:10,2          \nDeviceID,1001\n1\n2\n");
    EXPECT_THAT(tree(installation.share / "nbiinterface"), ElementsAre("20240305/FileList.txt", "20240305/" + name));

    for (const char* day : {"20240302", "20240303", "2024030512", "20240302tmp", "backup"})
        write(installation.share / "nbiinterface" / day / "a.csv");
    config.keepDaysLongPeriod = 2;
    writer.clearOverdueFile({2024, 3, 5, 10}, config);
    EXPECT_THAT(tree(installation.share / "nbiinterface"),
                ElementsAre("20240302tmp/a.csv", "20240303/a.csv", "20240305/FileList.txt", "20240305/" + name,
                            "2024030512/a.csv", "backup/a.csv"));
}

TEST_P(Push, ServerStopsDuringATransfer) {
    const fs::path file = installation.root / "big.csv", arriving = home / "big.csv";
    write(file);
    fs::resize_file(file, 2'000'000'000);
    const LogCapture log;
    CPushFilesTask task;
    task.addMsgToQueue({{destination(server, home)}, {{file, ""}}});
    ASSERT_TRUE(eventually([&] { return fs::exists(arriving) && fs::file_size(arriving) > 0; }));
    server.signal(SIGKILL);
    EXPECT_TRUE(eventually([&] { return attempts(log) == 1; }));

    write(file, "whole");
    const FileServer again(GetParam(), installation.root / "state", home, server.port);
    task.addMsgToQueue({{destination(again, home)}, {{file, ""}}});
    EXPECT_TRUE(eventually([&] { return read(arriving) == "whole"; }));
}
