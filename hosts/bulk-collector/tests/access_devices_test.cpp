// An access device as the seed data know its type: from the command to the file that it uploads.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "bulk_collector_fixture.h"
#include "files/testing/file_server.h"
#include "outside-services/stand_ins/trap_relay.h"
#include "snmp/session.h"

TEST_P(BulkCollector, TakesNoteOfWhatADslamUploads) {
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 2390, DETAIL_VERSION = 'V1R7' WHERE DEV_ID = 12");
    installFormats(installation);
    const auto uploads = installation.root / "ftp/bulk_statistics";
    std::filesystem::create_directories(uploads);
    const FileServer ftp("ftp", installation.root / "ftpd", installation.root / "ftp");
    std::ofstream(installation.root / "password") << ftp.password << '\n';
    const TrapRelay traps(0);
    const ManagedDevice device(installation, "--read nobody --write public --period 1 --ports " +
                                                 std::to_string(ftp.port) + ",1 --account " + ftp.user + '@' +
                                                 ftp.host + " --trap 127.0.0.1:" + std::to_string(traps.port()) + " <" +
                                                 (installation.root / "password").string());
    storeCommunity();
    const auto tasksOnDevice = [&] {
        int status = 0, count = -1;
        Snmp session(status);
        CTarget target(UdpAddress("127.0.0.1", device.port));
        target.set_readcommunity("public");
        Pdu pdu;
        pdu += Vb(Oid(bulk_file::zxBulkFileTableTaskCount.oid));
        session.get(pdu, target);
        pdu.get_vb(0).get_value(count);
        return count;
    };
    start();
    QAsnCollectionConfig lines = collection(1);
    lines.collectionIndex.indiGrpID = 80313;
    lines.dataTemplateInfo->templateID = 80313;
    const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({lines}));
    EXPECT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
    EXPECT_TRUE(eventually([&] { return !std::filesystem::is_empty(uploads); }));
    EXPECT_TRUE(eventually([&] { return logHas("A device has uploaded version2|bulk_statistics|12|"); }));
    EXPECT_EQ(tasksOnDevice(), 1);
    end(SIGKILL);
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_JX_OR_QV', '1')"); // QV takes over
    start();
    const auto deleted = server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({lines}));
    EXPECT_EQ(deleted.response.result.asUnsigned(), 0u) << toString(deleted);
    EXPECT_EQ(tasksOnDevice(), 0);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "0");
    end(SIGTERM);
}
