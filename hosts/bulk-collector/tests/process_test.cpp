// The collector's program with its database, from its start to its end.
#include "adapter_registry/CDevTable.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "collection_requests.h"
#include "common/result_codes.h"
#include "dbgate/testing/installation.h"
#include "device_info/snmp_target.h"
#include "messages/commands.h"
#include "messages/topology.h"
#include "pm_server.h"
#include "seed_device.h"
#include "snmp/testing/snmptrap.h"

#include <csignal>
#include <fstream>
#include <sys/wait.h>

using namespace requests;

namespace {

class BulkCollector : public testing::TestWithParam<Database> {
protected:
    BulkCollector() {
        pollAgent(installation, agent, storedCommunity());
        installation.run(R"(
            INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_recording_adapter');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE) VALUES (100, 3);
            UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2)");
        EXPECT_EQ(std::system("echo secret | " PM_BINARY_DIR "/bin/ftp-account 127.0.0.1 pm"), 0);
    }
    ~BulkCollector() override { end(SIGKILL); }

    void start() {
        m_process = ::fork();
        if (m_process == 0) {
            ::execl(PM_BINARY_DIR "/bin/bulk-collector", "bulk-collector", nullptr);
            ::_exit(127);
        }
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
    void create() {
        const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1)}));
        EXPECT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
        EXPECT_EQ(rows(), "1");
    }
    bool logHas(const std::string& text) const {
        std::ifstream log(installation.root / "log/bulk-collector.0.log");
        return std::string(std::istreambuf_iterator(log), {}).find(text) != std::string::npos;
    }
    std::string rows() { return installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE PROC_ID = 3012"); }

    TestInstallation installation{GetParam()};
    SnmpAgent agent;
    PmServer server{{3012, 0}};

private:
    pid_t m_process = -1;
};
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

TEST_P(BulkCollector, MeasuresOnDlmDevices) {
    installation.run(R"(
        UPDATE PMS_ADAPTER SET DLL_NAME = 'pm_adapter_dlm' WHERE DEV_TYPE_ID = 100;
        UPDATE TDT_INDICATOR SET FORMULA = '9@';
        INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (7, 6))");
    writeFormat(installation, "NB_DLM_DSL_Format.xml", {"1001"});
    const ManagedDevice device(installation, "--read nobody --write public");
    const std::string community = storedCommunity();
    installation.run("UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" + community + "', SET_COMMUNITY = '" + community +
                     "'");
    const auto tasksOnDevice = [&] {
        stDevSNMPPara para{.iVersion = version2c, .iPortNum = device.port, .usTimeout = 1, .usRetries = 1};
        ZARVOAESCipher::encryptEx("public", para.strGetCommunity);
        auto record = std::make_shared<StDeviceInfo>();
        record->pTarget = std::make_shared<const SnmpTarget>(makeSnmpTarget(para, "127.0.0.1"));
        int status = 0, count = -1;
        PPSnmp session(status);
        CDevTable(session, record).read(bulk_file::zxBulkFileTableTaskCount, count);
        return count;
    };
    start();
    create();
    EXPECT_EQ(tasksOnDevice(), 1);
    end(SIGKILL);
    start();
    const auto deleted = server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1)}));
    EXPECT_EQ(deleted.response.result.asUnsigned(), 0u) << toString(deleted);
    EXPECT_EQ(tasksOnDevice(), 0);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK"), "0");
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
