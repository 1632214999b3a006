// The collector's program with its database, from its start to its end.
#include "bulk_collector_fixture.h"
#include "collect_core/devices/changed_resources.h"
#include "common/result_codes.h"
#include "dbgate/testing/postgresql_server.h"
#include "devices_told.h"
#include "messages/commands.h"
#include "messages/q_nedeployment.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "snmp/testing/snmptrap.h"

#include <algorithm>
#include <future>

namespace {

// Takes the collector's program through starts, crashes, outages and moves, and checks by its
// answers, its log and the tables that it has the right collections. A test sends messages through
// server: ask waits for the answer, while tell does not, so effects of the latter are awaited with
// eventually. Most checks come down to isCollected, which shows what the running process knows,
// and rows, which shows what is stored. The two can differ, and several tests are about bringing
// them together again.
INSTANTIATE_TEST_SUITE_P(Databases, BulkCollector, bothDatabases, databaseName);

// A suite of its own, because it runs a different program from the other tests here, and with
// SQLite only.
class ChangedDevices : public BulkCollector {
    const char* program() const override { return "bulk_collector_on_moved_clock"; } // returns its records of devices
};
INSTANTIATE_TEST_SUITE_P(Databases, ChangedDevices, testing::Values(Database::Sqlite), databaseName);

// Finds out by suspending port 1 whether the process knows it, so asking leaves the port
// suspended. No answer, no error list or a code other than 0 for the first entry all count as no.
// An accepted port is in the list too, with code 0.
bool isCollected(PmServer& server) { // port 1
    const auto answer = server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(1)}));
    return answer && answer->response.errList && answer->response.errList->front().errCode.asUnsigned() == 0;
}

// Builds the message in memory, as the collector would get it from the server. Device 12 is the
// one whose port create() collects.
AsnSendTrapStrc trap() { // a file of port 1's task has arrived
    AsnSendTrapStrc trap;
    trap.strTrapPdu.assign(
        snmptrap("-v2c -c public HOST 100 1.3.6.1.4.1.32473.0.1 1.3.1 i 0 1.3.2 i 0 1.3.3 i 0 1.3.4 i 3 "
                 "1.3.5 s 'a|D12_G15_T1_I7_x' 1.3.6 s f.csv 1.3.7 i 2"));
    trap.ulDevID = 12;
    return trap;
}

} // namespace

TEST_P(BulkCollector, KeepsItsCollections) {
    start();
    create();
    // Ends once in order and once by force. After SIGKILL the collection can only come from the
    // database, so it has to be stored by the time its creation is answered.
    for (const int signal : {SIGTERM, SIGKILL}) {
        end(signal);
        start();
    }
    const auto deleted = server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1)}));
    EXPECT_EQ(deleted.response.result.asUnsigned(), 0u) << toString(deleted);
    EXPECT_EQ(rows(), "0");
    end(SIGTERM);
}

TEST_P(BulkCollector, MovesNEsInAndOutAfterAnOutage) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    start();
    create();
    end(SIGTERM);
    // Given to another process while the collector is down, so the next start doesn't load it. The
    // row is then changed back behind the running process, which doesn't notice until it is told
    // to take the NE.
    installation.run("UPDATE PMS_COLLECTION SET PROC_ID = 1"); // it is not this one's
    start();
    installation.run("UPDATE PMS_COLLECTION SET PROC_ID = 3012");
    EXPECT_FALSE(isCollected(server));
    PostgresqlServer::instance().stop();
    qcommon::QAsnNEIDList nes;
    nes.push_back(12);
    // The command is accepted with 0 even though the database is away. The collection can only be
    // loaded once the database is back, hence the wait below.
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsIn, nes).result.asUnsigned(), 0u);
    PostgresqlServer::instance().start();
    EXPECT_TRUE(eventually([&] { return isCollected(server); }));

    PostgresqlServer::instance().stop();
    AsnEmsIfDelDevReq removed;
    removed.iDevID = 12;
    server.tell(cmd::DeviceDeleted, removed);
    std::this_thread::sleep_for(std::chrono::seconds(1)); // it tries in vain
    PostgresqlServer::instance().start();
    // A deleted device gets no answer, so the log tells when the work is done. Ending the process
    // earlier could cut it short.
    EXPECT_TRUE(eventually([&] { return logHas("Finished processing CommandCode : 13,"); }));
    end(SIGTERM);
    start();
    // The new process knows only what is stored, so this shows that the deletion reached the
    // database and not just the memory of the old process.
    EXPECT_FALSE(isCollected(server));
    end(SIGTERM);
}

TEST_P(BulkCollector, HandlesMessagesThatArriveDuringItsStart) {
    start();
    create();
    end(SIGTERM);
    const std::string same = "INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, RES_NAME, NE_ID, MAIN_TYPE, SUB_TYPE, "
                             "MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE";
    // Adds ports 2 to 30000 as copies of the one stored row, 29999 in all, so that loading takes
    // long enough for a message to arrive in the middle. The copies rely on create() having stored
    // a single row, since each row would be multiplied.
    installation.run("INSERT INTO PMS_COLLECTION (RES_ID, MIB_INDEX, " + same +
                     ") WITH RECURSIVE N(I) AS (SELECT 2 UNION ALL SELECT I + 1 FROM N WHERE I < 30000) "
                     "SELECT 'NE=12,PORT=' || I, CAST(I AS TEXT), " +
                     same + " FROM PMS_COLLECTION, N");
    // The second thread asks with an empty list, which changes nothing, until the process answers
    // for the first time. It then sends the message at once, while start() may still be waiting in
    // this thread. The future's destructor waits for that thread, so the references stay valid.
    const auto startAndTell = [&](u32 command, const auto& request) {
        auto early = std::async(std::launch::async, [&] {
            eventually([&] {
                return server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {})).has_value();
            });
            server.tell(command, request);
        });
        start();
    };
    startAndTell(cmd::TrapReceived, trap());
    EXPECT_TRUE(eventually([&] { return logHas("Calling ParseBulkFile of DLM Adapter"); }));
    end(SIGTERM);

    AsnEmsIfDelDevReq removed;
    removed.iDevID = 12;
    startAndTell(cmd::DeviceDeleted, removed);
    // Both must hold: if the deletion overtook the loading, the table could be empty while the
    // process still had the collections.
    EXPECT_TRUE(eventually([&] { return rows() == "0" && !isCollected(server); }));
    end(SIGTERM);
}

TEST_P(BulkCollector, MovesAnNEOnlyToARunningCollector) {
    start();
    create();
    q_nedeployment::QAsnMoveNEReq move;
    move.neID = 12;
    // The same process number as this collector's, so only the handle 2 tells the two apart.
    // Nobody runs with that handle yet, so the move is refused and the NE stays here.
    move.dstProcID = 3012;
    move.dstProcHandle = 2;
    const auto isMoved = [&] { return server.ask<q_nedeployment::QAsnMoveNERsp>(cmd::MoveNEsOut, move).errCode == 0; };
    EXPECT_FALSE(isMoved());
    EXPECT_TRUE(isCollected(server));

    std::optional<ChildProcess> second;
    const auto startSecond = [&] {
        second.emplace(PM_BINARY_DIR "/bin/bulk-collector", std::initializer_list<std::string>{"-p", "2"});
    };
    startSecond();
    // The second collector needs time to start, so the move is requested again and again until it
    // is accepted.
    EXPECT_TRUE(eventually(isMoved));
    EXPECT_FALSE(isCollected(server));
    end(SIGTERM); // the second one answers in its place
    EXPECT_TRUE(eventually([&] { return isCollected(server); }));
    second->signal(SIGTERM);
    EXPECT_EQ(second->wait(), 0);
    // Started afresh, it must still have the NE, so the move is stored and not only known to the
    // two processes.
    startSecond();
    EXPECT_TRUE(eventually([&] { return isCollected(server); }));
}

TEST_P(BulkCollector, HandlesTrapsAndMigratedNEs) {
    start();
    create();
    server.tell(cmd::TrapReceived, trap());
    EXPECT_TRUE(eventually([&] { return logHas("Calling ParseBulkFile of DLM Adapter"); }));

    qcommon::QAsnNEIDList nes;
    nes.push_back(12);
    // The NE is here already, and taking it in again must succeed without harm. Handing it over
    // then leaves no row behind.
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsIn, nes).result.asUnsigned(), 0u);
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsOut, nes).result.asUnsigned(), 0u);
    EXPECT_TRUE(eventually([&] { return rows() == "0"; }));

    // Messages that are only accepted from the process itself.
    server.tell(cmd::StartFramework, nes);
    server.tell(cmd::NEsMigratedIn, nes);
    EXPECT_TRUE(eventually([&] { return logHas("from another process was dropped"); }));
    end(SIGTERM);
}

TEST_P(ChangedDevices, HaveTheLastOfSeveralVersionsAndNames) {
    start();
    create();
    AsnResDNList device;
    device.push_back(AsnOcts("12"));
    // Looks for the whole line, so the version must match exactly.
    const auto hasVersion = [&](const std::string& version) {
        return std::ranges::any_of(server.ask<AsnResDNList>(kTellDevices, device), [&](const AsnOcts& line) {
            return line.text() == "NE 12 strDevDetailVersion: " + version;
        });
    };
    // Messages handled in the wrong order would show only now and then, hence the ten rounds. A
    // failure ends them, to avoid waiting again for what won't come.
    for (int round = 0; round < 10 && !HasFailure(); ++round) {
        // Three versions and three names follow each other without a pause. Whatever the collector
        // does with the first two, V3 has to win.
        for (const char* const change : {"V1", "V2", "V3"}) {
            AsnResourceNotifyList upgrade;
            upgrade.push_back({{}, AsnOcts("NE=12")});
            upgrade.back().lstattr.getOrCreate().push_back({{}, kVersionAttribute, AsnOcts(change), 0});
            server.tell(cmd::DeviceAttributesChanged, upgrade);
            qPMSResChange::QAsnResAttrChangeRpt report;
            auto& renamed = report.changedResAttrList.Append();
            renamed.resID.strFDN = "NE=12,PORT=1";
            renamed.resName = change;
            server.tell(cmd::ResourceAttributesChanged, report);
        }
        // From the second round on, V3 is still there from the round before, so an immediate check
        // could pass before the new messages are handled.
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        EXPECT_TRUE(eventually([&] { return hasVersion("V3"); }));
        EXPECT_TRUE(eventually([&] { return installation.value("SELECT RES_NAME FROM PMS_COLLECTION") == "V3"; }));
    }
    end(SIGTERM);
}
