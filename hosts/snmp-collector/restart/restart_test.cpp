/*
 * Runs the collector as a separate process and checks that its collections, settings and values
 * survive restarts, database outages and an unreachable device. A test drives it with PM server
 * commands and by moving the clock period by period, and judges it by the requests the device
 * receives and the rows in the database. The usual order is start(), then createCollections(),
 * then valuesArrive() to see normal operation before the disturbance. Tests that need an outage
 * skip SQLite. Since a killed process loses its memory, what is polled after SIGKILL and start()
 * comes from the database.
 */
#include "dbgate/dbgate.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "other_host.h"
#include "restarted_collector.h"

#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/resource.h>

using namespace requests;
using testing::ElementsAre;

namespace {

class Restart : public RestartedCollector {
protected:
    // Needs a collector that already answers commands. The resource row of port 3 goes in first,
    // and one request then asks for collections on ports 1 to 3. A result of 0 means that all
    // three were accepted, while a failed assertion leaves just this helper and the test goes on.
    void createCollections() {
        installation.run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, "
                         "TDT_NAME, MIB_INDEX) VALUES (3, 'NE=12,PORT=3', 100, 'eth2', 12, 6, 'Router', '3')");
        const auto created =
            server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1), collection(2), collection(3)}));
        ASSERT_EQ(created.response.result, 0);
    }
    // Builds a report with a single pair: movedTo(1, "3") says that the resource of port 1 is now
    // found at MIB index 3.
    static auto movedTo(int number, const std::string& mibIndex) {
        qPMSResChange::QAsnMibIndexChangedRpt moved;
        auto& resource = moved.changedResMibIndexPairList.Append();
        resource.resID.strFDN = port(number);
        resource.newMibIndex = mibIndex;
        return moved;
    }
    // Sends the report without waiting for an answer. A test that needs to know when the change
    // was handled asks with movedTo() instead.
    void tellMibIndex(int number, const std::string& mibIndex) {
        server.tell(cmd::MibIndexesChanged, movedTo(number, mibIndex));
    }
    // Stops the database while `work` is waiting for this table.
    void stopDatabaseDuring(const std::function<void()>& work, const std::string& table) {
        // The lock belongs to this test's own transaction, so it lasts until the server stops.
        // `work` runs on this thread while the lock is held and therefore must not wait for the
        // blocked statement: callers pass launch() or start a std::async. The caller also has to
        // start the database again.
        dao::CSqlSession session;
        dao::CTransaction transaction(session);
        // Without a mode, PostgreSQL takes the strongest table lock, so even a plain SELECT from
        // the collector waits here.
        session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, "LOCK TABLE " + table);
        work();
        // A lock that is not granted shows that a statement has reached the table. Stopping the
        // server before that would test a failed connection and not a statement that breaks off.
        ASSERT_TRUE(
            eventually([&] { return installation.value("SELECT COUNT(*) FROM pg_locks WHERE NOT granted") != "0"; }));
        PostgresqlServer::instance().stop();
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, Restart, bothDatabases, databaseName);

} // namespace

TEST_P(Restart, ContinuesAfterItWasStopped) {
    start();
    createCollections();
    valuesArrive();
    for (const int signal : {SIGTERM, SIGKILL}) {
        // Slow answers stretch the period, so that work is still unfinished when nextPeriod(1) has
        // seen one request and the signal is sent.
        agent.answerAfter(std::chrono::milliseconds(200));
        nextPeriod(1); // the collector is stopped in the middle of the period
        end(signal);
        agent.answerAfter({});
        // After a power failure, a remote collector may start before the PM server.
        server.refuseDevices([](const auto&) { return true; });
        // start() returns once the collector reports that it is initialised, so this must succeed
        // while the server still refuses devices.
        start();
        server.refuseDevices({});
        valuesArrive();
    }
    // Traffic counted across the stop must not be stored as if it belonged to one period, which
    // would give a rate outside kRight.
    expectNothingWrong();
}

TEST_P(Restart, ContinuesWhenItsDeviceResponds) {
    start();
    createCollections();
    valuesArrive();
    agent.beSilent(true);
    // The result is ignored, as a silent device need not bring the expected number of requests.
    // The octets go on counting with the clock: if three periods of traffic were divided by the
    // length of one, the rate would be about 3000 and expectNothingWrong() would find it.
    for (int i = 0; i < 2; ++i) nextPeriod();
    agent.beSilent(false);
    valuesArrive();
    expectNothingWrong();
}

TEST_P(Restart, PollsADeviceWhoseAddressIsCorrectedLater) {
    start();
    createCollections();
    end(SIGTERM);
    const std::string address = installation.value("SELECT IP_ADDR FROM INV_DEVICE WHERE DEV_ID = 12");
    // Changed while no collector runs, so that the next one reads the empty address at its start.
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '' WHERE DEV_ID = 12");
    start();
    nextPeriod();
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '" + address + "' WHERE DEV_ID = 12");
    // Just the NE's number is filled in, so the new address has to come from the database. The row
    // must be updated before this is sent.
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt corrected;
    corrected.neID = 12;
    server.tell(cmd::SnmpParametersChanged, corrected);
    valuesArrive();
}

TEST_P(Restart, ManyUnknownConnectionsDoNotBlockIt) {
    if (GetParam() != Database::Sqlite) GTEST_SKIP() << "does not depend on the database";
    const OtherHost otherHost(installation.root, {kSnmpCollectorProcess, 0}, "[]");
    // A child process inherits the limit in force when it is created. It is lowered just around
    // launch(), because this program needs more than 300 descriptors itself for the connections
    // below.
    rlimit usual{};
    ::getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit few{300, usual.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, &few);
    launch();
    ::setrlimit(RLIMIT_NOFILE, &usual);
    awaitCollections();

    sockaddr_in collector{.sin_family = AF_INET, .sin_port = htons(otherHost.port)};
    collector.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    std::vector<int> connections;
    // 400 connections exceed the collector's 300 descriptors, so it can't keep them all open and
    // still accept the newcomer. The sockets don't block, so the loop doesn't wait for connections
    // that are not accepted.
    for (int i = 0; i < 400; ++i) {
        connections.push_back(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
        ::connect(connections.back(), reinterpret_cast<const sockaddr*>(&collector), sizeof collector);
    }
    std::this_thread::sleep_for(std::chrono::seconds(1));     // for accepting them
    PmServer newcomer({kSnmpCollectorProcess, 0}, {3010, 1}); // needs another socket
    EXPECT_TRUE(newcomer.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {})));
    for (const int connection : connections) ::close(connection);
    end(SIGTERM);
}

TEST_P(Restart, StoresValuesCollectedDuringADatabaseOutage) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "has no outages";
    start();
    createCollections();
    valuesArrive();
    PostgresqlServer& database = PostgresqlServer::instance();
    // A stopped database makes statements fail, a frozen one leaves them waiting. The second round
    // begins with the collector that went through the first.
    for (const bool hangs : {false, true}) {
        const int before = storedValues(kRight);
        hangs ? database.freeze() : database.stop();
        // No collection was created for port 9, so these reports change nothing that is checked
        // below. They just keep the collector busy with the database.
        for (int i = 0; i < 12; ++i)
            tellMibIndex(9, std::to_string(i)); // these must not block the threads for commands
        if (hangs) std::this_thread::sleep_for(std::chrono::seconds(6)); // settings are read again after this time
        // The list of collections is empty, so this changes nothing and only shows that commands
        // are still answered.
        EXPECT_TRUE(server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {})));
        // Polling has to go on without the database: each period must bring at least three
        // requests.
        for (int i = 0; i < 3; ++i) EXPECT_TRUE(nextPeriod());
        hangs ? database.thaw() : database.start();
        // Three periods with three ports make nine values, which must have been kept in the
        // collector until the database returned.
        EXPECT_TRUE(eventually([&] { return storedValues(kRight) >= before + 3 * kPorts; }));
        valuesArrive();
    }
    expectNothingWrong();
}

TEST_P(Restart, LoadsItsCollectionsWhenTheDatabaseIsBack) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "has no outages";
    start();
    createCollections();
    end(SIGTERM);
    // Calls launch() and not start(), since start() would wait for collections that can't be
    // loaded while the table is locked. After the outage the same process has to load them without
    // another start.
    stopDatabaseDuring([this] { launch(); }, "TDT_INDICATOR_GROUP");
    PostgresqlServer::instance().start();
    awaitCollections();
    EXPECT_THAT(portsOfNextPeriod(kPorts), ElementsAre("1", "2", "3"));
}

TEST_P(Restart, ReadsItsSettingsWhenTheDatabaseIsBack) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "has no outages";
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_REMOTE_COLLECTOR', '1') "
                     "ON CONFLICT DO NOTHING");
    static std::atomic<bool> hasQueriedServer = false;
    server.refuseDevices([](const auto&) {
        hasQueriedServer = true;
        // Refuses no device; the function is there to notice that the collector asked.
        return false;
    });
    PostgresqlServer::instance().stop();
    launch();
    // Waits until the log shows that the start went on without the database. If the database came
    // back earlier, the settings might be read at the first attempt and the test would prove
    // nothing.
    EXPECT_TRUE(eventually([this] {
        std::ifstream log(installation.root / "log/collector_on_moved_clock.0.log");
        return std::string(std::istreambuf_iterator<char>(log), {}).find("not registered") != std::string::npos;
    }));
    PostgresqlServer::instance().start();
    awaitCollections();
    createCollections();
    EXPECT_TRUE(hasQueriedServer); // otherwise it looks for its devices in its own database
}

TEST_P(Restart, AcceptsAnNEDuringADatabaseOutage) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "has no outages";
    start();
    createCollections();
    end(SIGTERM);
    // Changed between two runs, so that the new process doesn't load the collections. After
    // start() the rows are given back without telling it, which leaves the command below as its
    // reason to look for them.
    installation.run("UPDATE PMS_COLLECTION SET PROC_HANDLE = 5"); // they belong to another collector
    start();
    installation.run("UPDATE PMS_COLLECTION SET PROC_HANDLE = 0");
    PostgresqlServer::instance().stop();
    qcommon::QAsnNEIDList nes;
    nes.push_back(12);
    // The command is accepted although the rows can't be read at this moment. valuesArrive() then
    // shows that they were loaded later.
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsIn, nes).result, 0);
    PostgresqlServer::instance().start();
    valuesArrive();
}

// Notifications are not repeated, and other commands must still be handled.
TEST_P(Restart, ProcessesNotificationsReceivedDuringAnOutage) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "has no outages";
    start();
    createCollections();
    // Unlike kDelete, kExport keeps the row and changes its status, so the rollback below can
    // bring the collection back.
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kExport, deletion({collection(3)})).response.result, 0);
    PostgresqlServer::instance().stop();
    // A command that needs an answer fails during the outage, and collection 2 stays monitored.
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kExport, deletion({collection(2)})).response.result, 1);
    for (int i = 0; i < 1000; ++i) tellMibIndex(9, std::to_string(i));
    // Sent after a thousand others, this one must not be lost, as its effect is checked below.
    tellMibIndex(1, "3");
    Pms_Server_Collector::AsnRollbackCollectorReq back;
    back.neIDList.push_back(12);
    EXPECT_EQ(server.ask<Pms_Server_Collector::AsnRollbackCollectorRsp>(0xD338, back).response.errorCode, 0);
    EXPECT_TRUE(server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {})));
    PostgresqlServer::instance().start();
    // Three rows need both changes: the rollback makes port 3 monitored again, and port 1 moves
    // from index 1 to 3. With just one of them the count would be 2.
    EXPECT_TRUE(eventually([&] {
        return installation.value(
                   "SELECT COUNT(*) FROM PMS_COLLECTION WHERE MONITOR_STATUS = 1 AND MIB_INDEX <> '1'") == "3";
    }));
    end(SIGKILL);
    start();
    // Ports 1 and 3 now share index 3, so three collections give two different indexes.
    EXPECT_THAT(portsOfNextPeriod(2), ElementsAre("2", "3"));

    PostgresqlServer::instance().stop();
    AsnEmsIfDelDevReq removed;
    removed.iDevID = 12;
    server.tell(cmd::DeviceDeleted, removed);
    PostgresqlServer::instance().start();
    EXPECT_TRUE(eventually([&] { return installation.value("SELECT COUNT(*) FROM PMS_COLLECTION") == "0"; }));
}

TEST_P(Restart, UsesTheLastOfManyMibIndexes) {
    start();
    createCollections();
    for (int round = 0; round < 10; ++round) {
        // The indexes alternate between 2 and 3, and the last of the thirty is 3. The request
        // after them sets 1, so any other value in the row means that an older report overtook it.
        for (int i = 0; i < 30; ++i) tellMibIndex(1, std::to_string(2 + i % 2));
        server.ask<qcommon::QAsnErrInfoReturn>(cmd::MibIndexesChanged, movedTo(1, "1"));
        std::this_thread::sleep_for(std::chrono::milliseconds(100)); // an earlier one could still be processed
        EXPECT_EQ(installation.value("SELECT MIB_INDEX FROM PMS_COLLECTION WHERE RES_ID = '" + port(1) + "'"), "1");
    }
}

TEST_P(Restart, KeepsChangesMadeByCommands) {
    // Gives status, schedule and name as one text, such as "1 50 uplink", so that one comparison
    // covers the three columns.
    const auto row = [&](int number) {
        return installation.value("SELECT MONITOR_STATUS || ' ' || SCHEDULE_ID || ' ' || RES_NAME FROM PMS_COLLECTION "
                                  "WHERE RES_ID = '" +
                                  port(number) + "'");
    };
    start();
    createCollections();
    EXPECT_EQ(server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(1)})).response.result, 0);
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kExport, deletion({collection(2)})).response.result, 0);
    QAsnModifyCollectionReq change;
    change.operationList.assign({5, 4});
    change.modifyCollectionLst.push_back(collection(3));
    change.modifyCollectionLst.back().perfResourceInfo.resName = "uplink";
    // Starts from the plan of the other collections and replaces its schedule, so row(3) must show
    // 50 where the others show 0.
    auto& plan = change.monitorPlan.getOrCreate() = always();
    plan.schedulePolicyID = AsnTinyInt(50);
    plan.repeatPeriod = AsnTinyInt(0);
    plan.dateSegmentList.getOrCreate();
    for (int i = 0; i < 3; ++i) plan.timeSegmentList.getOrCreate().Append();
    EXPECT_EQ(server.ask<QAsnModifyCollectionRsp>(kModify, change).response.result, 0);
    // An upgrade deletes a collection, and is rolled back.
    EXPECT_EQ(server.ask<QAsnUpdateCollectionStateRsp>(kUpgradeBegins, statusChange(1, {indexOf(3)})).response.result,
              0);
    // The row is really gone after this. The rollback has to restore it with the modified schedule
    // and name, not with those from its creation.
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(3)})).response.result, 0);
    const auto rollBack = [&] {
        const auto request = statusChange(1, {indexOf(3)});
        return int(server.ask<QAsnUpdateCollectionStateRsp>(kUpgradeRollback, request).response.result);
    };
    if (GetParam() == Database::Postgresql) {
        // The request waits for its answer, so it runs on another thread while this one stops the
        // database. The future is declared out here because the destructor of a std::async future
        // waits for the result, which can't come while the lock is held.
        std::future<int> answer;
        stopDatabaseDuring([&] { answer = std::async(std::launch::async, rollBack); }, "PMS_MONITOR_INSTANCE");
        EXPECT_EQ(answer.get(), 1) << "its row is restored, but can't be read";
        PostgresqlServer::instance().start();
    }
    // With PostgreSQL this is the second attempt, so a rollback that failed halfway must be
    // repeatable.
    EXPECT_EQ(rollBack(), 0);
    EXPECT_EQ(row(1), "2 0 " + port(1));
    EXPECT_EQ(row(2), "11 0 " + port(2));
    EXPECT_EQ(row(3), "1 50 uplink");

    end(SIGKILL);
    start();
    // Ports 1 and 2 have status 2 and 11 in the database, so the new process polls just port 3.
    EXPECT_THAT(portsOfNextPeriod(1), ElementsAre("3"));
    Pms_Server_Collector::AsnRollbackCollectorReq back;
    back.neIDList.push_back(12);
    EXPECT_EQ(server.ask<Pms_Server_Collector::AsnRollbackCollectorRsp>(0xD338, back).response.errorCode, 0);
    EXPECT_EQ(row(2), "1 0 " + port(2));
    // The rollback changed status 11 back to 1 but left status 2 alone, so port 1 is still not
    // polled.
    EXPECT_THAT(portsOfNextPeriod(2), ElementsAre("2", "3"));
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1), collection(2), collection(3)}))
                  .response.result,
              0);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "0");
}
