// Tests the library with the program that simulates the other services, over the message bus.
#include "device_info/lookups.h"
#include "device_info/proxy_devices.h"
#include "device_info/remote/remote_lookups.h"
#include "files/remote_files.h"
#include "files/testing/file_server.h"
#include "messages/commands.h"
#include "neighbours.h"
#include "pm_common/messages.h"
#include "pm_common/settings.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/testing/child_process.h"

using namespace std::chrono_literals;

namespace {

using OutsideServices = DeviceInfoTest;

// Follows an account all the way: it is enciphered in the inventory, fetched with setFtpConfig,
// deciphered here and then used for a real login.
TEST_F(OutsideServices, ReturnTheFileAccountOfADevice) {
    const FileServer files("sftp", installation.root / "sftp", installation.root / "home");
    std::string password;
    ASSERT_EQ(CPMSCommonFunctions::encryptPassword(files.password, password), 0);
    installation.run("UPDATE INV_DEV_ACCESS SET FTP_PROTOCOL = 2, FTP_USER = '" + files.user + "', FTP_PWD = '" +
                     password + "'");
    ASSERT_EQ(
        CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "SFTP_PORT", std::to_string(files.port), "PUBLIC"),
        rc::Ok);
    // Started after the inventory and the port setting are written, so the process finds them
    // whenever it reads them.
    ChildProcess services(PM_BINARY_DIR "/bin/outside-services", {});
    ASSERT_EQ(services.readLine(), "ready");

    _StxFtpConfigInfo account;
    setFtpConfig(12, &account, 3012);
    EXPECT_EQ(account.nProtocolType, 3);
    // Overwrites the ciphertext in password with the plain text that the client needs below.
    EXPECT_EQ(CPMSCommonFunctions::decryptPassword(account.strPassword, password), 0);
    RemoteFiles client({RemoteServer::Protocol::sftp, account.strServerIP, static_cast<uint16_t>(account.nPort),
                        account.strUserName, password},
                       [](const std::string&) { return true; });
    EXPECT_EQ(client.connect(), remoteDone) << client.error();
}

TEST_F(OutsideServices, ServeARemoteCollector) {
    // Held by a pointer so that the test can end the process halfway.
    auto services =
        std::make_unique<ChildProcess>(PM_BINARY_DIR "/bin/outside-services", std::initializer_list<std::string>{});
    // Waits until the process reports that it is ready, because an earlier request could go
    // unanswered.
    ASSERT_EQ(services->readLine(), "ready");
    CRemoteCommonInterfaces devices;
    std::string text;
    std::list<stDevSNMPPara> paras;
    EXPECT_EQ(devices.getDevName(12, text), 0);
    EXPECT_EQ(text, "NE-12");
    EXPECT_EQ(devices.getDevSNMPPara({12}, paras), 0);
    EXPECT_EQ(paras.front().iPortNum, 1161);
    CDeviceMgrUtil::disconnectProxyCollectorDevice(12);
    EXPECT_FALSE(log.has("proxy collector")) << "it has answered";

    services.reset();
    // Device 12 was queried above and is remembered. Device 13 wasn't, so its lookup needs the
    // services and fails.
    EXPECT_EQ(devices.getDevIPByDevID(12, text), 0) << "from memory";
    EXPECT_EQ(devices.getDevIPByDevID(13, text), 0x39000804);

    std::atomic<int> requests = 0; // a proxy collector that doesn't respond is also notified
    // Counts the messages and never answers, so both requests below run into their time-out of one
    // second.
    const MessageBus proxy({3013, 0}, [&](const CmdMSG&) { ++requests; });
    std::unique_ptr<CmdMSG> answer;
    for (int i = 0; i < 2; ++i)
        CPMSCommunicator::getInstance()->askNeighbour(CmdMSG(cmd::DisconnectDevice, {3013, 0}, {}), answer, 1s);
    CDeviceMgrUtil::disconnectProxyCollectorDevice(12);
    // Two unanswered requests and the disconnection make three. The count rises on delivery, so
    // the test checks it repeatedly.
    EXPECT_TRUE(eventually([&] { return requests == 3; }));
}

} // namespace
