#pragma once

#include "asnkit/asnkit.h"
#include "dbgate/testing/installation.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "snmp/testing/agent.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <fstream>
#include <iterator>

using namespace std::chrono_literals;

inline const std::string kMib = "1.3.6.1.4.1.32473.5.25.";

inline std::string textOf(const std::filesystem::path& file) {
    // Unformatted iterators keep spaces and line ends. A file that can't be opened gives an empty
    // string, not an error.
    std::ifstream text(file);
    return {std::istreambuf_iterator<char>(text), {}};
}

inline std::string outputOf(const std::string& command) { // the first line
    FILE* const program = ::popen(command.c_str(), "r");
    char line[2000] = "";
    EXPECT_TRUE(std::fgets(line, sizeof line, program));
    EXPECT_EQ(::pclose(program), 0);
    // Without a line end, find() returns npos and substr() keeps the whole text.
    return std::string(line).substr(0, std::string_view(line).find('\n'));
}

// The values that were written to the device: "316.1.1.8.1.2.5=4 ..." for each request, with OIDs relative to kMib.
inline std::vector<std::string> setsOf(const SnmpAgent& agent) {
    std::vector<std::string> sets;
    for (const Pdu& request : agent.requests()) {
        if (request.get_type() != Pdu::Set) continue;
        std::string text;
        // The prefix is cut off by its length, 23 characters, without a comparison. So the OIDs in
        // the requests have to lie below kMib.
        for (const Vb& binding : request)
            text += (text.empty() ? "" : " ") + binding.get_printable_oid().substr(kMib.size()) + "=" +
                    binding.get_printable_value();
        sets.push_back(text);
    }
    return sets;
}

// The program ipfpm-configurator with the shipped tables, the other services, and a device, 12, that stores what is
// set.
class RunningConfigurator {
public:
    explicit RunningConfigurator(Database database = Database::Sqlite, int threads = 4,
                                 const std::vector<Service>& ownServices = {})
        : installation(database),
          outside(with(ownServices)) {
        // Both streams are temporaries, closed at the end of their statement, so the files are
        // complete before the program can start. This one replaces its file; the next one appends,
        // with a line end first in case the last line has none.
        std::ofstream(installation.root / "etc/platform.json") << R"({"log": {"level": "debug"}})";
        std::ofstream(installation.root / "etc/zarvo.cfg", std::ios::app)
            << "\nIPFPM_BASE_CONF_TASK_THREAD_COUNT = " << threads << '\n';
        installation.run(textOf(PM_SOURCE_DIR "/database/ipfpm.sql"));
        // There is no WHERE, so all rows point to the agent's port. addDevices() later copies
        // port, time-out and communities from the row of device 12.
        installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 1, RETRIES = 0, PORT = " + std::to_string(agent.port()) +
                         ", GET_COMMUNITY = '" + stored("public") + "', SET_COMMUNITY = '" + stored("private") + "'");
    }

    // Encrypted as in the device tables.
    static std::string stored(const std::string& secret) {
        // The secret stands between single quotes in a shell command, so it must not contain one
        // itself.
        return outputOf("echo '" + secret + "' | " PM_BINARY_DIR "/bin/secret");
    }

    void reachThroughNeManagers() {
        installation.run("INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (100, 2)");
    }

    // Adds devices like 12, starting at 1000. Each has its own address.
    void addDevices(int count) {
        // Counts from 0 to count - 1. For 3, the devices are 1000, 1001 and 1002, with addresses
        // ending in 1, 2 and 3. The recursion begins with a row of its own, so even a count of 0
        // adds one device.
        const std::string numbers =
            "WITH RECURSIVE number(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM number WHERE n < " +
            std::to_string(count - 1) + ") ";
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR) " + numbers +
                         "SELECT 1000 + n, 100, 'V1.0', 'NE', '127.0.1.' || (n + 1) FROM number;"
                         "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, "
                         "GET_COMMUNITY) " +
                         numbers +
                         "SELECT 1000 + n, VERSION, PORT, TIMEOUT, 2, SET_COMMUNITY, GET_COMMUNITY FROM number, "
                         "INV_SNMP_PARA WHERE DEV_ID = 12");
    }

    void start() { program.emplace(PM_BINARY_DIR "/bin/ipfpm-configurator", std::initializer_list<std::string>{}); }
    // Needs a started program. The optional keeps its value afterwards, so ask() won't start the
    // program again; call start() for that.
    int stop() {
        program->signal(SIGTERM);
        return program->wait();
    }
    std::string log() const { return textOf(installation.root / "log/ipfpm-configurator.0.log"); }

    template <class Response, class Request> Response ask(u32 command, const Request& request) {
        if (!program) start();
        ZarvoCmdMSG answer;
        auto outcome = MessageBus::Outcome::notSent;
        // Only a request that could not be sent is repeated. Once it has been sent, the loop ends
        // whatever the outcome, so the program doesn't get the same command twice.
        eventually([&] { // the program is ready
            outcome = outside.ask(3010, ZarvoCmdMSG(command, {3016, 0}, AsnType(request).encoded()), answer, 100s);
            return outcome != MessageBus::Outcome::notSent;
        });
        Response response;
        EXPECT_EQ(outcome, MessageBus::Outcome::answered);
        EXPECT_TRUE(AsnDecode(response, answer.body));
        return response;
    }

    TestInstallation installation;
    // Listens on all local addresses, because the devices from addDevices() differ in address but
    // share this agent's port.
    SnmpAgent agent{"0.0.0.0"};
    StandIns outside; // tests can handle some commands themselves
    // Declared last and therefore destroyed first, before the services, the agent and the
    // installation that the program uses.
    std::optional<ChildProcess> program;

private:
    // Static, because it runs in the constructor's initializer list, before all members exist.
    static std::vector<Service> with(const std::vector<Service>& ownServices) {
        std::vector<Service> all = outsideServices();
        all.insert(all.end(), ownServices.begin(), ownServices.end());
        return all;
    }
};
