// The devices of the collector, and notifications about them.
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/follow_ups.h"
#include "dbgate/testing/installation.h"
#include "device_info/lookups.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/q_pms_collector_server.h"
#include "messages/qinventorydctools.h"
#include "messages/qinventoryne.h"
#include "messages/topology.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/inventory.h"
#include "snmp/codec.h"
#include "snmp/target.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpConfigTask.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CHandleTrapNotificationTask.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/devices/CSnmpDeviceInfoTask.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/hand_over.h"
#include "zarvo_taskmgr/message_bus.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The numbers match the DEV_ID values of the inserted rows. 31 to 35 come from the fixture. 36 is
// inserted only by the test about proxies, which needs a device of another type.
constexpr u32 kDevice = 31, kOther = 32, kV3 = 33, kWithoutPara = 34, kNoAddress = 35, kProxied = 36;

// The installation is new for each test, but the device collection is a singleton that lives as
// long as the process. A record left in it would be found by the next test instead of being read
// from that test's own tables.
class Devices : public testing::Test {
protected:
    // TIMEOUT 8 and RETRIES 5 differ from the 300 and 2 that the first test expects, so a target
    // that took them from the row would be noticed. Device 34 has no row in INV_SNMP_PARA. Type
    // 101 is there for the tests that change the type of a device.
    Devices() {
        installation.run(R"(
            INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, DETAIL_VERSION) VALUES
                (31, 100, 1, 'NE-31', '127.0.0.1', 'V1'), (32, 100, 1, 'NE-32', '127.0.0.1', 'V1'),
                (33, 100, 1, 'NE-33', '127.0.0.1', 'V1'), (34, 100, 1, 'NE-34', '127.0.0.1', 'V1'),
                (35, 100, 1, 'NE-35', '', 'V1');
            INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, USER_NAME, ENGINE_ID) VALUES
                (31, 1, 1161, 8, 5, '', ''), (32, 0, 1161, 8, 5, '', ''), (33, 3, 1161, 8, 5, 'op', '8000010203'),
                (35, 1, 1161, 8, 5, '', '');
            INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Bigger router', 'Router');
            INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 1, 'V7'))");
    }
    // The body runs before the members are destroyed, so the installation still exists during this
    // cleanup. 34 and 35 are left out because loading them is expected to fail.
    ~Devices() override {
        for (const u32 devId : {kDevice, kOther, kV3, kProxied})
            devices.deleteDeviceInfo(devId); // the next test loads them again
        ZarvoAppMgr::Destroy();
    }
    // Loads the device if necessary and checks the result code. A wrong code is reported but
    // doesn't end the test, so a caller that uses the pointer straight away relies on the load
    // having succeeded.
    DevicePtr device(u32 devId, u32 expected = rc::Ok) {
        DevicePtr found;
        EXPECT_EQ(devices.getDevInfoByDevID(devId, found, true), expected) << devId;
        return found;
    }
    // Delivers an encoded notification the way the task would receive it, on the calling thread.
    // The task object is gone before the follow-ups are settled, so these can't depend on it.
    // Callers check the devices right afterwards, which is why settling belongs in here.
    template <class Task> static void tell(u32 command, const AsnType& body) {
        ZarvoCmdMSG message(command, {}, body.encoded());
        Task(nullptr, "task").ZarvoTaskCmdRecv(&message);
        FollowUps::fromInventory().settle();
    }

    // Must stay the first member: it is then constructed before getInstance() is called for the
    // next one, and destroyed after the fixture's cleanup.
    TestInstallation installation;
    CSnmpDeviceInfo& devices = CSnmpDeviceInfo::getInstance();
};

// Attribute 83 carries the detailed version. ChangeWithTheInventory sends it and then finds the
// text in strDevDetailVersion.
AsnResAttrTab version(const char* text) { return {{}, 83, AsnOcts(text), 0}; }

} // namespace

TEST_F(Devices, AreLoadedOnFirstUse) {
    // The lowest and the highest number are rejected as invalid, while 77 below is a possible
    // number that just has no row. The two cases have different result codes.
    for (const u32 devId : {0u, ~0u}) device(devId, rc::InvalidDeviceId);
    device(77, rc::NeManagerUnreachable); // could know it
    device(kWithoutPara, rc::NoSnmpParameters);
    // This device does have a row in INV_SNMP_PARA, hence another code than for the one before.
    device(kNoAddress, rc::NoSnmpData);

    const DevicePtr known = device(kOther);
    // The row of this device has VERSION 0, which stands for SNMPv1.
    EXPECT_EQ(known->pTarget->get_version(), version1);
    EXPECT_EQ(known->pTarget->get_timeout(), 300) << "the installation's setting";
    EXPECT_EQ(known->pTarget->get_retry(), 2);
    EXPECT_EQ(device(kV3)->pTarget->get_version(), version3);

    // The failed lookup of 77 above must not have left an entry, otherwise there would be
    // something to delete.
    EXPECT_EQ(devices.deleteDeviceInfo(77), rc::InvalidDeviceId);
    // The flag is only set in memory. It has to disappear with the record, which the check after
    // the next load confirms.
    devices.setProxyCollector(kOther, true);
    EXPECT_EQ(devices.deleteDeviceInfo(kOther), rc::Ok);
    installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'new' WHERE DEV_ID = 32");
    EXPECT_EQ(device(kOther)->strDeviceName, "new");
    EXPECT_FALSE(device(kOther)->bIsProxyCollector);
    // Deleting removes the record from the collection, but a holder of the pointer keeps it alive.
    // The new load creates another record and leaves this one unchanged.
    EXPECT_EQ(known->strDeviceName, "NE-32") << "the old record can still be used";
}

// 36 and 32 both get a row in INV_DEV_ACCESS with IS_GATEWAY 0. What separates them is the device
// type, and only 36 may end up marked.
TEST_F(Devices, BehindAProxyAreMarkedWhenTheirManagerAnswers) {
    installation.run(
        "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, DETAIL_VERSION) "
        "VALUES (36, 1911, 1, 'NE-36', '', 'V1'); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION) VALUES (36, 1);"
        "INSERT INTO INV_DEV_ACCESS (DEV_ID, IS_GATEWAY) VALUES (36, 0), (32, 0)");
    // Loading succeeds while no manager is running. The mark is missing at first and has to be
    // added later.
    EXPECT_FALSE(device(kProxied)->bIsProxyCollector);
    const StandIns neManagers;
    // The answer may take more than one pass to arrive, so the update is repeated until the mark
    // is there.
    EXPECT_TRUE(eventually([&] {
        devices.updateProxyDevices(); // as in each pass
        return device(kProxied)->bIsProxyCollector;
    }));

    CollectionList created; // the command may have to write to the devices
    for (const u32 devId : {kProxied, kOther}) {
        // Without deleting, loadNewNEs would find both records already present, and the mark from
        // the first part would satisfy the check.
        devices.deleteDeviceInfo(devId);
        auto collection = std::make_shared<_stPMCollectionInfo>();
        collection->oPMRes.uNeID = devId;
        created.push_back(std::move(collection));
    }
    devices.loadNewNEs(created);
    // Checked at once, not with eventually(): the mark must be there when loadNewNEs returns,
    // because the collections are used next.
    EXPECT_TRUE(device(kProxied)->bIsProxyCollector);

    // The order makes the last check meaningful. Once 36 is marked, the answer about 32 has been
    // handled as well, so a false there is a result and not just an answer that is still on its
    // way.
    for (const u32 devId : {kOther, kProxied}) { // the manager answers in this order
        // Cleared by hand, so that a mark seen later can only come from handling the notification.
        devices.setProxyCollector(devId, false);
        Pms_Server_Collector::AsnNESnmpParamUpdateRpt report;
        report.neID = devId;
        tell<CSnmpDeviceInfoTask>(cmd::SnmpParametersChanged, report);
    }
    EXPECT_TRUE(eventually([&] { return device(kProxied)->bIsProxyCollector; }));
    EXPECT_FALSE(device(kOther)->bIsProxyCollector) << "devices of its type have none";

    // With an ordinary type and an address of its own the device no longer needs a proxy, and the
    // notification has to remove the mark.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 100, IP_ADDR = '127.0.0.1' WHERE DEV_ID = 36");
    AsnResourceReq request;
    request.res.resDN = AsnOcts("NE=36");
    request.res.maintype = 1;
    request.res.subtype = 100;
    tell<CSnmpDeviceInfoTask>(cmd::ResourceUpdated, request);
    EXPECT_FALSE(device(kProxied)->bIsProxyCollector);
}

// One reason is that its NE manager doesn't respond.
TEST_F(Devices, AnUnknownDeviceDoesNotAffectOthers) {
    // The valid device stands between one that is unknown and one without parameters, so a failure
    // on either side must not end the loop or discard its record. The name is changed afterwards:
    // still seeing "NE-31" proves that the record was loaded by this call and not by the lookup in
    // the check.
    devices.handleAddDeviceInfo({77, kDevice, kWithoutPara}, true);
    installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'later'");
    EXPECT_EQ(device(kDevice)->strDeviceName, "NE-31");
}

TEST_F(Devices, ChangeWithTheirParameters) {
    const DevicePtr before = device(kDevice);
    installation.run("UPDATE INV_SNMP_PARA SET PORT = 1162 WHERE DEV_ID = 31");
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt report;
    report.neID = kDevice;
    tell<CSnmpDeviceInfoTask>(93, report);
    EXPECT_EQ(device(kDevice)->stSnmpPara.iPortNum, 1162);
    // The notification replaces the record. A task that still holds the former one keeps a
    // consistent set of parameters.
    EXPECT_EQ(before->stSnmpPara.iPortNum, 1161);

    qinventorydctools::QAsnDevicePropertiesLst gateways;
    // The mark is the opposite of the gateway property. False comes first because a newly loaded
    // device is unmarked, so each of the two steps has to change something.
    for (const bool isGateway : {false, true}) {
        gateways.resize(1);
        gateways.front().iDevID = kDevice;
        gateways.front().bIsGateway = isGateway;
        tell<CSnmpDeviceInfoTask>(54151, gateways);
        EXPECT_EQ(device(kDevice)->bIsProxyCollector, !isGateway);
    }
}

TEST_F(Devices, ThatAreOfflineDoNotDelayNotifications) {
    // Loaded before the clock starts, so that the time covers only the notification with its
    // follow-ups and the deletion. Waiting for an SNMP answer in either of them would count
    // against the one second.
    device(kV3);
    const auto begin = std::chrono::steady_clock::now();
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt report;
    report.neID = kV3;
    tell<CSnmpDeviceInfoTask>(cmd::SnmpParametersChanged, report);
    devices.deleteDeviceInfo(kV3);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 1s);
}

TEST_F(Devices, AreReachedDirectlyAfterLeavingTheirManager) {
    // COLLECT_METHOD 2 makes the devices load without a target, although their address and
    // parameters are still in the tables.
    installation.run("INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (102, 2);"
                     "UPDATE INV_DEVICE SET DEV_TYPE_ID = 102 WHERE DEV_ID IN (31, 32)");
    for (const u32 devId : {kDevice, kOther}) EXPECT_FALSE(device(devId)->pTarget);
    // This changes only the tables. The loaded records stay without a target until a notification
    // arrives, and each device gets a different kind: 31 a changed resource attribute, 32 a
    // version report. Both kinds must create the target.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 100 WHERE DEV_ID IN (31, 32)");
    AsnResIfModifyResAttrReqSeqOf attributes;
    attributes.push_back({{}, AsnOcts("NE31;"), 1, 100, 0});
    attributes.front().aResAttrTab.getOrCreate().push_back(version("V2"));
    tell<CSnmpDeviceInfoTask>(1567, attributes);
    Pms_Server_Collector::AsnDevAttrUpdateRpt report;
    report.neID = kOther;
    report.neCommInfo.neTypeId = 100;
    tell<CSnmpDeviceInfoTask>(cmd::DeviceVersionChanged, report);
    for (const u32 devId : {kDevice, kOther}) EXPECT_TRUE(device(devId)->pTarget) << devId;

    // The opposite direction, announced only as a change of parameters. The type has to be read
    // again too, or the target would be kept.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 102, IP_ADDR = '127.0.0.2' WHERE DEV_ID = 31");
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt parameters;
    parameters.neID = kDevice;
    tell<CSnmpDeviceInfoTask>(cmd::SnmpParametersChanged, parameters);
    EXPECT_FALSE(device(kDevice)->pTarget) << "it would still have the former address later";
}

// For every kind of notification about a new type or version, the device's collect tasks are created again.
TEST_F(Devices, ChangeWithTheInventory) {
    device(kDevice);
    // Captures for the whole test, so the numbers expected below are totals and not the increase
    // per step.
    const LogCapture log(3);
    // Counts how often the tasks of device 31 were planned again. It has no collections here, so
    // each time leaves one line saying that there are none to upgrade. An unchanged total after a
    // notification means that nothing was planned again.
    const auto replanned = [&](const char* version, u16 type) {
        EXPECT_EQ(device(kDevice)->strDevDetailVersion, version);
        EXPECT_EQ(device(kDevice)->usDevTypeID, type);
        std::size_t count = 0;
        for (const LogLine& line : log.lines())
            count += line.text.starts_with("No collections to be upgraded, Device ID 31");
        return count;
    };
    // Another main type, a name without its semicolon and a device that isn't in the inventory
    // come first. None of them may keep the last entry, which is valid, from being handled.
    AsnResIfModifyResAttrReqSeqOf attributes;
    for (const auto& [dn, mainType] :
         {std::pair{"NE31;", 2}, std::pair{"NE1", 1}, std::pair{"NE1;", 1}, std::pair{"NE31;", 1}}) {
        AsnResourceTab resource{{}, AsnOcts(dn), mainType, 100, 0};
        resource.aResAttrTab.getOrCreate().push_back(version("V2"));
        attributes.push_back(resource);
    }
    tell<CSnmpDeviceInfoTask>(1567, attributes);
    EXPECT_EQ(replanned("V2", 100), 1u);
    tell<CSnmpDeviceInfoTask>(1567, attributes);
    EXPECT_EQ(replanned("V2", 100), 1u) << "unchanged";

    AsnResourceNotifyList topology;
    for (const char* dn : {"NE77;", "NE31;"}) { // the first is unknown
        AsnResourceNotify resource{{}, AsnOcts(dn)};
        resource.lstattr.getOrCreate().push_back(version("V3"));
        topology.push_back(resource);
    }
    tell<CSnmpDeviceInfoTask>(184, topology);
    EXPECT_EQ(replanned("V3", 100), 2u);

    // The request names type 101 while INV_DEVICE still says 100, so the type must come from the
    // message. It contains no version, so both version columns have to be read from the inventory,
    // which is why they are updated before the request is sent.
    AsnResourceReq request;
    request.res.resDN = AsnOcts("NE=31");
    request.res.maintype = 1;
    request.res.subtype = 101;
    installation.run(
        "UPDATE INV_DEVICE SET DEV_VERSION_ID = 2, DETAIL_VERSION = 'V7R2' WHERE DEV_ID = 31;"
        "INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 2, 'V7')");
    tell<CSnmpDeviceInfoTask>(1542, request);
    EXPECT_EQ(replanned("V7R2", 101), 3u);
    EXPECT_EQ(device(kDevice)->usDevVersionID, 2) << "both as after a restart";

    // Only the version number changes from 2 to 1 and the detailed text stays "V7R2". That alone
    // must be enough to plan again.
    installation.run("UPDATE INV_DEVICE SET DEV_VERSION_ID = 1 WHERE DEV_ID = 31");
    tell<CSnmpDeviceInfoTask>(1542, request);
    EXPECT_EQ(replanned("V7R2", 101), 4u);
    EXPECT_EQ(device(kDevice)->usDevVersionID, 1);

    installation.run("UPDATE INV_DEVICE SET DEV_VERSION_ID = 2 WHERE DEV_ID = 31");
    Pms_Server_Collector::AsnDevAttrUpdateRpt report;
    report.neID = kDevice;
    // The type goes back from 101 to 100 and the version number from 1 to 2 in the same report.
    // Together they count as one change: the total rises from 4 to 5.
    report.neCommInfo.neTypeId = 100;
    for (int i = 0; i < 2; ++i) { // the second changes nothing
        tell<CSnmpDeviceInfoTask>(cmd::DeviceVersionChanged, report);
        EXPECT_EQ(replanned("V7R2", 100), 5u);
        EXPECT_EQ(device(kDevice)->usDevVersionID, 2);
    }

    // The router was replaced by another model. The notification about its new type comes later.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 101, IP_ADDR = '127.0.0.2' WHERE DEV_ID = 31");
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt parameters;
    parameters.neID = kDevice;
    // The message contains just the device number, so type 101 is found by reading the inventory.
    // The first pass raises the total to 6, the second finds nothing new.
    for (int i = 0; i < 2; ++i) {
        tell<CSnmpDeviceInfoTask>(cmd::SnmpParametersChanged, parameters);
        EXPECT_EQ(replanned("V7R2", 101), 6u);
    }

    // This type is treated as another one, which has other versions.
    installation.run("INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (103, 'New', 'Router');"
                     "INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (103, 3, 'V1');"
                     "INSERT INTO TDT_DEVICE_TYPE_MAPPING (DEV_TYPE_ID, MAPPED_TYPE_ID) VALUES (103, 100);"
                     "UPDATE INV_DEVICE SET DEV_TYPE_ID = 103, DEV_VERSION_ID = 3 WHERE DEV_ID = 31");
    // Type 103 is mapped to 100, and the record stores the mapped number. It had 101 before, so
    // this is a change and the total becomes 7.
    request.res.subtype = 103;
    tell<CSnmpDeviceInfoTask>(cmd::ResourceUpdated, request);
    EXPECT_EQ(replanned("V7R2", 100), 7u);

    // An unknown type must leave the record as it is, including the mapped type 100.
    request.res.subtype = 999;
    tell<CSnmpDeviceInfoTask>(cmd::ResourceUpdated, request);
    EXPECT_EQ(replanned("V7R2", 100), 7u) << "there is no such type";
}

// A late request may have loaded them here while another collector polled them.
TEST_F(Devices, AreLoadedAgainWhenTheyMoveToThisCollector) {
    // Puts a record with the old address into memory. Without it the check at the end would pass
    // by loading the device for the first time.
    device(kDevice);
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.9' WHERE DEV_ID = 31;"
                     "INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID,"
                     " MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) VALUES"
                     " ('NE=31,PORT=1', 99, 15, 0, 31, 1, 0, 1, '2026-01-01', '2036-01-01', 3011, 0)");
    CMonitoringCollTaskMgr::getInstance().setInitialized(true);
    // The list of devices isn't encoded. It is stored in the hand-over table, and the message body
    // holds only what put() returns for it, so this works only within one process.
    ZarvoCmdMSG message(cmd::NEsMigratedIn, {},
                        HandOverTable::put(std::make_shared<MigratedNEs>(1, kDevice), typeid(MigratedNEs)));
    CSnmpConfigTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    // The message goes to the task directly and not through tell(), so nothing has settled the
    // follow-ups yet and the check has to wait.
    EXPECT_TRUE(eventually([&] { return device(kDevice)->strDeviceIpAddress == "127.0.0.9"; }));
}

// The PM server keeps the device data. A separate process, because the first call determines the source for good.
TEST(RemoteDevicesDeathTest, GetAnAddressAndAnotherType) {
    // In this style the child starts the test program anew instead of continuing a copy of this
    // process, which may already have threads and a chosen source.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Runs in the child and returns its exit code: the final device type on success, or a small
    // number that tells which step failed.
    const auto changedType = [] {
        const TestInstallation installation;
        ZarvoAppMgr::Instance()->InitProcessEnv(3011);
        PMSInitDevInfoAccLib(true);
        // Atomic because the bus may call the handler on a thread of its own while the steps below
        // change the values.
        std::atomic<int> type = 100;
        std::atomic<const char*> address = "";
        std::unique_ptr<MessageBus> server;
        // Answers each request with device 31 and the current type and address, whatever was
        // asked. It says nothing about gateways, which the check of hasProxyCollector relies on.
        const auto answerWithDevice = [&](const CmdMSG& message) {
            q_PMS_Collector_Server::AsnlstRemoteDevAllInfo answer;
            q_PMS_Collector_Server::AsnRemoteDevAllInfo& device = answer.Append();
            device.nDevID = kDevice;
            device.oDevBasicInfo.usDevTypeID = type.load();
            device.oDevProperty.iDevID = kDevice;
            device.oDevProperty.iDevTypeID = AsnInt(type.load());
            device.oDevProperty.strDevIPAddr = AsnOcts(address.load());
            device.oDevSNMPPara.iPort = 161;
            std::string body;
            AsnEncode(answer, body);
            server->send(message.answer(body, 0));
        };
        server = std::make_unique<MessageBus>(CProcID{3010, 0}, answerWithDevice);
        CSnmpDeviceInfo& devices = CSnmpDeviceInfo::getInstance();
        DevicePtr device;
        if (devices.getDevInfoByDevID(kDevice, device, true) == rc::Ok) return 1; // without an address
        address = "127.0.0.1";
        g_isRemoteCollector = true;
        qinventorydctools::QAsnDevicePropertiesLst gateways;
        gateways.Append().iDevID = kDevice;
        ZarvoCmdMSG notification(cmd::GatewayChanged, {}, AsnType(gateways).encoded());
        // The notification is handled while the server is away, so the device data can't be
        // fetched at that moment.
        server.reset(); // for a moment
        CSnmpDeviceInfoTask(nullptr, "task").ZarvoTaskCmdRecv(&notification);
        // The server may return only after an attempt has failed. Otherwise the first attempt
        // could succeed, and the repetition wouldn't be tested.
        if (!eventually([] { return CPMSCommonFunctions::inventoryOutages() > 0; })) return 5;
        server = std::make_unique<MessageBus>(CProcID{3010, 0}, answerWithDevice);
        FollowUps::fromInventory().settle();
        if (!devices.hasProxyCollector(kDevice)) return 2; // only this notification contains it
        address = "127.0.0.2";
        std::list<u32> changed;
        // Called directly instead of through a task. It must ask the server again, since the
        // record in memory still has the former address.
        if (devices.updateSNMPParaChange(kDevice, changed) != rc::Ok ||
            devices.getDevInfoByDevID(kDevice, device, true) != rc::Ok || device->strDeviceIpAddress != "127.0.0.2")
            return 3;
        // Set before the notification is sent, so that the server and the message agree about the
        // type whichever of them is used.
        type = 101;
        qinventoryne::QAsnNotefyUpdateDevTypeReq request;
        auto& change = request.updateDevTypeInfoLst.Append();
        change.neID = kDevice;
        change.typeID = type.load();
        std::string body;
        AsnEncode(request, body);
        ZarvoCmdMSG message(cmd::DeviceTypeChanged, {}, body);
        CSnmpDeviceInfoTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
        FollowUps::fromInventory().settle();
        devices.getDevInfoByDevID(kDevice, device, true);
        return device ? int(device->usDevTypeID) : 4;
    };
    // _exit ends the child without running the destructors of static objects. An exit code of 100
    // would mean that the device kept its former type.
    EXPECT_EXIT(_exit(changedType()), testing::ExitedWithCode(101), "");
}

TEST_F(Devices, TransferTrapsAreChecked) {
    // A transfer trap needs exactly 10 bindings, so 9 and 11 are the nearest wrong counts. -1
    // stands for a trap without any PDU.
    for (const int bindings : {-1, 9, 10, 11}) {
        Pdu pdu;
        for (int i = 0; i < bindings; ++i) pdu += Vb(Oid("1.3.6.1"), std::int32_t(i));
        AsnSendTrapStrc trap;
        if (bindings >= 0) trap.strTrapPdu = snmp::encode({.community = "public"}, Pdu::Trap, pdu);
        // Created in each pass, so that messages of the previous count can't be mistaken for those
        // of this one.
        const LogCapture log(3);
        tell<CHandleTrapNotificationTask>(2256, trap);
        // Expected for invalid traps too: they are reported, and the handler still returns in the
        // normal way.
        EXPECT_TRUE(log.has("Leaving CHandleTrapNotificationTask::handleTrapNotification"));
        EXPECT_EQ(log.has("Invalid PDU"), bindings < 0);
        EXPECT_EQ(log.has("Invalid VB count"), bindings == 9 || bindings == 11) << bindings;
    }
}
