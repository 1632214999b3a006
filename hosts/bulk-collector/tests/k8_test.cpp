// K8 routers, from the command to the files that they upload.
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "bulk_collector_fixture.h"
#include "dbgate/testing/postgresql_server.h"
#include "files/testing/file_server.h"
#include "moved_clock.h"
#include "snmp/session.h"

namespace {

// Drives a collector process against a managed device and an SFTP server, and checks that the
// device, the tables and the answers agree. The constructor prepares the database, the upload
// account and the device before a test calls start(), and fills ports with the 100 collections
// that the tests send in one command. Resources are counted on the device by SNMP and in the table
// by SQL, so a test can compare both sides after a crash, an outage or a move. The suite is
// instantiated for both databases, and a test that makes sense for only one of them skips the
// other.
class K8Collector : public BulkCollector {
protected:
    // The members are already built when this body runs, so the file server's port is known. The
    // device is emplaced only after its type and the upload account are in place.
    K8Collector() {
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 7000");
        const std::string port = std::to_string(files.port);
        // The password reaches the tool on its standard input. One server plays both parts here,
        // so its port is given twice, as it is to the device below.
        EXPECT_EQ(std::system(("echo '" + files.password + "' | " PM_BINARY_DIR "/bin/ftp-account 127.0.0.1 " +
                               files.user + ' ' + port + ' ' + port + ' ' + (installation.root / "ftp").string())
                                  .c_str()),
                  0);
        device.emplace(installation, "--read nobody --write public --period 1 --ports " + port + ',' + port);
        storeCommunity();
        // Inside the loop, port is the number and hides the string above.
        for (int port = 1; port <= 100; ++port) ports.push_back(collection(port));
    }
    // Walks the column with get-next: it starts at the column itself, and each answer is where the
    // next request begins. The first answer outside the column ends the count, and so does a
    // failed request.
    int resourcesOnDevice() const {
        CTarget target(UdpAddress("127.0.0.1", device->port));
        target.set_readcommunity("public");
        int status = 0, count = 0;
        Snmp session(status);
        const std::string column(bulk_statistics::kResourceRowStatus);
        for (Oid next(column);; ++count) {
            Pdu pdu;
            pdu += Vb(next);
            if (session.get_next(pdu, target) != 0) return count;
            next = pdu.get_vb(0).get_oid();
            // The dot keeps a neighbouring column out: without it, a walk of 1.3.1 would also
            // count the cells of 1.3.10.
            if (!next.get_printable().starts_with(column + '.')) return count;
        }
    }
    int inTable() const { return std::stoi(installation.value("SELECT COUNT(*) FROM PMS_KSL8_RES_INFO")); }

    QAsnCreateCollectionReq creationOfAll() const {
        QAsnCreateCollectionReq request = creation({});
        request.collectionList.assign(ports.begin(), ports.end());
        return request;
    }
    // Sends only the indexes of all ports, in one request. The answer is discarded, so callers
    // judge the effect by the device.
    void changeAll(int status) { // 1: resumes, 2: suspends
        QAsnUpdateCollectionStateReq request = statusChange(status, {});
        for (const QAsnCollectionConfig& port : ports) request.collectionList.push_back(port.collectionIndex);
        server.ask<QAsnUpdateCollectionStateRsp>(kStatus, request);
    }

    const char* program() const override { return "bulk_collector_on_moved_clock"; }

    // These are built in this order, after the base class's installation, whose root they use.
    // They are destroyed in reverse, so the device goes before the server that it uploads to.
    MovedClock clock{installation.root / "clock"};
    FileServer files{"sftp", installation.root / "server", installation.root / "ftp"};
    std::optional<ManagedDevice> device;
    std::vector<QAsnCollectionConfig> ports;
};
INSTANTIATE_TEST_SUITE_P(Databases, K8Collector, bothDatabases, databaseName);

} // namespace

TEST_P(K8Collector, ReceivesFiles) {
    start();
    const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creationOfAll());
    EXPECT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
    EXPECT_EQ(resourcesOnDevice(), 100);
    const auto folder = installation.root / "ftp/Bulk_Stat/KSL/12";
    // The upload comes some time after the creation, hence the wait. exists() has to be asked
    // first, because is_empty() throws if the folder is missing.
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(folder) && !std::filesystem::is_empty(folder); }));

    // Suspending takes all 100 resources off the device. SIGKILL leaves no time to save anything,
    // so the new process can resume them only from what was stored before.
    changeAll(2);
    EXPECT_EQ(resourcesOnDevice(), 0);
    end(SIGKILL);
    start();
    changeAll(1);
    EXPECT_EQ(resourcesOnDevice(), 100);
    end(SIGTERM);
}

TEST_P(K8Collector, MatchesItsDeviceAfterACrash) {
    // Joins the resources on the device, those in the table and the collections, so "100 100 100"
    // means that all three agree.
    const auto state = [&] {
        return std::to_string(resourcesOnDevice()) + ' ' + std::to_string(inTable()) + ' ' + rows();
    };
    killAndRepeat(ports, state, "100 100 100", "0 0 0");
}

// The device was upgraded while the collector was not running.
TEST_P(K8Collector, DeletesAfterARestartWhatTheDeviceNoLongerSupports) {
    start();
    server.ask<QAsnCreateCollectionExRsp>(kCreate, creationOfAll());
    end(SIGTERM);
    // The device type now has no bulk attributes, but the deletion must still succeed and clear
    // both the device and the table.
    installation.run("DELETE FROM TDT_BULK_DEV_ATTR WHERE DEV_TYPE_ID = 7000");
    start();
    QAsnDeleteCollectionReq deletionOfAll;
    deletionOfAll.collectionList.assign(ports.begin(), ports.end());
    EXPECT_EQ(server.ask<QAsnDeleteCollectionRsp>(kDelete, deletionOfAll).response.result.asUnsigned(), 0u);
    EXPECT_EQ(resourcesOnDevice(), 0);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "0");
    end(SIGTERM);
}

// Commands that can't be stored are rejected, and the device is left unchanged.
TEST_P(K8Collector, ChangesNothingDuringAnOutage) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    start();
    server.ask<QAsnCreateCollectionExRsp>(kCreate, creationOfAll());
    QAsnDeleteCollectionReq deletionOfAll;
    deletionOfAll.collectionList.assign(ports.begin(), ports.end());
    QAsnModifyCollectionReq otherTemplate;
    otherTemplate.operationList.push_back(12);
    otherTemplate.modifyCollectionLst.assign(ports.begin(), ports.end());
    otherTemplate.dataTemplateInfo.getOrCreate().templateID = 1;
    // Port 101 is not among the 100 that exist, so if it were created during the outage, the count
    // would become 101.
    QAsnCreateCollectionReq more = creation({collection(101)});

    PostgresqlServer::instance().stop();
    changeAll(2);
    EXPECT_EQ(resourcesOnDevice(), 100) << "suspended";
    EXPECT_NE(server.ask<QAsnModifyCollectionRsp>(kModify, otherTemplate).response.result.asUnsigned(), 0u);
    EXPECT_EQ(resourcesOnDevice(), 100) << "changed";
    EXPECT_NE(server.ask<QAsnCreateCollectionExRsp>(kCreate, more).response.result.asUnsigned(), 0u);
    EXPECT_EQ(resourcesOnDevice(), 100) << "created";
    EXPECT_NE(server.ask<QAsnDeleteCollectionRsp>(kDelete, deletionOfAll).response.result.asUnsigned(), 0u);
    EXPECT_EQ(resourcesOnDevice(), 100) << "deleted";
    PostgresqlServer::instance().start();
    // After the restart only stored collections count. Suspending them must empty the device,
    // which shows that the rejected commands removed none of the 100.
    end(SIGKILL);
    start();
    changeAll(2);
    EXPECT_EQ(resourcesOnDevice(), 0) << "all are there";
    end(SIGTERM);
}

// No command creates them again.
TEST_P(K8Collector, RestoresTasksThatTheDeviceHasLost) {
    if (GetParam() != Database::Sqlite) GTEST_SKIP() << "does the same";
    start();
    server.ask<QAsnCreateCollectionExRsp>(kCreate, creationOfAll());
    device->reset();
    EXPECT_EQ(resourcesOnDevice(), 0);
    // Moves to the next quarter of an hour: minute 37 gives 37 / 15 * 15 + 15 = 45. The collector
    // has to notice the loss by itself then.
    clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
    EXPECT_TRUE(eventually([&] { return resourcesOnDevice() == 100; }));
    end(SIGTERM);
}

// The device, the resource table and the collections must agree here as they do after a crash.
TEST_P(K8Collector, MovesItsDeviceToAnotherCollector) {
    const auto state = [&] {
        return std::to_string(resourcesOnDevice()) + ' ' + std::to_string(inTable()) + ' ' + rows();
    };
    moveToAndFro(ports, state, "100 100 100", "0 0 0");
}
