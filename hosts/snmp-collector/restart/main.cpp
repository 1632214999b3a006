// The collector's program, on a clock that a test moves.
#include "common/host.h"
#include "look_often.h"
#include "moved_clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"

#include <cstdlib>

int main(int, char** argv) {
    prepareHost(StopService);
    const MovedClock clock(std::filesystem::path(std::getenv("PM_ROOT")) / "clock");
    registerHost(argv[0], {kSnmpCollectorProcess, 0});
    if (!startSnmpCollector()) return 1;
    lookAtTheClockOften();
    ZarvoRunEventLoop();
    finishSnmpCollector();
    endHost();
}
