#pragma once

#include "dbgate/dbgate.h"
#include "zarvo_taskmgr/process.h"

#include <chrono>
#include <thread>

// Repeats what a start needs until it is done, or fails for another reason than the database. What the database leaves
// out now would be missing until the next start.
template <class Work> void whileDatabaseIsAway(const Work& isDone) {
    for (unsigned outages = dao::Outages(); !isDone() && dao::Outages() != outages && !ZarvoIsExit();
         outages = dao::Outages())
        std::this_thread::sleep_for(std::chrono::seconds(1));
}
