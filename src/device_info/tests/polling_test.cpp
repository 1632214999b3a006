/*
 * Checks how device states are polled over SNMP, when polls are due, and what is asked of the
 * managers on the bus. The tests write devices into the inventory, let simulated or real agents
 * answer, fall silent or change their engine, and compare the state that CPMSnmpDeviceMgmt
 * remembers. In these states 1 means online, which is also the answer for a device that was never
 * polled, and 3 means silent. Some work is done by other threads, so tests wait for a log line or
 * a state before they go on.
 */
#include "device_info/polling/poll_schedule.h"

#include "device_info/device_adapters.h"
#include "device_info/lookups.h"
#include "device_info/polling/poll_snmp.h"
#include "device_info/polling/polled_devices.h"
#include "device_info/polling/time_out_handler.h"
#include "messages/qdevcharacterop.h"
#include "messages/qip8021agop.h"
#include "messages/qpmsreschange.h"
#include "neighbours.h"
#include "pm_common/settings.h"
#include "rest_server.h"
#include "snmp/pp_snmp.h"
#include "snmp/testing/agent.h"
#include "snmp/testing/snmpd.h"
#include "snmp/v3.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

// With this setting, tests only wait two seconds for a silent device. It is read once in each process.
struct ShortTimeOut : testing::Environment {
    void SetUp() override {
        // The process ID keeps test programs that run at the same time from sharing the file.
        const std::string file = testing::TempDir() + "polling-" + std::to_string(getpid()) + ".cfg";
        std::ofstream(file) << "POLL_TIMEOUT_SECOND = 1\n";
        EXPECT_TRUE(CResourceFileManager::getInstance()->addResourceFile(file));
        // Removed at once, so addResourceFile must have read the file before it returns.
        std::filesystem::remove(file);
    }
};
// GoogleTest owns the environment and deletes it. The initializer runs before main, so SetUp
// precedes the first test.
[[maybe_unused]] const auto* const g_shortTimeOut = testing::AddGlobalTestEnvironment(new ShortTimeOut);

// Enciphers a secret in the form in which the inventory holds it. The statements below need this
// form, not the plain text.
std::string stored(const std::string& secret) {
    std::string text;
    EXPECT_EQ(CPMSCommonFunctions::encryptPassword(secret, text), 0);
    return text;
}

class Polling : public DeviceInfoTest {
protected:
    void addDevices(u32 first, u32 count, u16 port,
                    const std::string& snmp = "1, '" + stored("public") + "', '', 1, '', 1, ''") {
        std::string statements;
        for (u32 id = first; id < first + count; ++id) {
            const std::string text = std::to_string(id);
            statements += "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR) VALUES (" + text +
                          ", 100, '', '127.0." + std::to_string(id / 250) + "." + std::to_string(1 + id % 250) +
                          "');"
                          "INSERT INTO INV_SNMP_PARA (DEV_ID, PORT, VERSION, GET_COMMUNITY, USER_NAME, AUTH_PROTOCOL, "
                          "AUTH_PWD, PRIV_PROTOCOL, PRIV_PWD) VALUES (" +
                          text + ", " + std::to_string(port) + ", " + snmp + ");";
        }
        installation.run(statements);
    }
    template <class Condition> static void waitUntil(Condition condition) { EXPECT_TRUE(eventually(condition)); }
    // Counts the log lines that contain the text, not its occurrences. It covers the whole log of
    // the test, so compare with an earlier count to see what one step added.
    std::ptrdiff_t count(const std::string& text) const {
        const auto lines = log.lines();
        return std::ranges::count_if(lines, [&](const LogLine& line) { return line.text.find(text) != text.npos; });
    }

    CPMSnmpDeviceMgmt& polls = *CPMSnmpDeviceMgmt::getInstance();
};

TEST_F(Polling, ReportsWhetherADeviceResponds) {
    Snmpd agent("rocommunity public\n");
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 12; UPDATE INV_SNMP_PARA SET PORT = " +
                     std::to_string(agent.port()) + ", GET_COMMUNITY = '" + stored("public") + "' WHERE DEV_ID = 12");
    int status = 0;
    // With true, the device is polled now. With false, as in the checks between the polls, only
    // the remembered state is read.
    const auto poll = [&] {
        EXPECT_EQ(PMSGetNodeStatusByNodeID("12.0", status, true), 0);
        return status;
    };
    EXPECT_EQ(polls.getDevPollingStatus(12, false), 1) << "never polled";
    EXPECT_EQ(poll(), 1);
    agent.stop();
    EXPECT_EQ(polls.getDevPollingStatus(12, false), 1) << "not yet polled again";
    EXPECT_EQ(poll(), 3);
    installation.run("DELETE FROM INV_SNMP_PARA");
    // Without SNMP parameters no poll is possible. The call reports this as an error and leaves
    // the remembered 3 alone.
    EXPECT_EQ(polls.syncPollDevStatusAndUpdateMemory(12), 0x39000808);
    EXPECT_EQ(polls.getDevPollingStatus(12, false), 3) << "the state doesn't change";
    addDevices(13, 1, agent.port());
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 13");
    agent.restart();
    std::map<u32, int> statuses;
    EXPECT_EQ(PMSGetNodeStatusByNodeIDList({"12.0", "13.0", "port"}, statuses, true), 0);
    // "port" isn't a device and appears as 0 with the default state 1. Device 12 has no parameters
    // and keeps its 3, although the agent is running again. Only 13 is really polled.
    EXPECT_THAT(statuses, ElementsAre(std::pair(0u, 1), std::pair(12u, 3), std::pair(13u, 1)));
    polls.removeDevPollingStatus(12);
    EXPECT_EQ(polls.getDevPollingStatus(12, false), 1);
}

TEST_F(Polling, NoticesThatADeviceIsBackWhileTheInventoryIsUnavailable) {
    Snmpd agent("rocommunity public\n");
    addDevices(14, 1, agent.port());
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 14");
    agent.stop();
    EXPECT_EQ(polls.getDevPollingStatus(14, true), 3);
    // Inventory requests now fail with 503. The polls that follow have to use the address and
    // parameters that the first poll fetched.
    RestServer::instance().answerWith([](const auto&) { return std::pair(503, Json::Value()); });
    EXPECT_EQ(polls.getDevPollingStatus(14, true), 3);
    agent.restart();
    EXPECT_EQ(polls.getDevPollingStatus(14, true), 1);
    agent.stop();
    PMSForgetDevInfo(14); // its address has changed
    // With the remembered data gone and the inventory unavailable, there is nothing to poll with.
    // The last state, 1, stays although the agent is stopped.
    EXPECT_EQ(polls.getDevPollingStatus(14, true), 1);
    RestServer::instance().answerWith(nullptr);
}

TEST_F(Polling, RegistersAnSnmpV3DeviceAgainWhenItsEngineChanges) {
    const std::string user = "createUser op SHA authpass1 AES privpass1\nrouser op priv\n";
    // The engine ID is fixed in the configuration, so each restartAsNew below with another ID
    // looks like a replaced device.
    Snmpd agent("exactEngineID 0x80001f8804000001\n" + user);
    addDevices(21, 1, agent.port(), "3, '', 'op', 3, '" + stored("authpass1") + "', 4, '" + stored("privpass1") + "'");
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 21");
    DevicePtr device;
    // This copy of the parameters is loaded before the port changes further down. It keeps
    // pointing to the first agent.
    ASSERT_EQ(PolledDevices({21}).getDevSNMPInfoByDevID(21, device), 0);
    EXPECT_EQ(polls.handleV3Registration(device.get()), 0);
    EXPECT_EQ(polls.getDevPollingStatus(21, true), 1);

    agent.stop();
    std::map<u32, int> statuses;
    polls.getDevPollingStatus({"21"}, statuses, true);
    EXPECT_EQ(statuses[21], 3);
    EXPECT_EQ(polls.handleV3Registration(device.get()), 0) << "it is still registered, so requests don't wait for this";

    agent.restartAsNew("exactEngineID 0x80001f8804000002\n" + user);
    polls.getDevPollingStatus({"21"}, statuses, true);
    EXPECT_EQ(statuses[21], 1) << "an error report is also a response";
    // After a poll of a list, the registration for the new engine is finished in the background.
    // Without this wait, the next poll could still use the old one.
    waitUntil([&] { return log.has("V3 User added successfully, Device ID:21"); });
    polls.getDevPollingStatus({"21"}, statuses, true);
    EXPECT_LE(count("Report received for V3 device"), 1) << "the second poll uses the new engine";
    EXPECT_FALSE(log.has("authpass1") || log.has("privpass1"));

    CDeviceTimeOutHandler::getInstance()->addTimeOutDevice(21);
    // The engine was already reset a moment ago, so the handler refuses to do it again within a
    // day. The next poll has to cope with another new engine despite that limit.
    waitUntil([&] { return log.has("Last EngineID Reset was within ONE DAY"); });
    agent.restartAsNew("exactEngineID 0x80001f8804000003\n" + user);
    EXPECT_EQ(polls.getDevPollingStatus(21, true), 1);
    // Checked without waiting: unlike the poll of a list, the poll of a single device has
    // registered the user by the time it returns.
    EXPECT_EQ(count("V3 User added successfully"), 2) << "this poll registers the device again";

    // The device is replaced by one with another address.
    Snmpd successor("exactEngineID 0x80001f8804000004\n" + user);
    // Only the port differs, but that is enough to make it another address, for which no engine is
    // known yet.
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(successor.port()) + " WHERE DEV_ID = 21");
    const auto reports = count("Report received for V3 device");
    polls.getDevPollingStatus({"21"}, statuses, true);
    // The first request to the new address costs exactly one report. The second poll must not
    // cause another.
    EXPECT_EQ(count("Report received for V3 device"), reports + 1);
    polls.getDevPollingStatus({"21"}, statuses, true);
    EXPECT_EQ(count("Report received for V3 device"), reports + 1) << "the first report contained the new engine";

    EXPECT_EQ(polls.removeSnmpv3RegInfo(device.get()), SNMPv3_MP_OK);
    agent.stop();
    // With the registration removed, the engine has to be discovered again, and the stopped agent
    // can't answer. The same call returned 0 earlier with the agent stopped, because the user was
    // still registered.
    EXPECT_EQ(polls.handleV3Registration(device.get()), 0x39000430);
}

// A command must not fail because a device has lost its boot counter, not even when this happens again soon.
TEST_F(Polling, FindsAnSnmpV3DeviceWhoseBootCounterWentBack) {
    const std::string agentText =
        "exactEngineID 0x80001f8804000031\ncreateUser op SHA authpass1 AES privpass1\nrouser op priv\n";
    Snmpd agent(agentText);
    addDevices(23, 1, agent.port(), "3, '', 'op', 3, '" + stored("authpass1") + "', 4, '" + stored("privpass1") + "'");
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 23");
    std::map<u32, int> statuses;
    // The second round repeats the loss shortly after the first, when a limit on how often an
    // engine is reset could get in the way.
    for (int round = 1; round <= 2; ++round) {
        agent.restart(); // the second boot
        polls.getDevPollingStatus({"23"}, statuses, true);
        EXPECT_EQ(statuses[23], 1);
        // The engine ID stays the same, but the boot counter falls from 2 to 1. SNMPv3 treats a
        // message with a lower counter than the remembered one as outside the time window, so the
        // poll succeeds only if the remembered values are dropped.
        agent.restartAsNew(agentText); // the first one
        polls.getDevPollingStatus({"23"}, statuses, true);
        EXPECT_EQ(statuses[23], 1) << round;
    }
}

// If their manager is also silent, each query takes two minutes.
TEST_F(Polling, AsksTheManagerOfSilentSnmpV3DevicesOnce) {
    using namespace qPMSResChange;
    Snmpd agent("exactEngineID 0x80001f8804000041\ncreateUser op SHA authpass1 AES privpass1\nrouser op priv\n");
    addDevices(24, 1, agent.port(), "3, '', 'op', 3, '" + stored("authpass1") + "', 4, '" + stored("privpass1") + "'");
    // Type 1911 may be behind a proxy collector, so a poll first has to ask the manager whether
    // the device is a gateway.
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1', DEV_TYPE_ID = 1911 WHERE DEV_ID = 24");
    const Neighbour<QAsnGetCommunicationsParaReq, QAsnGetCommunicationsParaRsp> manager(126, [](const auto&) {
        QAsnGetCommunicationsParaRsp answer;
        auto& device = answer.devCommList.Append();
        device.iDevID = 24;
        device.bIsGateway = true; // it is polled directly
        return answer;
    });
    std::map<u32, int> statuses;
    polls.getDevPollingStatus({"24"}, statuses, true);
    EXPECT_EQ(statuses[24], 1);
    agent.stop();
    polls.getDevPollingStatus({"24"}, statuses, true);
    EXPECT_EQ(statuses[24], 3);
    // The second poll finds the device silent, and whatever it does about that must reuse the
    // manager's answer. A third request would mean that it asked again.
    EXPECT_EQ(manager.requests().size(), 2) << "one for each poll";
}

// Another session has discovered the new engine, but the user is still registered for the old one.
TEST_F(Polling, RegistersAReplacedDeviceThatAnotherSessionDiscovered) {
    const std::string user = "createUser op SHA authpass1 AES privpass1\nrouser op priv\n";
    Snmpd agent("exactEngineID 0x80001f8804000021\n" + user);
    addDevices(22, 1, agent.port(), "3, '', 'op', 3, '" + stored("authpass1") + "', 4, '" + stored("privpass1") + "'");
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 22");
    std::map<u32, int> statuses;
    polls.getDevPollingStatus({"22"}, statuses, true);
    EXPECT_EQ(statuses[22], 1);

    agent.restartAsNew("exactEngineID 0x80001f8804000022\n" + user);
    int status = 0;
    PPSnmp live(status);
    Pdu report;
    // The report that answers this request tells the SNMP library the new engine at this address.
    // It doesn't register the user for it, so the next poll meets a known engine with an
    // unregistered user.
    live.get(report, UTarget(UdpAddress("127.0.0.1", agent.port())));
    polls.getDevPollingStatus({"22"}, statuses, true);
    // Registration again follows in the background, so the last poll has to wait for it.
    waitUntil([&] { return log.has("V3 User added successfully, Device ID:22"); });
    EXPECT_EQ(polls.getDevPollingStatus(22, true), 1);
}

TEST_F(Polling, ScheduledPollsPrecedeTheTimeOfUse) {
    SnmpAgent agent("0.0.0.0");
    addDevices(1, 3, agent.port());
    CSnmpDevPollSchedule schedule;
    // The times are passed to the schedule explicitly, so the test doesn't depend on the clock.
    const auto at = [](int minute, int second = 0) {
        return refl::CDateTime(2036, 1, 31, 10, minute, second, 0, true);
    };
    // Of these five entries, only two lead to a request: device 1 is entered twice for the same
    // time, 3 is removed again, and 4 has no time.
    schedule.pushDevPollTask({1, at(30)});
    schedule.pushDevPollTask({1, at(30)});
    schedule.pushDevPollTask({2, at(30, 20)});
    schedule.pushDevPollTask({3, at(30)});
    schedule.pushDevPollTask({4, refl::CDateTime::Null()});
    schedule.removeDevPollingStatus(3);
    // Waits for the expected number of requests and then a little longer, so that one too many is
    // noticed as well.
    const auto polled = [&](std::size_t requests) {
        waitUntil([&] { return agent.requests().size() >= requests; });
        std::this_thread::sleep_for(50ms);
        return agent.requests().size();
    };
    schedule.handle_timeout(at(25, 59));
    EXPECT_EQ(polled(0), 0);
    // The use at 10:30:00 is now 3 minutes 30 seconds away and gets its poll. The one at 10:30:20
    // is 3 minutes 50 seconds away and has to wait. At 10:27:00 it is 3 minutes 20 seconds away
    // and is polled too.
    schedule.handle_timeout(at(26, 30));
    EXPECT_EQ(polled(1), 1);
    // This is sysObjectID.0 of the standard system group.
    EXPECT_EQ(agent.requests()[0].get_vb(0).get_printable_oid(), "1.3.6.1.2.1.1.2.0");
    schedule.handle_timeout(at(27));
    EXPECT_EQ(polled(2), 2);
    schedule.handle_timeout(at(28));
    // Entries are used up by their poll, so a later call sends nothing more.
    EXPECT_EQ(polled(2), 2);
}

// There are more devices than the threads poll at a time, and unknown ones among them.
TEST_F(Polling, SilentDevicesDontDelayOthers) {
    SnmpAgent agent("0.0.0.0"), silent("0.0.0.0");
    silent.beSilent(true);
    addDevices(1000, 600, silent.port());
    addDevices(2000, 200, agent.port());
    // A device that was never polled counts as online. Without this, the check for 1 below would
    // succeed before any poll.
    for (u32 id = 2000; id < 2200; ++id) polls.addDevPollingStatus(id, DEV_POLL_STATUS_OFFLINE);
    CSnmpDevPollProcessor pool(100);
    pool.activate(2);
    std::set<u32> devIds;
    // These are 1200 devices: 600 silent ones, 400 from 1600 to 1999 that the inventory doesn't
    // have, and 200 that respond.
    for (u32 id = 1000; id < 2200; ++id) devIds.insert(id);
    pool.addDevToPollQueue(devIds);
    // Covers first up to but not including end, and reads remembered states only, so the check
    // itself never polls.
    const auto all = [&](u32 first, u32 end, int status) {
        for (u32 id = first; id < end; ++id)
            if (polls.getDevPollingStatus(id, false) != status) return false;
        return true;
    };
    // One after another, 600 silent devices at two seconds each would take 20 minutes. The states
    // can only arrive in time if many devices are polled together.
    waitUntil([&] { return all(1000, 1600, 3) && all(2000, 2200, 1); });
}

TEST_F(Polling, DevicesBehindAProxyStayOnlineWithoutTheirManager) {
    using namespace qPMSResChange;
    addDevices(41, 1, 9);
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 1911 WHERE DEV_ID = 41");
    {
        const Neighbour<QAsnGetCommunicationsParaReq, QAsnGetCommunicationsParaRsp> manager(126, [](const auto&) {
            QAsnGetCommunicationsParaRsp answer;
            answer.devCommList.Append().iDevID = 41; // it isn't a gateway, so it is behind a proxy collector
            return answer;
        });
        // Nothing is started for port 9. The device counts as online because it isn't polled
        // directly.
        EXPECT_EQ(polls.getDevPollingStatus(41, true), 1);
    }
    // The manager ended with the block. A question that gets no answer must not turn the state
    // into 3.
    EXPECT_EQ(polls.getDevPollingStatus(41, true), 1);
}

TEST_F(Polling, QueriesY1731ModesFromNeManagers) {
    using namespace qip8021agop;
    // Atomic, because the test changes it while the bus calls the service that reads it.
    std::atomic<u32> failing = 1; // requests that contain this NE
    const Neighbour<QAsnQueryEthOamGlobalInfoReq, QAsnQueryEthOamGlobalInfoRsp> manager(
        126, [&](const QAsnQueryEthOamGlobalInfoReq& request) {
            QAsnQueryEthOamGlobalInfoRsp answer;
            for (const AsnTinyInt id : request.neIDList) {
                // One failing NE spoils the whole answer, although the answer still lists a mode
                // for each NE in it.
                if (id.asUnsigned() == failing) answer.oResult.result = 7;
                auto& ne = answer.lstOamGlobalInfos.Append();
                ne.neID = id;
                ne.iPmModeEnable = id % 2 ? 1 : 2;
            }
            return answer;
        });
    const auto sizes = [&] {
        std::vector<std::size_t> sizes;
        for (const auto& request : manager.requests()) sizes.push_back(request.neIDList.size());
        return sizes;
    };
    std::set<u32> neIds;
    for (u32 id = 1; id <= 400; ++id) neIds.insert(id);
    EXPECT_EQ(polls.fetchPMModeStatusForNE(neIds), 0);
    // The 400 NEs would make two requests of 200. The first contains NE 1 and fails, and this call
    // then sends no second one, yet returns 0.
    EXPECT_THAT(sizes(), ElementsAre(200));
    polls.fetchPMModeStatusForNE(neIds);
    // The answer said 1 for the odd 199, so 2 shows that a failed answer isn't used and the
    // default applies.
    EXPECT_EQ(polls.getPMModeStatusforNE(199), 2) << "this answer failed";
    EXPECT_EQ(polls.getPMModeStatusforNE(201), 1) << "the failure must not keep others from being queried";
    EXPECT_EQ(polls.getPMModeStatusforNE(202), 2);
    failing = 0;
    polls.fetchPMModeStatusForNE(neIds);
    EXPECT_EQ(polls.getPMModeStatusforNE(199), 1);
    // The three calls sent one, two and two requests. In the last one, NEs 1 to 200 were still
    // open, and of 201 to 400 only the 100 even ones, which aren't enabled, were asked for again.
    EXPECT_THAT(sizes(), ElementsAre(200, 200, 200, 200, 100)) << "enabled NEs are not queried again";

    int mode = 0;
    EXPECT_EQ(polls.GetPmModeByQcmd(6, mode), 0);
    EXPECT_EQ(mode, 2);
    failing = 5;
    EXPECT_EQ(polls.GetPmModeByQcmd(5, mode), 0x39000003);
    // NE 5 is odd, so its answer contained 1. The failed query must not pass that on.
    EXPECT_EQ(mode, 2);
}

TEST_F(Polling, FindsVirtualClustersThatManageAType) {
    using namespace qdevcharacterop;
    const Neighbour<QAsnVCManageCapabilityReq, QAsnVCManageCapabilityRsp> manager(
        126, [](const QAsnVCManageCapabilityReq& request) {
            QAsnVCManageCapabilityRsp answer;
            for (const AsnTinyInt id : request.lstDevID) {
                auto& capability = answer.lstDevCap.Append();
                capability.iDevID = id;
                // Device 9 is listed without attributes, so the library has to cope with an absent
                // list.
                if (id == 9) continue;
                auto& attributes = capability.poExAttrList.getOrCreate();
                // The name says "1200" for device 8 too, whose ID attribute is 1300. Only the ID
                // may decide, so 8 must not match.
                attributes.push_back({.name = AsnOcts("MCDevTypeName"), .value = AsnOcts("1200")});
                attributes.push_back({.name = AsnOcts("MCDevTypeID"), .value = AsnOcts(id == 7 ? "1200" : "1300")});
            }
            return answer;
        });
    std::list<StructDevTypeInfo> types{{.ulDeviceTypeID = 1200}};
    std::list<u32> devIds{1};
    CDeviceAdapterContext(3).matchManageCapability(types, devIds);
    EXPECT_EQ(manager.requests().size(), 0) << "there is no virtual cluster";
    addDevices(7, 3, 161);
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 1490 WHERE DEV_ID IN (7, 8, 9)");
    CDeviceAdapterContext(3).matchManageCapability(types, devIds);
    // The 1 was in the list before. Matches are appended and existing entries stay.
    EXPECT_THAT(devIds, ElementsAre(1, 7));
    EXPECT_EQ(types.size(), 3);
    EXPECT_EQ(types.back().strDeviceTypeName, "VirtualCluster");
    // A context created with 2 instead of 3 adds no types.
    CDeviceAdapterContext(2).matchManageCapability(types, devIds);
    EXPECT_EQ(types.size(), 3);
}

} // namespace
