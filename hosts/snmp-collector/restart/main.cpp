// The collector's program, on a clock that a test moves.
#include "collections_told.h"
#include "common/host.h"
#include "look_often.h"
#include "moved_clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <cstdlib>
#include <thread>

// Describes the entries that the task manager holds for devices 1 to 99, each with the template
// and status of its own kind. In a multiset, duplicates count but the order in memory doesn't.
std::multiset<std::string> inMemory() {
    constexpr u32 beyondAll = 100; // devices of tests
    std::multiset<std::string> lines;
    for (u32 device = 1; device < beyondAll; ++device)
        for (const CollectionPtr& one : CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(device)) {
            const bool isTca = one->oCollectionIndex.enColType == EnCollectionType::Tca;
            const u32 templateId = isTca ? one->uTCATmplID : one->uTmplID;
            if (templateId == 0) continue; // the half that an entry for both does not have
            lines.insert(describe(*one, templateId, isTca ? one->uTCAMonitorStatus : one->uMonitorStatus));
        }
    return lines;
}

int main(int argc, char** argv) {
    prepareHost(StopService);
    // Needs PM_ROOT in the environment. The clock lives until Bootstrap returns.
    const MovedClock clock(std::filesystem::path(std::getenv("PM_ROOT")) / "clock");
    // Runs beside Bootstrap, which keeps the main thread busy: it checks every 10 ms whether the
    // task manager is initialised, and only then has the clock looked at often.
    std::thread([] {
        while (!CMonitoringCollTaskMgr::getInstance().isInitialized())
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        lookAtTheClockOften();
    }).detach();
    return Bootstrap(argc, argv);
}
