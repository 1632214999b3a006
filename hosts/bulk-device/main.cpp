// Simulates a managed device, for tests and manual use. Its tasks write statistics files, which it uploads.
#include "bulk-device/agent.h"
#include "bulk-device/bulk_file_tables.h"
#include "bulk-device/bulk_statistics_tables.h"
#include "common/host.h"
#include "tracelog/tracelog.h"

#include <filesystem>
#include <iostream>
#include <map>

namespace {

// read() looks up option names in this text, so a new option works only once it is listed here,
// with two spaces before its name and one after it. The text is also the message of the exception
// for a wrong command line.
constexpr const char* kUsage = R"(bulk-device OPTION...
  --listen 127.0.0.21:1161   address of its SNMP agent; each device needs its own
  --read public              community for reading
  --write private            community for writing
  --user NAME PASSWORD       SNMPv3 user with SHA and AES, also for traps; the password is used for privacy too
  --period 60                seconds between the files of a running task
  --account pm@127.0.0.1     where the device uploads them; the password is read from standard input
  --ports 21,22              FTP and SFTP ports of all servers
  --trap 127.0.0.1:1162      receives a trap for each upload
  --history DIRECTORY        where tasks with a name store their files, to be fetched
  --rows 20                  maximum number of rows in the task table
  --refuse OID               rejects SETs of objects below it
  --silent                   never answers
)";

// Values are kept under the full option name, such as --period. An option without arguments has an
// empty value, so its presence is tested with contains() and not with of().
struct Options {
    std::map<std::string, std::string> values;
    std::string of(const std::string& name, const std::string& dflt = "") const {
        const auto found = values.find(name);
        return found != values.end() ? found->second : dflt;
    }
};

Options read(int argc, char** argv) {
    Options options;
    for (int i = 1; i < argc; ++i) {
        const std::string name = argv[i];
        const int arguments = name == "--silent" ? 0 : name == "--user" ? 2 : 1;
        // The added spaces keep a mere prefix such as --per from matching --period. The second
        // condition keeps the loop below from reading past argv: with argc 3 and i 2, an option
        // that needs one argument is refused, since 2 + 1 >= 3.
        if (std::string(kUsage).find("  " + name + ' ') == std::string::npos || i + arguments >= argc)
            throw std::invalid_argument(kUsage);
        std::string& value = options.values[name];
        // Two arguments are joined by a space: --user operator 'open Sesame' is stored as
        // "operator open Sesame". configuration() splits it at the first space, so the password
        // may contain spaces but the name may not.
        for (int n = 0; n < arguments; ++n) value += (n ? " " : "") + std::string(argv[++i]);
    }
    return options;
}

UploadSettings uploadSettings(const Options& options, const std::string& directory) {
    UploadSettings settings{.directory = directory};
    const std::string ports = options.of("--ports", "21,22"), account = options.of("--account");
    settings.ftpPort = static_cast<u16>(std::stoi(ports));
    // stoi stops at the comma, so "21,22" gives 21 above and 22 here. Without a comma, npos + 1
    // wraps to 0 and both protocols get the same port.
    settings.sftpPort = static_cast<u16>(std::stoi(ports.substr(ports.find(',') + 1)));
    // Standard input is read only if there is an account. Otherwise `own` has no host, and
    // startByItself() sends nothing. The port in `own` stays 0 because processMsg() sets it by
    // protocol.
    if (const auto at = account.find('@'); at != std::string::npos) {
        std::string password;
        std::getline(std::cin, password);
        settings.own = {RemoteServer::Protocol::ftp, account.substr(at + 1), 0, account.substr(0, at), password};
    }
    return settings;
}

std::vector<std::string> configuration(const Options& options) {
    if (options.values.contains("--silent")) return {};
    std::vector<std::string> lines{"rocommunity " + options.of("--read", "public"),
                                   "rwcommunity " + options.of("--write", "private")};
    const std::string user = options.of("--user"), trap = options.of("--trap");
    // Without a user, traps are sent as version 2c; with one, as SNMPv3, which report() has to
    // know.
    if (user.empty()) {
        if (!trap.empty()) lines.push_back("trap2sink " + trap + " public");
        return lines;
    }
    const std::string name = user.substr(0, user.find(' ')), password = '"' + user.substr(user.find(' ') + 1) + '"';
    lines.push_back("createUser " + name + " SHA " + password + " AES " + password);
    lines.push_back("rwuser " + name);
    if (!trap.empty())
        lines.push_back("trapsess -v 3 -l authPriv -u " + name + " -a SHA -A " + password + " -x AES -X " + password +
                        ' ' + trap);
    return lines;
}

// An SNMPv3 trap contains its type a second time.
void report(std::vector<Vb> upload, bool isV3) {
    const Oid trap(kTransferTrap);
    // Inserted as the third binding, which turns the 7 that processMsg() records into 8. The last
    // four stay at the end.
    if (isV3) upload.insert(upload.begin() + 2, Vb(Oid(std::string(kTransferTrap) + ".0"), std::int32_t(1)));
    sendTrap(trap, upload);
}

void run(const Options& options, const std::string& directory) {
    // BulkStatisticsTables keeps a reference to this object, so it is declared first and destroyed
    // last.
    Uploads uploads(uploadSettings(options, directory));
    const Oid refused(options.of("--refuse"));
    BulkFileTables tables({std::stoi(options.of("--rows", "20")), refused}, uploads);
    BulkStatisticsTables named(options.of("--history"), refused, uploads);
    PlainObjects twampThresholds("1.3.6.1.4.1.32473.5.25.333"), megSwitches("1.3.6.1.4.1.32473.5.25.235");
    startAgent({options.of("--listen", "127.0.0.21:1161"), directory, configuration(options)},
               {&tables, &named, &twampThresholds, &megSwitches});
    std::cout << "ready" << std::endl;

    using Clock = std::chrono::steady_clock;
    const std::chrono::seconds period(std::stoi(options.of("--period", "60")));
    for (auto end = Clock::now() + period; !ZarvoIsExit();) {
        serveAgent(std::chrono::milliseconds(100));
        // Uploads end in the worker's thread, which only records them; the traps are sent here, in
        // the thread that serves the agent.
        for (std::vector<Vb>& upload : uploads.takeReports())
            report(std::move(upload), options.values.contains("--user"));
        if (Clock::now() < end) continue;
        // The deadline advances by a whole period instead of restarting at the current time, so
        // delays in this loop do not add up. After a long delay, missed periods follow one per
        // round.
        end += period;
        tables.endOfPeriod();
        named.endOfPeriod();
    }
}

} // namespace

int main(int argc, char** argv) {
    try {
        const Options options = read(argc, argv);
        prepareHost();
        // In the installation, which tests delete: they kill this process.
        std::string directory = std::filesystem::current_path() / "bulk-device-XXXXXX";
        if (!::mkdtemp(directory.data())) throw std::runtime_error("no directory: " + directory);
        // Removes the folder also when run() throws. By then run() has destroyed its Uploads,
        // whose destructor stops the worker, so no upload still needs the folder.
        struct Removed {
            ~Removed() { std::filesystem::remove_all(directory); }
            const std::string& directory;
        } const removed{directory};
        run(options, directory);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
