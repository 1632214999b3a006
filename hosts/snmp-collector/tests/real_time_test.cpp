/*
 * Runs a live collector end to end: tests send session commands through a PmServer, move the
 * collector's clock forward by minutes, and check the reports that come back. Counters come from
 * the collector's own test agent or, for one test, from a real snmpd that runs a shell script. A
 * rate needs two readings, so tests usually play two rounds before they read a report. The
 * collector, its clock and its agent are shared and outlive a test, so each test uses its own
 * session numbers and puts changed settings or services back.
 */
#include "collection_requests.h"
#include "common/result_codes.h"
#include "http_forwarder/http_forwarder.h"
#include "messages/ipqm_pms_asn.h"
#include "messages/qpmsreschange.h"
#include "messages/qpmsrtp.h"
#include "pm_common/inventory.h"
#include "pm_common/settings.h"
#include "running_collector.h"
#include "snmp/testing/snmpd.h"
#include "snmp/values.h"
#include "tracelog/log_capture.h"

#include <fstream>
#include <gtest/gtest.h>
#include <latch>

using namespace qPMSRTP;
using requests::watched;
using namespace std::chrono_literals;

namespace {

constexpr u32 kStart = 0xB00617, kStartIPCommon = 0x88E7, kUpdate = 0xB00618, kHandshake = 0xB00619, kStop = 0x1003E,
              kStopAll = 0x10091, kStopIPCommon = 0xB02A12, kSuspend = 0x1003F, kResume = 0x10040;
// Sessions begun with kStart report through kDataReport, those begun with kStartIPCommon through
// kIPCommonReport.
constexpr u32 kDataReport = 0x1003D, kIPCommonReport = 0xD33E;

// The period of 60 seconds matches the one-minute steps of nextPeriod; a test that needs another
// period overwrites it afterwards.
QAsnStartRTPReq session(int id, std::initializer_list<QAsnCollectionResIndiInfo> resources) {
    QAsnStartRTPReq request;
    request.sessionID = id;
    request.period = 60;
    request.resIndiInfoLst.assign(resources);
    return request;
}

// An empty list gives -1, which no rate of a rising counter can equal, so a missing value fails a
// comparison.
double value(const QAsnResData& data) {
    return data.indiValueList.empty() ? -1 : std::strtod(data.indiValueList.front().indiValue.c_str(), nullptr);
}

// A device with a real agent and one counter, which records when it is read.
class CountingDevice {
public:
    // The agent is set up with the path of the script before the body writes it, so nothing may
    // ask for the counter until the constructor returns. The parent of the directory must exist,
    // because only the last level is created.
    explicit CountingDevice(const std::filesystem::path& directory)
        : m_directory(directory),
          m_agent("rocommunity public 127.0.0.1\n"
                  "pass_persist .1.3.6.1.2.1.2.2.1.10.1 /bin/sh " +
                  (directory / "counter").string() + '\n') {
        std::filesystem::create_directory(directory);
        // Speaks the pass_persist protocol: a get is followed by a line with the OID and answered
        // by three lines, the OID, the type and the value. The newline in the value file ends the
        // third line. One byte is added to "asked" after the value has been read.
        std::ofstream(directory / "counter") << "cd " << directory << R"(
            while read request; do
                case $request in
                    PING) echo PONG ;;
                    get) read oid; echo $oid; echo counter; cat value; echo >>asked ;;
                    *) read oid; echo NONE ;;
                esac
            done)";
    }
    std::uint16_t port() const { return m_agent.port(); }
    // Writing a second file and renaming it replaces the value in one step, so the script cannot
    // read a half-written number.
    void count(int value) {
        std::ofstream(m_directory / "next") << value << '\n';
        std::filesystem::rename(m_directory / "next", m_directory / "value");
    }
    // The script appends a single newline per reading, so the size in bytes is the number of
    // readings. Before the first one there is no file, which counts as 0.
    std::size_t asked() const {
        std::error_code none;
        const auto size = std::filesystem::file_size(m_directory / "asked", none);
        return none ? 0 : size;
    }
    void stop() { m_agent.stop(); }
    void restart() { m_agent.restart(); }

private:
    const std::filesystem::path m_directory;
    Snmpd m_agent;
};

class RealTime : public testing::Test {
protected:
    RunningCollector& collector = RunningCollector::instance();
    PmServer& client = collector.server;

    // All objects get the same value, so the rise between two rounds is equal for every port. Only
    // index 1 has the second column, 16.
    void setCounters(std::uint32_t value) {
        for (const char* object : {"10.1", "10.2", "10.3", "16.1"})
            collector.agent.put(Vb(Oid(std::string("1.3.6.1.2.1.2.2.1.") + object), Counter32(value)));
    }
    std::size_t asked() const { return collector.agent.requests().size(); }

    // Moves the clock to the next minute, far from its end.
    void nextPeriod() { collector.clock.move(std::chrono::seconds(70 - collector.clock.now().secs() % 60)); }
    // Waits until the agent has received at least one more request per resource. It does not wait
    // for reports; those are awaited by report().
    void nextRound(std::size_t resources = 1) {
        const std::size_t before = asked();
        // The count above is taken first because requests can arrive as soon as the clock moves.
        // At second 25 the clock moves by 70 - 25 = 45 seconds, to second 10 of the next minute.
        nextPeriod();
        EXPECT_TRUE(eventually([&] { return asked() >= before + resources; }));
    }
    // Messages with other codes are dropped for good, so a test must read different kinds of
    // reports in the order they arrive. After a failure the loop ends and the result is a default
    // or partly decoded report.
    template <class Report> Report next(u32 code, PmServer& at) {
        Report report;
        while (!HasFailure())
            if (const ZarvoCmdMSG message = at.nextRequest(); message.header.cmdCode == code) {
                EXPECT_TRUE(AsnDecode(report, message.body));
                break;
            }
        return report;
    }
    QAsnResDataList report(int sessionId, u32 code = kDataReport) { return report(sessionId, code, client); }
    QAsnResDataList report(int sessionId, u32 code, PmServer& at) { // never empty
        auto data = next<QAsnRTPDataRpt>(code, at);
        while (data.sessionID != sessionId && !HasFailure()) data = next<QAsnRTPDataRpt>(code, at);
        // The added blank entry lets callers use front() without a check; value() then gives -1.
        if (data.resDataList.empty()) data.resDataList.Append();
        return data.resDataList;
    }
    // The client gets its answer before the schedule has received the resources, so this waits for both.
    u32 start(u32 command, const QAsnStartRTPReq& request) { return start(command, request, client); }
    // The capture begins before the command is sent, so no scheduling line is missed.
    u32 start(u32 command, const QAsnStartRTPReq& request, PmServer& from) {
        const LogCapture log;
        const u32 result = from.ask<QAsnStartRTPRsp>(command, request).response.result.asUnsigned();
        EXPECT_TRUE(eventually([&] { return scheduled(log) == request.resIndiInfoLst.size(); }));
        return result;
    }
    // The second argument counts only the resources that get a new task: changing {1, 2} to {1, 3}
    // starts 1, and a refused change starts 0.
    u32 update(const QAsnUpdateRTPReq& request, std::size_t started) {
        const LogCapture log;
        const u32 result = client.ask<QAsnUpdateRTPRsp>(kUpdate, request).errorResponse.errorCode.asUnsigned();
        EXPECT_TRUE(eventually([&] { return scheduled(log) == started; }));
        return result;
    }
    // Counts the tasks of all sessions, so no other session may be starting during a capture, or
    // the exact comparisons fail.
    static std::size_t scheduled(const LogCapture& log) {
        const auto lines = log.lines();
        return std::ranges::count_if(
            lines, [](const LogLine& line) { return line.text.find("createRTPCollectTask") != std::string::npos; });
    }
    // Also serves as a probe: an unknown session gives EmptyInput, an existing one 0.
    u32 setStatus(u32 command, int sessionId) {
        QAsnUpdateRTPStatusReq request;
        request.sessionID = sessionId;
        request.oOperationStatus = command == kResume;
        return client.ask<QAsnUpdateRTPStatusRsp>(command, request).response.result.asUnsigned();
    }
    // The stop command has no answer, so the session is probed until it is unknown. The probe is a
    // real resume and would wake a suspended session.
    void stop(int sessionId) {
        QAsnStopRTPRpt request;
        request.sessionID = sessionId;
        client.tell(kStop, request);
        EXPECT_TRUE(eventually([&] { return setStatus(kResume, sessionId) == rc::EmptyInput; }));
    }
};

} // namespace

TEST_F(RealTime, AClientSeesRatesAndFailuresOfItsDevice) {
    CountingDevice device(collector.installation.root / "device");
    collector.installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES "
                               "(50, 100, 1, 'NE-50', '127.0.0.1')");
    // Everything but the port is copied from device 12, so the collector talks to the new agent
    // with the same version and community.
    collector.installation.run("INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY) SELECT 50, VERSION, " +
                               std::to_string(device.port()) + ", GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12");
    collector.installation.run("INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (50)");
    // Returns only once the script has read the value, so the next call cannot overwrite it too
    // early.
    const auto nextReading = [&](int count) {
        device.count(count);
        const std::size_t before = device.asked();
        nextPeriod();
        EXPECT_TRUE(eventually([&] { return device.asked() > before; }));
    };

    EXPECT_EQ(start(kStart, session(7, {watched(1, {1001}, 7, 50)})), 0);
    nextReading(1000); // nothing to subtract yet
    nextReading(13000);
    QAsnResData data = report(7).front();
    EXPECT_EQ(data.resourceID.strFDN.text(), "NE=50,PORT=1");
    EXPECT_EQ(data.errorResponse.errorCode, 0);
    // (13000 - 1000) / 60 seconds = 200. The tolerance allows for readings about 52 to 70 seconds
    // apart.
    EXPECT_NEAR(value(data), 200, 30);

    device.stop();
    // A stopped agent never runs the script, so nextReading would wait in vain here.
    nextPeriod();
    data = report(7).front();
    EXPECT_EQ(data.errorResponse.errorCode.asUnsigned(), u32{rc::DeviceTimeout});
    EXPECT_TRUE(data.indiValueList.empty());

    device.restart();
    nextReading(20000); // the first reading after the outage has no earlier one
    nextReading(44000);
    // (44000 - 20000) / 60 = 400. Had the 13000 from before the outage been used, an earlier
    // report with (20000 - 13000) / 120, about 58, would be read here instead.
    EXPECT_NEAR(value(report(7).front()), 400, 60);
    stop(7);
}

TEST_F(RealTime, ASessionChangesWhileItRuns) {
    setCounters(1000);
    start(kStart, session(9, {watched(1), watched(2)}));
    nextRound(2);
    QAsnUpdateRTPReq change;
    change.sessionID = 9;
    // Port 1 stays, port 2 leaves and port 3 is new, hence one started task.
    change.oAsnResIndiInfo.assign({watched(1), watched(3)});
    EXPECT_EQ(update(change, 1), 0);
    setCounters(2000);
    nextRound(2);
    EXPECT_EQ(report(9).front().resourceID.strFDN.text(), "NE=12,PORT=1"); // the other one is new

    change.oAsnResIndiInfo.push_back(watched(4, {1001}, 8)); // there is no such group
    // One bad resource refuses the whole change; the valid ones in the same list start nothing
    // either.
    EXPECT_EQ(update(change, 0), 0x39000AE9);

    // Resources that are changed while the session is suspended are also suspended.
    EXPECT_EQ(setStatus(kSuspend, 9), 0);
    change.oAsnResIndiInfo.assign({watched(1, {1001, 1002})});
    EXPECT_EQ(update(change, 1), 0);
    const std::size_t before = asked();
    nextPeriod();
    // That no request comes cannot be awaited, so real time has to pass before the count is
    // compared.
    std::this_thread::sleep_for(2s); // ticks
    EXPECT_EQ(asked(), before);
    EXPECT_EQ(setStatus(kResume, 9), 0);
    // Indicator 1002 has not been read before, so its rate needs two rounds after the resume.
    nextRound();
    setCounters(3000);
    nextRound();
    EXPECT_EQ(report(9).front().indiValueList.size(), 2u);

    // Without a handshake, a session ends after ten minutes.
    start(kStart, session(10, {watched(1)}));
    QAsnHandShakeReq handshake;
    for (const int id : {9, 8}) handshake.sessionList.Append().sessionID = id;
    // The handshake at 6 minutes renews session 9. After 5 more, session 10 has been silent for 11
    // minutes and ends, while session 9 has been silent for only 5. Session 8 does not exist and
    // is returned as failed.
    collector.clock.move(6min);
    const auto unknown = client.ask<QAsnHandShakeRsp>(kHandshake, handshake).failedSessionList;
    ASSERT_EQ(unknown.size(), 1u);
    EXPECT_EQ(unknown.front().sessionID, 8);
    collector.clock.move(5min);
    EXPECT_TRUE(eventually([&] { return setStatus(kResume, 10) == rc::EmptyInput; }));
    EXPECT_EQ(setStatus(kResume, 9), 0);
    stop(9);
}

TEST_F(RealTime, OneAnswerForAllResources) {
    setCounters(1000);
    const QAsnStartRTPReq request = session(11, {watched(1), watched(2), watched(3)});
    EXPECT_EQ(start(kStartIPCommon, request), 0);
    nextRound(3);
    nextRound(3);
    EXPECT_EQ(report(11, kIPCommonReport).size(), 3u);

    // The next request with the same number gets its own answer.
    EXPECT_EQ(start(kStartIPCommon, request), 0);
    // This stop carries the number as requestID and is answered, unlike kStop.
    ipqm_pms_asn::AsnStopRTPRpt end;
    end.requestID = 11;
    EXPECT_EQ(client.ask<QAsnStartRTPRsp>(kStopIPCommon, end).response.result, 0);
    // One stop is enough although the number was started twice.
    EXPECT_EQ(client.ask<QAsnStartRTPRsp>(kStopIPCommon, end).response.result.asUnsigned(), u32{rc::EmptyInput});
}

TEST_F(RealTime, ClientsMayChooseTheSameNumber) {
    // Has a different address from the fixture's client, which is what keeps equal session numbers
    // apart.
    PmServer other({kSnmpCollectorProcess, 0}, {3010, 1});
    // A set makes the comparison independent of the order of resources in a report.
    const auto resources = [](const QAsnResDataList& data) {
        std::set<std::string> all;
        for (const QAsnResData& one : data) all.insert(one.resourceID.strFDN.text());
        return all;
    };
    const std::set<std::string> one{"NE=12,PORT=1"}, two{"NE=12,PORT=2"}, both{"NE=12,PORT=1", "NE=12,PORT=3"};
    setCounters(1000);
    start(kStart, session(15, {watched(1)}));
    start(kStart, session(15, {watched(2)}), other);
    start(kStartIPCommon, session(16, {watched(1), watched(3)}));
    start(kStartIPCommon, session(16, {watched(2)}), other);
    // The sessions hold 1 + 1 + 2 + 1 = 5 resources. Ports 1 and 2 occur in two sessions each and
    // are read for each of them.
    nextRound(5);
    nextRound(5);
    EXPECT_EQ(resources(report(16, kIPCommonReport)), both);
    EXPECT_EQ(resources(report(16, kIPCommonReport, other)), two);

    QAsnStopRTPRpt end;
    end.sessionID = 15;
    client.tell(kStop, end);
    EXPECT_EQ(start(kStart, session(17, {watched(1)})), 0); // handled after the stop
    // A report from before the stop may still be queued, so the second pass shows that the other
    // client's session 15 goes on.
    for (int round = 0; round < 2; ++round) {
        nextRound(2);
        EXPECT_EQ(resources(report(15, kDataReport, other)), two);
    }
    stop(17);
    other.tell(kStop, end);
    EXPECT_TRUE(eventually([&] { return setStatus(kResume, 15) == rc::EmptyInput; }));
}

TEST_F(RealTime, AStoppedSessionCanStartAgainImmediately) {
    QAsnStopRTPRpt end;
    end.sessionID = 18;
    const LogCapture log;
    for (int i = 0; i < 100; ++i) {
        // Asks directly instead of calling start(), whose wait for the schedule would separate the
        // stop from the next start.
        EXPECT_EQ(client.ask<QAsnStartRTPRsp>(kStart, session(18, {watched(1)})).response.result, 0);
        // A stop from the previous pass that took effect late would end the new session and show
        // up here.
        EXPECT_EQ(setStatus(kResume, 18), 0) << i;
        client.tell(kStop, end);
    }
    EXPECT_EQ(setStatus(kResume, 18), rc::EmptyInput);
    EXPECT_TRUE(eventually([&] { return scheduled(log) == 100; })) << "the next test would count them";
}

TEST_F(RealTime, ASlowInventoryOnlyDelaysTheSessionThatNeedsIt) {
    collector.installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES "
                               "(98765, 100, 1, 'NE-98765', '127.0.0.1')");
    // Static, so that the lambdas can use it without a capture and calls that finish late still
    // find it. Once counted down, it stays open.
    static std::latch answers(1);
    // Only lookups that mention device 98765 in the path or body wait; all others are answered at
    // once.
    NETP::SetLocalService([](const auto& method, const auto& path, const auto& body) {
        if ((path + body.toStyledString()).find("98765") != std::string::npos) answers.wait();
        return inventory::answer(method, path, body);
    });
    // Used only for its delay; it returns false for every device.
    client.refuseDevices([](const auto& devIds) {
        if (devIds.contains(98765)) answers.wait();
        return false;
    });
    PmServer other({kSnmpCollectorProcess, 0}, {3010, 1});
    // Eight numbers from two clients make 16 starts that hang together. They are sent with tell
    // because no answer can come before the latch opens.
    for (const int id : {20, 22, 23, 24, 25, 26, 27, 28})
        for (PmServer* const one : {&client, &other}) one->tell(kStart, session(id, {watched(1, {1001}, 7, 98765)}));
    // Must be answered while the 16 others are still waiting.
    EXPECT_EQ(start(kStart, session(21, {watched(1)})), 0);
    EXPECT_EQ(client.ask<QAsnHandShakeRsp>(kHandshake, QAsnHandShakeReq()).failedSessionList.size(), 0u);

    // Each session in a list is stopped after its earlier commands, and before its later ones.
    QAsnStopAllRTPRpt both;
    both.sessionIDlst.assign({20, 21});
    client.tell(kStopAll, both);
    EXPECT_EQ(start(kStart, session(21, {watched(1)})), 0);
    // Session 20 now finishes its start, then its stop, so the resume finds nothing. Session 21
    // was stopped and started again meanwhile and still exists.
    answers.count_down();
    EXPECT_EQ(setStatus(kResume, 20), rc::EmptyInput);
    EXPECT_EQ(setStatus(kResume, 21), 0);
    stop(21);
    // The service and the client outlive this test, so the normal answers are put back.
    NETP::SetLocalService(inventory::answer);
    client.refuseDevices({});
}

TEST_F(RealTime, ResourcesChangeTheirIndexAndAreDeleted) {
    setCounters(1000);
    start(kStart, session(12, {watched(1)}));
    start(kStartIPCommon, session(13, {watched(1), watched(2)}));
    nextRound(3);

    qPMSResChange::QAsnMibIndexChangedRpt moved;
    moved.changedResMibIndexPairList.Append().resID.strFDN = "NE=12,PORT=1";
    // Port 1 moves from index 1 to 3 in both sessions, so the next round has two requests for
    // 10.3, while port 2 keeps its own object.
    moved.changedResMibIndexPairList.front().newMibIndex = "3";
    client.ask<qcommon::QAsnErrInfoReturn>(31536, moved);
    const std::size_t before = asked();
    nextRound(3);
    const auto requests = collector.agent.requests();
    EXPECT_EQ(std::count_if(requests.begin() + before, requests.end(),
                            [](const Pdu& pdu) { return pdu.get_vb(0).get_oid() == Oid("1.3.6.1.2.1.2.2.1.10.3"); }),
              2);

    qPMSResChange::QAsnResDeleteRpt gone;
    gone.deletedResIDList.Append().strFDN = "NE=12,PORT=1";
    client.tell(32346, gone);
    const auto sessions = next<QAsnRTPResDelRpt>(65697, client).sessionDelList;
    ASSERT_EQ(sessions.size(), 2u);
    EXPECT_EQ(sessions.front().sessionID, 12);
    EXPECT_EQ(report(13, kIPCommonReport).size(), 2u) << "its client waits for both";
    // Session 12 had only the deleted port, so it ends without a stop from its client.
    EXPECT_EQ(setStatus(kResume, 12), rc::EmptyInput);
}

// The device stores a record for each second. An object contains the number of the latest one.
TEST_F(RealTime, SamplesOfEachSecond) {
    // The bracketed object supplies part of the OID: for index 1 and latest number 7 the formula
    // reads 1.3.6.9.1.1.7.4. The later rows select from TDT_INDICATOR, so its row must be inserted
    // before them.
    for (const char* row : {
             "TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (7510, 100, 'Each second')",
             "TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, UNIT, FORMULA, VALUE_TYPE, DECIMALS, "
             "COLUMN_NAME) VALUES (1100, 7510, 'Packets', '1/s', '1.3.6.9.1.<INDEX>.[1.3.6.9.2.<INDEX>].4@', 2, 3, "
             "'I1100')",
             "TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA) "
             "SELECT 100, INDICATOR_ID, 1, INDICATOR_GRP_ID, FORMULA FROM TDT_INDICATOR WHERE INDICATOR_ID = 1100",
             "TDT_MIB_OID (OID) SELECT FORMULA FROM TDT_INDICATOR WHERE INDICATOR_ID = 1100",
         })
        collector.installation.run(std::string("INSERT INTO ") + row);
    // The static counter gives each call a file name of its own, and the stream is closed before
    // the file is added.
    const auto configure = [&](const char* settings) {
        static int files = 0;
        const auto path = collector.installation.root / ("settings" + std::to_string(++files));
        std::ofstream(path) << settings;
        CResourceFileManager::getInstance()->addResourceFile(path);
    };
    configure("ENABLE_1SEC_RTP = 1\nSNMP_MIBOBJ_NUM_PER_PKT = 4\n"); // so that a round has several packets
    // Record i holds i * 100, so neighbours one second apart give a rate of 100. The latest number
    // is written last, so it never points to a record that is not there yet.
    const auto setLatest = [&](int number) {
        for (int i = 0; i <= number; ++i)
            collector.agent.put(Vb(Oid("1.3.6.9.1.1." + std::to_string(i) + ".4"), Counter32(i * 100)));
        collector.agent.put(Vb(Oid("1.3.6.9.2.1"), number));
    };

    setLatest(7); // 0 to 7: fewer than the period has seconds
    QAsnStartRTPReq request = session(14, {watched(1, {1100}, 7510)});
    request.period = 10;
    EXPECT_EQ(start(kStart, request), 0);
    nextPeriod();
    const QAsnResDataList first = report(14);
    // Eight records, 0 to 7, have seven differences.
    EXPECT_EQ(first.size(), 7u);
    for (const QAsnResData& data : first) EXPECT_EQ(value(data), 100);
    setLatest(17);
    nextPeriod();
    // Records 7 to 17 give ten differences, one for each second of the period.
    EXPECT_EQ(report(14).size(), 10u);
    stop(14);
    // Settings outlive the test, so the one-second mode is switched off again for the others.
    configure("ENABLE_1SEC_RTP = 0\nSNMP_MIBOBJ_NUM_PER_PKT = 64\n");
}
