// Polls a real agent whose counters the test sets, and checks the values of the records.
#include "collect_core/library.h"
#include "dbgate/testing/installation.h"
#include "messages/commands.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/clock.h"
#include "recording_handler.h"
#include "snmp/testing/snmpd.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/polling/CSnmpProcessor.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <fstream>

using namespace std::chrono_literals;

namespace {

// The first two indicators are in the installation's database already, and the fixture redefines
// 1002 and adds 1003. Rate and growth both follow the one counter the test sets: a step of 3000 in
// 300 s is a rate of 10 and a growth of 3000.
constexpr u32 kRate = 1001, kStatus = 1002, kGrowth = 1003;

// The agent calls this script for each object; the values are in a file.
constexpr const char* kScript = R"(while read -r verb; do
    [ "$verb" = PING ] && echo PONG && continue
    read -r oid
    answer=NONE
    while read -r name type value; do
        [ "$name" = "$oid" ] && answer="$oid
$type
$value"
    done <"$1"
    echo "$answer"
done
)";

// Joins a test database, a running agent and a processor whose clock the test moves. A test calls
// interfaceOf() once per device, then setCounter() and pass() in turn; each pass() is compared
// with the sample the previous one left in the task.
class SnmpRoad : public testing::Test {
protected:
    SnmpRoad() {
        // Both tables are emptied and refilled from TDT_INDICATOR, so this has to come after the
        // formulas of 1002 and 1003 are in place.
        installation.run("UPDATE TDT_INDICATOR SET FORMULA = '1.3.6.1.2.1.2.2.1.8.<INDEX>@S', VALUE_TYPE = 1"
                         " WHERE INDICATOR_ID = 1002;"
                         "INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, FORMULA,"
                         " VALUE_TYPE, COLUMN_NAME)"
                         " VALUES (1003, 7, 'Octets', '1.3.6.1.2.1.2.2.1.10.<INDEX>@D', 1, 'I1003');"
                         "DELETE FROM TDT_DEVICE_TYPE_INDICATOR; DELETE FROM TDT_MIB_OID;"
                         "INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL,"
                         " INDICATOR_GRP_ID, FORMULA) SELECT 100, INDICATOR_ID, 1, 7, FORMULA FROM TDT_INDICATOR;"
                         "INSERT INTO TDT_MIB_OID (OID) SELECT DISTINCT FORMULA FROM TDT_INDICATOR;"
                         "INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID,"
                         " INDICATOR_ID) VALUES (1, 100, 7, 1003)");
        // The UPDATE has no WHERE and sets community and port for each row present, so device 14
        // is inserted before it and device 13, which has a user instead of a community, after it.
        // The user and passwords of 13 must agree with the createUser line in configuration.
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR)"
                         " VALUES (13, 100, 1, 'NE-13', '127.0.0.1'), (14, 100, 1, 'NE-14', '127.0.0.1');"
                         "INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (13), (14);"
                         "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION) VALUES (14, 1);"
                         "UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" +
                         stored("public") + "', PORT = " + port +
                         ";"
                         "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, USER_NAME, AUTH_PROTOCOL, AUTH_PWD,"
                         " PRIV_PROTOCOL, PRIV_PWD) VALUES (13, 3, " +
                         port + ", 'op', 3, '" + stored("authpass1") + "', 4, '" + stored("privpass1") + "')");
        CollectClock::replace(&clock);
        auto schedule = std::make_unique<CSnmpMsgSchedule>(StPollingSettings{
            .sessions = 1, .devicesPerSession = 2, .requestsPerDevice = 2, .timeout = 50, .retries = 1});
        // The handler takes a reference to the schedule, so it is made before the schedule is
        // moved away. The raw pointer kept in the fixture is valid only as long as the processor.
        auto recording = std::make_unique<RecordingHandler>(*schedule);
        handler = recording.get();
        processor = std::make_unique<CSnmpProcessor>(std::move(schedule), std::move(recording));
    }
    ~SnmpRoad() override {
        // The processor goes while the replaced clock is still installed; the clock is a member
        // and dies after this body.
        processor.reset();
        CollectClock::replace(nullptr);
        ZarvoAppMgr::Destroy(); // it is connected to the managers of this installation
    }

    static std::string stored(const std::string& secret) {
        std::string enciphered;
        EXPECT_EQ(CPMSCommonFunctions::encryptPassword(secret, enciphered), 0);
        return enciphered;
    }

    void setCounter(std::uint32_t value) {
        // The agent's script may read the file at any moment. Renaming a finished file over the
        // old one means it sees either the old counter or the new one, never half a file.
        const auto fresh = installation.root / "objects.new";
        std::ofstream(fresh) << ".1.3.6.1.2.1.2.2.1.8.1 integer 1\n.1.3.6.1.2.1.2.2.1.10.1 counter " << value << '\n';
        std::filesystem::rename(fresh, installation.root / "objects");
    }

    static ScheduledTask interfaceOf(u32 devId) {
        _stPMCollectionInfo collection;
        collection.uTmplID = 1;
        collection.oCollectionIndex = {.strResID = "PORT=1", .ulGranularity = 5, .ulIndiGroupID = 7};
        collection.oPMRes = {.strResID = "PORT=1", .strMibIndex = "1", .uNeID = devId, .nMainType = 6};
        auto task = std::make_shared<StCollectTask>();
        task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(collection);
        auto resource = std::make_shared<StCollectRes>();
        bool partial = false;
        CSnmpDeviceInfo::getInstance().deleteDeviceInfo(devId); // from another test
        EXPECT_EQ(CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, resource->pDeviceInfo), rc::Ok);
        // The plan is made from the device's information, so that is loaded first. A change to the
        // device's rows must therefore be made before interfaceOf() is called.
        EXPECT_EQ(planOfCollection(collection, *resource->pDeviceInfo->get(), resource->pPlan, partial), rc::Ok);
        resource->pCollectTask = task;
        task->pCollectRes = resource;
        EXPECT_EQ(makeCollectResourceObject(*task, false), rc::Ok);
        // A round for a device marked offline ends with DeviceOffline and no record.
        CSnmpDeviceInfo::getInstance().setDevStatus(devId, true);
        return task;
    }

    // The values of rate, status and growth, or the code of the missing record.
    std::string pass(const ScheduledTask& task, std::chrono::seconds later = 300s, refl::CDateTime period = {}) {
        // Moves the clock without waiting, so the default makes each pass one 5-minute period
        // after the last.
        clock.offset = clock.offset.load() + later;
        auto round = std::make_shared<StCollectRound>(task, EnReqType::Ordinary);
        round->varCollectTime = period;
        processor->schedule().pushSnmpReq(std::move(round));
        const std::vector<RoundEnd> ends = handler->ends(1);
        EXPECT_EQ(ends.size(), 1u);
        const RoundEnd& end = ends.front();
        return end.record ? end.value(kRate) + ' ' + end.value(kStatus) + ' ' + end.value(kGrowth)
                          : "missing " + std::to_string(end.code);
    }

    // Real time plus an offset, so time still runs between the jumps.
    struct Clock : CollectClock {
        std::chrono::steady_clock::time_point steady() const override { return CollectClock::steady() + offset.load(); }
        std::atomic<std::chrono::seconds> offset{};
    } clock;
    TestInstallation installation;
    // The members below depend on their order: this text needs installation.root, the agent needs
    // the text, and port needs the running agent.
    const std::string configuration =
        "rocommunity public\nrocommunity router@5\ncreateUser op SHA authpass1 AES privpass1\nrouser op priv\n"
        "pass_persist -p 10 .1.3.6.1.2.1.2.2.1 /bin/sh " +
        script() + " " + (installation.root / "objects").string() + "\n";
    Snmpd agent{configuration};
    const std::string port = std::to_string(agent.port());
    RecordingHandler* handler = nullptr;
    std::unique_ptr<CSnmpProcessor> processor;

private:
    // Also writes the script, so the file exists before the agent is started with its path.
    std::string script() const {
        const std::string path = installation.root / "objects.sh";
        std::ofstream(path) << kScript;
        return path;
    }
};

} // namespace

TEST_F(SnmpRoad, CountersBecomeValues) {
    const std::string none(INVALID_VALUE_TEXT);
    const StandIns neManagers;
    for (const u32 devId : {12u, 13u, 14u}) { // by SNMP v2c, v3, and over the NE channel
        SCOPED_TRACE(devId);
        const ScheduledTask port = interfaceOf(devId);
        // Set after interfaceOf(), which drops the device information held before.
        CSnmpDeviceInfo::getInstance().setProxyCollector(devId, devId == 14);
        setCounter(4294964290);
        EXPECT_EQ(pass(port), none + " 1 " + none) << "nothing to subtract yet";
        setCounter(4294967290);
        EXPECT_EQ(pass(port), "10.000000 1 3000");
        // From 4294967290 the 32-bit counter takes 6 steps to reach 0 and 5 more to reach 5:
        // growth 11, and 11 / 300 = 0.036667.
        setCounter(5);
        EXPECT_EQ(pass(port), "0.036667 1 11") << "the counter has wrapped";
        // The growth of 3000 is divided by the granularity of 5 minutes, 300 s, instead of by
        // zero.
        setCounter(3005);
        EXPECT_EQ(pass(port, 0s), "10.000000 1 3000") << "no time has passed, so a whole period is assumed";
        setCounter(3006);
        EXPECT_EQ(pass(port, 1s, refl::CDateTime() - 60s), none + " 1 " + none) << "the last answer was late";
        // 6006 - 3006 = 3000 shows that the pass before, though it gave no difference, still left
        // its sample as the new starting point.
        setCounter(6006);
        EXPECT_EQ(pass(port), "10.000000 1 3000");
    }
}

TEST_F(SnmpRoad, ATestInAVirtualRouterReadsThatRouter) {
    // The agent knows the community router@5 but not plain router, so the status 1 arrives only if
    // the VS_ID of 5 is appended to the stored community.
    installation.run("UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" + stored("router") + "' WHERE DEV_ID = 12");
    const ScheduledTask port = interfaceOf(12);
    setCounter(1000);
    port->pCollectRes->oTestReply = StReceiverIdentity{.cmdCode = cmd::TestWithAttributes};
    port->pStPMCollection->change([](_stPMCollectionInfo& record) { record.oPMRes.lstExtAttr = {{"VS_ID", "5"}}; });
    const std::string none(INVALID_VALUE_TEXT);
    EXPECT_EQ(pass(port), none + " 1 " + none);
}

TEST_F(SnmpRoad, AnAgentStopsAndComesBack) {
    const std::string none(INVALID_VALUE_TEXT);
    for (const u32 devId : {12u, 13u}) {
        SCOPED_TRACE(devId);
        const ScheduledTask port = interfaceOf(devId);
        setCounter(1000);
        pass(port);
        setCounter(4000);
        EXPECT_EQ(pass(port), "10.000000 1 3000");

        agent.stop();
        EXPECT_EQ(pass(port), "missing " + std::to_string(rc::DeviceTimeout)) << "after one retry";
        EXPECT_FALSE(port->pCollectRes->pDeviceInfo->get()->ucDevStatus);
        // The timeout has marked the device offline, so this round ends with another code.
        EXPECT_EQ(pass(port), "missing " + std::to_string(rc::DeviceOffline));

        agent.restart();
        CSnmpDeviceInfo::getInstance().setDevStatus(devId, true);
        setCounter(7000);
        // Subtracting the sample from before the stop would give 7000 - 4000 = 3000; it must not
        // be used.
        EXPECT_EQ(pass(port), none + " 1 " + none);
        setCounter(10000);
        EXPECT_EQ(pass(port), "10.000000 1 3000");
    }
}

TEST_F(SnmpRoad, ADeviceWithSnmpV3IsReplaced) {
    const std::string none(INVALID_VALUE_TEXT);
    const ScheduledTask port = interfaceOf(13);
    setCounter(1000);
    pass(port);
    // The device status is not set again here, so the first pass after each replacement has to
    // succeed by itself. The second time the counter falls from 10000 to 7000, which taken for a
    // wrap would be a growth of 4294964296.
    for (int i = 0; i < 2; ++i) {
        agent.restartAsNew(configuration);
        setCounter(7000);
        EXPECT_EQ(pass(port), none + " 1 " + none) << "the new device has other counters";
        setCounter(10000);
        EXPECT_EQ(pass(port), "10.000000 1 3000");
    }
}

TEST_F(SnmpRoad, NoKeyDecryptsAnSnmpV3Password) {
    // Only the first two characters of the stored password change; the enciphered rest stays as it
    // was.
    installation.run("UPDATE INV_SNMP_PARA SET AUTH_PWD = '9:' || substr(AUTH_PWD, 3) WHERE DEV_ID = 13");
    const LogCapture log;
    pass(interfaceOf(13));
    EXPECT_TRUE(log.has("SNMPv3: wrong authentication protocol or password"));
}
