// An access device of a type in the seed data, from the command to the file that it uploads.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "bulk_collector_fixture.h"
#include "collect_core/devices/changed_resources.h"
#include "dbgate/testing/postgresql_server.h"
#include "files/testing/file_server.h"
#include "messages/commands.h"
#include "messages/qinventoryne.h"
#include "moved_clock.h"
#include "outside-services/stand_ins/trap_relay.h"
#include "snmp/session.h"

namespace {

// Adds an FTP server, a trap relay and a simulated device to the collector. The members are made
// before the constructor's body runs, so the ports of both servers are known there; the device is
// optional because it can only be started with them.
class AccessCollector : public BulkCollector {
protected:
    AccessCollector() {
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 2390, DETAIL_VERSION = 'V1R7' WHERE DEV_ID = 12");
        installFormats(installation);
        std::filesystem::create_directories(uploads);
        std::ofstream(installation.root / "password") << ftp.password << '\n';
        // The shell feeds the FTP password to the device's standard input from a file, so it is
        // not among the arguments. The device accepts "public" as its write community and "nobody"
        // as its read community.
        device.emplace(installation, "--read nobody --write public --period 1 --ports " + std::to_string(ftp.port) +
                                         ",1 --account " + ftp.user + '@' + ftp.host +
                                         " --trap 127.0.0.1:" + std::to_string(traps.port()) + " <" +
                                         (installation.root / "password").string());
        storeCommunity();
        lines.collectionIndex.indiGrpID = 80313;
        lines.dataTemplateInfo->templateID = 80313;
    }
    const char* program() const override { return "bulk_collector_on_moved_clock"; }
    // Asks the device itself, past the collector. An octet string comes back as its raw bytes,
    // anything else in printable form, so a counter of one is "1".
    std::string onDevice(const std::string& oid) {
        int status = 0;
        Snmp session(status);
        CTarget target(UdpAddress("127.0.0.1", device->port));
        target.set_readcommunity("public");
        Pdu pdu;
        pdu += Vb(Oid(oid));
        session.get(pdu, target);
        OctetStr text;
        return pdu.get_vb(0).get_value(text) == 0 ? text : pdu.get_vb(0).get_printable_value();
    }
    // On the device, in the adapter's table, and collections.
    std::string counts() {
        // Three numbers in one text: tasks on the device, rows of the adapter and collections of
        // the collector. "111" is one of each, and "011" means that only the device has lost its
        // task.
        return onDevice(std::string(bulk_file::zxBulkFileTableTaskCount)) +
               installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK") + rows();
    }
    u32 createLines() {
        return server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({lines})).response.result.asUnsigned();
    }
    u32 deleteLines() {
        return server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({lines})).response.result.asUnsigned();
    }

    // The collector's program reads the file "clock" in its PM_ROOT, so moving this clock moves
    // that of the program.
    MovedClock clock{installation.root / "clock"};
    // Lies in the folder that the FTP server serves, so uploads arrive here.
    const std::filesystem::path uploads = installation.root / "ftp/bulk_statistics";
    const FileServer ftp{"ftp", installation.root / "ftpd", installation.root / "ftp"};
    const TrapRelay traps{0};
    std::optional<ManagedDevice> device;
    QAsnCollectionConfig lines = collection(1);
};
INSTANTIATE_TEST_SUITE_P(Databases, AccessCollector, bothDatabases, databaseName);

} // namespace

TEST_P(AccessCollector, RecordsUploads) {
    start();
    EXPECT_EQ(createLines(), rc::Ok);
    EXPECT_TRUE(eventually([&] { return !std::filesystem::is_empty(uploads); }));
    EXPECT_TRUE(eventually([&] { return logHas("A device has uploaded version2|bulk_statistics|12|"); }));
    EXPECT_EQ(counts(), "111");
    // The killed process can't tidy up, so the next one must delete a task that it knows only from
    // the tables and the device.
    end(SIGKILL);
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_JX_OR_QV', '1')"); // QV takes over
    start();
    EXPECT_EQ(deleteLines(), rc::Ok);
    EXPECT_EQ(counts(), "000");
    end(SIGTERM);
}

TEST_P(AccessCollector, MatchesItsDeviceAfterACrash) {
    killAndRepeat(
        {lines}, [&] { return counts(); }, "111", "000");
}

TEST_P(AccessCollector, MovesItsDeviceToAnotherCollector) {
    moveToAndFro(
        {lines}, [&] { return counts(); }, "111", "000");
}

// The new device has another SNMPv3 engine, and no rows.
TEST_P(AccessCollector, WorksWithAReplacedDevice) {
    if (GetParam() != Database::Sqlite) GTEST_SKIP() << "does the same";
    const std::string password = storedSecret("authpass1");
    // Both passwords are the same secret in its stored form, and the device below is started with
    // its plain text.
    installation.run("UPDATE INV_SNMP_PARA SET VERSION = 3, USER_NAME = 'op', AUTH_PROTOCOL = 3, PRIV_PROTOCOL = 4, "
                     "AUTH_PWD = '" +
                     password + "', PRIV_PWD = '" + password + "'");
    std::optional<ChildProcess> present;
    // The first call replaces the fixture's device, later calls the one from the call before. The
    // old process must have ended before the new one starts, because both use the same port, and
    // "ready" shows that the new one can be asked.
    const auto replaceDevice = [&] {
        ChildProcess& before = present ? *present : *device->process;
        before.signal(SIGKILL);
        before.wait();
        present.emplace(PM_BINARY_DIR "/bin/bulk-device",
                        std::initializer_list<std::string>{"--listen", "127.0.0.1:" + std::to_string(device->port),
                                                           "--read", "public", "--user", "op", "authpass1"});
        EXPECT_EQ(present->readLine(), "ready");
    };
    replaceDevice();
    start();
    EXPECT_EQ(createLines(), rc::Ok);
    EXPECT_EQ(counts(), "111");
    replaceDevice();
    // Only the device's own row is gone. Repeating the creation must restore it without adding a
    // second row to either table.
    EXPECT_EQ(counts(), "011");
    EXPECT_EQ(createLines(), rc::Ok);
    EXPECT_EQ(counts(), "111");
    EXPECT_EQ(deleteLines(), rc::Ok);
    EXPECT_EQ(counts(), "000");
    end(SIGTERM);
}

TEST_P(AccessCollector, KeepsRowsWhenTheirUsersCannotBeRead) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    start();
    EXPECT_EQ(createLines(), rc::Ok);
    // This collection is in the same group as the first, so it concerns the same task on the
    // device.
    QAsnCollectionConfig more = collection(2);
    more.collectionIndex.indiGrpID = 80313;
    more.dataTemplateInfo->templateID = 80313;
    PostgresqlServer::instance().stop();
    EXPECT_NE(server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({more})).response.result.asUnsigned(), rc::Ok);
    // Without the database the collector can't find out who else uses the task, so the deletion
    // must fail and leave everything in place.
    EXPECT_NE(deleteLines(), rc::Ok);
    // The server has to be back first, since counts() queries it as well.
    PostgresqlServer::instance().start();
    EXPECT_EQ(counts(), "111");
    end(SIGTERM);
}

// Its new software lacks an indicator.
TEST_P(AccessCollector, FollowsAnUpgrade) {
    if (GetParam() != Database::Sqlite) GTEST_SKIP() << "does the same";
    const auto measured = [&] { return onDevice(std::string(bulk_file::zxBulkFileCapItems) + ".1"); };
    // Indicator 8031302 now exists only for version V1R7, so a device with V1R8 no longer supports
    // it.
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'WAITTIME_REBUILD_DEVTASK', '0');"
                     "UPDATE TDT_DEVICE_TYPE_INDICATOR SET OS_VERSION = 'V1R7' WHERE INDICATOR_ID = 8031302");
    start();
    EXPECT_TRUE(eventually([&] { return logHas("No collections to be sync"); })) << "the comparison after a start";
    EXPECT_EQ(createLines(), rc::Ok);
    // The second byte comes from indicator 8031302: when that is dropped, the value shrinks to the
    // single byte 80 hexadecimal.
    EXPECT_EQ(measured(), "\x80\x40");
    installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = 'V1R8' WHERE DEV_ID = 12");
    AsnResourceNotifyList upgrade;
    upgrade.push_back({{}, AsnOcts("NE=12")});
    upgrade.back().lstattr.getOrCreate().push_back({{}, kVersionAttribute, AsnOcts("V1R8"), 0});
    // The notification has no answer to wait for, so the expectations below repeat their question
    // until the device and the table have followed.
    server.tell(cmd::DeviceAttributesChanged, upgrade);
    EXPECT_TRUE(eventually([&] { return measured() == "\x80"; }));
    EXPECT_TRUE(eventually([&] { return installation.value("SELECT DEV_VERSION FROM PMS_BULK_DEV_TASK") == "V1R8"; }));
    end(SIGTERM);

    installation.run(
        "UPDATE INV_DEVICE SET DETAIL_VERSION = 'V1R7' WHERE DEV_ID = 12"); // there is no later notification
    start();
    // The table still says V1R8 from the last run, so the collector must notice the difference by
    // itself when it starts.
    EXPECT_TRUE(eventually([&] { return measured() == "\x80\x40"; }));
    end(SIGTERM);
}

// The PM server only sends the change after the restart, when the collector has already loaded the new template.
TEST_P(AccessCollector, AppliesTemplateChangesFromBeforeItsStart) {
    const auto measured = [&] { return onDevice(std::string(bulk_file::zxBulkFileCapItems) + ".1"); };
    start();
    EXPECT_EQ(createLines(), rc::Ok);
    EXPECT_EQ(measured(), "\x80\x40");
    end(SIGKILL);
    // The template changes while no collector runs. The next one loads the shorter template, so
    // its memory already agrees with the request below and only the device is still out of date.
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE INDICATOR_ID = 8031302");
    start();
    QAsnModifyCollectionReq change;
    change.operationList.push_back(0);
    change.modifyCollectionLst.push_back(lines);
    change.dataTemplateInfo.getOrCreate().templateID = 80313;
    EXPECT_EQ(server.ask<QAsnModifyCollectionRsp>(kModify, change).response.result.asUnsigned(), 0u);
    EXPECT_EQ(measured(), "\x80");
    end(SIGKILL);
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR"); // the group is deleted, and then its collections
    start();
    // Deleting must work without the template's indicators, since none are left to load.
    EXPECT_EQ(deleteLines(), rc::Ok);
    EXPECT_EQ(counts(), "000");
    end(SIGTERM);
}

TEST_P(AccessCollector, CreatesTasksForTheNewDeviceFamily) {
    if (GetParam() != Database::Sqlite) GTEST_SKIP() << "does the same";
    start();
    EXPECT_EQ(createLines(), rc::Ok);
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 43 WHERE DEV_ID = 12");
    qinventoryne::QAsnNotefyUpdateDevTypeReq change;
    qinventoryne::QAsnNotefyUpdateDevTypeInfo& info = change.updateDevTypeInfoLst.emplace_back();
    info.neID = 12;
    info.typeID = 43;
    EXPECT_EQ(server.ask<qinventoryne::QAsnNotefyUpdateDevTypeRsp>(cmd::DeviceTypeChanged, change).result.result, 0);
    // Moves to the start of the next quarter of an hour: minute 37 gives 37 / 15 * 15 + 15 = 45,
    // and minute 50 gives 60, the next full hour.
    clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
    // MAX gives a single value even if rows of both families exist. A leftover row would therefore
    // go unnoticed here, but counts() below would then show more than one.
    const auto family = [&] { return installation.value("SELECT MAX(ADAPTER) FROM PMS_BULK_DEV_TASK"); };
    EXPECT_TRUE(eventually([&] { return family() == "kz"; })) << family();
    EXPECT_EQ(counts(), "111");
    EXPECT_EQ(deleteLines(), rc::Ok);
    EXPECT_EQ(counts(), "000");
    end(SIGTERM);
}
