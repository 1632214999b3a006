#include "common/host.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "outside-services/stand_ins/trap_relay.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/task.h"

#include <iostream>
#include <optional>

int main(int argc, char** argv) {
    explain(argc, argv, R"(outside-services [TRAP PORT]
Simulates the other services of the network-management system and the managers of network elements on this machine's
bus, with the installation's inventory.
)");
    prepareHost();
    LogProcess::Init(argv[0]);
    try {
        const StandIns processes;
        std::optional<TrapRelay> traps;
        if (argc > 1) traps.emplace(static_cast<u16>(std::stoi(argv[1])));
        // std::endl flushes, so a program waiting on a pipe sees the line at once.
        std::cout << "ready" << std::endl;
        ZarvoRunEventLoop();
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
    endHost();
}
