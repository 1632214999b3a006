/*
 * Runs a PostgreSQL server as a child process in a temporary directory and hands out databases on
 * it. The constructor creates the cluster, starts the server and fills the database seed once;
 * newDatabase then only copies it. m_process links start, stop and the signalling methods, and
 * stop sets it back to -1. Administrative commands use a short connection of their own to the
 * database postgres.
 */
#include "dbgate/testing/postgresql_server.h"

#include "databases.h"
#include "dbgate/configuration.h"

#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <libpq-fe.h>
#include <pwd.h>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

fs::path newDirectory() {
    std::string name = fs::temp_directory_path() / "postgresql-XXXXXX";
    if (!mkdtemp(name.data())) throw std::runtime_error("no temporary directory");
    return name;
}

// Returns the directory of the newest version. Debian doesn't add it to PATH.
fs::path programs() {
    fs::path newest;
    // Compared as numbers, because as text "9" would come after "16".
    for (const auto& version : fs::directory_iterator("/usr/lib/postgresql"))
        if (newest.empty() || std::stoi(version.path().filename()) > std::stoi(newest.filename()))
            newest = version.path();
    return newest / "bin";
}

const passwd* serverUser() { // the server refuses to run as root
    if (geteuid() != 0) return nullptr;
    const passwd* user = getpwnam("postgres");
    return user ? user : getpwnam("nobody");
}

} // namespace

PostgresqlServer& PostgresqlServer::instance() {
    static PostgresqlServer server;
    return server;
}

PostgresqlServer::PostgresqlServer() : m_directory(newDirectory()) {
    // mkdtemp gives access only to the current user, so the directory must belong to the user whom
    // spawn switches to.
    if (const passwd* user = serverUser())
        if (chown(m_directory.c_str(), user->pw_uid, user->pw_gid) != 0) throw std::runtime_error("chown failed");
    int status = -1;
    waitpid(spawn("initdb", "-D data -U pm --auth=trust --locale=C --encoding=UTF8 --no-sync"), &status, 0);
    if (status != 0) throw std::runtime_error("initdb failed, see " + (m_directory / "log").string());
    start();

    run("CREATE DATABASE seed");
    const char* before = getenv("PM_DATABASE");
    // The copy is needed because setenv may invalidate the pointer from getenv.
    const std::string earlier = before ? before : "";
    setenv("PM_DATABASE", connection("seed").c_str(), 1);
    dao::ForgetInstallation();
    MakeDatabases(PM_SOURCE_DIR "/database");
    before ? setenv("PM_DATABASE", earlier.c_str(), 1) : unsetenv("PM_DATABASE");
    dao::ForgetInstallation(); // a database with open connections can't be a template
}

PostgresqlServer::~PostgresqlServer() {
    stop();
    std::error_code error;
    fs::remove_all(m_directory, error);
}

void PostgresqlServer::start() {
    m_process = spawn("postgres", "-D data -k " + m_directory.string() +
                                      " -c listen_addresses= -c fsync=off -c max_connections=200");
    // libpq gets only the part after the prefix. sizeof counts the terminating zero, so 12 - 1 =
    // 11 characters are removed.
    const std::string target = connection("postgres").substr(sizeof "postgresql:" - 1);
    for (int i = 0; PQping(target.c_str()) != PQPING_OK; ++i) {
        // waitpid returns 0 while the server runs, so an early exit is noticed at once. Otherwise
        // the limit is 1200 * 50 ms, a minute.
        if (i == 1200 || waitpid(m_process, nullptr, WNOHANG) != 0)
            throw std::runtime_error("the server does not start, see " + (m_directory / "log").string());
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
}

void PostgresqlServer::stop() {
    if (m_process < 0) return;
    kill(m_process, SIGINT); // without waiting for its clients
    waitpid(m_process, nullptr, 0);
    m_process = -1;
}

void PostgresqlServer::breakConnections() const {
    run("DO $$ BEGIN PERFORM pg_terminate_backend(pid) FROM pg_stat_activity"
        " WHERE backend_type = 'client backend' AND pid <> pg_backend_pid(); END $$");
}

void PostgresqlServer::freeze() const { signalAll(SIGSTOP); }
void PostgresqlServer::thaw() const { signalAll(SIGCONT); }

void PostgresqlServer::signalAll(int signal) const { // the server, and the processes that serve its connections
    // The server goes first: once it is stopped, it can't start another child while the list is
    // read.
    kill(m_process, signal);
    const std::string process = std::to_string(m_process);
    std::ifstream children("/proc/" + process + "/task/" + process + "/children");
    for (pid_t child; children >> child;) kill(child, signal);
}

std::string PostgresqlServer::newDatabase() { return createDatabase("seed"); }
std::string PostgresqlServer::emptyDatabase() { return createDatabase("template0"); }

std::string PostgresqlServer::createDatabase(const std::string& from) {
    const std::string name = "test" + std::to_string(++m_databases);
    run("CREATE DATABASE " + name + " TEMPLATE " + from);
    return connection(name);
}

std::string PostgresqlServer::connection(const std::string& database) const {
    return "postgresql:host=" + m_directory.string() + " user=pm dbname=" + database + " application_name='PM tests'";
}

void PostgresqlServer::run(const std::string& command) const {
    PGconn* const server = PQconnectdb(connection("postgres").substr(sizeof "postgresql:" - 1).c_str());
    PGresult* const result = PQexec(server, command.c_str());
    // After a failed connection PQexec returns null, which counts as a fatal error here. The
    // message is copied before PQfinish frees it.
    const std::string error = PQresultStatus(result) == PGRES_COMMAND_OK ? "" : PQerrorMessage(server);
    PQclear(result);
    PQfinish(server);
    if (!error.empty()) throw std::runtime_error(error);
}

pid_t PostgresqlServer::spawn(const std::string& program, const std::string& arguments) const {
    // exec replaces the shell, so the returned process id is that of the program, which stop()
    // signals and waits for.
    const std::string command = "exec " + (programs() / program).string() + " " + arguments;
    const passwd* const user = serverUser();
    const pid_t parent = getpid(), child = fork();
    if (child != 0) return child;

    const int log = open((m_directory / "log").c_str(), O_CREAT | O_APPEND | O_WRONLY, 0666);
    dup2(log, 1);
    dup2(log, 2);
    // The group comes first, because after setuid the process may no longer change it.
    if (user && (setgid(user->pw_gid) != 0 || setuid(user->pw_uid) != 0)) _exit(1);
    // Must follow the change of user, which clears this setting.
    prctl(PR_SET_PDEATHSIG, SIGQUIT);
    // If the parent ended before prctl, the signal would never come.
    if (getppid() != parent || chdir(m_directory.c_str()) != 0) _exit(1);
    execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
    _exit(1);
}

BreakingConnections::BreakingConnections()
    : m_thread([](const std::stop_token& end) {
          for (int i = 0; !end.stop_requested(); ++i) {
              PostgresqlServer::instance().breakConnections();
              // The pauses go from 0 to 180 ms in steps of 20 and start again, so the breaks hit
              // statements at varying moments. The jthread's destructor requests the stop and
              // joins.
              std::this_thread::sleep_for(std::chrono::milliseconds(i % 10 * 20));
          }
      }) {}
