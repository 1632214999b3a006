// Devices upload to real file servers.
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "files/testing/file_server.h"
#include "files/vyk.h"
#include "k8_fixture.h"
#include "pm_common/snmp_requests.h"
#include "zarvo_sdk/testing/eventually.h"

using namespace bulk_statistics;

namespace {

class K8Uploads : public K8, public testing::WithParamInterface<std::string> {
protected:
    K8Uploads() {
        EXPECT_EQ(VYK::init(nullptr), 0);
        server.emplace(GetParam(), installation.root / "server", installation.root / "ftp");
    }
    _StxFtpConfigInfo settings() const {
        _StxFtpConfigInfo settings{.strBaseDir = installation.root / "ftp/",
                                   .strServerIP = server->host,
                                   .strUserName = server->user,
                                   .nProtocolType = GetParam() == "ftp" ? 1u : 3u,
                                   .nPort = server->port,
                                   .varUpdateTime = refl::CDateTime::Now()};
        EXPECT_EQ(ZARVOAESCipher::encryptEx(server->password, settings.strPassword), 0);
        return settings;
    }
    static std::string serverPort() {
        const std::vector<Vb> rows = column(kServerPort);
        return rows.size() == 1 ? rows[0].get_printable_value() : std::to_string(rows.size()) + " rows";
    }
    static std::string serverAddresses() {
        std::string addresses;
        for (const Vb& address : column(kServerAddress)) addresses += address.get_printable_value() + ' ';
        return addresses;
    }
    std::optional<FileServer> server;
};
INSTANTIATE_TEST_SUITE_P(Protocols, K8Uploads, testing::Values("ftp", "sftp"),
                         [](const auto& protocol) { return protocol.param; });

} // namespace

TEST_P(K8Uploads, Arrive) {
    const std::string port = std::to_string(server->port);
    const ManagedDevice device(installation, "--period 1 --ports " + port + ',' + port);
    auto octets = task(7, 1, 3), faults = task(8, 1, 3);
    octets->oXFtpConfig = faults->oXFtpConfig = settings();
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    const auto folder = installation.root / "ftp/Bulk_Stat/KSL/12";
    eventually([&] { return std::filesystem::exists(folder / (std::string(kTask) + "_2")); });
    EXPECT_TRUE(std::filesystem::exists(folder / (std::string(kTask) + "_2")));

    // Only changes are sent to the device.
    Pdu other;
    other += Vb(column(kServerPort).at(0).get_oid(), std::int32_t(99));
    ASSERT_EQ(CPMSCommonFunctions::setValueToDev(ManagedDevice::record().get(), other), rc::Ok);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({faults}, errors), rc::Ok);
    EXPECT_EQ(serverPort(), "99");
    const _StxFtpConfigInfo changed = settings();
    EXPECT_EQ(adapter->ModifyConfigOnDevice(octets, EnTaskChange::Ftp, &changed), rc::Ok);
    EXPECT_EQ(serverPort(), port);
    restart();
    auto more = task(7, 4, 4);
    more->oXFtpConfig = changed;
    more->ulDevGranularity = 60; // has its own task
    ASSERT_EQ(adapter->ApplyConfigOnDevice({more}, errors), rc::Ok) << "existing rows are written again";

    _StxFtpConfigInfo moved = changed; // to another address of this system
    moved.strServerIP = "127.0.0.2";
    restart();
    EXPECT_EQ(adapter->ModifyConfigOnDevice(more, EnTaskChange::Ftp, &moved), rc::Ok);
    EXPECT_EQ(serverAddresses(), "127.0.0.2 ");

    restart();
    moved.strServerIP = "127.0.0.3"; // while no collector ran
    octets->oXFtpConfig = faults->oXFtpConfig = more->oXFtpConfig = moved;
    EXPECT_EQ(adapter->getPerfData({octets, faults, more}, *CFWDataReportListener::getInstance()), rc::Ok);
    EXPECT_EQ(serverAddresses(), "127.0.0.3 ");
    restart();
    moved.nPort = 98;
    moved.varUpdateTime -= std::chrono::hours(1); // the clock was set back
    octets->oXFtpConfig = moved;
    EXPECT_EQ(adapter->getPerfData({octets}, *CFWDataReportListener::getInstance()), rc::Ok);
    EXPECT_EQ(serverPort(), "98");
    moved.nPort = 99; // and while it runs
    moved.strBaseDir = installation.root / "another account";
    std::filesystem::create_directory(moved.strBaseDir);
    moved.varUpdateTime = refl::CDateTime::Now() + std::chrono::seconds(1);
    octets->oXFtpConfig = moved;
    EXPECT_EQ(adapter->getPerfData({octets}, *CFWDataReportListener::getInstance()), rc::Ok);
    EXPECT_EQ(serverPort(), "99");
    EXPECT_TRUE(std::filesystem::exists(moved.strBaseDir + "/Bulk_Stat/KSL"));
    moved.nProtocolType = 4 - moved.nProtocolType; // the device's new version uses the other one
    octets->oXFtpConfig = moved;
    EXPECT_EQ(adapter->getPerfData({octets}, *CFWDataReportListener::getInstance()), rc::Ok);
    EXPECT_EQ(column(kServerProtocol).at(0).get_printable_value(), std::to_string(moved.nProtocolType));
    ASSERT_EQ(adapter->DeleteConfigOnDevice({more}, errors), rc::Ok);
    EXPECT_EQ(serverPort(), "99") << "the other task uploads";
    ASSERT_EQ(adapter->DeleteConfigOnDevice({octets, faults}, errors), rc::Ok);
    EXPECT_EQ(serverPort(), "0 rows");
    EXPECT_TRUE(column(kUploadRowStatus).empty());
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_KSL8_UPLOAD_SERVER"), "0");
    EXPECT_EQ(adapter->getPerfData({octets}, *CFWDataReportListener::getInstance()), rc::Ok);
    EXPECT_EQ(serverPort(), "0 rows") << "it has nothing to upload";
}

// The account has changed since the task was created.
TEST_F(K8, UploadsWithThePresentAccount) {
    const ManagedDevice device(installation);
    const FTPAccountInfo account{.defaultServerAddress = "127.0.0.1",
                                 .rootDirectory = installation.root,
                                 .ftpUserName = "new",
                                 .sftpUserName = "new"};
    ASSERT_EQ(FTPAccountIF::SetFTPAccountInfo("PM", account), 0);
    CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
    const auto octets = task(7, 1, 1);
    octets->oXFtpConfig = {.strBaseDir = installation.root, .strServerIP = "127.0.0.1", .strUserName = "old"};
    EXPECT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    CxFTPConfigInfo::registerAppWithCollectorForFTP({}); // the other tests have no account
    const std::vector<Vb> users = column(kServerUser);
    ASSERT_EQ(users.size(), 1u);
    EXPECT_EQ(users.front().get_printable_value(), "new");
}
