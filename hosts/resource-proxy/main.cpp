/*
 * Runs a query service on two threads: a detached one reads a line, has it answered and flushes
 * the reply, while the main thread runs the event loop. At the end of the input the reader sets
 * the exit flag, and the main thread then takes the mutex before it ends the host.
 */
#include "common/host.h"
#include "resource-proxy/questions.h"
#include "zarvo_taskmgr/task.h"

#include <iostream>
#include <mutex>
#include <thread>

constexpr const char* kUsage = R"(resource-proxy
Answers queries about resources that can be measured. A query is a line on standard input: a plug-in, one of its
functions, and its arguments as JSON. The answer is a line with the function's return code and its results:

  pm_resource_proxy getResListByResType [1, [{"mainType": 7340552, "subType": 204}], []]
  {"code": 0, "filled": [[{"devId": 12, "resId": "a:77:b", ...}]]}

Stops at the end of its input.
)";

int main(int argc, char** argv) {
    explain(argc, argv, kUsage);
    prepareHost();
    registerHost(argv[0], {3017, 0});
    // Static, because the detached thread may still refer to it while main returns.
    static std::mutex answering;
    std::thread([] {
        for (std::string line; std::getline(std::cin, line);) {
            const std::lock_guard lock(answering);
            std::cout << answerTo(line) << std::flush;
        }
        ZarvoSetExitFlag();
    }).detach();
    ZarvoRunEventLoop();
    answering.lock(); // never released: the current query is the last one
    endHost();
}
