// "watch" in an installation that has collections.
#include "bulk_collector_fixture.h"

#include "zarvo_sdk/testing/free_port.h"

#include <gmock/gmock.h>
#include <zmq.hpp>

namespace {

// The suite is given the SQLite value alone, so its test runs once and not again for a second
// database.
class WatchFiles : public BulkCollector {};
INSTANTIATE_TEST_SUITE_P(Databases, WatchFiles, testing::Values(Database::Sqlite), databaseName);

} // namespace

// One installation goes through the commands files, end and begin in turn. Each step starts from
// the collections and device settings that the step before left, so the blocks can't be reordered
// or run alone.
TEST_P(WatchFiles, KeepsCollectionsOfOthers) {
    // Three resources are added, but the watch below counts one new collection: 'eth1'. The two
    // imported rows have main type 0 and no TDT_NAME, and they get no collection.
    installation.run(R"(
        INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, TDT_NAME, MIB_INDEX)
            VALUES (2, 'NE=12,PORT=2', 100, 'eth1', 12, 6, 'Router', '2'), (5, 'NE=99', 100, 'imported', 99, 0, '', ''),
                   (6, 'NE=12', 100, 'imported', 12, 0, '', '');
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR)
            VALUES (13, 100, 1, 'silent', '127.0.0.1'))");
    // The agent holds a port but doesn't answer. Its port must be stored for device 13 before
    // watch runs, so that watch asks the device and reports it as skipped instead of hanging.
    SnmpAgent silent;
    silent.beSilent(true);
    installation.run("INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) VALUES (13, 1, " +
                     std::to_string(silent.port()) + ")");
    start();
    // This collection exists before watch starts and stands for one made by others. With the one
    // that watch adds, rows() gives 2.
    create();
    ChildProcess watch(PM_BINARY_DIR "/bin/watch", {"files", (installation.root / "ftp").string()});
    EXPECT_EQ(watch.readLine(), "New collections: 1");
    EXPECT_EQ(rows(), "2");
    EXPECT_EQ(watch.readLine(), "silent does not respond and is skipped");

    // A second watch of files must fail while the first one is still running.
    ChildProcess second(PM_BINARY_DIR "/bin/watch", {"files"});
    EXPECT_EQ(second.wait(), 1);

    // The clock starts before the signal, so the ten seconds include the deletion of what watch
    // created.
    const auto ended = std::chrono::steady_clock::now();
    watch.signal(SIGINT);
    EXPECT_EQ(watch.wait(), 0);
    EXPECT_LT(std::chrono::steady_clock::now() - ended, std::chrono::seconds(10));
    // The remaining row must be the collection from create(). A count alone wouldn't show which of
    // the two was deleted.
    EXPECT_EQ(installation.value("SELECT RES_ID FROM PMS_COLLECTION"), port(1));

    ChildProcess refused(PM_BINARY_DIR "/bin/watch", {"files"});
    EXPECT_EQ(refused.readLine(), "New collections: 1");
    end(SIGTERM);
    {
        const StandIns loading({{3012, cmd::DeleteCollections, answers<QAsnDeleteCollectionReq>([](const auto&) {
                                     QAsnDeleteCollectionRsp response;
                                     response.response.result = u32{rc::NotInitialised};
                                     return response;
                                 })}});
        refused.signal(SIGINT);
        EXPECT_EQ(refused.wait(), 1);
    }
    start();

    // Unlike a signal to a running watch, this command also deletes the collection from create(),
    // so no rows remain. From here on the variable hides the fixture's end(), which can't be
    // called by its plain name any more.
    ChildProcess end(PM_BINARY_DIR "/bin/watch", {"end", "12"});
    EXPECT_EQ(end.wait(), 0);
    EXPECT_EQ(rows(), "0");

    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 1"); // the SNMP collector isn't running
    {
        // A collector with a number of its own doesn't replace the one that isn't running: watch
        // without -p must still fail.
        const ChildProcess numbered(PM_BINARY_DIR "/bin/snmp-collector", {"-p", "1"}); // has its own devices
        ChildProcess tooEarly(PM_BINARY_DIR "/bin/watch", {"begin", "15"});
        EXPECT_EQ(tooEarly.wait(), 1);
    }
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2"); // the bulk collector is
    // Three ways to be wrong: a number that isn't accepted as a period, a negative one, and an
    // accepted one with a letter behind it. The last must not be read as 15.
    for (const char* const minutes : {"7", "-15", "15m"}) {
        ChildProcess refused(PM_BINARY_DIR "/bin/watch", {"begin", minutes});
        EXPECT_EQ(refused.wait(), 1) << minutes;
    }
    // This template must not get in the way: both collections are still created below.
    installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES "
                     "(0, 100, 0, 'without indicators of the group')");
    ChildProcess begin(PM_BINARY_DIR "/bin/watch", {"begin", "15"});
    EXPECT_EQ(begin.readLine(), "Collector 3012: 2 of 2 collections created");
    EXPECT_EQ(begin.wait(), 0);
    EXPECT_EQ(rows(), "2");
    // Repeating the command is no error. It finds both collections and exits with 0.
    ChildProcess again(PM_BINARY_DIR "/bin/watch", {"begin", "15"});
    EXPECT_EQ(again.readLine(), "There is nothing new to collect");
    EXPECT_EQ(again.wait(), 0);

    // The SNMP collector's answer doesn't mention devices without SNMP parameters.
    installation.run(R"(
        UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 1;
        DELETE FROM INV_SNMP_PARA WHERE DEV_ID = 13;
        INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, TDT_NAME, MIB_INDEX)
            VALUES (3, 'NE=12,PORT=3', 100, 'eth2', 12, 6, 'Router', '3'),
                   (4, 'NE=13,PORT=1', 100, 'eth0', 13, 6, 'Router', '1'))");
    ChildProcess polling(PM_BINARY_DIR "/bin/snmp-collector", {});
    // Two resources are new: port 3 of device 12 and port 1 of device 13, which has just lost its
    // SNMP parameters. One collection is created and the other is counted as not started, so the
    // exit code is 1 despite the partial success.
    ChildProcess both(PM_BINARY_DIR "/bin/watch", {"begin", "15"});
    EXPECT_EQ(both.readLine(), "not started: 1; correct what the collector's log reports, then restart the collector");
    EXPECT_EQ(both.readLine(), "Collector 3011: 1 of 2 collections created");
    EXPECT_EQ(both.wait(), 1);
}

// Two directories play the two hosts, each with its own bus configuration and TCP port on the
// loopback address. The collector belongs to the installation's root, and watch gets the other one
// through PM_ROOT.
TEST(Watch, ReachesACollectorOnAnotherHost) {
    const TestInstallation installation;
    const SnmpAgent agent;
    pollAgent(installation, agent, storedCommunity());
    const std::filesystem::path other = installation.root / "other";
    // A CURVE key in text form has 40 characters and a terminating zero.
    std::array<char, 41> publicKey, secretKey; // of both hosts
    ::zmq_curve_keypair(publicKey.data(), secretKey.data());
    // Both ports are chosen before any file is written, since each host's configuration also names
    // the port of the other.
    const std::string port = std::to_string(freePort(SOCK_STREAM)), otherPort = std::to_string(freePort(SOCK_STREAM));
    // The text in peer is a piece of JSON that is pasted into the braces of the peer's entry, so
    // it must bring its own quotes and commas. The streams are temporaries: each file is complete
    // and closed at the end of its statement.
    const auto connect = [&](const std::filesystem::path& host, const std::string& own, const std::string& peer,
                             const std::string& peersPort) {
        std::filesystem::create_directories(host / "etc");
        std::ofstream(host / "etc/bus.key") << secretKey.data();
        std::filesystem::permissions(host / "etc/bus.key", std::filesystem::perms(0600));
        std::ofstream(host / "etc/platform.json")
            << R"({"bus": {"listen": "tcp://127.0.0.1:)" << own << R"(", "peers": [{)" << peer
            << R"(, "endpoint": "tcp://127.0.0.1:)" << peersPort << R"(", "publicKey": ")" << publicKey.data()
            << "\"}]}}";
    };
    connect(installation.root, port, R"("proc": 61, "handle": 0)", otherPort);
    // Process 3011 with handle 2 is the collector that is started below with "-p 2". Both numbers
    // must fit that argument.
    connect(other, otherPort, R"("proc": 3011, "handle": 2)", port);

    const std::vector<std::string> number{"-p", "2"};
    // It is optional so that the test can stop the collector and start it again while watch keeps
    // running.
    std::optional<ChildProcess> collector(std::in_place, PM_BINARY_DIR "/bin/snmp-collector", number);
    const auto watch = [&](std::vector<std::string> arguments) {
        // PM_ROOT is set by env for this child alone. The collector and the test keep the
        // installation's root.
        arguments.insert(arguments.begin(), {"PM_ROOT=" + other.string(), PM_BINARY_DIR "/bin/watch", "-p", "2"});
        return std::make_unique<ChildProcess>("/usr/bin/env", arguments);
    };
    EXPECT_EQ(watch({"begin", "5"})->readLine(), "Collector 3011: 1 of 1 collections created");
    // The collection from "begin" outlives that process, so this watch finds it and creates none.
    const auto values = watch({"1"});
    EXPECT_THAT(values->readLine(), testing::StartsWith("New collections: 0"));
    EXPECT_THAT(values->readLine(), testing::HasSubstr("NE=12,PORT=1"));

    installation.run(R"(
        CREATE TABLE PMDataDB.PMS_7_5_R_1 (LOGIC_ID BIGINT, COLLECT_TIME TIMESTAMP, I1001 TEXT);
        INSERT INTO PMS_PARTITION_POLICY (TABLE_NAME, TABLE_TYPE, INDICATOR_GRP_ID, PERIOD_MINUTES, BEGIN_TIME)
            VALUES ('PMS_7_5_R_1', 1, 7, 5, '2020-01-01 00:00:00'))");
    // Lines with polled values can come between, so up to 20 lines are read until the stored value
    // appears. All rows have the same time: watch must show a new row even if its time isn't later
    // than that of the row before.
    const auto showsStored = [&](const std::string& value) {
        installation.run("INSERT INTO PMDataDB.PMS_7_5_R_1 VALUES (1, '2036-01-01 00:00:00', '" + value + "')");
        std::string line;
        for (int i = 0; i < 20 && line.find("stored  NE=12,PORT=1  Octets received " + value) == line.npos; ++i)
            line = values->readLine();
        EXPECT_THAT(line, testing::HasSubstr(value));
    };
    showsStored("501");
    showsStored("link up"); // like that of a slower device, with the same time

    // Stored values come from the database, so they must still appear without a collector. After
    // the restart the same watch has to receive polled values again.
    collector.reset();
    showsStored("503");
    collector.emplace(PM_BINARY_DIR "/bin/snmp-collector", number);
    EXPECT_THAT(values->readLine(), testing::HasSubstr("NE=12,PORT=1"));
}
