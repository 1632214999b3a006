/*
 * Keeps commands that change a template apart from other commands on the same tasks. The
 * constructor blocks until all tasks of its collections are free and then marks them; the
 * destructor removes the marks and wakes the waiting commands.
 */
#include "bulk_engine/operations/task_use.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>

namespace {

constexpr int kChanging = -1;
std::mutex lock;
std::condition_variable freed;
std::map<std::tuple<u32, u32, u32, EnCollectionType>, int> joining; // number of commands, or kChanging

} // namespace

TaskUse::TaskUse(const CollectionList& collections, Kind kind) : m_kind(kind) {
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& index = collection->oCollectionIndex;
        m_tasks.emplace(collection->oPMRes.uNeID, index.ulGranularity, index.ulIndiGroupID, index.enColType);
    }
    std::unique_lock guard(lock);
    freed.wait(guard, [&] { // all or none, so that two commands can't wait for each other
        return std::ranges::none_of(m_tasks, [&](const auto& task) {
            const auto use = joining.find(task);
            return use != joining.end() && (kind == Changes || use->second == kChanging);
        });
    });
    // Still under the lock of the successful check, so no other command can get in between.
    for (const auto& task : m_tasks)
        if (kind == Changes)
            joining[task] = kChanging;
        else
            ++joining[task];
}

TaskUse::~TaskUse() {
    {
        const std::lock_guard guard(lock);
        // The last user erases the entry, so a missing entry means free. With two joining commands
        // the count goes from 2 to 1, then the entry disappears.
        for (const auto& task : m_tasks)
            if (const auto use = joining.find(task); m_kind == Changes || --use->second == 0) joining.erase(use);
    }
    freed.notify_all();
}
