#pragma once

#include <csignal>
#include <pthread.h>
#include <thread>

// A service's main: runs it, and ends it in order on SIGTERM and SIGINT.
inline int runService(int (*bootstrap)(int, char**), int (*stopService)(), int argc, char** argv) {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigaddset(&signals, SIGINT);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr); // for all threads that follow
    std::thread([=] {
        int signal = 0;
        sigwait(&signals, &signal);
        stopService();
    }).detach();
    return bootstrap(argc, argv);
}
