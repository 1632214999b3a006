// The collector's program with its database, from its start to its end.
#include "bulk_collector_fixture.h"
#include "common/result_codes.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/topology.h"
#include "snmp/testing/snmptrap.h"

namespace {

INSTANTIATE_TEST_SUITE_P(Databases, BulkCollector, bothDatabases, databaseName);

} // namespace

TEST_P(BulkCollector, KeepsItsCollections) {
    start();
    create();
    for (const int signal : {SIGTERM, SIGKILL}) {
        end(signal);
        start();
    }
    const auto deleted = server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1)}));
    EXPECT_EQ(deleted.response.result.asUnsigned(), 0u) << toString(deleted);
    EXPECT_EQ(rows(), "0");
    end(SIGTERM);
}

TEST_P(BulkCollector, TakesAnNEWhenTheDatabaseIsBack) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    start();
    create();
    end(SIGTERM);
    installation.run("UPDATE PMS_COLLECTION SET PROC_ID = 1"); // it is not this one's
    start();
    installation.run("UPDATE PMS_COLLECTION SET PROC_ID = 3012");
    const auto isKnown = [&] {
        const auto answer = server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(1)}));
        return answer.response.errList && answer.response.errList->front().errCode.asUnsigned() == 0;
    };
    EXPECT_FALSE(isKnown());
    PostgresqlServer::instance().stop();
    qcommon::QAsnNEIDList nes;
    nes.push_back(12);
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsIn, nes).result.asUnsigned(), 0u);
    PostgresqlServer::instance().start();
    EXPECT_TRUE(eventually(isKnown));
    end(SIGTERM);
}

TEST_P(BulkCollector, BringsFilesAndNEsToTheirPlace) {
    start();
    create();
    AsnSendTrapStrc trap;
    trap.strTrapPdu.assign(
        snmptrap("-v2c -c public HOST 100 1.3.6.1.4.1.32473.0.1 1.3.1 i 0 1.3.2 i 0 1.3.3 i 0 1.3.4 i 3 "
                 "1.3.5 s 'a|D12_G15_T1_I7_x' 1.3.6 s f.csv 1.3.7 i 2"));
    trap.ulDevID = 12;
    server.tell(cmd::TrapReceived, trap);
    EXPECT_TRUE(eventually([&] { return logHas("Calling ParseBulkFile of DLM Adapter"); }));

    qcommon::QAsnNEIDList nes;
    nes.push_back(12);
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsIn, nes).result.asUnsigned(), 0u);
    EXPECT_EQ(server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsOut, nes).result.asUnsigned(), 0u);
    EXPECT_TRUE(eventually([&] { return rows() == "0"; }));

    // What only the process may tell itself.
    server.tell(cmd::StartFramework, nes);
    server.tell(cmd::NEsMigratedIn, nes);
    EXPECT_TRUE(eventually([&] { return logHas("from outside was dropped"); }));
    end(SIGTERM);
}
