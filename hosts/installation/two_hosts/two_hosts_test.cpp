// The PM server and two collectors run on different machines. Each machine has its own installation, and they only
// share the database. The PM server reaches the collectors over TCP.
#include "collection_requests.h"
#include "common/result_codes.h"
#include "dbgate/testing/installation.h"
#include "messages/commands.h"
#include "moved_clock.h"
#include "pm_server.h"
#include "seed_device.h"
#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_taskmgr/testing/child_process.h"
#include "zarvo_taskmgr/testing/tcp_relay.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <fstream>
#include <future>
#include <json/value.h>
#include <json/writer.h>
#include <list>
#include <zmq.h>

namespace fs = std::filesystem;
using namespace requests;
using namespace std::chrono_literals;

namespace {

constexpr int kPorts = 2; // of each device

// The process listens on its own port, but its peers are given the port of the relay in front of
// it. The test can therefore break the connection without touching either process. The relay is
// built from `port`, so `port` must stay declared before it.
struct Process {
    const CProcID id;
    const std::uint16_t port = freePort(SOCK_STREAM);
    TcpRelay network{port}; // from the other machine
};
using Processes = std::array<Process, 2>;

// Derives the public key from the secret key in the first line of etc/bus.key, so that file must
// exist before the call. A failure is only recorded, and the test goes on.
std::string publicKeyOf(const fs::path& root) { // the log also shows it
    std::string secret;
    std::getline(std::ifstream(root / "etc/bus.key"), secret);
    // A CURVE key is 40 printable characters, and the last byte is for the terminating zero.
    std::array<char, 41> key{};
    EXPECT_EQ(::zmq_curve_public(key.data(), secret.c_str()), 0);
    return key.data();
}

// Writes the platform settings of one machine: the addresses where its own processes listen, and
// the processes of the other machine as peers. Each call replaces the whole file. With an empty
// key no peer is written, which is how a machine starts before it knows the other one.
void configure(const fs::path& root, const Processes& own, const Processes& others, const std::string& othersKey) {
    const auto endpoint = [](std::uint16_t port) { return "tcp://127.0.0.1:" + std::to_string(port); };
    Json::Value settings;
    Json::Value& bus = settings["bus"];
    // Process 3011 with handle 2 gets the key "3011.2".
    for (const auto& [id, port, network] : own)
        bus["listen"][std::to_string(id.procId) + '.' + std::to_string(id.procHandle)] = endpoint(port);
    for (const auto& [id, port, network] : others) {
        if (othersKey.empty()) continue;
        Json::Value& peer = bus["peers"].append({});
        peer["proc"] = id.procId;
        peer["handle"] = id.procHandle;
        // This is the relay's port and not the port of the process, or cutting the network would
        // have no effect.
        peer["endpoint"] = endpoint(network.port);
        peer["publicKey"] = othersKey;
    }
    // The temporary stream is closed at the end of the statement, so the file is complete before a
    // process that is started next reads it.
    std::ofstream(root / "etc/platform.json") << settings;
}

class TwoHosts : public testing::Test {
protected:
    TwoHosts() {
        fs::copy(PM_SOURCE_DIR "/config", remote, fs::copy_options::recursive);
        pollAgent(installation, agent, storedCommunity());
        // Device 13 takes its SNMP settings from device 12, so the same agent can answer for both.
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, PM_MODE) "
                         "VALUES (13, 100, 1, 'NE-13', '127.0.0.13', 1); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES "
                         "(13); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY) "
                         "SELECT 13, VERSION, PORT, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12");
        // Both machines read the same stored secrets from the database, so both need the same
        // keys.
        fs::copy(installation.root / "etc/cipher.keys", remote / "etc");
        // A hard link is the same file under a second name, so moving the clock moves it for the
        // collectors too.
        fs::create_hard_link(installation.root / "clock", remote / "clock");
        agent.beforeReads([this] { countOctets(agent, clock, kPorts); });
    }
    // The callback uses `clock`, which is destroyed before `agent` because it is declared after
    // it. Removing the callback first keeps a late read from reaching a destroyed clock.
    ~TwoHosts() override { agent.beforeReads({}); }

    void startCollectors() {
        nextPeriod(); // so that the first poll is a whole period later
        ::setenv("PM_ROOT", remote.c_str(), 1);
        // The children inherit PM_ROOT when they start, so it points to the remote installation
        // only during this loop.
        for (const Process& collector : collectors)
            running.emplace_back(PM_BINARY_DIR "/bin/collector_on_moved_clock",
                                 std::vector<std::string>{"-p", std::to_string(collector.id.procHandle)});
        ::setenv("PM_ROOT", installation.root.c_str(), 1);
    }
    // Each collector must end with status 0 after SIGTERM. The list is emptied so that
    // startCollectors() can be used again.
    void stopCollectors() {
        for (ChildProcess& collector : running) {
            collector.signal(SIGTERM);
            EXPECT_EQ(collector.wait(), 0);
        }
        running.clear();
    }
    void networkIs(TcpRelay::State state) {
        for (Processes* const host : {&servers, &collectors})
            for (Process& process : *host) process.network.be(state);
    }

    // Asks each server's collector with a status change that names no collection. An answer other
    // than NotInitialised counts as ready, even an error, while a missing answer does not.
    static bool areReady(std::initializer_list<PmServer*> connections, std::chrono::seconds patience) {
        return eventually(
            [&] {
                return std::ranges::all_of(connections, [](PmServer* server) {
                    const auto answer = server->tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {}));
                    return answer && answer->response.result.asUnsigned() != rc::NotInitialised;
                });
            },
            patience);
    }
    // The PM server repeats a command until it is answered.
    template <class Response, class Request>
    static std::future<u32> command(PmServer& server, u32 code, const Request& request) {
        // Each command runs on a thread of its own, so several can wait for answers at once.
        // `server` is captured by reference and must outlive the future, while the code and the
        // request are copied.
        return std::async(std::launch::async, [&server, code, request] {
            std::optional<Response> answer;
            eventually([&] { return (answer = server.tryToAsk<Response>(code, request)).has_value(); });
            // Without an answer the result is ~0u, which no test here takes for success.
            return answer ? answer->response.result.asUnsigned() : ~0u;
        });
    }
    // Continues to the next periods until exactly these resources have new values.
    void expectValuesOf(const std::string& resources) {
        // The time is taken before the clock moves, so values of earlier periods do not count.
        const std::string since = " COLLECT_TIME > '" + clock.now().AsString("%Y-%m-%d %H:%M:%S") + "'";
        std::string measured;
        const auto isRight = [&] {
            if (storedValues(since) == 0) return false;
            // The list is compared as text, so callers must name the resources in sorted order,
            // separated by single spaces.
            measured = installation.value("SELECT STRING_AGG(DISTINCT RES_ID, ' ' ORDER BY RES_ID) "
                                          "FROM PMDataDB.PMS_7_15_R_20000 JOIN PMS_RESOURCE USING (LOGIC_ID) "
                                          "WHERE I1001 BETWEEN 950 AND 1050 AND" +
                                          since);
            return measured == resources;
        };
        // Each attempt moves the clock by one period and then gives the values 3 seconds to
        // arrive.
        eventually([&] { return nextPeriod(), eventually(isRight, 3s); });
        EXPECT_EQ(measured, resources);
    }
    // Goes to one second after the next quarter of an hour: minute 7 gives 0 + 15 = 15, and minute
    // 50 gives 45 + 15 = 60, so moveTo() can get a minute past 59.
    void nextPeriod() { clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1); }

    TestInstallation installation{Database::Postgresql};  // of the PM server
    const fs::path remote = installation.root / "remote"; // of the collectors
    SnmpAgent agent{"0.0.0.0"};
    MovedClock clock{installation.root / "clock"};
    Processes servers{{{{3010, 0}}, {{3010, 1}}}}, collectors{{{{3011, 1}}, {{3011, 2}}}};
    std::list<ChildProcess> running;
};

} // namespace

TEST_F(TwoHosts, WorkTogetherAgainAfterAnOutage) {
    // The collectors are started before they know the PM server's key.
    configure(remote, collectors, servers, "");
    startCollectors();
    ASSERT_TRUE(eventually([&] { return fs::exists(remote / "etc/bus.key"); }));
    configure(installation.root, servers, collectors, publicKeyOf(remote));
    PmServer first(collectors[0].id, servers[0].id), second(collectors[1].id, servers[1].id);
    // The collectors still have no peers in their settings, so no answer may come.
    EXPECT_FALSE(areReady({&first}, 2s));
    configure(remote, collectors, servers, publicKeyOf(installation.root));
    // The restart lets the collectors read the settings that now contain the PM server's key.
    stopCollectors();
    startCollectors();
    ASSERT_TRUE(areReady({&first, &second}, 10s));

    const auto create = [&](int port) {
        return std::array{command<QAsnCreateCollectionExRsp>(first, kCreate, creation({collection(port)})),
                          command<QAsnCreateCollectionExRsp>(second, kCreate, creation({collection(port, true, 13)}))};
    };
    for (auto& result : create(1)) EXPECT_EQ(result.get(), 0u);

    // The connections break while the collectors are busy with a command, so their answers are lost.
    std::vector<std::future<u32>> results;
    {
        dao::CSqlSession session;
        dao::CTransaction transaction(session);
        session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, "LOCK TABLE PMS_COLLECTION");
        for (auto& result : create(2)) results.push_back(std::move(result));
        // Two waiting locks show that both collectors have received their command and are stuck in
        // it.
        EXPECT_TRUE(eventually(
            [&] { return installation.value("SELECT COUNT(*) >= 2 FROM pg_locks WHERE NOT granted") == "1"; }));
        // The cut comes before the end of the block, which releases the table lock. In the other
        // order the answers could still get through.
        networkIs(TcpRelay::cut);
    }
    networkIs(TcpRelay::silent);
    const auto end = std::chrono::steady_clock::now() + 21s; // by then, the system's own attempts are rare
    results.push_back(command<QAsnUpdateCollectionStateRsp>(first, kStatus, statusChange(2, {indexOf(1)})));
    // The status change for port 1 cannot arrive yet, so all four collections still deliver,
    // including those of port 2 whose answers were lost.
    expectValuesOf("NE=12,PORT=1 NE=12,PORT=2 NE=13,PORT=1 NE=13,PORT=2");
    std::this_thread::sleep_until(end);
    networkIs(TcpRelay::up);
    EXPECT_TRUE(areReady({&first, &second}, 10s));
    // The repeated creations must also be answered with 0, although the collections exist by then.
    for (auto& result : results) EXPECT_EQ(result.get(), 0u);
    expectValuesOf("NE=12,PORT=2 NE=13,PORT=1 NE=13,PORT=2");
    // Each entry is handle, resource and status. One row per resource shows that the repeated
    // commands created no duplicates, and only port 1 of device 12 has changed to status 2.
    EXPECT_EQ(installation.value("SELECT STRING_AGG(PROC_HANDLE || ' ' || RES_ID || ' ' || MONITOR_STATUS, ', ' ORDER "
                                 "BY RES_ID) FROM PMS_COLLECTION"),
              "1 NE=12,PORT=1 2, 1 NE=12,PORT=2 1, 2 NE=13,PORT=1 1, 2 NE=13,PORT=2 1");

    // Collectors also send requests.
    qPMSRTP::QAsnStartRTPReq session;
    session.sessionID = 1;
    session.period = 1;
    session.resIndiInfoLst.assign({watched(1)});
    EXPECT_EQ(command<qPMSRTP::QAsnStartRTPRsp>(first, cmd::StartRTP, session).get(), 0u);
    EXPECT_EQ(first.nextRequest().header.cmdCode, cmd::RTPData);
    stopCollectors();
}
