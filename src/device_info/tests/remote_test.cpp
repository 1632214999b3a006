/*
 * Checks the lookups of a collector that has no inventory of its own and asks the PM server,
 * process 3010, over the bus. The simulated server describes the devices it is asked for, and the
 * requests it recorded show which lookups were answered from memory. Several tests end the server
 * or change its answers midway to separate remembered data from new data. The last test runs in
 * processes of its own, because the choice between local and remote lookups can't be undone.
 */
#include "dbgate/outage_watch.h"
#include "device_info/lookups.h"
#include "device_info/remote/remote_lookups.h"
#include "neighbours.h"
#include "pm_common/inventory.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using namespace q_PMS_Collector_Server;
using Ids = std::list<u32>;

namespace {

// The answers of the PM server, which has the devices below 1000.
AsnlstRemoteDevAllInfo describe(const qcommon::QAsnNEIDList& ids) {
    AsnlstRemoteDevAllInfo answer;
    for (const AsnTinyInt id : ids) {
        // Unknown devices are simply left out of the answer, so the caller has to notice their
        // absence.
        if (id >= 1000) continue;
        AsnRemoteDevAllInfo& device = answer.Append();
        device.nDevID = id;
        device.nDevProtocol = 3;
        device.oDevBasicInfo.ulDevId = id;
        device.oDevBasicInfo.usDevTypeID = 100;
        device.oDevBasicInfo.nDevVersionID = 1;
        device.oDevBasicInfo.strDeviceName = "NE-" + std::to_string(id);
        device.oDevBasicInfo.strDeviceIpAddress = "10.0.0." + std::to_string(id);
        device.oDevBasicInfo.cZoneInfo.iZone = 540;
        device.oDevProperty.iDevID = id;
        device.oDevSNMPPara.iPort = 161;
        device.oDevSNMPPara.szGetCommunity = AsnSecret("1:enciphered");
        device.oDevSNMPPara.szEngineID = AsnOcts("before its replacement");
        device.oDevTypeInfo.strDevTypeName = "Generic router";
    }
    return answer;
}

class RemoteCollector : public DeviceInfoTest {
protected:
    using Server = Neighbour<qcommon::QAsnNEIDList, AsnlstRemoteDevAllInfo>;
    // A pointer, so that a test can end the server while the lookups go on.
    std::unique_ptr<Server> server = std::make_unique<Server>(3010, describe);
    CRemoteCommonInterfaces devices;
};

TEST_F(RemoteCollector, QueriesADeviceOnlyOnce) {
    std::string text;
    u32 devId = 0;
    // The search by address only looks through remembered devices. It succeeds below, once
    // getDevName has fetched device 12.
    EXPECT_EQ(devices.getDevIDByDevIP(devId, "10.0.0.12"), 0x39000801) << "it was not queried yet";
    EXPECT_EQ(devices.getDevName(12, text), 0);
    EXPECT_EQ(text, "NE-12");
    server.reset();
    EXPECT_EQ(devices.getDevIPByDevID(12, text), 0);
    EXPECT_EQ(text, "10.0.0.12");
    EXPECT_EQ(devices.getDevIDByDevIP(devId, "10.0.0.12"), 0);
    EXPECT_EQ(devId, 12);
    std::list<DevTypeInfo> types;
    EXPECT_EQ(devices.getDevTypeInfoByTypeIDAndVerID(100, 1, types), 0);
    EXPECT_EQ(types.front().strDevTypeName, "Generic router");
    EXPECT_EQ(devices.getDevTypeInfoByTypeIDAndVerID(7000, 1, types), 0);
    // The server is gone and described no device of this type, so this entry must come from
    // another source. Results are appended, hence back().
    EXPECT_EQ(types.back().strDevTypeName, "Router K8") << "no device has it yet";
    EXPECT_EQ(devices.getDevTypeInfoByTypeIDAndVerID(7000, 9, types), 0x39000811);
    _ZARVOSDateTime ne;
    EXPECT_EQ(devices.getNEtimeFromUTC(12, {2026, 1, 31, 20, 0, 0}, ne), 0);
    // The zone of 540 minutes is nine hours, so 20:00 on 31 January becomes 05:00 on 1 February.
    EXPECT_EQ(ne, (_ZARVOSDateTime{2026, 2, 1, 5, 0, 0}));
    // Has to exist before the failing lookup, whose outage it is to notice.
    const dao::OutageWatch inventory(CPMSCommonFunctions::inventoryOutages);
    EXPECT_EQ(devices.getDevIPByDevID(13, text), 0x39000804) << "the server is unavailable";
    EXPECT_TRUE(inventory.sawOutage()) << "callers try again later";
}

TEST_F(RemoteCollector, QueriesAListOnlyOnce) {
    std::list<stDevSNMPPara> paras;
    EXPECT_EQ(devices.getDevSNMPPara({12, 13, 12, 14}, paras), 0);
    // The list has one entry for each requested ID, the repeated 12 included, while the request
    // names each device once.
    ASSERT_EQ(paras.size(), 4);
    EXPECT_EQ(paras.back().id, 14);
    EXPECT_EQ(paras.back().strGetCommunity, "1:enciphered");
    EXPECT_EQ(paras.back().engineId, "") << "the registration discovers it";
    std::map<u32, structDeviceInfo> infos;
    EXPECT_EQ(devices.GetDeviceInfoByDevIDLst({15, 1001, 14}, infos), 0);
    // Device 14 is remembered from the first call, so only 15 and 1001 are requested. The unknown
    // 1001 is left out without an error, unlike below, where no device of the list is known.
    EXPECT_EQ(infos.size(), 2);
    ASSERT_EQ(server->requests().size(), 2);
    EXPECT_THAT(server->requests()[0], ElementsAre(12, 13, 14));
    EXPECT_THAT(server->requests()[1], ElementsAre(15, 1001));

    std::list<stDevProperty> properties;
    EXPECT_EQ(devices.getDevProperty({12, 1001, 13}, properties), 0x39000806);
    EXPECT_EQ(properties.size(), 1) << "it stops at the unknown device";
    Ids known{12, 1001, 13};
    devices.leaveOutUnknown(known);
    EXPECT_THAT(known, ElementsAre(12, 13));
    infos.clear();
    EXPECT_EQ(devices.GetDeviceInfoByDevIDLst({1001, 1002}, infos), 0x39000A17);
}

TEST_F(RemoteCollector, QueriesAChangedDeviceAgain) {
    std::string name;
    devices.getDevName(12, name);
    devices.forgetDevice(12);
    devices.getDevName(12, name);
    EXPECT_EQ(server->requests().size(), 2);

    // The device changes during the query, so the answer may be out of date and isn't cached.
    server->answerWith([&](const auto& ids) {
        devices.forgetDevice(13);
        return describe(ids);
    });
    EXPECT_EQ(devices.getDevName(13, name), 0);
    EXPECT_EQ(devices.getDevName(13, name), 0);
    // Two requests for device 12 and two for 13. The second lookup of 13 asks again because the
    // first answer wasn't kept.
    EXPECT_EQ(server->requests().size(), 4);
}

TEST_F(RemoteCollector, NeverReturnsAnotherDevicesRecord) {
    server->answerWith([](const auto&) { return describe({{14}}); });
    std::string name;
    EXPECT_EQ(devices.getDevName(12, name), 0x39000805);
    EXPECT_EQ(name, "");
    EXPECT_EQ(devices.getDevName(14, name), 0);
    // The answer to the request for 12 contained device 14. That record is remembered under its
    // own ID, so the lookup of 14 needs no request.
    EXPECT_EQ(server->requests().size(), 1);
}

// Uses separate processes, because the first call determines the source for good.
TEST(RemoteCollectorDeathTest, IsSelectedByTheFirstCall) {
    // In this style the child process starts the test program anew, so no earlier test has made
    // the choice already.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto versions = [] {
        std::list<u32> devIds;
        return PMSGetDevIDByDevTypeIDAndVer(100, 1, devIds);
    };
    // The comparison becomes the exit code, so 1 means that the expected error was returned.
    // Initialized first, the lookup fails with 0x39000003. After a lookup, the initialization
    // comes too late and the error is 0x39000803.
    EXPECT_EXIT((PMSInitDevInfoAccLib(true), _exit(versions() == 0x39000003)), testing::ExitedWithCode(1), "");
    EXPECT_EXIT((versions(), PMSInitDevInfoAccLib(true), _exit(versions() == 0x39000803)), testing::ExitedWithCode(1),
                "");
}

} // namespace
