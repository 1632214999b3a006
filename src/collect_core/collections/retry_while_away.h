#pragma once

#include "common/result_codes.h"
#include "dbgate/outage_watch.h"
#include "pm_common/inventory.h"
#include "zarvo_taskmgr/process.h"

#include <chrono>
#include <concepts>
#include <thread>
#include <type_traits>

// Repeat work that a start-up or a notification needs, until it succeeds or fails for another reason than an outage. If
// it were skipped, its results would be missing until the next start.
//
// `work` returns a code, or whether it succeeded. The last result is returned. If `work` returns void, it is repeated
// after each outage that happened while it ran, because something may have been skipped.

inline bool isDone(bool answer) { return answer; }
inline bool isDone(u32 code) { return code == rc::Ok; }

template <class Work> auto retryWhileAway(unsigned (*outages)(), const Work& work) {
    using Given = std::invoke_result_t<const Work&>;
    for (;; std::this_thread::sleep_for(std::chrono::seconds(1))) {
        const dao::OutageWatch watch(outages);
        if constexpr (std::is_void_v<Given>) {
            work();
            if (!watch.sawOutage() || ZarvoIsExit()) return;
        } else {
            const std::conditional_t<std::same_as<Given, bool>, bool, u32> answer = work();
            if (isDone(answer) || !watch.sawOutage() || ZarvoIsExit()) return answer;
        }
    }
}

template <class Work> auto retryWhileDatabaseIsAway(const Work& work) { return retryWhileAway(dao::Outages, work); }

// The inventory reads from the database, so both count.
template <class Work> auto retryWhileInventoryIsAway(const Work& work) {
    return retryWhileAway([] { return dao::Outages() + CPMSCommonFunctions::inventoryOutages(); }, work);
}
