#include "common/host.h"
#include "resource-proxy/questions.h"
#include "zarvo_taskmgr/task.h"

#include <iostream>
#include <mutex>
#include <thread>

constexpr const char* kUsage = R"(resource-proxy
Answers which resources can be measured. A question is a line of standard input: a plug-in, one of its functions and
what it is given, as JSON. The answer is a line with the function's code and what it has filled:

  pm_resource_proxy getResListByResType [1, [{"mainType": 7340552, "subType": 204}], []]
  {"code": 0, "filled": [[{"devId": 12, "resId": "a:77:b", ...}]]}

Ends with its input.
)";

int main(int argc, char** argv) {
    explain(argc, argv, kUsage);
    prepareHost();
    registerHost(argv[0], {3017, 0});
    static std::mutex answering;
    std::thread([] {
        for (std::string line; std::getline(std::cin, line);) {
            const std::lock_guard lock(answering);
            std::cout << answerTo(line) << std::flush;
        }
        ZarvoSetExitFlag();
    }).detach();
    ZarvoRunEventLoop();
    answering.lock(); // for good: the question at work is the last one
    endHost();
}
