#include "common/result_codes.h"
#include "device_info/lookups.h"
#include "messages/qaccessgdm.h"
#include "messages/qinventoryne.h"
#include "messages/qpmsreschange.h"
#include "neighbours.h"

#include <gmock/gmock.h>

#include <numeric>

using testing::ElementsAre;
using Ids = std::list<u32>;
using namespace qinventoryne;

namespace {

Ids idsFrom(u32 first, std::size_t count) {
    Ids ids(count);
    std::iota(ids.begin(), ids.end(), first);
    return ids;
}

// The answers of an NE manager with the devices from 1000.
QAsnGetNEInfoRsp describe(const QAsnGetNEInfoReq& request) {
    QAsnGetNEInfoRsp answer;
    for (const AsnTinyInt id : request.neList)
        if (id >= 1000) {
            QAsnNEInfo& ne = answer.neInfoList.Append();
            ne.neID = id;
            ne.neType = 65536 + 300;
            ne.name = "ONE-" + std::to_string(id);
            if (id % 2) ne.version = AsnOcts("V100R1");
        }
    return answer;
}

template <class Request> std::vector<std::size_t> sizes(const std::vector<Request>& requests, auto list) {
    std::vector<std::size_t> sizes;
    for (const Request& request : requests) sizes.push_back((request.*list).size());
    return sizes;
}

using Inventory = DeviceInfoTest;

TEST_F(Inventory, ReturnsValuesOrReportsWhatIsMissing) {
    installation.run(R"(
UPDATE INV_DEVICE SET MAC_ADDR = '00-11', DETAIL_VERSION = 'V8.1', PROTOCOL = 3, TIME_ZONE = 'JST-9' WHERE DEV_ID = 12)");
    std::string text;
    EXPECT_EQ(PMSGetDevIPByDevID(12, text), 0);
    EXPECT_EQ(text, "127.0.0.1");
    EXPECT_EQ(PMSGetDevIPByDevID(7, text), 0x39000804);
    EXPECT_EQ(PMSGetMACAddrByDevID(12, text), 0);
    EXPECT_EQ(text, "00-11");
    EXPECT_EQ(PMSGetMACAddrByDevID(7, text), 0x39000003);
    EXPECT_EQ(PMSGetDevDetailVersionByDevID(12, text), 0);
    EXPECT_EQ(text, "V8.1");
    EXPECT_EQ(PMSGetDevName(12, text), 0);
    EXPECT_EQ(text, "NE-12");
    std::map<u32, std::string> ips;
    EXPECT_EQ(PMSGetDevIPByDevID({7, 12}, ips), 0);
    EXPECT_THAT(ips, ElementsAre(std::pair(12u, "127.0.0.1")));

    u16 number = 0;
    EXPECT_EQ(PMSGetDevProtocol(number, 12), 0);
    EXPECT_EQ(number, 3);
    EXPECT_EQ(PMSGetDevProtocol(number, 7), 0x39000807);
    EXPECT_EQ(PMSGetDevTypeIDByDevID(12, number), 0);
    EXPECT_EQ(number, 100);
    EXPECT_EQ(PMSGetDevTypeIDByDevID(0, number), 0x39000809);
    EXPECT_EQ(number, 0);

    CZoneInfo zone;
    _ZARVOSDateTime local;
    std::map<u32, CZoneInfo> zones;
    EXPECT_EQ(PMSGetNEZoneInfo(12, zone), 0);
    ASSERT_TRUE(zone.StandardTimeToLocalTime({2026, 1, 31, 20, 0, 0}, local));
    EXPECT_EQ(local, (_ZARVOSDateTime{2026, 2, 1, 5, 0, 0}));
    EXPECT_EQ(PMSGetNEZoneInfo(7, zone), 0x39000815);
    EXPECT_EQ(PMSGetNEZoneInfo({7}, zones), 0x39000815);

    Ids devIds;
    EXPECT_EQ(PMSGetDevIDByDevTypeID(9, devIds), 0x39000007);
    EXPECT_EQ(PMSGetDevIDByDevTypeIDAndVer(100, 9, devIds), 0x39000803);
    EXPECT_EQ(PMSGetDevIDByDevTypeID(100, devIds), 0);
    EXPECT_EQ(PMSGetDevIDByDevTypeIDAndVer(100, 1, devIds), 0);
    EXPECT_THAT(devIds, ElementsAre(12, 12));
    DevTypeInfo type;
    std::list<DevTypeInfo> types;
    EXPECT_EQ(PMSGetDevTypeInfoByTypeID(100, type), 0);
    EXPECT_EQ(type.strDevTypeName, "Generic router");
    EXPECT_EQ(PMSGetDevTypeInfoByTypeID(9, type), 0x39000810);
    EXPECT_EQ(PMSGetDevTypeInfoByTypeIDAndVerID(100, 9, types), 0x39000811);
    EXPECT_EQ(PMSGetDevTypeInfoByTypeIDAndVerID(100, 1, types), 0);
    EXPECT_EQ(types.size(), 1);
}

TEST_F(Inventory, QueriesNeManagersForMissingDevices) {
    const Neighbour<QAsnGetNEInfoReq, QAsnGetNEInfoRsp> manager(126, describe);
    std::list<stDevProperty> properties;
    Ids devIds = idsFrom(1000, 450);
    devIds.push_front(12);
    EXPECT_EQ(PMSGetDevProperty(devIds, properties), 0);
    EXPECT_THAT(sizes(manager.requests(), &QAsnGetNEInfoReq::neList), ElementsAre(200, 200, 50));
    ASSERT_EQ(properties.size(), 451);
    EXPECT_EQ(properties.front().strDevIPAddr, "127.0.0.1");
    EXPECT_EQ(properties.back().iDevID, 1449);
    EXPECT_EQ(properties.back().iDevTypeID, 300);
    EXPECT_EQ(properties.back().strDevDetailVersion, "V100R1");
    const QAsnNEInfoTemplate wanted = *manager.requests()[0].attrTemplate;
    EXPECT_TRUE(wanted.name && wanted.version && !wanted.address);

    properties.clear();
    EXPECT_EQ(PMSGetDevProperty({12}, properties), 0);
    EXPECT_EQ(manager.requests().size(), 3) << "there is no request for devices in the inventory";
    properties.clear();
    EXPECT_EQ(PMSGetDevProperty({7}, properties), 0x39000806);
    EXPECT_EQ(PMSGetDevProperty({}, properties), 0x39000806);

    structDeviceInfo info;
    u16 typeId = 0;
    std::string text;
    EXPECT_EQ(PMSGetDeviceInfoByDevID(1001, info), 0);
    EXPECT_EQ(info.strDeviceName, "ONE-1001");
    EXPECT_EQ(PMSGetDevTypeIDByDevID(1001, typeId), 0);
    EXPECT_EQ(typeId, 300);
    EXPECT_EQ(PMSGetDevDetailVersionByDevID(1001, text), 0);
    EXPECT_EQ(text, "V100R1");
    EXPECT_EQ(PMSGetDeviceInfoByDevID(7, info), 0x39000805);
    EXPECT_EQ(PMSGetDevTypeIDByDevID(7, typeId), 0x39000805);
    EXPECT_EQ(PMSGetDevDetailVersionByDevID(7, text), 0x39000806);

    std::map<u32, structDeviceInfo> infos;
    EXPECT_EQ(PMSGetDeviceInfoByDevIDLst({1001, 12, 7, 12}, infos), 0);
    ASSERT_EQ(infos.size(), 2);
    EXPECT_EQ(infos[12].strDevTypeName, "Generic router");
    EXPECT_EQ(infos[12].strDevDetailVersion, ".*") << "the version is unknown";
    EXPECT_EQ(infos[1001].strDeviceName, "ONE-1001");

    std::map<u32, std::string> names;
    EXPECT_EQ(PMSGetDevName({1001, 1002}, names), 0);
    EXPECT_THAT(names, ElementsAre(std::pair(1001u, "ONE-1001")));
}

TEST_F(Inventory, DistinguishesFailedNeManagersFromUnknownDevices) {
    structDeviceInfo info;
    u16 typeId = 0;
    std::list<stDevProperty> properties;
    EXPECT_EQ(PMSGetDevProperty({7}, properties), 0x3900030b) << "there is no NE manager";
    EXPECT_EQ(PMSGetDeviceInfoByDevID(7, info), 0x39000805);
    EXPECT_EQ(PMSGetDevTypeIDByDevID(7, typeId), 0x39000805);

    std::atomic<int> answers = 0;
    const Neighbour<QAsnGetNEInfoReq, QAsnGetNEInfoRsp> manager(126, [&](const QAsnGetNEInfoReq& request) {
        QAsnGetNEInfoRsp answer = describe(request);
        if (++answers == 2) answer.result.result = 77;
        return answer;
    });
    EXPECT_EQ(PMSGetDevProperty(idsFrom(1000, 450), properties), 77);
    EXPECT_EQ(properties.size(), 200) << "the first answer is kept";
    EXPECT_EQ(manager.requests().size(), 2);
}

TEST_F(Inventory, AMissingNameIsOnlyAnErrorForSomeDevices) {
    installation.run(R"(
INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (300, 'PTN', 'IP-PTN');
INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR) VALUES (13, 100, '', '10.0.0.2'), (14, 300, '', '10.0.0.1'))");
    std::string name;
    EXPECT_EQ(PMSGetDevName(13, name), 0x39000805);
    EXPECT_EQ(PMSGetDevName(14, name), 0) << "an NE manager may have its name";
    EXPECT_EQ(PMSGetDevName(7, name), 0) << "unknown device";
    EXPECT_EQ(name, "");
}

TEST_F(Inventory, AccountsComeFromNeManagers) {
    using namespace qPMSResChange;
    const Neighbour<QAsnGetCommunicationsParaReq, QAsnGetCommunicationsParaRsp> manager(
        126, [](const QAsnGetCommunicationsParaReq& request) {
            QAsnGetCommunicationsParaRsp answer;
            if (request.nelist.size() == 1) answer.errResult.result = 5;
            for (const AsnTinyInt id : request.nelist) {
                auto& device = answer.devCommList.Append();
                device.iDevID = id;
                device.strPassword = AsnSecret("s3cret");
                device.bIsGateway = true;
                if (id == 1) device.iGNEPhyID = AsnInt(9);
            }
            return answer;
        });
    std::map<u32, stDeviceAccountInfo> accounts;
    GetDevAccountInfo(idsFrom(1, 401), accounts);
    EXPECT_THAT(sizes(manager.requests(), &QAsnGetCommunicationsParaReq::nelist), ElementsAre(200, 200, 1));
    ASSERT_EQ(accounts.size(), 400) << "without the failed answer";
    EXPECT_EQ(accounts[1].iGNEPhyID, 9);
    EXPECT_EQ(accounts[2].iGNEPhyID, 0);
    EXPECT_EQ(accounts[2].strPassword, "s3cret");
    EXPECT_TRUE(accounts[2].bIsGateway);
    EXPECT_FALSE(log.has("s3cret"));
}

TEST_F(Inventory, NeManagersAddAccessDeviceTypes) {
    using namespace qaccessgdm;
    const Neighbour<AsnNull, QAsnUncouplingDevInfoRsp> manager(126, [](const auto&) {
        QAsnUncouplingDevInfoRsp answer;
        for (const char* name : {"first", "last"}) {
            QAsnUncouplingDevInfo& type = answer.oDevInfoList.Append();
            type.iDevTypeId = 17;
            type.iVirtualDevTypeId = 1700;
            type.strDevTypeName = AsnOcts(name);
        }
        return answer;
    });
    std::map<u32, StructDevTypeInfo> types;
    EXPECT_EQ(getAccessSupportsNeSerialDeviceTypeMap(types), 0);
    ASSERT_EQ(types.size(), 1);
    EXPECT_EQ(types[17].ulDeviceTypeID, 1700);
    EXPECT_EQ(types[17].strDeviceTypeName, "last");
    EXPECT_EQ(types[17].strDevCategory, "ACCESS");
}

} // namespace
