/*
 * Runs a real SNMP agent as a child process whose configuration and log lie in a temporary
 * directory. The constructor tries free ports until the agent starts; restarts keep the port, so
 * that targets remain usable. start() forks and watches the log until the agent is ready, and
 * stop() ends the child and waits for it. The directory is removed or emptied only after stop(),
 * when the agent no longer writes to it.
 */
#include "snmp/testing/snmpd.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_sdk/testing/free_port.h"
#include <arpa/inet.h>
#include <chrono>
#include <csignal>
#include <fstream>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

Snmpd::Snmpd(const std::string& configuration) {
    std::string name = fs::temp_directory_path() / "snmpd-XXXXXX";
    m_directory = mkdtemp(name.data());
    // The temporary stream is closed at the end of the statement, so the file is complete before
    // the agent reads it.
    std::ofstream(m_directory / "conf") << configuration;
    for (int tries = 0; tries < 10; ++tries) { // another process may take the port before the agent does
        m_port = freePort(SOCK_DGRAM);
        if (start()) return;
    }
    throw std::runtime_error("the SNMP agent does not start");
}

Snmpd::~Snmpd() {
    stop();
    fs::remove_all(m_directory);
}

void Snmpd::restart() {
    stop();
    startAgain();
}

void Snmpd::restartAsNew(const std::string& configuration) {
    stop();
    for (const auto& entry : fs::directory_iterator(m_directory)) fs::remove_all(entry);
    std::ofstream(m_directory / "conf") << configuration;
    startAgain();
}

void Snmpd::startAgain() {
    if (!eventually([this] { return start(); })) // a script that it has started may keep the port a little longer
        throw std::runtime_error("the SNMP agent does not start again");
}

bool Snmpd::start() {
    // Built before the fork: in a process with several threads, the child should not allocate
    // memory before exec.
    const std::string program = PM_SOURCE_DIR "/hosts/snmp-agent", configuration = m_directory / "conf",
                      directory = m_directory, port = std::to_string(m_port);
    // The version line of an earlier run would otherwise make the new agent look ready at once.
    fs::remove(m_directory / "log");
    m_process = fork();
    if (m_process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM); // it must not outlive a test that crashes
        execl(program.c_str(), program.c_str(), configuration.c_str(), directory.c_str(), port.c_str(), nullptr);
        // Unlike exit(), this doesn't run the test process's exit handlers or flush its buffers a
        // second time.
        _exit(127);
    }
    // Up to 2000 pauses of 5 ms, so about 10 seconds. The log is read from its beginning each
    // time.
    for (int i = 0; i < 2000; ++i) {
        std::ifstream log(m_directory / "log");
        for (std::string line; std::getline(log, line);)
            if (line.starts_with("NET-SNMP version")) return true; // its last line before it listens
        // 0 means that the child is still running; otherwise it has ended, for example because the
        // port was taken.
        if (waitpid(m_process, nullptr, WNOHANG) != 0) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    stop();
    return false;
}

void Snmpd::stop() {
    // kill() with 0 or a negative number would signal whole groups of processes.
    if (m_process <= 0) return;
    kill(m_process, SIGTERM);
    waitpid(std::exchange(m_process, 0), nullptr, 0);
}
