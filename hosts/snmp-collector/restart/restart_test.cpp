#include "collection_requests.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/pms_server_collector.h"
#include "moved_clock.h"
#include "pm_server.h"
#include "seed_device.h"
#include "snmp_collector/SnmpCollAppMgr.h"

#include <csignal>
#include <cstdio>
#include <cstring>
#include <gmock/gmock.h>
#include <ranges>
#include <set>
#include <sys/wait.h>

using namespace requests;
using testing::ElementsAre;

namespace {

constexpr int kPorts = 3;

// A collector in a process of its own. Its device counts 1000 octets a second on each port.
class Restart : public testing::TestWithParam<Database> {
protected:
    Restart() { pollAgent(installation, agent, storedCommunity()); }
    ~Restart() override { end(SIGKILL); }

    void launch() {
        clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1); // a whole period before the first poll
        m_process = ::fork();
        if (m_process == 0) {
            ::execl(PM_BINARY_DIR "/bin/collector_on_moved_clock", "collector_on_moved_clock", nullptr);
            ::_exit(127);
        }
    }
    void start() {
        launch();
        awaitCollections();
    }
    void awaitCollections() {
        ASSERT_TRUE(eventually([&] {
            const auto answer = server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {}));
            return answer && answer->response.result.asUnsigned() != rc::NotInitialised;
        }));
    }
    void end(int signal) {
        if (m_process <= 0) return;
        ::kill(m_process, signal);
        int status = 0;
        ::waitpid(m_process, &status, 0);
        EXPECT_EQ(status, signal == SIGTERM ? 0 : signal);
        m_process = -1;
    }

    void createCollections() {
        installation.run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, "
                         "TDT_NAME, MIB_INDEX) VALUES (3, 'NE=12,PORT=3', 100, 'eth2', 12, 6, 'Router', '3')");
        const auto created =
            server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1), collection(2), collection(3)}));
        ASSERT_EQ(created.response.result, 0);
    }

    // The next quarter of an hour, up to the `requests`th request of its polls.
    bool nextPeriod(std::size_t requests = kPorts) {
        const std::size_t before = agent.requests().size();
        const std::tm now = clock.now().As_tm();
        const int ahead = (15 - now.tm_min % 15) * 60 + 1 - now.tm_sec;
        const auto then =
            std::chrono::duration_cast<std::chrono::seconds>(clock.steady().time_since_epoch()).count() + ahead;
        for (int port = 1; port <= kPorts; ++port)
            for (const char* column : {"10.", "16."})
                agent.put(Vb(Oid("1.3.6.1.2.1.2.2.1." + (column + std::to_string(port))),
                             Counter32(static_cast<std::uint32_t>(then * 1000))));
        clock.move(std::chrono::seconds(ahead));
        return eventually([&] { return agent.requests().size() >= before + requests; }, std::chrono::seconds(5));
    }

    std::set<std::string> portsOfNextPeriod(std::size_t expected) {
        const std::size_t before = agent.requests().size();
        nextPeriod(expected);
        std::set<std::string> ports;
        eventually([&] { // the device may be asked first whether it is there
            const std::string octets = "1.3.6.1.2.1.2.2.1.10.";
            for (const Pdu& request : agent.requests() | std::views::drop(before))
                for (const Vb& binding : request)
                    if (const std::string oid = binding.get_printable_oid(); oid.starts_with(octets))
                        ports.insert(oid.substr(octets.size()));
            return ports.size() >= expected;
        });
        return ports;
    }

    // Lets periods go by until each port has new values.
    void valuesArrive() {
        const int before = storedValues(kRight);
        for (int period = 0; period < 8; ++period) {
            nextPeriod();
            if (eventually([&] { return storedValues(kRight) >= before + kPorts; }, std::chrono::seconds(2))) return;
        }
        ADD_FAILURE() << "no new values";
    }
    void expectNothingWrong() { EXPECT_EQ(storedValues(std::string("NOT (") + kRight + ")"), 0); } // NULL is none

    static constexpr const char* kRight = "I1001 BETWEEN 950 AND 1050";
    TestInstallation installation{GetParam()};
    SnmpAgent agent;
    MovedClock clock{installation.root / "clock"};
    PmServer server{{kSnmpCollectorProcess, 0}};

private:
    pid_t m_process = -1;
};
INSTANTIATE_TEST_SUITE_P(Databases, Restart, bothDatabases, databaseName);

} // namespace

TEST_P(Restart, GoesOnWhereItWasStopped) {
    start();
    createCollections();
    valuesArrive();
    for (const int signal : {SIGTERM, SIGKILL}) {
        agent.answerAfter(std::chrono::milliseconds(200));
        nextPeriod(1); // and ends in the middle of it
        end(signal);
        agent.answerAfter({});
        start();
        valuesArrive();
    }
    expectNothingWrong();
}

TEST_P(Restart, GoesOnWhenItsDeviceIsBack) {
    start();
    createCollections();
    valuesArrive();
    agent.beSilent(true);
    for (int i = 0; i < 2; ++i) nextPeriod();
    agent.beSilent(false);
    valuesArrive();
    expectNothingWrong();
}

TEST_P(Restart, StoresWhatItCollectsWhileTheDatabaseIsAway) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    start();
    createCollections();
    valuesArrive();
    const int before = storedValues(kRight);
    PostgresqlServer::instance().stop();
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(nextPeriod());
    PostgresqlServer::instance().start();
    EXPECT_TRUE(eventually([&] { return storedValues(kRight) >= before + 2 * kPorts; }));
    valuesArrive();
    expectNothingWrong();
}

TEST_P(Restart, LoadsItsCollectionsWhenTheDatabaseIsBack) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    start();
    createCollections();
    end(SIGTERM);
    {
        dao::CSqlSession session;
        dao::CTransaction transaction(session); // holds the collector up in the middle of loading
        session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, "LOCK TABLE TDT_INDICATOR_GROUP");
        launch();
        ASSERT_TRUE(
            eventually([&] { return installation.value("SELECT COUNT(*) FROM pg_locks WHERE NOT granted") != "0"; }));
        PostgresqlServer::instance().stop();
    }
    PostgresqlServer::instance().start();
    awaitCollections();
    EXPECT_THAT(portsOfNextPeriod(kPorts), ElementsAre("1", "2", "3"));
}

TEST_P(Restart, KeepsWhatCommandsHaveChanged) {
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
    auto& plan = change.monitorPlan.getOrCreate() = always();
    plan.schedulePolicyID = AsnTinyInt(50);
    plan.repeatPeriod = AsnTinyInt(0);
    plan.dateSegmentList.getOrCreate();
    for (int i = 0; i < 3; ++i) plan.timeSegmentList.getOrCreate().Append();
    EXPECT_EQ(server.ask<QAsnModifyCollectionRsp>(kModify, change).response.result, 0);
    // An upgrade deletes a collection, and is rolled back.
    EXPECT_EQ(server.ask<QAsnUpdateCollectionStateRsp>(kUpgradeBegins, statusChange(1, {indexOf(3)})).response.result,
              0);
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(3)})).response.result, 0);
    EXPECT_EQ(server.ask<QAsnUpdateCollectionStateRsp>(kUpgradeRollback, statusChange(1, {indexOf(3)})).response.result,
              0);
    EXPECT_EQ(row(1), "2 0 " + port(1));
    EXPECT_EQ(row(2), "11 0 " + port(2));
    EXPECT_EQ(row(3), "1 50 uplink");

    end(SIGKILL);
    start();
    EXPECT_THAT(portsOfNextPeriod(1), ElementsAre("3"));
    Pms_Server_Collector::AsnRollbackCollectorReq back;
    back.neIDList.push_back(12);
    EXPECT_EQ(server.ask<Pms_Server_Collector::AsnRollbackCollectorRsp>(0xD338, back).response.errorCode, 0);
    EXPECT_EQ(row(2), "1 0 " + port(2));
    EXPECT_THAT(portsOfNextPeriod(2), ElementsAre("2", "3"));
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1), collection(2), collection(3)}))
                  .response.result,
              0);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "0");
}
