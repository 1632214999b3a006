// All programs of an installation at the same time. Each does its main work.
#include "collection_requests.h"
#include "dbgate/configuration.h"
#include "dbgate/testing/postgresql_server.h"
#include "files/testing/file_server.h"
#include "kafka_access/testing/kafka_cluster.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "moved_clock.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "outside-services/stand_ins/trap_relay.h"
#include "pm_server.h"
#include "seed_device.h"
#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_sdk/testing/test_root.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <fstream>
#include <iterator>
#include <map>
#include <sys/stat.h>

namespace fs = std::filesystem;
using namespace requests;
using namespace qPMSOAM;

namespace {

// A file that doesn't exist yet gives an empty string, so prints() can look for output before the
// program has started.
std::string textOf(const fs::path& file) {
    std::ifstream text(file);
    return {std::istreambuf_iterator<char>(text), {}};
}

// Set up as operators do it, on PostgreSQL.
class WholeService : public testing::Test, protected InstalledDatabases {
protected:
    // The order matters: the programs are installed first, then the seed is extended, then the
    // databases are made from the installed folder. create-databases can store the secrets of
    // devices 12 and 13 only if their rows exist by then, as it updates rows and inserts none.
    WholeService() {
        EXPECT_EQ(std::system(("cmake --install " PM_BINARY_DIR " --prefix " + root.string() + " >/dev/null").c_str()),
                  0);
        ::setenv("PM_DATABASE", PostgresqlServer::instance().emptyDatabase().c_str(), 1);
        dao::ForgetInstallation();
        agent.beforeReads([this] { countOctets(agent, clock, 1); });
        for (const fs::path& folder : {uploads, files}) fs::create_directories(folder);
        std::ofstream(root / "etc/platform.json")
            << R"({"kafka": {"bootstrap.servers": ")" << kafka.servers() << "\"}}";
        // Appends, so that the installed seed is kept. The ports of devices 12 and 13 are chosen
        // at run time and therefore can't be part of the SQL files.
        std::ofstream(root / "database/seed.sql", std::ios::app)
            << textOf(PM_SOURCE_DIR "/hosts/bulk-device/devices.sql") << textOf(root / "database/ipfpm.sql")
            << "INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES ('OAMFlow', 'f1', 12, '{}');"
            << "UPDATE INV_SNMP_PARA SET PORT = " << agent.port() << " WHERE DEV_ID = 12;"
            << "UPDATE INV_SNMP_PARA SET PORT = " << dslamPort << " WHERE DEV_ID = 13;";
        run("create-databases", "12 GET_COMMUNITY public\n12 SET_COMMUNITY private\n"
                                "13 GET_COMMUNITY public\n13 SET_COMMUNITY private\n");
        // The login directory is the fifth argument, so an SFTP port has to be given before it,
        // here 1.
        run("ftp-account " + ftp.host + ' ' + ftp.user + ' ' + std::to_string(ftp.port) + " 1 " +
                (root / "ftp").string(),
            ftp.password + '\n');
    }
    // The agent's callback uses the clock, which is declared after the agent and so is destroyed
    // before it. The callback has to be removed first.
    ~WholeService() override {
        agent.beforeReads({});
        dao::ForgetInstallation();
        ::unsetenv("PM_DATABASE");
    }

    // pclose closes the program's standard input, which ends loops that read to the end of the
    // input, and then waits for the exit status.
    void run(const std::string& program, const std::string& input = "") const { // waits until it ends
        FILE* const pipe = ::popen((root / "bin" / program).c_str(), "w");
        std::fputs(input.c_str(), pipe);
        EXPECT_EQ(::pclose(pipe), 0) << program;
    }

    // Its output is written to a file, its input is read from a pipe.
    void start(const std::string& program, const std::string& arguments = "") {
        const std::string input = files / (program + ".in"), output = files / (program + ".out");
        ::mkfifo(input.c_str(), 0600);
        const fs::path path = fs::exists(root / "bin" / program) ? root / "bin" : PM_BINARY_DIR "/bin";
        // "<>" opens the pipe for reading and writing: the shell doesn't block until a writer
        // comes, and the program doesn't see the end of its input when tell() closes the file.
        // With exec, the program takes the place of the shell, so signals and the exit status are
        // its own. The key is the name followed by the arguments, for example "watch1".
        programs.try_emplace(program + arguments, "/bin/sh",
                             std::initializer_list<std::string>{"-c", "exec " + (path / program).string() + ' ' +
                                                                          arguments + " <>" + input + " >" + output});
    }
    // Opening the pipe blocks until the started shell has opened it too, so a line can be sent
    // right after start().
    void tell(const std::string& program, const std::string& line) const {
        std::ofstream(files / (program + ".in")) << line << std::endl;
    }
    // Searches the output from its beginning each time, so text that was printed before the call
    // counts as well.
    bool prints(const std::string& program, const std::string& text,
                std::chrono::seconds patience = std::chrono::seconds(60)) const {
        return eventually([&] { return textOf(files / (program + ".out")).find(text) != std::string::npos; }, patience);
    }

    // Members are destroyed in reverse order: the programs go first, then the servers they use,
    // and the folder last.
    const TestRoot directory;
    const fs::path& root = directory.path;
    SnmpAgent agent;
    KafkaCluster kafka;
    MovedClock clock{root / "clock"};
    const u16 dslamPort = freePort(SOCK_DGRAM);
    const fs::path uploads = root / "ftp/bulk_statistics", files = root / "test";
    const FileServer ftp{"ftp", root / "ftpd", root / "ftp"};
    std::map<std::string, ChildProcess> programs;
};

} // namespace

TEST_F(WholeService, DoesAllItsWorkAtOnce) {
    kafka.createTopic("events");
    const StandIns outside(outsideServices(3010));
    const TrapRelay traps(0);
    // Clients of the bulk collector, of the flow configurator at 3016 and of the second SNMP
    // collector, which is started below with number 1.
    PmServer server({3012, 0}), flowClient({3016, 0}, {3010, 1}), spareClient({3011, 1}, {3010, 2});
    start("bulk-device", "--listen 127.0.0.2:" + std::to_string(dslamPort) + " --period 5 --account " + ftp.user + '@' +
                             ftp.host + " --ports " + std::to_string(ftp.port) +
                             ",1 --trap 127.0.0.1:" + std::to_string(traps.port()));
    tell("bulk-device", ftp.password);
    ASSERT_TRUE(prints("bulk-device", "ready"));
    start("collector_on_moved_clock");
    // Until it is running, the other collector would receive its commands.
    ASSERT_TRUE(eventually([] { return ZarvoAppMgr::Instance()->bus()->isThere({3011, 0}); }));
    start("snmp-collector", "-p 1");
    for (const char* const program : {"bulk-collector", "ipfpm-configurator", "resource-proxy", "file-import"})
        start(program);
    start("kafka-consumer", "pms events");

    // An archive to import. file-import looks for new ones once a minute.
    const fs::path drop = root / "vyk/trans/EM_PMDataFile", archive = drop / "a.tar.gz";
    ASSERT_TRUE(eventually([&] { return fs::exists(drop); }));
    // Delivers the value 5 for counter 1001 of NE 12. The query near the end of the test expects
    // it in column I1001.
    std::ofstream(files / "a.csv") << "VERSION,2.0\nNEINFO,12\nTIME,202403011015,15\nDATA,,NE=12,port,1001:5\n";
    // The archive is packed in the test's own folder and then renamed into the watched one, so
    // that file-import can't find it half written.
    ASSERT_EQ(std::system(("cd " + files.string() + " && tar -czf a a.csv && mv a " + archive.string()).c_str()), 0);

    // Current values are shown before the first period ends.
    start("watch", "1");
    EXPECT_TRUE(prints("watch", "Octets received 1"));

    QAsnCollectionConfig line = collection(1, true, 13);
    line.collectionIndex.resID.strFDN = line.perfResourceInfo.resID = "NE=13,LINE=1";
    line.collectionIndex.indiGrpID = line.dataTemplateInfo->templateID = 80313;
    // Repeated because the collector may still be starting: neither a missing answer nor a result
    // other than 0 is an error until the time is up.
    EXPECT_TRUE(eventually([&] {
        const auto created = server.tryToAsk<QAsnCreateCollectionExRsp>(kCreate, creation({line}));
        return created && created->response.result == 0;
    }));
    EXPECT_TRUE(eventually([&] {
        return textOf(root / "log/bulk-collector.0.log").find("A device has uploaded version2|bulk_statistics|13|") !=
               std::string::npos;
    }));

    // A new key, while everything is running.
    const std::string community = value("SELECT GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12");
    run("key-change");
    EXPECT_NE(value("SELECT GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12"), community);

    QAsnConfigIPFPMReq flows{.userID = 7};
    QAsnIPFPMOperatorItem point{.iRole = 1, .iOperationType = 1};
    point.paramItemLst.push_back({{}, "zxIpfpmMcpInstId", "5"});
    flows.configIPFPMReqItemLst.push_back({{}, 1, 12, {{point}}});
    EXPECT_EQ(flowClient.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, flows).errMsg.errorCode, 0);
    EXPECT_EQ(agent.at(Oid("1.3.6.1.4.1.32473.5.25.316.1.1.8.1.2.5")).get_printable_value(), std::string("4"));

    // f1 is the object that the constructor appended to the seed.
    tell("resource-proxy", R"(pm_oam_resources getResListByResType [1, [{"mainType": 7200}], []])");
    EXPECT_TRUE(prints("resource-proxy", R"("resId":"f1")"));
    kafka.send("events", R"({"n": 1})");
    EXPECT_TRUE(prints("kafka-consumer", "events {\"n\":1}"));
    const auto spare = spareClient.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {}));
    EXPECT_EQ(spare.response.result.asUnsigned(), 0u);

    // Rates have values from the second period on.
    EXPECT_TRUE(eventually([&] {
        // Goes to the start of the next five-minute period, for example from minute 12 to 15. Each
        // attempt moves the clock again, so several periods can pass until a rate is stored.
        clock.moveTo(clock.now().As_tm().tm_min / 5 * 5 + 5, 1);
        return prints("watch", "stored  NE=12,PORT=1  Octets received 1", std::chrono::seconds(6));
    })) << textOf(files / "watch.out");
    EXPECT_TRUE(eventually([&] { return fs::exists(archive.string() + ".bak"); }));
    EXPECT_EQ(value("SELECT I1001 FROM PMDataDB.PMS_7_15_R_20000 D JOIN PMS_RESOURCE R ON R.LOGIC_ID = D.LOGIC_ID "
                    "WHERE RES_ID = 'NE=12'"),
              "5");

    // watch is taken out first, so its exit status is not checked below. The others are all
    // signalled before the first wait, which lets them end at the same time.
    programs.erase("watch1");
    for (auto& [name, program] : programs) program.signal(SIGTERM);
    for (auto& [name, program] : programs) EXPECT_EQ(program.wait(), 0) << name;
}
