// Several collectors of both kinds share the devices. Whatever commands, moves, crashes and outages there are, each
// collection belongs to exactly one collector, and answers, tables, memory and devices agree.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "collections_told.h"
#include "common/result_codes.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/q_nedeployment.h"
#include "messages/qcommon.h"
#include "messages/topology.h"
#include "moved_clock.h"
#include "pm_server.h"
#include "random_requests.h"
#include "seed_device.h"
#include "snmp/session.h"
#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <algorithm>
#include <csignal>
#include <future>
#include <map>

using namespace requests;
using namespace std::chrono_literals;

namespace {

constexpr int kCollectors = 2, kPortsEach = 2; // of each kind; of each NE
constexpr u16 kSnmp = 3011, kBulk = 3012;
constexpr int kRouter = 33; // a K8 device; the others of the bulk collectors are access devices

// A collector process together with a client that talks to it. The client exists independently of
// the process, so a test can end and launch the process again and go on using the same `server`.
class Collector {
public:
    // Gives each client a handle of its own under 3010, from the last digit of the process and the
    // collector's number: 11 for 3011.1 and 22 for 3012.2.
    Collector(u16 process, int number)
        : m_address{process, static_cast<u16>(number)},
          server(m_address, {3010, static_cast<u16>(process % 10 * 10 + number)}) {}

    void launch() {
        m_process.emplace(PM_BINARY_DIR "/bin/" + std::string(m_address.procId == kSnmp ? "" : "bulk_") +
                              "collector_on_moved_clock",
                          std::initializer_list<std::string>{"-p", std::to_string(m_address.procHandle)});
    }
    // The status change has an empty list, so it affects no collection and serves as a question.
    // No answer means that the process isn't up yet, and NotInitialised that it hasn't finished
    // starting.
    void awaitCollections() {
        ASSERT_TRUE(eventually([&] {
            const auto answer = server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {}));
            return answer && answer->response.result.asUnsigned() != rc::NotInitialised;
        })) << name();
    }
    // On SIGTERM the collector must end in order with 0. After another signal, wait() gives the
    // negative number, for example -9 for SIGKILL. Does nothing if no process was launched.
    void end(int signal) {
        if (!m_process) return;
        m_process->signal(signal);
        EXPECT_EQ(m_process->wait(), signal == SIGTERM ? 0 : -signal) << name();
        m_process.reset();
    }
    void startAgain(int signal) {
        end(signal);
        launch();
        awaitCollections();
    }
    std::string name() const { return std::to_string(m_address.procId) + '.' + std::to_string(m_address.procHandle); }

private:
    const CProcID m_address;
    std::optional<ChildProcess> m_process;

public:
    // Declared after m_address, because it is initialised from it.
    PmServer server;
};

// A device, with the test's own record of where it belongs. move() must keep `collector` up to
// date, since commands are sent to that collector and rows are expected there.
struct NE {
    int id;
    u16 kind;
    int collector = 1; // its number
};

// Runs two SNMP and two bulk collectors over six NEs. Tests change the collections through
// commands and events, then compare four views: the table, the collectors' memory, the tasks on
// the devices and the ports that are really polled.
class SeveralCollectors : public testing::Test, protected RandomRequests {
protected:
    SeveralCollectors() {
        installFormats(installation);
        const std::string community = storedCommunity();
        pollAgent(installation, agent, community);
        installation.run("UPDATE INV_SNMP_PARA SET SET_COMMUNITY = '" + community + "'");
        for (const NE& ne : nes) {
            const std::string id = std::to_string(ne.id);
            u16 port = agent.port();
            if (ne.kind == kBulk) {
                // The port must be entered before switchOn(), which looks it up. SNMP devices get
                // no entry here, so comparisons that go through devicePorts cover the bulk devices
                // only.
                port = devicePorts[ne.id] = freePort(SOCK_DGRAM);
                switchOn(ne);
            }
            // The type decides how a device is handled: 7000 for the router, 2390 for access
            // devices, 100 for those polled by SNMP. The SNMP parameters are copied from device
            // 12, except for the port.
            installation.run(
                "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, PM_MODE) "
                "VALUES (" +
                id +
                (ne.id == kRouter   ? ", 7000"
                 : ne.kind == kBulk ? ", 2390"
                                    : ", 100") +
                ", 1, 'NE-" + id + "', '127.0.0." + id + "', 1); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (" + id +
                "); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY, SET_COMMUNITY) SELECT " + id +
                ", VERSION, " + std::to_string(port) +
                ", GET_COMMUNITY, SET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12");
        }
        EXPECT_EQ(std::system("echo secret | " PM_BINARY_DIR "/bin/ftp-account 127.0.0.1 pm"), 0);
        // Starts at the beginning of a quarter of an hour, for example at minute 15 instead of 7,
        // before a collector has read the clock.
        clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
        agent.beforeReads([this] { countOctets(agent, clock, 10); });
        // Launches all collectors before waiting for the first one, so that they start side by
        // side.
        for (const u16 kind : {kSnmp, kBulk})
            for (int number = 1; number <= kCollectors; ++number)
                collectors.try_emplace({kind, number}, kind, number).first->second.launch();
        for (auto& [address, collector] : collectors) collector.awaitCollections();
    }
    // The callback uses the clock, which is destroyed before the agent.
    ~SeveralCollectors() override { agent.beforeReads({}); }

    // try_emplace starts nothing if the device is still in the map: it must be erased before it is
    // switched on again. It then comes back at its old port, but as a new process.
    void switchOn(const NE& ne) { // a device without tasks
        ChildProcess& device =
            devices
                .try_emplace(ne.id, PM_BINARY_DIR "/bin/bulk-device",
                             std::initializer_list<std::string>{
                                 "--listen",
                                 "127.0.0." + std::to_string(ne.id) + ':' + std::to_string(devicePorts.at(ne.id)),
                                 "--read", "nobody", "--write", "public", "--period", "100000"})
                .first->second;
        EXPECT_EQ(device.readLine(), "ready");
    }

    Collector& collectorOf(const NE& ne) { return collectors.at({ne.kind, ne.collector}); }
    Collector& anyCollector() { return std::next(collectors.begin(), any(0, int(collectors.size()) - 1))->second; }

    static QAsnCollectionConfig configOf(const NE& ne, int port) { // SNMP devices never share a port number
        // One agent answers for all SNMP devices, so the port number alone has to tell them apart
        // in polled(). NE 21 has ports 3 and 4, NE 22 has 5 and 6, NE 23 has 7 and 8.
        if (ne.kind == kSnmp) return collection(ne.id % 10 * kPortsEach + port, true, ne.id);
        QAsnCollectionConfig line = collection(port, true, ne.id);
        if (ne.id == kRouter) return line;
        line.collectionIndex.indiGrpID = line.dataTemplateInfo->templateID = 80313;
        return line;
    }

    // ---- events

    // Sometimes the collector is killed during the command, which is then repeated.
    template <class Response, class Request>
    u32 command(const NE& ne, const std::string& what, u32 number, const Request& request) {
        Collector& collector = collectorOf(ne);
        story += what + " of NE " + std::to_string(ne.id) + " at " + collector.name();
        // Kills about one command in eight. tell() doesn't wait for an answer, so the signal can
        // come before, during or after the work. The repeated command below therefore may meet a
        // collector that has already carried it out, and its result is the one that is returned.
        if (mayKill && any(0, 7) == 0) {
            const int moment = any(0, 40);
            collector.server.tell(number, request);
            std::this_thread::sleep_for(std::chrono::milliseconds(moment));
            collector.startAgain(SIGKILL);
            story += ", killed after " + std::to_string(moment) + " ms";
        }
        const u32 result = collector.server.ask<Response>(number, request).response.result.asUnsigned();
        story += ": " + std::to_string(result) + '\n';
        return result;
    }
    // Counts only rows that belong to the NE's present collector, so a row left with the other one
    // is missing here. The list must not be empty, as "IN ()" is not valid SQL.
    int rowsOf(const NE& ne, const std::list<QAsnCollectionConfig>& configs) const {
        std::string ids;
        for (const QAsnCollectionConfig& config : configs)
            ids += (ids.empty() ? "'" : ", '") + config.collectionIndex.resID.strFDN.text() + '\'';
        return std::stoi(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE RES_ID IN (" + ids +
                                            ") AND PROC_HANDLE = " + std::to_string(ne.collector)));
    }
    void commandTo(const NE& ne) {
        std::list<QAsnCollectionConfig> configs;
        // Takes a random part of the ports, but adds the last one if none was chosen before, so
        // the command has at least one collection.
        for (int port = 1; port <= kPortsEach; ++port)
            if (any(0, 2) || (port == kPortsEach && configs.empty())) configs.push_back(configOf(ne, port));
        // Of ten choices, five create, two delete and three change the status. Rows are compared
        // only after result 0, because a command may be refused, for example while the database is
        // stopped.
        const int choice = any(0, 9);
        if (choice < 5) {
            QAsnCreateCollectionReq request = creation({});
            request.collectionList.assign(configs.begin(), configs.end());
            if (command<QAsnCreateCollectionExRsp>(ne, "creation", kCreate, request) == 0) {
                EXPECT_EQ(rowsOf(ne, configs), int(configs.size())) << story;
            }
        } else if (choice < 7) {
            QAsnDeleteCollectionReq request;
            request.collectionList.assign(configs.begin(), configs.end());
            if (command<QAsnDeleteCollectionRsp>(ne, "deletion", kDelete, request) == 0) {
                EXPECT_EQ(rowsOf(ne, configs), 0) << story;
            }
        } else {
            QAsnUpdateCollectionStateReq request = statusChange(any(1, 2), {});
            for (const QAsnCollectionConfig& config : configs) request.collectionList.push_back(config.collectionIndex);
            command<QAsnUpdateCollectionStateRsp>(ne, "status " + std::to_string(request.collectionOpType.asUnsigned()),
                                                  kStatus, request);
        }
    }
    void move(NE& ne) {
        // With two collectors, 1 % 2 + 1 gives 2, and 2 % 2 + 1 gives 1.
        const int from = ne.collector, to = from % kCollectors + 1;
        story += "NE " + std::to_string(ne.id) + " moves to " + std::to_string(to) + '\n';
        if (ne.kind == kBulk) { // its collector moves the rows and notifies the other one
            q_nedeployment::QAsnMoveNEReq request;
            request.neID = ne.id;
            request.dstProcID = kBulk;
            request.dstProcHandle = to;
            // The request goes to the collector that gives the NE away, so ne.collector may change
            // only after the answer.
            collectorOf(ne).server.ask<q_nedeployment::QAsnMoveNERsp>(cmd::MoveNEsOut, request);
            ne.collector = to;
            return;
        }
        qcommon::QAsnNEIDList ids;
        ids.push_back(ne.id);
        // For SNMP devices the test changes the rows itself, before either collector is told.
        // collectorOf(ne) is the old collector in the first request and, once ne.collector is set,
        // the new one in the second.
        installation.run("UPDATE PMS_COLLECTION SET PROC_HANDLE = " + std::to_string(to) +
                         " WHERE NE_ID = " + std::to_string(ne.id));
        collectorOf(ne).server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsOut, ids);
        ne.collector = to;
        collectorOf(ne).server.ask<qcommon::QAsnErrInfoReturn>(cmd::MigrateNEsIn, ids);
    }
    // The NE stays in `nes`, so later events can create collections for it again.
    void deleteDevice(const NE& ne) {
        story += "NE " + std::to_string(ne.id) + " is deleted\n";
        AsnResHandsyncReq removed;
        removed.requestid = ne.id;
        collectorOf(ne).server.ask<AsnResHandsyncRsp>(cmd::DeleteDevice, removed);
    }
    void anything() {
        NE& ne = nes[static_cast<std::size_t>(any(0, int(nes.size()) - 1))];
        // Of 20 choices, 0 to 3 move the NE, 4 deletes the device, 5 and 6 restart a collector, 7
        // stops the database, 8 silences the agent, and 9 to 19 send an ordinary command.
        const int choice = any(0, 19);
        if (choice < 4) return move(ne);
        if (choice == 4) return deleteDevice(ne);
        if (choice < 7) {
            Collector& collector = anyCollector();
            story += collector.name() + " starts again\n";
            return collector.startAgain(any(0, 1) ? SIGTERM : SIGKILL);
        }
        if (choice == 7) {
            story += "without database: ";
            mayKill = false; // the collector would end again immediately
            PostgresqlServer::instance().stop();
            // The command runs in a second thread, so that it meets the stopped database while
            // this thread starts it again after a second. get() must come before mayKill is set,
            // because the command reads it, and before `ne` goes out of use.
            auto answered = std::async(std::launch::async, [&] { commandTo(ne); });
            std::this_thread::sleep_for(1s);
            PostgresqlServer::instance().start();
            answered.get();
            mayKill = true;
            return;
        }
        if (choice == 8) {
            story += "silent: ";
            agent.beSilent(true);
            commandTo(ne);
            return agent.beSilent(false);
        }
        commandTo(ne);
    }

    // ---- comparisons

    std::multiset<std::string> inTable() const { // for example "3011.1 NE=21,PORT=3"
        std::multiset<std::string> lines;
        // The query joins the rows with line feeds into a single value, which is split again here.
        // A multiset keeps duplicates, so a collection that is listed twice is noticed.
        std::istringstream rows(installation.value(
            "SELECT STRING_AGG(PROC_ID || '.' || PROC_HANDLE || ' ' || RES_ID, CHR(10)) FROM PMS_COLLECTION"));
        for (std::string line; std::getline(rows, line);) lines.insert(line);
        return lines;
    }
    // Brings the collectors' own lists into the form of inTable(): a line is cut at its first
    // blank and put behind the collector's name. Lines that don't begin with "NE=" are left out.
    std::multiset<std::string> inMemory() {
        std::multiset<std::string> lines;
        for (auto& [address, collector] : collectors)
            for (const AsnOcts& line : collector.server.ask<AsnResDNList>(kTellCollections, AsnResDNList()))
                if (const std::string text = line; text.starts_with("NE="))
                    lines.insert(collector.name() + ' ' + text.substr(0, text.find(' ')));
        return lines;
    }
    int resourcesOn(int id, u16 devicePort) const { // on a router; on other devices, the number of tasks
        CTarget target(UdpAddress(("127.0.0." + std::to_string(id)).c_str(), devicePort));
        target.set_readcommunity("public");
        int status = 0, count = 0;
        Snmp session(status);
        const std::string column(id == kRouter ? bulk_statistics::kResourceRowStatus : bulk_file::zxBulkFileRowStatus);
        // Walks the column with GETNEXT: each answer's OID is the start of the next request, until
        // one lies outside the column. The added dot keeps a column ending in 1 from matching one
        // ending in 10. A device that is switched off fails the first request and counts as 0.
        for (Oid next(column);; ++count) {
            Pdu pdu;
            pdu += Vb(next);
            if (session.get_next(pdu, target) != 0) return count;
            next = pdu.get_vb(0).get_oid();
            if (!next.get_printable().starts_with(column + '.')) return count;
        }
    }
    std::map<int, int> withTasks() const { // NEs
        std::map<int, int> measured;
        for (const auto& [id, port] : devicePorts) measured[id] = resourcesOn(id, port);
        return measured;
    }
    std::map<int, int> wantTasks() const {
        std::map<int, int> wanted;
        for (const auto& [id, port] : devicePorts) {
            const std::string rows = "SELECT COUNT(*) FROM PMS_COLLECTION WHERE NE_ID = " + std::to_string(id);
            // A router should have one resource for each active collection. An access device
            // should have one task as soon as it has a collection, whatever the number or status,
            // so the comparison gives 1 or 0.
            wanted[id] = id == kRouter ? std::stoi(installation.value(rows + " AND MONITOR_STATUS = 1"))
                                       : installation.value(rows) != "0";
        }
        return wanted;
    }
    // The ports that are polled in a period; a port that is polled twice is included twice.
    std::multiset<std::string> polled() {
        std::this_thread::sleep_for(200ms); // so that the last answers arrive in their own period
        const std::size_t before = agent.requests().size();
        clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
        std::multiset<std::string> ports;
        // Ends when 1500 ms have passed without a new request. If none had arrived at the first
        // look, that single wait has to be enough. Requests from before the clock was moved are
        // skipped by starting at `before`.
        for (std::size_t seen = 0; seen != agent.requests().size() || seen == before;) {
            seen = agent.requests().size();
            std::this_thread::sleep_for(1500ms);
            if (ports.empty() && seen == before) break;
        }
        const std::string octets = "1.3.6.1.2.1.2.2.1.10.";
        const std::vector<Pdu> requests = agent.requests();
        // What follows the prefix is the port: an OID ending in "2.2.1.10.3" gives "3", which
        // belongs to NE 21.
        for (std::size_t i = before; i < requests.size(); ++i)
            for (const Vb& binding : requests[i])
                if (const std::string oid = binding.get_printable_oid(); oid.starts_with(octets))
                    ports.insert(oid.substr(octets.size()));
        return ports;
    }
    // The counterpart of polled(): an active collection of an SNMP collector means one poll of its
    // port per period.
    std::multiset<std::string> wantPolls() const {
        std::multiset<std::string> ports;
        std::istringstream rows(installation.value("SELECT STRING_AGG(MIB_INDEX, CHR(10)) FROM PMS_COLLECTION WHERE "
                                                   "PROC_ID = 3011 AND MONITOR_STATUS = 1"));
        for (std::string line; std::getline(rows, line);) ports.insert(line);
        return ports;
    }
    void createAll() {
        for (const NE& ne : nes) {
            const QAsnCreateCollectionReq request = creation({configOf(ne, 1), configOf(ne, 2)});
            EXPECT_EQ(collectorOf(ne).server.ask<QAsnCreateCollectionExRsp>(kCreate, request).response.result, 0);
        }
    }
    void expectAgreement() {
        // Gives the collectors time to settle. The result is ignored, because the comparisons
        // below fail with the actual differences. Devices are asked only once memory and table
        // agree.
        eventually([&] { return inMemory() == inTable() && withTasks() == wantTasks(); }, 15s);
        EXPECT_EQ(inMemory(), inTable());
        EXPECT_EQ(withTasks(), wantTasks()) << "devices with tasks";
        polled(); // new collections may skip the first period
        EXPECT_EQ(polled(), wantPolls()) << "ports";
    }

    TestInstallation installation{Database::Postgresql};
    SnmpAgent agent{"0.0.0.0"};
    MovedClock clock{installation.root / "clock"};
    std::vector<NE> nes{{21, kSnmp}, {22, kSnmp, 2}, {23, kSnmp}, {31, kBulk}, {32, kBulk, 2}, {kRouter, kBulk}};
    std::map<int, u16> devicePorts;
    std::map<int, ChildProcess> devices;
    // Declared after the installation, the agent, the clock and the devices, so the collectors are
    // destroyed before what they work with.
    std::map<std::pair<u16, int>, Collector> collectors;
    std::string story;
    bool mayKill = true;
};

} // namespace

TEST_F(SeveralCollectors, MoveNEs) {
    createAll();
    // 15 is odd, so each NE ends at the collector where it didn't start.
    for (NE& ne : nes) // the next move begins before the last one is complete
        for (int i = 0; i < 15; ++i) move(ne);
    expectAgreement();
    // Moves must neither lose nor double rows: 6 NEs with 2 ports each make 12.
    EXPECT_EQ(inTable().size(), nes.size() * kPortsEach);
}

TEST_F(SeveralCollectors, FindNEsThatWereMovedDuringARestart) {
    createAll();
    for (int i = 0; i < 3; ++i) {
        for (NE& ne : nes) {
            move(ne);
            // After move(), this is the collector that receives the NE. It is killed at once, so
            // it may have to find its new NE when it starts.
            collectorOf(ne).startAgain(SIGKILL);
        }
        expectAgreement();
    }
}

TEST_F(SeveralCollectors, SetUpDevicesThatWereOffWhenTheyWereMoved) {
    createAll();
    for (NE& ne : nes) {
        if (ne.kind != kBulk) continue;
        // Ends the device's process, so that neither collector can reach it during the move.
        devices.erase(ne.id);
        move(ne);
    }
    eventually([&] { return inMemory() == inTable(); });
    for (const NE& ne : nes)
        if (ne.kind == kBulk) switchOn(ne);
    // The devices have come back as new processes without tasks, while the table still asks for
    // some. This makes sure that the test has something to wait for.
    EXPECT_NE(withTasks(), wantTasks());
    clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
    EXPECT_TRUE(eventually([&] { return withTasks() == wantTasks(); }, 150s));
}

// PM_TEST_SEED selects other events.
TEST_F(SeveralCollectors, ShareAllCollections) {
    const unsigned first = setting("PM_TEST_SEED", 1), seeds = setting("PM_TEST_SEEDS", 1);
    for (unsigned seed = first; seed < first + seeds && !HasFailure(); ++seed) {
        // Seeding here makes the random choices of a round depend on its own seed and not on how
        // many were drawn before. The loop stops at the first failure, so the trace shows the
        // story that led to it.
        random.seed(seed);
        story.clear();
        for (int i = 0; i < 25; ++i) anything();
        SCOPED_TRACE("PM_TEST_SEED=" + std::to_string(seed) + " after\n" + story);
        expectAgreement();
        // Asks for both ports of each NE, whether or not they exist at the moment, so that the
        // next seed begins with an empty table.
        for (const NE& ne : nes) {
            QAsnDeleteCollectionReq all;
            for (int port = 1; port <= kPortsEach; ++port) all.collectionList.push_back(configOf(ne, port));
            collectorOf(ne).server.ask<QAsnDeleteCollectionRsp>(kDelete, all);
        }
        EXPECT_EQ(inTable(), std::multiset<std::string>());
        expectAgreement();
    }
    // Ends the collectors in order at last, which also checks that each one exits with 0.
    for (auto& [address, collector] : collectors) collector.end(SIGTERM);
}
