/*
 * Runs the shared test suites for bulk-file plug-ins with the DLM types, and adds cases that need
 * a database outage, a changed device or two types of lines. DlmFamily names the types, the
 * library and the settings, and its prepare() supplies the indicator groups and the format. The
 * tests create and remove collections through the fixture's helpers, then compare rows() and at(),
 * which show the rows and their columns, with the expected state. Steps within a test build on
 * what earlier ones left, so their order matters.
 */
#include "adapters/bulk_file/plug_in.h"
#include "adapters/bulk_file/testing/every_family.h"
#include "adapters/bulk_file/testing/every_plug_in.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/dlm/CDLMAdapterInterface.h"
#include "adapters/dlm/family.h"
#include "adapters/dlm/settings.h"
#include "dbgate/testing/postgresql_server.h"

namespace {

struct DlmFamily : bulk_file::PlugIn<dlm::kFamily, dlm::CDLMDBInterface, dlm::CDLMDeviceNormalTaskAdapter,
                                     dlm::CDLMAdapterInterface> {
    static constexpr EnCollectorType kCollectorType = EnCollectorType::Bulk;
    static constexpr const char* kLibrary = "pm_adapter_dlm";
    static constexpr std::span<const NumberSetting> kSettings = kDlmSettings;
    static void prepare(const TestInstallation& installation) {
        // Groups 7 and 8 share file type 6, so collections of both are expected in one row, named
        // after group 7: D12_G15_I7.
        installation.run("INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (7, 6), (8, 6)");
        writeFormat(installation, "NB_DLM_DSL_Format.xml", {"1001", "1002", "1003"});
    }
};
INSTANTIATE_TYPED_TEST_SUITE_P(Dlm, EveryFamily, DlmFamily);
INSTANTIATE_TYPED_TEST_SUITE_P(Dlm, EveryPlugIn, DlmFamily);
using DlmDevices = EveryFamily<DlmFamily>;
struct DlmOutages : DlmDevices {
    // The test stops and starts the server, so it can only run with PostgreSQL.
    DlmOutages() : EveryFamily(Database::Postgresql) {}
};

} // namespace

// An additional group would create the row again, with the counters of all groups. Collections of the remote PM system
// are only in the database.
TEST_F(DlmOutages, KeepRowsWhoseUsersCannotBeRead) {
    const ManagedDevice device(installation);
    const CollectionPtr octets = collection(7), errors = collection(8, 2);
    EXPECT_EQ(create({octets, errors}), 0u);
    CollectTaskSet tasks;
    // Fetched while the database still answers, so that the outage hits ApplyConfigOnDevice and
    // nothing before it.
    CCollectTaskInfo::getInstance()->getCollectTask({errors}, tasks);
    EXPECT_EQ(remove({errors}), 0u);
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 11");
    end();
    const std::string measured = at(bulk_file::zxBulkFileCapItems, 1);

    PostgresqlServer::instance().stop();
    CollectionErrorSet refused;
    // The call has to fail and name one collection. If it took unreadable users for no users, the
    // counters of the octets would be lost.
    EXPECT_NE(started->interface.ApplyConfigOnDevice(tasks, refused), rc::Ok);
    EXPECT_EQ(refused.size(), 1u);
    PostgresqlServer::instance().start();
    EXPECT_EQ(at(bulk_file::zxBulkFileCapItems, 1), measured);
    EXPECT_EQ(rows().size(), 1u);
}

// The device had a row for resources of all types when its own type changed.
TEST_F(DlmDevices, LoseTheTaskOfTheirFormerTypeAfterARestart) {
    const ManagedDevice device(installation);
    const CollectionPtr octets = collection(7);
    EXPECT_EQ(create({octets}), 0u);
    int status = 0;
    PPSnmp session(status);
    EXPECT_EQ(CDevTable(session, ManagedDevice::record()).updateStatus(bulk_file::zxBulkFileResMainType, 1, 0), rc::Ok);
    // The stored task now belongs to another adapter and has -1 for both types, so the restart
    // can't take it over as it is.
    installation.run("UPDATE PMS_BULK_DEV_TASK SET ADAPTER = 'kz', MAIN_TYPE = -1, SUB_TYPE = -1");
    restart();
    restoreOnDevices({octets});
    EXPECT_EQ(rows(), one);
    EXPECT_EQ(at(bulk_file::zxBulkFileResMainType, 1), "6") << "as this family needs it";
}

TEST_F(DlmDevices, HaveARowForEachTypeOfLines) {
    const ManagedDevice device(installation);
    const CollectionPtr first = collection(7), second = otherType(2, 15), errors = collection(8);
    const Rows both{{1, "D12_G15_I7"}, {2, "D12_G15_I7_6_2"}};
    EXPECT_EQ(create({second, first}), 0u);
    EXPECT_EQ(rows(), both);
    // The values are strings, so this joins them: "1" of row 1 and "2" of row 2 give "12".
    EXPECT_EQ(at(bulk_file::zxBulkFileResSubType, 1) + at(bulk_file::zxBulkFileResSubType, 2), "12");
    restart();
    EXPECT_EQ(create({errors}), 0u);
    // Group 8 adds one bit, 0x80 | 0x10 = 0x90, and only to row 1; row 2 is for the other type and
    // stays at 0x80.
    EXPECT_EQ(at(bulk_file::zxBulkFileCapItems, 1), "\x90\x40") << "with the errors";
    EXPECT_EQ(at(bulk_file::zxBulkFileCapItems, 2), "\x80\x40");

    // Row 1 gets version 1 and row 2 version 2, so whichever version the device has in the loop
    // below, one of the rows is outdated.
    installation.run("UPDATE PMS_BULK_DEV_TASK SET DEV_VERSION = DEVICE_TASK_INDEX");
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask({first, second}, tasks);
    std::map<_StCollectTaskDetails, std::string> versions;
    for (const char* present : {"1", "2"}) { // the device's version
        installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = '" + std::string(present) + "'");
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
        versions.clear();
        EXPECT_EQ(started->interface.getDevTaskVersion(tasks, versions), rc::Ok);
        EXPECT_NE((versions[{12, 7, 15}]), present) << "one row still has to be created again";
    }
    // Row 1 goes when both of its users are removed. Row 2 keeps its index instead of moving up.
    EXPECT_EQ(remove({first, errors}), 0u);
    EXPECT_EQ(rows(), (Rows{{2, "D12_G15_I7_6_2"}}));
    EXPECT_EQ(remove({second}), 0u);
    EXPECT_EQ(rows(), none);
}
