// Linked into the collector's program for tests, which then move its clock.
#include "collections_told.h"
#include "look_often.h"
#include "moved_clock.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <csignal>
#include <cstdlib>
#include <thread>

std::multiset<std::string> inMemory() {
    constexpr u32 beyondAll = 100; // tests use smaller device ids
    std::multiset<std::string> lines;
    for (u32 device = 1; device < beyondAll; ++device)
        for (const CollectionPtr& one : CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(device)) {
            const bool isTca = one->oCollectionIndex.enColType == EnCollectionType::Tca;
            const u32 templateId = isTca ? one->uTCATmplID : one->uTmplID;
            if (templateId == 0) continue; // an entry for both may have only one half
            lines.insert(describe(*one, templateId, isTca ? one->uTCAMonitorStatus : one->uMonitorStatus));
        }
    return lines;
}

static const MovedClock clock_(std::filesystem::path(std::getenv("PM_ROOT")) / "clock");

[[maybe_unused]] static const bool looksOften = [] {
    std::thread([] {
        sigset_t all; // other threads wait for signals
        sigfillset(&all);
        ::pthread_sigmask(SIG_BLOCK, &all, nullptr);
        // Later in a minute, the schedules would replace the timers.
        while (!CMonitoringCollTaskMgr::getInstance().isInitialized() || clock_.now().As_tm().tm_sec > 4)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        lookAtTheClockOften();
    }).detach();
    return true;
}();
