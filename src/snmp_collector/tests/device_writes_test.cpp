// Collections enable resources on their device, and write the thresholds of the template.
#include "collect_core/library.h"
#include "dbgate/testing/installation.h"
#include "device_info/polling/device_mgmt.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "snmp/testing/agent.h"
#include "snmp/testing/snmpd.h"
#include "snmp_collector/collection_tasks/CSnmpNEUpgradeHandler.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"

namespace {

// The SQL below repeats these numbers as literals, so both have to be changed together.
constexpr u32 kTemplate = 9, kDevice = 21, kManagedDevice = 22; // the last one can only be reached through its manager

// Gives each test its own installation with two devices, whose SNMP parameters both lead to the
// agent of the fixture. A test adjusts collection and resource, lets the collector write, and then
// looks at the values and requests that arrived at the agent.
class DeviceWrites : public testing::Test {
protected:
    DeviceWrites() {
        std::string community;
        EXPECT_EQ(CPMSCommonFunctions::encryptPassword("public", community), 0);
        // Device 21 has type 100 and is asked directly. Device 22 has type 102, for which
        // TDT_SNMP_TYPE holds another way of collection. One SELECT gives both the same port and
        // community, and the community is stored encrypted, as encryptPassword() returned it.
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR)"
                         " VALUES (21, 100, 1, 'NE-21', '127.0.0.1'); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (21);"
                         "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR)"
                         " VALUES (22, 102, 1, 'NE-22', '127.0.0.1'); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (22);"
                         "INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (102, 2);"
                         "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY, SET_COMMUNITY)"
                         " SELECT DEV_ID, 1, " +
                         std::to_string(agent.port()) + ", '" + community + "', '" + community +
                         "' FROM INV_DEVICE WHERE DEV_ID IN (21, 22)");
        // In the seventh column 1 marks an upper threshold and 0 a lower one. Indicator 1001 has
        // one of each, and only the first, with 12.9 and 7.5, is expected on the device.
        installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME)"
                         " VALUES (9, 100, 1, 'Thresholds');"
                         // the lower threshold is not written to the device
                         "INSERT INTO PMS_TEMPLATE_THRESHOLD VALUES (9, 100, 7, 1001, 1, 3, 1, 12.9, 7.5, 2),"
                         " (9, 100, 7, 1001, 2, 3, 0, 5, 6, 2)");
        // One second instead of the default of three keeps the tests with a silent agent short.
        installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'SNMP_TIMEOUT_VALUE', '1')");
        // The device information is a singleton that outlives a test. Without this, the device
        // could still be known with the port of an earlier agent. It is then loaded again and set
        // online, because writes for an offline device are put off.
        CSnmpDeviceInfo::getInstance().deleteDeviceInfo(kDevice);
        DevicePtr device;
        EXPECT_EQ(CSnmpDeviceInfo::getInstance().getDevInfoByDevID(kDevice, device), rc::Ok);
        CSnmpDeviceInfo::getInstance().setDevStatus(kDevice, true);
        collection.oCollectionIndex = {.ulGranularity = 15, .ulIndiGroupID = 7};
        collection.oPMRes = {.strMibIndex = "7", .uNeID = kDevice};
        collection.uTCATmplID = kTemplate;
    }

    ~DeviceWrites() override { ZarvoAppMgr::Destroy(); } // it is connected to the managers of this installation

    // Indicators from 1000 + `first`, each with four objects on the device.
    static void describe(StCollectRes& resource, u32 last, u32 first = 1) {
        auto plan = std::make_shared<CollectPlan>();
        // With `i` = 1 and the index 7, the four objects are 1.3.6.1.4.1.99.1.1.7 to
        // 1.3.6.1.4.1.99.1.4.7. If `last` is less than `first`, the plan exists but has no
        // indicators.
        for (u32 i = first; i <= last; ++i) {
            const std::string row = "1.3.6.1.4.1.99." + std::to_string(i);
            plan->lstSnmpIndiConf.push_back(
                {std::make_shared<const StructIndicatorInfo>(StructIndicatorInfo{.ulIndicatorID = 1000 + i,
                                                                                 .strTcaValueOid1 = row + ".1.<INDEX>",
                                                                                 .strTcaValueOid2 = row + ".2.<INDEX>",
                                                                                 .strTcaRowOid1 = row + ".3.<INDEX>",
                                                                                 .strTcaRowOid2 = row + ".4.<INDEX>"}),
                 {}});
        }
        resource.pPlan = std::move(plan);
    }
    // Counts the objects in each request since the agent was created, so requests from earlier
    // steps of a test are included.
    std::vector<int> sizesOfRequests() {
        std::vector<int> sizes;
        for (const Pdu& request : agent.requests()) sizes.push_back(request.get_vb_count());
        return sizes;
    }
    // An object that was never written gives an empty text, which tests use to show that a write
    // has not happened yet.
    std::string at(const std::string& oid) { return agent.at(Oid(oid)).get_printable_value(); }

    // Members are destroyed in reverse order, so the agent is still there while the installation
    // is taken down.
    SnmpAgent agent;
    TestInstallation installation;
    _stPMCollectionInfo collection;
    StCollectRes resource;
    std::atomic<bool> isPolled = true;
};

} // namespace

TEST_F(DeviceWrites, ARequestHasAtMost52Thresholds) {
    using CCommonFunction::handleDeviceConfiguraion;
    // 14 indicators with an upper threshold, and one that only has a lower one
    installation.run(R"(
        INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME)
          WITH RECURSIVE N (I) AS (SELECT 1003 UNION ALL SELECT I + 1 FROM N WHERE I < 1015) SELECT I, 7, 'x', 'x' FROM N;
        INSERT INTO PMS_TEMPLATE_THRESHOLD SELECT 9, 100, 7, INDICATOR_ID, 1, 3, INDICATOR_ID < 1015, 20, 10, 2
          FROM TDT_INDICATOR WHERE INDICATOR_ID > 1001)");
    // With thresholds as the only purpose, isPolled shows whether the collector still has to read
    // the values itself: it stays true until the device has taken over the monitoring.
    collection.oCollectionIndex.enColType = EnCollectionType::Tca;
    describe(resource, 0);
    EXPECT_EQ(handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok);
    EXPECT_TRUE(isPolled) << "there was nothing to write";
    EXPECT_EQ(sizesOfRequests(), std::vector<int>{});

    describe(resource, 15);
    EXPECT_EQ(handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok);
    EXPECT_FALSE(isPolled) << "the device monitors its thresholds itself";
    // The numbers count objects, not thresholds. Indicators 1001 to 1014 have an upper threshold
    // and need four objects each, which makes 56: 13 indicators fill the first request with 52,
    // and the last one needs another with 4. Indicator 1015 adds nothing.
    EXPECT_EQ(sizesOfRequests(), (std::vector<int>{52, 4}));
    const std::string row = "1.3.6.1.4.1.99.1.";
    // The fractions are cut off, not rounded: 12.9 arrives as 12 and 7.5 as 7.
    EXPECT_EQ(at(row + "1.7") + ' ' + at(row + "2.7") + ' ' + at(row + "3.7") + ' ' + at(row + "4.7"), "12 7 4 4");

    isPolled = true;
    // The agent refuses each write from here on. The collector must report the error and go on
    // polling, since the device doesn't have the thresholds.
    agent.onSet = [](const Pdu&) { return 5; };
    EXPECT_NE(handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok);
    EXPECT_TRUE(isPolled);

    // Only indicator 1015 is left, which has just a lower threshold. The agent would still refuse
    // a write, so the result Ok also shows that none was tried.
    describe(resource, 15, 15);
    resource.formerIndexes = {"8"};
    const std::size_t before = agent.requests().size();
    EXPECT_EQ(handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok) << "lower thresholds are not written";
    EXPECT_FALSE(isPolled) << "its values would not be used";
    EXPECT_EQ(agent.requests().size(), before) << "nothing was written for the former index either";
}

TEST_F(DeviceWrites, AResourceIsEnabledOnce) {
    const StandIns neManagers;
    const std::string enabled = "1.3.6.1.4.1.98.7";
    collection.oPMRes.strEnableFormula = "1.3.6.1.4.1.98.<INDEX>";
    for (const bool isBehindProxy : {false, true}) {
        CSnmpDeviceInfo::getInstance().setProxyCollector(kDevice, isBehindProxy);
        // Disabled again for the second round. Otherwise the first call would find the value 1 and
        // only read it, and the count would be 1 instead of 2.
        agent.put(Vb(Oid(enabled), std::int32_t(2)));
        const std::size_t before = agent.requests().size();
        // The counts are totals since `before`: the first call reads and writes, which makes 2,
        // and the second call adds one read, which makes 3.
        for (const std::size_t requests : {2, 3}) { // read and written; then only read
            EXPECT_EQ(CCommonFunction::handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok);
            EXPECT_EQ(at(enabled), "1");
            EXPECT_EQ(agent.requests().size() - before, requests);
        }
    }
}

TEST_F(DeviceWrites, ResourcesAreEnabledAsTheNewVersionRequires) {
    installation.run("INSERT INTO TDT_RES_ENABLE_FORMULA (MAIN_TYPE_ID, SUB_TYPE_ID, DEV_TYPE_ID, FORMULA)"
                     " VALUES (21, -1, 100, '1.3.6.1.4.1.98.<INDEX>')");
    collection.oCollectionIndex.strResID = "PORT=8";
    // Matches MAIN_TYPE_ID of the inserted formula. That it equals the number of the device is a
    // coincidence; the device is matched by its type, 100.
    collection.oPMRes.nMainType = 21;
    collection.oPMRes.strEnableFormula = "1.3.6.1.4.1.97.<INDEX>";
    const auto registered = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(collection);
    std::list<CollectionRef> known;
    EXPECT_EQ(CMonitoringCollTaskMgr::getInstance().insertCollection({registered}, known), rc::Ok);
    CSnmpNEUpgradeHandler::handleNEUpgrade({kDevice});
    // The registry was given this same record, so the new formula can be seen through
    // `registered`. The old one ended in 97.<INDEX>.
    EXPECT_EQ(registered->get()->oPMRes.strEnableFormula, "1.3.6.1.4.1.98.<INDEX>");
    // The registry is a singleton too, so the collection has to be removed or later tests would
    // find it.
    CMonitoringCollTaskMgr::getInstance().deleteCollection(collection.oCollectionIndex);
}

TEST_F(DeviceWrites, ReachDevicesThroughTheirManager) {
    const StandIns neManagers;
    collection.oPMRes.uNeID = kManagedDevice;
    collection.oPMRes.strEnableFormula = "1.3.6.1.4.1.98.<INDEX>";
    agent.put(Vb(Oid("1.3.6.1.4.1.98.7"), std::int32_t(2)));
    describe(resource, 1);
    EXPECT_EQ(CCommonFunction::handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok);
    EXPECT_EQ(at("1.3.6.1.4.1.98.7"), "1");
    collection.oCollectionIndex.enColType = EnCollectionType::Tca;
    EXPECT_EQ(CCommonFunction::handleDeviceConfiguraion(collection, resource, isPolled), rc::Ok);
    EXPECT_EQ(at("1.3.6.1.4.1.99.1.1.7"), "12");
}

TEST_F(DeviceWrites, AreRepeatedWhenASilentDeviceResponds) {
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    auto resources = std::make_shared<StCollectRes>();
    describe(*resources, 1);
    collection.uMonitorStatus = EnCollectionStatus::Monitoring;
    // Uses the collection of the fixture as a pattern: it is changed for each task before a new
    // record is made from it. All tasks share the same resource and plan.
    const auto taskOf = [&](const char* resId, EnCollectionType type, const char* enableFormula) {
        collection.oCollectionIndex.strResID = resId;
        collection.oCollectionIndex.enColType = type;
        collection.oPMRes.strEnableFormula = enableFormula;
        auto task = std::make_shared<StCollectTask>();
        task->pCollectRes = resources;
        task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(collection);
        std::list<CollectionRef> known;
        EXPECT_EQ(registry.insertCollection({task->pStPMCollection}, known), rc::Ok);
        return task;
    };
    const std::vector<ScheduledTask> tasks{taskOf("PORT=7", EnCollectionType::Tca, ""),
                                           taskOf("PORT=8", EnCollectionType::Data, "1.3.6.1.4.1.98.<INDEX>")};
    // Declared before the processor and so destroyed after it; the handler that is installed below
    // refers to both.
    int writes = 0;

    CSNMPCollectionProcessor processor;
    agent.beSilent(true);
    const std::string threshold = "1.3.6.1.4.1.99.1.1.7", enabled = "1.3.6.1.4.1.98.7";
    for (const ScheduledTask& task : tasks) processor.writeDeviceConfiguration({task}); // at the same time
    // Waits until the failed writes have made the device offline. Without this, the check below
    // could not tell a write that is held back from one that is still under way.
    EXPECT_TRUE(eventually([] {
        return CPMSnmpDeviceMgmt::getInstance()->getDevPollingStatus(kDevice, false) == DEV_POLL_STATUS_OFFLINE;
    }));
    agent.beSilent(false);
    processor.writeWhatWasMissed();
    EXPECT_EQ(at(threshold), "") << "the collector still considers it offline";
    // Sets the device online in each attempt, so the wait doesn't depend on whether something
    // marks it offline again in between. Both kinds of write have to be made up for, the threshold
    // and the enabling.
    EXPECT_TRUE(eventually([&] {
        CSnmpDeviceInfo::getInstance().setDevStatus(kDevice, true);
        processor.writeWhatWasMissed();
        return at(threshold) == "12" && at(enabled) == "1";
    }));

    // If the first packet of a request is lost, its repetition can arrive after the new thresholds, and undo them.
    agent.onSet = [&](const Pdu&) {
        if (++writes == 1) {
            // Changes the template while the first request is still being answered, and asks for
            // the same task again. Now the agent is about to accept 12, although 20 is wanted.
            installation.run("UPDATE PMS_TEMPLATE_THRESHOLD SET TRIGGER_VALUE = 20 WHERE TRIGGER_VALUE = 12.9");
            EXPECT_EQ(updateTempateInfo(9), rc::Ok);
            processor.writeDeviceConfiguration({tasks.front()});
        }
        // The second request is refused, so 20 can only arrive if the processor remembers the
        // failed write and writeWhatWasMissed() repeats it.
        return writes == 2 ? 5 : 0;
    };
    processor.writeDeviceConfiguration({tasks.front()});
    EXPECT_TRUE(eventually([&] {
        processor.writeWhatWasMissed();
        return at(threshold) == "20";
    }));
    for (const ScheduledTask& task : tasks) registry.deleteCollection(task->pStPMCollection->get()->oCollectionIndex);
}

TEST_F(DeviceWrites, ADeviceThatOnlyIgnoresThemStaysOnline) {
    // Only writes are left without an answer: each one delays the answers by an hour, far beyond
    // the time-out, and the handler for reads below removes the delay again.
    agent.onSet = [this](const Pdu&) {
        agent.answerAfter(std::chrono::hours(1));
        return 0;
    };
    agent.beforeReads([this] { agent.answerAfter({}); });
    collection.oPMRes.strEnableFormula = "1.3.6.1.4.1.98.<INDEX>";
    auto task = std::make_shared<StCollectTask>();
    task->pCollectRes = std::make_shared<StCollectRes>();
    task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(collection);
    const LogCapture log(4);
    CSNMPCollectionProcessor processor;
    processor.writeDeviceConfiguration({task});
    // The failure has to be seen first. The fixture sets the device online, so the check of the
    // status would otherwise succeed before the write was even tried.
    EXPECT_TRUE(eventually([&] { return log.has("Failed to set on device"); }));
    EXPECT_TRUE(eventually([] {
        DevicePtr device;
        return CSnmpDeviceInfo::getInstance().getDevInfoByDevID(kDevice, device) == rc::Ok && device->ucDevStatus;
    }));
}

TEST_F(DeviceWrites, ReachAnSnmpV3DeviceThatWasOfflineAtFirst) {
    constexpr u32 kV3 = 23;
    // The user may only read, and only with encrypted requests, so a successful read shows that
    // both passwords were decrypted and used correctly.
    Snmpd v3("createUser op SHA authpass1 AES privpass1\nrouser op priv\nsysServices 72\n");
    std::string authentication, privacy;
    EXPECT_EQ(CPMSCommonFunctions::encryptPassword("authpass1", authentication), 0);
    EXPECT_EQ(CPMSCommonFunctions::encryptPassword("privpass1", privacy), 0);
    installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR)"
                     " VALUES (23, 100, 1, 'NE-23', '127.0.0.1');"
                     "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, USER_NAME, AUTH_PROTOCOL, AUTH_PWD,"
                     " PRIV_PROTOCOL, PRIV_PWD) VALUES (23, 3, " +
                     std::to_string(v3.port()) + ", 'op', 3, '" + authentication + "', 4, '" + privacy + "')");
    // The device is loaded while nothing answers at its port, so nothing can be learned from it
    // then. SNMPv3 needs the engine ID of the agent before it can send an authenticated request,
    // and this has to be made up for after the restart.
    v3.stop();
    DevicePtr device;
    EXPECT_EQ(CSnmpDeviceInfo::getInstance().getDevInfoByDevID(kV3, device), rc::Ok);
    v3.restart();
    // The object is sysServices, which the configuration above sets, so it has a value that can be
    // read.
    EXPECT_EQ(CDataCollectionCommonFunctions::checkIfResourceEnabled("1.3.6.1.2.1.1.7.0", kV3), rc::Ok);
}
