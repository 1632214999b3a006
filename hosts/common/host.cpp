#include "common/host.h"

#include "files/vyk.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"
#include "zarvo_taskmgr/task.h"

#include <csignal>
#include <cstdlib>
#include <iostream>
#include <thread>
#include <unistd.h>

void prepareHost(std::function<void()> stop) {
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    if (VYK::init() != 0 || ::chdir((root + "run").c_str()) != 0) {
        std::cerr << "The installation's directory cannot be written: " << root << '\n';
        std::exit(1);
    }
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigaddset(&signals, SIGINT);
    ::pthread_sigmask(SIG_BLOCK, &signals, nullptr); // for all threads that follow
    std::thread([signals, stop = std::move(stop)] {
        for (int signal = 0;;) {
            sigwait(&signals, &signal);
            stop();
        }
    }).detach();
}

void registerHost(const char* argv0, CProcID process) {
    LogProcess::Init(argv0, process.procHandle);
    if (ZarvoAppMgr::Instance()->InitProcessEnv(process.procId, process.procHandle)) return;
    LogProcess::Destroy();
    std::cerr << "Process " << process.procId << '.' << process.procHandle << " cannot be registered: see the log\n";
    std::exit(1);
}

void endHost() {
    ZarvoAppMgr::Destroy();
    LogProcess::Destroy();
    std::cout.flush();
    std::_Exit(0);
}
