#pragma once

#include "adapter_registry/adapter_interface.h"
#include "bulk_engine/scheduling/timeline.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

#include <functional>
#include <future>
#include <mutex>

// Knows when each collection is due, and has the adapters asked for its data then. Reached through
// CCollFWTaskMgr::getInstance()->getScheduleTask().
class ZARVO_API CScheduleTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;

    // Records that leave the store, and those that enter it. When one takes another's place, what is due now stays so.
    void replace(const CollectionList& old, const CollectionList& fresh);

    void ZarvoTaskTimeInterval(long timerId) override; // each minute
    void processCurrentTimer(refl::CDateTime now);
    void finishCalls(); // waits for what still runs beside the schedule, such as adapters

private:
    struct StStatusTime { // when collections take which task status
        refl::CDateTime time;
        u32 taskStatus;
        auto operator<=>(const StStatusTime&) const = default;
    };

    using DueCollections = std::map<u32, CollectionList>; // by device
    void countAnewAfterStepBack(refl::CDateTime now);
    DueCollections takeDueCollections(refl::CDateTime now);
    void sendForDataCollection(DueCollections);
    void callAdapters(DueCollections);
    void callAdapter(const StAdapterIdentifier&, CollectTaskSet);
    void runBeside(const char* what, std::function<void()>); // on a thread of its own
    void handlePushCollectTask(refl::CDateTime now);
    static void sendUpdateNotification(u32 taskStatus, CollectionList);

    std::mutex m_lock; // of both schedules, never held while others are called
    Timeline<refl::CDateTime> m_collectTimes;
    Timeline<StStatusTime> m_statusTimes;

    refl::CDateTime m_lastTick{0, 0}; // long ago

    std::mutex m_callsLock;
    std::list<std::future<void>> m_calls;
};
