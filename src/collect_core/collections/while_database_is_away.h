#pragma once

#include "dbgate/dbgate.h"
#include "pm_common/inventory.h"
#include "zarvo_taskmgr/process.h"

#include <chrono>
#include <thread>

// Repeat what a start or a notification needs until it is done, or fails for another reason than an outage. What is
// left out now would be missing until the next start.

template <class Work> void whileAway(unsigned (*outages)(), const Work& isDone) {
    for (unsigned before = outages(); !isDone() && outages() != before && !ZarvoIsExit(); before = outages())
        std::this_thread::sleep_for(std::chrono::seconds(1));
}

template <class Work> void whileDatabaseIsAway(const Work& isDone) { whileAway(dao::Outages, isDone); }

// The inventory reads the database.
template <class Work> void whileInventoryIsAway(const Work& isDone) {
    whileAway([] { return dao::Outages() + CPMSCommonFunctions::inventoryOutages(); }, isDone);
}
