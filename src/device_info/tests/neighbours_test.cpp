/*
 * Checks calls from the library to other processes, and the thread that polls PM modes. The first
 * two tests start a Neighbour with a prepared answer, call the library and compare what it
 * returned, logged or sent. The last one needs no bus: its callback records each set of devices
 * under a mutex and wakes the test, which waits for one pass after the other.
 */
#include "device_info/lookups.h"
#include "device_info/pm_mode_poller.h"
#include "device_info/proxy_devices.h"
#include "messages/pmsproxyasn.h"
#include "messages/qunitedmgrtelnet.h"
#include "neighbours.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using Neighbours = DeviceInfoTest;

TEST_F(Neighbours, ProxyCollectorDisconnectsADevice) {
    using namespace PMSProxyAsn;
    // The result is 0 even though nobody answers as process 3013 yet, so only the log shows the
    // failure.
    EXPECT_EQ(CDeviceMgrUtil::disconnectProxyCollectorDevice(42), 0);
    EXPECT_TRUE(log.has("Failed to send the request to proxy collector"));
    const Neighbour<AsnDevDisconnectReq, AsnDevDisconnectRsp> proxy(3013,
                                                                    [](const auto&) { return AsnDevDisconnectRsp{}; });
    EXPECT_EQ(CDeviceMgrUtil::disconnectProxyCollectorDevice(42), 0);
    ASSERT_EQ(proxy.requests().size(), 1);
    EXPECT_THAT(proxy.requests()[0].iDeviceIDList, ElementsAre(42));

    EXPECT_TRUE(CDeviceMgrUtil::isProxyCollectorDevType(1911));
    EXPECT_FALSE(CDeviceMgrUtil::isProxyCollectorDevType(1910));
    EXPECT_TRUE(CDeviceMgrUtil::isProxyCollectDevice({.bIsGateway = false}));
    EXPECT_FALSE(CDeviceMgrUtil::isProxyCollectDevice({.bIsGateway = true}));
    // Being a gateway normally rules a device out, but protocol 2 overrides that.
    EXPECT_TRUE(CDeviceMgrUtil::isProxyCollectDevice({.iDevProtocol = 2, .bIsGateway = true}));
}

TEST_F(Neighbours, DeviceManagerReturnsFileAccounts) {
    using namespace qunitedmgrtelnet;
    // Builds a service with a fixed result code and protocol. The account is filled in even when
    // the code is an error, so the library has to look at the code.
    const auto accounts = [](int code, int protocol) {
        return [=](const QAsnGetNETelnetParaReq& request) {
            QAsnGetNETelnetParaRsp answer;
            answer.oResult.iCode = code;
            for (const AsnTinyInt id : request.neIDList) {
                auto& device = answer.oTelnetParaLst.Append();
                device.neID = id;
                device.oResTelnetPara.iProctocolType = protocol;
                device.oResTelnetPara.strLoginUser = AsnOcts("files");
                device.oResTelnetPara.strLoginPwd = AsnSecret("1:enciphered");
            }
            return answer;
        };
    };
    Neighbour<QAsnGetNETelnetParaReq, QAsnGetNETelnetParaRsp> manager(3022, accounts(0, 0));
    _StxFtpConfigInfo account{.strBaseDir = "/upload/"};
    setFtpConfig(12, &account, 3012);
    EXPECT_EQ(account.strBaseDir, "/upload/") << "this is the collector's own directory";
    EXPECT_EQ(account.strFetchDir, "y1731");
    EXPECT_EQ(account.strServerIP, "127.0.0.1");
    EXPECT_EQ(account.strUserName, "files");
    EXPECT_EQ(account.strPassword, "1:enciphered");
    EXPECT_EQ(account.nProtocolType, 1);
    EXPECT_EQ(account.nPort, 21);
    // The manager's protocol 0 became type 1 with port 21 above. Its protocol 2 has to become type
    // 3 with port 22.
    manager.answerWith(accounts(0, 2));
    setFtpConfig(12, &account, 3012);
    EXPECT_EQ(account.nProtocolType, 3);
    EXPECT_EQ(account.nPort, 22);

    manager.answerWith(accounts(5, 0));
    _StxFtpConfigInfo untouched;
    setFtpConfig(12, &untouched, 3012);
    EXPECT_EQ(untouched.strUserName, "");
    // A null account must be accepted without a crash.
    setFtpConfig(12, nullptr, 3012);
}

TEST(PmModePoller, QueriesAllWaitingDevicesAtOnce) {
    std::mutex lock;
    std::condition_variable asked;
    std::vector<std::set<u32>> passes;
    // The poller is declared after the variables its callback uses and before the guard. On return
    // the guard is released first, then the poller ends, then the variables go.
    CPWGetDevPMMode poller([&](const std::set<u32>& devIds) {
        std::lock_guard guard(lock);
        passes.push_back(devIds);
        asked.notify_all();
        if (passes.size() == 1) throw std::runtime_error("the NE manager is unavailable");
    });
    // Added before activate(), so the first pass gets both devices at once, and the repeated 7
    // only once.
    for (const u32 devId : {7, 9, 7}) poller.addDevToPollList(devId);
    poller.activate(2);
    std::unique_lock guard(lock);
    asked.wait(guard, [&] { return passes.size() == 1; });
    poller.addDevToPollList(8);
    asked.wait(guard, [&] { return passes.size() == 2; });
    // The exception of the first pass must not end the thread. Devices 7 and 9 aren't in the
    // second pass, so a failed query isn't repeated by itself.
    EXPECT_THAT(passes, ElementsAre(ElementsAre(7, 9), ElementsAre(8)));
}

} // namespace
