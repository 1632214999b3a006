// The collector from its start to its end, as the launcher runs it.
#include "dbgate/testing/installation.h"
#include "look_often.h"
#include "messages/pms_server_collector.h"
#include "messages/qinventoryne.h"
#include "moved_clock.h"
#include "pm_server.h"
#include "seed_device.h"
#include "snmp/target.h"
#include "snmp/testing/agent.h"
#include "snmp/testing/snmpd.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

// Port 1 of device 12 has two rows that differ in collection type and template, which the
// collector must join to one collection. Device 13 has a single row. The three rows belong to
// process 3011 with handle 15, the pair under which the collector is expected to register.
constexpr const char* kConfiguration = R"(
    INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES
        (13, 100, 1, 'NE-13', '127.0.0.1');
    INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (13);
    INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, TDT_NAME, MIB_INDEX) VALUES
        (2, 'NE=13,PORT=1', 100, 'lo', 13, 6, 'Router', '1');
    INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
        (2, 100, 1, 'too much');
    INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE,
                                        TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES (2, 100, 7, 1001, 1, 9, 8, 1);
    INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID) VALUES
        (5, 1, 'NE=12,PORT=1', 100), (6, 2, 'NE=12,PORT=1', 100);
    INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MAIN_TYPE, SUB_TYPE,
                                MIB_INDEX, MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID,
                                PROC_HANDLE) VALUES
        ('NE=12,PORT=1', 7, 15, 0, 12, 6, -1, '1', 1, 1, 1, '2020-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 15),
        ('NE=12,PORT=1', 7, 15, 1, 12, 6, -1, '1', 2, 1, 1, '2020-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 15),
        ('NE=13,PORT=1', 7, 15, 0, 13, 6, -1, '1', 1, 1, 1, '2020-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 15);
)";

// The collector expects communities and passwords enciphered in the database, so plain text can't
// be inserted there.
std::string stored(const std::string& secret) {
    std::string enciphered;
    EXPECT_EQ(ZARVOAESCipher::encryptEx(secret, enciphered), 0);
    return enciphered;
}

// Runs while the collector uses the main thread.
void useCollector(const TestInstallation& installation, MovedClock& clock, SnmpAgent& first, SnmpAgent& second) {
    PmServer server{{kSnmpCollectorProcess, 0}};
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    auto& devices = CSnmpDeviceInfo::getInstance();
    // This thread starts before Bootstrap() is called, so nothing may be asked of the registry
    // until it is initialised. A failed assertion returns from this function, and the caller then
    // ends the process with code 1.
    ASSERT_TRUE(eventually([&] { return registry.isInitialized(); }));
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTOR WHERE PROC_ID = 3011 AND PROC_HANDLE = 15 AND "
                                 "COLLECTOR_NAME = 'SNMPCollector'"),
              "1");
    _stPMCollectionInfo wanted, found;
    wanted.oCollectionIndex = {.strResID = "NE=12,PORT=1", .ulGranularity = 15, .ulIndiGroupID = 7};
    // Finding the collection is not enough: the type becomes DataAndTca when both rows have been
    // joined. The result then carries template 1 for the data, template 2 for the thresholds, and
    // the monitor instance of template 1.
    ASSERT_TRUE(eventually([&] {
        return registry.getCollectionInfo(wanted, found) == rc::Ok &&
               found.oCollectionIndex.enColType == EnCollectionType::DataAndTca;
    }));
    EXPECT_EQ(found.uTmplID, 1u);
    EXPECT_EQ(found.uTCATmplID, 2u);
    EXPECT_EQ(found.oCollectionIndex.uMonitorInstID, 5u);
    DevicePtr device;
    ASSERT_EQ(devices.getDevInfoByDevID(12, device), rc::Ok);
    // The database says TIMEOUT 8 and RETRIES 5, so these expectations show that the values are
    // not taken over as they stand.
    EXPECT_EQ(device->pTarget->get_timeout(), 300);
    EXPECT_EQ(device->pTarget->get_retry(), 2);

    // The device moves to another port between two periods.
    lookAtTheClockOften();
    const auto nextPeriod = [&] { clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1); };
    nextPeriod();
    nextPeriod();
    EXPECT_TRUE(eventually([&] { return !first.requests().empty(); }));
    // The row has to change before the message is sent, because the message names the device but
    // not its new port.
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(second.port()) + " WHERE DEV_ID = 12");
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt moved;
    moved.neID = 12;
    server.tell(93, moved);
    // Looks the device up again on each attempt, since `device` may still point to the state
    // before the change.
    EXPECT_TRUE(eventually([&] {
        return devices.getDevInfoByDevID(12, device) == rc::Ok && device->stSnmpPara.iPortNum == second.port();
    }));
    // Counted after the new port is in effect. One more period must then reach the second agent
    // and leave this number unchanged.
    const std::size_t asked = first.requests().size();
    nextPeriod();
    EXPECT_TRUE(eventually([&] { return !second.requests().empty(); }));
    EXPECT_EQ(first.requests().size(), asked);

    qinventoryne::QAsnNotefyUpdateDevTypeReq types;
    using Response = qinventoryne::QAsnNotefyUpdateDevTypeRsp;
    // A request without any entry is answered with Failed.
    EXPECT_EQ(server.ask<Response>(0xB02C18, types).result.result.asUnsigned(), rc::Failed);
    // The list is not cleared between the rounds. The second request holds type 100 and type 999,
    // so one type that can't be set makes the whole answer Failed.
    for (const auto& [type, result] : {std::pair{100, u32{rc::Ok}}, std::pair{999, u32{rc::Failed}}}) {
        auto& change = types.updateDevTypeInfoLst.Append();
        change.neID = 12;
        change.typeID = type;
        EXPECT_EQ(server.ask<Response>(0xB02C18, types).result.result.asUnsigned(), result);
    }

    // Both devices deliver rates, the second by SNMPv3.
    const auto areStored = [] {
        // The agents' counters stay at 1000, so a rate of 0 is right for device 12. The comparison
        // accepts it but leaves out NULL.
        return storedValues("LOGIC_ID = 1 AND I1001 >= 0") && storedValues("LOGIC_ID = 2 AND I1001 >= 0");
    };
    // Checks before each move of the clock and stops as soon as both devices have a value, after
    // 15 periods at most.
    for (int periods = 0; periods < 15 && !eventually(areStored, 2s); ++periods) nextPeriod();
    EXPECT_TRUE(areStored());
}

} // namespace

// Ends its process, with exit code 0 on success.
TEST(Process, DISABLED_RunsUntilItIsStopped) {
    const TestInstallation installation;
    std::ofstream(installation.root / "etc/platform.json") << R"({"cloudNode": false})"; // in other tests, it is one
    // Both play device 12, one at its old port and one at its new one, and so have the same
    // counters.
    SnmpAgent first, second;
    for (SnmpAgent* const agent : {&first, &second})
        for (const char* const column : {"10.1", "16.1"})
            agent->put(Vb(Oid(std::string("1.3.6.1.2.1.2.2.1.") + column), Counter32(1000)));
    // The user, protocols and passwords must match the row of device 13 below, or its requests are
    // rejected.
    const Snmpd v3("createUser op SHA authpass1 AES privpass1\nrouser op priv\n");
    installation.run(kConfiguration);
    selectCollector(installation);
    // Has no WHERE and changes every row in the table, so it must run before the row of device 13
    // is inserted.
    installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 8, RETRIES = 5, PORT = " + std::to_string(first.port()) +
                     ", GET_COMMUNITY = '" + stored("public") + "'");
    installation.run("INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, USER_NAME, AUTH_PROTOCOL, AUTH_PWD, "
                     "PRIV_PROTOCOL, PRIV_PWD) VALUES (13, 3, " +
                     std::to_string(v3.port()) + ", 'op', 3, '" + stored("authpass1") + "', 4, '" +
                     stored("privpass1") + "')");
    MovedClock clock(installation.root / "clock");
    // Bootstrap() keeps the main thread busy until the service stops, so the checks need a thread
    // of their own.
    std::thread user([&] {
        useCollector(installation, clock, first, second);
        // _exit() doesn't flush the output buffers, so without this the messages of failed
        // expectations could be lost.
        std::fflush(nullptr);
        if (testing::Test::HasFailure()) _exit(1);
        StopService();
    });
    char name[] = "snmp-collector";
    char* arguments[] = {name, nullptr};
    // The process has to end in here: `user` is not joined, and destroying a joinable std::thread
    // would call std::terminate.
    Bootstrap(1, arguments);
}

TEST(Process, StartsCollectsAndStops) {
    const TestInstallation installation;
    // The test above ends its process, so it is run in a second copy of this program, where the
    // other tests are not affected. Its exit code is the result.
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    const std::string environment =
        "TMPDIR=" + installation.root.string() +                  // its files are deleted with the installation
        " TSAN_OPTIONS=\"$TSAN_OPTIONS report_thread_leaks=0\" "; // it doesn't join its threads
    // Goes through a shell, which expands TSAN_OPTIONS and so keeps the options that are already
    // set.
    EXPECT_EQ(std::system(
                  (environment + self + " --gtest_also_run_disabled_tests --gtest_filter=Process.DISABLED_*").c_str()),
              0);
}

TEST(Process, UsesTheInstanceNumberInItsArguments) {
    const TestInstallation installation;
    ChildProcess collector(PM_BINARY_DIR "/bin/snmp-collector", {"-p", "3"});
    // The row shows that the number after -p became the handle. Waiting for it also makes sure
    // that the start has come this far before SIGTERM is sent.
    EXPECT_TRUE(eventually([&] {
        return installation.value("SELECT COUNT(*) FROM PMS_COLLECTOR WHERE PROC_ID = 3011 AND PROC_HANDLE = 3") == "1";
    }));
    collector.signal(SIGTERM);
    EXPECT_EQ(collector.wait(), 0);
}
