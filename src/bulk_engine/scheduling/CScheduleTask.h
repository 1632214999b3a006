#pragma once

#include "adapter_registry/adapter_interface.h"
#include "bulk_engine/scheduling/timeline.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

#include <functional>
#include <future>
#include <mutex>

// Determines when each collection is due, and then has the adapters collect its data. Use
// CCollFWTaskMgr::getInstance()->getScheduleTask().
class ZARVO_API CScheduleTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;

    // Removes and adds records when the store changes. If a record replaces another one that is due now, it is due too.
    void replace(const CollectionList& old, const CollectionList& fresh);

    void ZarvoTaskTimeInterval(long timerId) override; // every minute
    void processCurrentTimer(refl::CDateTime now);
    void finishCalls(); // waits for everything that runs on separate threads, such as adapters

private:
    struct StStatusTime { // when to set which task status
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
    void runBeside(const char* what, std::function<void()>); // on a separate thread
    void handlePushCollectTask(refl::CDateTime now);
    static void sendUpdateNotification(u32 taskStatus, const CollectionList&);

    std::mutex m_lock; // for both schedules; never held during calls to other objects
    Timeline<refl::CDateTime> m_collectTimes;
    Timeline<StStatusTime> m_statusTimes;

    refl::CDateTime m_lastTick{0, 0}; // long ago

    std::mutex m_callsLock;
    std::list<std::future<void>> m_calls;
};
