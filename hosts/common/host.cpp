/*
 * Prepares, registers and ends the processes of the host programs. prepareHost() has to run before
 * other threads are started, because they inherit its blocked signals; its own thread then waits
 * for SIGTERM and SIGINT and calls `stop`. Errors during the start are written to standard error
 * and end the process with exit code 1.
 */
#include "common/host.h"

#include "files/vyk.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"
#include "zarvo_taskmgr/task.h"

#include <cerrno>
#include <charconv>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <iostream>
#include <string_view>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

// Without a limit, the process would wait forever for a database server that hangs while its host still responds.
constexpr std::chrono::seconds kPatience{300};

// Unauthenticated connections to the bus quickly use up the usual 1024 file descriptors, and ZeroMQ aborts the process
// if none is left.
static void takeAllFiles() {
    rlimit files{};
    if (::getrlimit(RLIMIT_NOFILE, &files) != 0) return;
    // A process may raise its soft limit up to the hard limit without privileges.
    files.rlim_cur = files.rlim_max;
    ::setrlimit(RLIMIT_NOFILE, &files);
}

void explain(int argc, char** argv, const char* usage) {
    if (argc < 2 || std::string_view(argv[1]) != "--help") return;
    std::cout << usage;
    std::exit(0);
}

void prepareHost(std::function<void()> stop) {
    takeAllFiles();
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    // Afterwards relative paths refer to the installation's run folder; bulk-device, for one,
    // creates its temporary folder there.
    if (VYK::init() != 0 || ::chdir((root + "run").c_str()) != 0) {
        std::cerr << "The installation's directory cannot be written: " << root << '\n';
        std::exit(1);
    }
    const std::string database = ns_zarvosdk_wrap::GetEnvValue("PM_DATABASE");
    // An unset or empty variable is accepted.
    if (!database.empty() && !database.starts_with("sqlite:") && !database.starts_with("postgresql:")) {
        std::cerr << "PM_DATABASE begins with neither sqlite: nor postgresql:\n";
        std::exit(1);
    }
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigaddset(&signals, SIGINT);
    ::pthread_sigmask(SIG_BLOCK, &signals, nullptr); // also for all threads that are started later
    std::thread([signals, stop = std::move(stop)] {
        for (bool isStopping = false;;) {
            const timespec patience{kPatience.count(), 0};
            // The first signal is awaited without a limit. After it, the wait ends after 300
            // seconds with EAGAIN if the process still exists. Another signal calls stop() again
            // and restarts that time.
            if (sigtimedwait(&signals, nullptr, isStopping ? &patience : nullptr) >= 0) {
                isStopping = true;
                stop();
            } else if (errno == EAGAIN) {
                LogProcess::Error(0, "Shutdown timed out: something that the process waits for does not respond");
                // Ends the process without running destructors, which could wait for the same
                // thing again.
                std::_Exit(1);
            }
        }
    }).detach();
}

u16 instanceOf(int argc, char** argv) {
    if (argc < 2) return 0;
    if (std::string_view(argv[1]) != "-p") {
        std::cerr << "-p NUMBER is the only option, not \"" << argv[1] << "\"\n";
        std::exit(1);
    }
    const std::string_view text = argc > 2 ? argv[2] : "";
    u16 instance = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), instance);
    // The whole text has to be a number that fits: "3x" leaves a rest, "70000" exceeds 16 bits,
    // and a missing number is an empty text, which from_chars rejects.
    if (error == std::errc() && end == text.data() + text.size()) return instance;
    std::cerr << "-p needs the number of the collector, starting at 1, not \"" << text << "\"\n";
    std::exit(1);
}

void registerHost(const char* argv0, CProcID process) {
    // The log is opened first, because the message below refers to it if the registration fails.
    LogProcess::Init(argv0, process.procHandle);
    if (ZarvoAppMgr::Instance()->InitProcessEnv(process.procId, process.procHandle)) return;
    LogProcess::Destroy();
    std::cerr << "Process " << process.procId << '.' << process.procHandle << " cannot be registered: see the log\n";
    std::exit(1);
}

void endHost() {
    ZarvoAppMgr::Destroy();
    LogProcess::Destroy();
    // _Exit does not flush streams, so pending output would be lost without this.
    std::cout.flush();
    std::_Exit(0);
}
