// PW routers, from the command to their files.
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "bulk_collector_fixture.h"
#include "files/testing/file_server.h"
#include "moved_clock.h"
#include "snmp/session.h"

#include <thread>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// Runs the collector against a PW router whose files it fetches by SFTP, and checks the device's
// task, the tables and the fetched files. The members bring up the file server, the history folder
// and the device, and then the constructor writes the access data into the database. Its 20 points
// are what the tests create. The device has a task only in PM mode, so tests that expect one call
// setPMMode(1) before the collector starts.
class PwCollector : public BulkCollector {
protected:
    // Community and password are stored in the form that the fixture's helpers return. The base
    // folder loses its leading slash: /a/device is stored as a/device.
    PwCollector() {
        const std::string community = storedCommunity();
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 1252; UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6; "
                         "UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" +
                         community + "', SET_COMMUNITY = '" + community + "'; UPDATE INV_DEV_ACCESS SET FTP_USER = '" +
                         files.user + "', FTP_PROTOCOL = 1, FTP_PWD = '" + storedSecret(files.password) +
                         "'; INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'SFTP_PORT', '" +
                         std::to_string(files.port) + "'), ('PM_COLLECT_CORE', 'FTP_BASE_DIR', '" +
                         history.string().substr(1) + "')");
        for (int number = 1; number <= 20; ++number) {
            // The reference stays valid only until the next emplace_back, so each point is
            // finished within its own round.
            QAsnCollectionConfig& point = points.emplace_back(collection(number));
            point.collectionIndex.indiGrpID = 17310;
            point.dataTemplateInfo->templateID = 17310;
            point.perfResourceInfo.resType = {{}, 1731, -1};
        }
    }
    const char* program() const override { return "bulk_collector_on_moved_clock"; }
    void setPMMode(int mode) { installation.run("UPDATE INV_DEVICE SET PM_MODE = " + std::to_string(mode)); }
    // A single get-next from the column is enough: if the answer still lies in the column, there
    // is at least one task.
    bool hasTask() const {
        CTarget target(UdpAddress("127.0.0.1", device.port));
        target.set_readcommunity("public");
        int status = 0;
        Snmp session(status);
        Pdu pdu;
        pdu += Vb(Oid(bulk_statistics::kTaskName));
        return session.get_next(pdu, target) == 0 &&
               pdu.get_vb(0).get_printable_oid().starts_with(bulk_statistics::kTaskName.oid);
    }
    // Tasks on the device, in the table, their resources, the collections.
    std::string state() {
        return std::to_string(hasTask()) + ' ' + installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK") + ' ' +
               installation.value("SELECT COUNT(*) FROM PMS_PW_TASK_RES") + ' ' + rows();
    }
    std::vector<std::string> fetched() const {
        std::vector<std::string> names;
        // With an error code, a folder that doesn't exist yet gives an empty list instead of an
        // exception, so this can be polled before the first file arrives.
        std::error_code none;
        for (const auto& entry :
             fs::recursive_directory_iterator(installation.root / "share/common/vivarevevadu/ftpdata/Y1731", none))
            if (entry.is_regular_file()) names.push_back(entry.path().filename());
        return names;
    }

    // The order of these members matters. isMade is there only for its side effect: it creates the
    // history folder after its path is known and before the device is started with it.
    const fs::path history = installation.root / "device";
    const FileServer files{"sftp", installation.root / "server", installation.root};
    const bool isMade = fs::create_directory(history);
    const ManagedDevice device{installation, "--read nobody --write public --period 1 --history " + history.string()};
    const StandIns outside{outsideServices(3010)};
    MovedClock clock{installation.root / "clock"};
    std::vector<QAsnCollectionConfig> points;
};
INSTANTIATE_TEST_SUITE_P(Databases, PwCollector, bothDatabases, databaseName);

} // namespace

TEST_P(PwCollector, FetchesFiles) {
    clock.moveTo(4, 55); // soon the first time of the timer comes
    // The file is there before the collector starts, and the temporary stream closes it at once.
    std::ofstream(history / "A_1.txt") << "Num=0";
    start();
    const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({points.front()}));
    EXPECT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
    // Only the collection is stored, with no task on the device or in the table. The file must be
    // fetched all the same.
    EXPECT_EQ(state(), "0 0 0 1") << "the device is not in PM mode";
    EXPECT_TRUE(eventually([&] { return fetched() == std::vector<std::string>{"A_1.txt"}; }));
    end(SIGTERM);
}

TEST_P(PwCollector, MatchesItsDeviceAfterACrash) {
    setPMMode(1);
    // All 20 points share one task, hence "1 1 20 20": one task on the device and in the table,
    // with 20 resources for 20 collections.
    killAndRepeat(
        points, [&] { return state(); }, "1 1 20 20", "0 0 0 0");
}

TEST_P(PwCollector, MovesItsDeviceToAnotherCollector) {
    setPMMode(1);
    // The task and its 20 resources have to follow the collections when they move, with the same
    // states as above.
    moveToAndFro(
        points, [&] { return state(); }, "1 1 20 20", "0 0 0 0");
}
