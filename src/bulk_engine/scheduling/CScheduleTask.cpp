/*
 * Plans when collections are due and has the adapters fetch their data. One schedule holds the
 * next collection time of each key, the other the time at which collections end and need a new
 * status; m_lock guards both and is released while new times are calculated. A tick takes the due
 * keys, moves them to their next period, filters their collections by device state and upload
 * account, and passes them to the adapters on threads of their own. Then it deals with collections
 * that have ended. finishCalls waits for the threads that runBeside has started.
 */
#include "bulk_engine/scheduling/CScheduleTask.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/scheduling/next_period.h"
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "device_info/lookups.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/capabilities.h"
#include "pm_common/clock.h"
#include "pm_common/threads.h"

#include <array>

namespace {

constexpr u32 kSuspend = 3, kMakeInactive = 2;  // task statuses
constexpr std::chrono::minutes kRetryAfter{15}; // if a device did not accept a change

using DueCollections = std::map<u32, CollectionList>;

// After a start, it isn't known which changes of templates a silent device has missed, so it gets all of them again.
void renewTemplates(u32 devId) {
    const CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectTaskSet tasks;
    store.getCollectTasksByDevId(devId, tasks);
    // The check needs only the task key, so one collection can stand for its whole task. front()
    // requires that the task has at least one.
    for (const CollectTaskPtr& task : tasks)
        if (const CollectionPtr& any = task->lstCollection.front(); store.mayKnowOldTemplate(taskKeyOf(*any)))
            tellNewTemplatesWhenDue({any});
}

// Removes devices that don't respond, except those behind a proxy collector.
void handleOfflineDevieCollections(DueCollections& collections) {
    constexpr int offline[] = {2, 3};
    std::list<std::string> nodeIds;
    for (const auto& [devId, due] : collections) nodeIds.push_back(std::to_string(devId) + ".0");
    std::map<u32, int> statuses;
    PMSGetNodeStatusByNodeIDList(nodeIds, statuses, false);
    // Only devices in the answer are examined, so one without a status stays due; if the query
    // yields nothing, all stay. A status that is neither online nor in the list above is logged,
    // but the device is still asked for its data.
    for (const auto& [devId, status] : statuses) {
        if (status == DEV_POLL_STATUS_ONLINE) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "The device status reported as not on-line. Device ID - %u, Status - %d", devId, status);
        DevicePtr device;
        // If the device's information can't be read, it doesn't count as a proxy collector's and
        // is removed.
        if (std::ranges::find(offline, status) != std::end(offline) &&
            !(CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device) == rc::Ok && device &&
              device->bIsProxyCollector)) {
            // The loop runs over the statuses, so erasing from the other map doesn't disturb it.
            collections.erase(devId);
            renewTemplates(devId);
        }
    }
}

using DeviceTasks = std::vector<std::shared_ptr<stCollectionTask>>;

// Updates the settings of the device's upload account. False: there is no account.
bool checkIfFTPConfigured(u32 devId, DeviceTasks& tasks) {
    // With the Qx collector type no account is looked up, so its tasks are ready as they are.
    if (tasks.empty() || g_enCollectorType == EnCollectorType::Qx) return true;
    _StxFtpConfigInfo settings = tasks.front()->oXFtpConfig;
    if (CxFTPConfigInfo::getXFTPConfg(settings, devId) != rc::Ok) {
        LogProcess::Warn("CScheduleTask::checkIfFTPConfigured :: Failed to get the XFTP Confg");
        return false;
    }
    // One lookup serves all tasks of the device, so they can't end up with different accounts.
    // After a failed lookup they keep their settings, and the caller drops them.
    for (const auto& task : tasks) task->oXFtpConfig = settings;
    return true;
}

// `due` counts tasks before the account check and `ready` those that passed it. If one of five
// devices with three tasks each has no account, they are 15 and 12.
struct ReadyTasks {
    AdapterTaskMap byAdapter;
    std::size_t due = 0, ready = 0;
};

ReadyTasks readyTasksOf(DueCollections collections) {
    ReadyTasks tasks;
    for (auto& [devId, due] : collections) {
        DeviceTasks ofDevice = CCollectTaskInfo::getInstance()->getTasksOfRecords(std::move(due));
        tasks.due += ofDevice.size();
        if (!checkIfFTPConfigured(devId, ofDevice)) continue;
        tasks.ready += ofDevice.size();
        // One device can have tasks for several adapters, and one adapter can serve several
        // devices, so the parts are merged by adapter.
        for (auto& [adapter, part] :
             makeAdapterTaskMap({ofDevice.begin(), ofDevice.end()}, ADAPTER_INTER_FACE_TYPE::Data))
            tasks.byAdapter[adapter].merge(part);
    }
    return tasks;
}

// Many devices are due at the same time, so several threads share the work.
AdapterTaskMap readyTasks(DueCollections collections) {
    std::array<DueCollections, 4> shares;
    // Deals the devices out in turn: of six devices, the first share gets the 1st and 5th, the
    // second the 2nd and 6th, and the others one each. A device is never split, so its account is
    // looked up by one thread only.
    for (std::size_t i = 0; !collections.empty(); ++i)
        shares[i % shares.size()].insert(collections.extract(collections.begin()));
    std::vector<std::future<ReadyTasks>> running;
    // With fewer than four devices some shares are empty, and no thread is started for them.
    for (DueCollections& share : shares)
        if (!share.empty()) running.push_back(std::async(std::launch::async, readyTasksOf, std::move(share)));

    ReadyTasks all;
    // get() waits for each thread. Merging happens only here, in the calling thread, so the
    // results need no lock.
    for (auto& one : running) {
        ReadyTasks tasks = one.get();
        all.due += tasks.due;
        all.ready += tasks.ready;
        for (auto& [adapter, part] : tasks.byAdapter) all.byAdapter[adapter].merge(part);
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "print setCollectTask size is %zu, setFTPCollectTask size is %zu", all.due,
                         all.ready);
    // A member of a local variable is not moved by a plain return; without std::move the whole map
    // would be copied.
    return std::move(all.byAdapter);
}

// Groups devices by their NE manager, because a silent manager delays its devices. Null: reached directly.
std::map<CProcID, DueCollections> byManager(DueCollections collections) {
    std::map<CProcID, DueCollections> shares;
    while (!collections.empty()) {
        const u32 devId = collections.begin()->first;
        u16 devTypeId = 0;
        // The collection method is asked for only if the device type was found. A device of
        // unknown type counts as reached directly.
        const bool isBehindManager =
            findDeviceType(devId, devTypeId) && CSnmpTypeMap::getInstance()->getCollectionMethod(devTypeId) == 2;
        shares[isBehindManager ? NEP::OwnerOf(devId) : CProcID{}].insert(collections.extract(devId));
    }
    return shares;
}

// Several keys can belong to one device, for example with different granularities. The set makes
// each id appear once.
std::list<u32> devicesOf(const std::vector<StScheduleKey>& keys) {
    std::set<u32> devIds;
    for (const StScheduleKey& key : keys) devIds.insert(key.ulDevID);
    return {devIds.begin(), devIds.end()};
}

std::map<StScheduleKey, refl::CDateTime> nextTimes(const std::vector<StScheduleKey>& keys, refl::CDateTime now) {
    NextPeriods periods(now, devicesOf(keys));
    std::map<StScheduleKey, refl::CDateTime> times;
    for (const StScheduleKey& key : keys) {
        if (key.ulGranularity == 0) LogProcess::Warn("The Received Granularity is ZERO ");
        // Without a granularity there is no next period, so the end of the schedule takes its
        // place.
        times[key] = key.ulGranularity != 0 ? periods.getNextPeriod(key) : key.varEndTime;
    }
    return times;
}

} // namespace

// Swaps collections in both schedules; either list may be empty. It works in three steps: under
// the lock it notes the due times and removes the old collections, without the lock it calculates
// times for the new keys, and under the lock again it adds them. A tick in between finds neither
// the old nor the new ones.
void CScheduleTask::replace(const CollectionList& old, const CollectionList& fresh) {
    const refl::CDateTime now = CollectClock::instance().now();
    // Leaves out the start and end, so a schedule that was merely prolonged or shortened still
    // matches its earlier self.
    const auto planOf = [](const StScheduleKey& key) {
        return std::tuple(key.ulDevID, key.ulScheduleID, key.ulGranularity);
    };
    std::map<decltype(planOf({})), refl::CDateTime> due;
    std::map<StScheduleKey, std::vector<CollectionPtr>> added;
    for (const CollectionPtr& collection : fresh) added[StScheduleKey(*collection)].push_back(collection);
    std::vector<StScheduleKey> unknown;
    std::map<StScheduleKey, refl::CDateTime> times;
    {
        const std::lock_guard lock(m_lock);
        // Remembers periods that have ended but were not yet taken by a tick; otherwise a change
        // at that moment would lose them. This needs a loop of its own before the removal, because
        // the times are gone afterwards.
        for (const CollectionPtr& collection : old)
            if (const StScheduleKey key(*collection); m_collectTimes.contains(key) && m_collectTimes.timeOf(key) <= now)
                due.emplace(planOf(key), m_collectTimes.timeOf(key));
        for (const CollectionPtr& collection : old) {
            m_collectTimes.remove(collection);
            m_statusTimes.remove(collection);
        }
        for (const auto& [key, group] : added)
            if (const auto time = due.find(planOf(key));
                time != due.end() && key.varStartTime <= time->second && time->second < key.varEndTime)
                times.emplace(key, time->second);
            else if (!old.empty() || !m_collectTimes.contains(key)) // a known key's schedule may have changed
                unknown.push_back(key);
    }
    // A period that ends during a restart is still requested. Otherwise, nightly restarts at midnight would prevent all
    // daily requests.
    const bool isStarting = !COperationHandlerTask::getInitStatus();
    // Counted from 00:00:30, a daily period that ended at 00:00:00 would be over. Counted from
    // 23:59:30, it is still ahead, so the key is due on the first tick.
    times.merge(nextTimes(unknown, isStarting ? now - std::chrono::minutes(1) : now));

    const std::lock_guard lock(m_lock);
    for (const auto& [key, group] : added) {
        const auto time = times.find(key); // not found: the key is already known and keeps its time
        m_collectTimes.add(key, time != times.end() ? time->second : now, group);
        // If other collections still use the key, it is already planned. Only an earlier time
        // replaces that plan, so a due period is not put off.
        if (time != times.end() && time->second < m_collectTimes.timeOf(key)) m_collectTimes.move(key, time->second);
        // Collections without an end have MAX_VARDBDATE here and need no change of status.
        if (key.varEndTime < MAX_VARDBDATE) m_statusTimes.add(key, {key.varEndTime, kSuspend}, group);
    }
}

void CScheduleTask::ZarvoTaskTimeInterval(long) { processCurrentTimer(CollectClock::instance().now()); }

// If the clock was set back, the planned times would be too late, so they are recalculated. After a small step this
// isn't done, because periods would be collected twice.
void CScheduleTask::countAnewAfterStepBack(refl::CDateTime now) {
    // The time is stored on each call, even if nothing else is done. After a tick at 10:00, a
    // clock at 09:57 is a small step, as 10:02 is not before 10:00. At 09:50 the sum is only
    // 09:55, and the times are calculated anew.
    if (now + std::chrono::minutes(5) >= std::exchange(m_lastTick, now)) return;
    // Call it only with m_lock held and for a key that is still in the schedule.
    const auto isAhead = [&](const StScheduleKey& key, refl::CDateTime next) {
        return m_collectTimes.timeOf(key) > next;
    };
    std::vector<StScheduleKey> keys;
    {
        const std::lock_guard lock(m_lock);
        // The condition accepts each time, so this gives all keys and not just the due ones.
        for (const auto& [key, time] : m_collectTimes.due([](refl::CDateTime) { return true; })) keys.push_back(key);
    }
    const std::map<StScheduleKey, refl::CDateTime> times = nextTimes(keys, now);
    const std::lock_guard lock(m_lock);
    // The lock was released during the calculation, so a key may have been removed since. Times
    // are only moved forward to an earlier moment, never put off.
    for (const auto& [key, next] : times)
        if (m_collectTimes.contains(key) && isAhead(key, next)) m_collectTimes.move(key, next);
}

void CScheduleTask::processCurrentTimer(refl::CDateTime now) {
    // This has to come first, because the next call compares the planned times with the present
    // one.
    countAnewAfterStepBack(now);
    DueCollections due = takeDueCollections(now);
    if (!due.empty()) {
        std::size_t size = 0;
        for (const auto& [devId, collections] : due) size += collections.size();
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Sending for Data collection - time : %s  and lstPtrCollection size is %zu",
                             now.AsString("%Y-%m-%d %H:%M:%S").c_str(), size);
        sendForDataCollection(std::move(due));
    }
    // Also runs when no collection is due, since ends are planned separately from periods.
    handlePushCollectTask(now);
}

// Returns the collections that are monitored. All due keys get their next period; missed periods are not repeated.
CScheduleTask::DueCollections CScheduleTask::takeDueCollections(refl::CDateTime now) {
    std::vector<StScheduleKey> keys;
    DueCollections collections;
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [key, time] : m_collectTimes.due([&](refl::CDateTime time) { return time <= now; })) {
            // Remembered even if none of the key's collections is monitored. The key would
            // otherwise stay due and come up again on each tick.
            keys.push_back(key);
            for (const CollectionPtr& collection : m_collectTimes.collectionsOf(key))
                if (collection->uMonitorStatus == EnCollectionStatus::Monitoring)
                    collections[key.ulDevID].push_back(collection);
        }
    }
    // Counts from now and not from the planned time: a key planned for 10:15 but first seen at
    // 10:47 continues with a period after 10:47. The lock is free during the calculation.
    const std::map<StScheduleKey, refl::CDateTime> times = nextTimes(keys, now);
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [key, next] : times) m_collectTimes.move(key, next);
    }
    if (!keys.empty())
        runBeside("the devices' clocks", [devIds = devicesOf(keys)] {
            // Shared by all calls. If an earlier read still hangs, this one gives up at once, so
            // waiting threads don't pile up. What is read can only help later ticks, as the times
            // of this one are already set.
            static std::mutex reading;
            const std::unique_lock alone(reading, std::try_to_lock); // the database may not respond
            if (alone) NextPeriods::readZones(devIds);
        });
    // MAX_VARDBDATE means that no further period follows, so there is nothing to poll for.
    for (const auto& [key, next] : times)
        if (next != MAX_VARDBDATE) CSnmpDevPollSchedule::getInstance()->pushDevPollTask({key.ulDevID, next});
    return collections;
}

void CScheduleTask::sendForDataCollection(DueCollections collections) {
    CxFTPConfigInfo::fetchXFTPConfig();
    handleOfflineDevieCollections(collections);
    // Devices reached directly are prepared on the calling thread. Each manager's devices get a
    // thread, so a manager that doesn't answer holds up only its own share.
    for (auto& [manager, share] : byManager(std::move(collections)))
        if (manager == CProcID{})
            callAdapters(std::move(share));
        else
            runBeside("the devices of an NE manager", [this, share = std::move(share)] { callAdapters(share); });
}

void CScheduleTask::callAdapters(DueCollections collections) {
    // This list must be complete before `collections` is moved into readyTasks below. It goes to a
    // separate thread, so restoring tasks doesn't delay the requests.
    CollectionList due;
    for (const auto& [devId, ofDevice] : collections) due.insert(due.end(), ofDevice.begin(), ofDevice.end());
    runBeside("lost tasks", [due = std::move(due)] { restoreOnDevices(due); });
    AdapterTaskMap byAdapter = readyTasks(std::move(collections));
    for (auto& [adapter, tasks] : byAdapter) callAdapter(adapter, std::move(tasks));
}

// Each adapter runs on a separate thread, because some wait for a certain second of the hour.
void CScheduleTask::callAdapter(const StAdapterIdentifier& id, CollectTaskSet tasks) {
    // Everything is captured by value, because callAdapter returns while the thread may still be
    // running.
    runBeside("getPerfData", [id, tasks = std::move(tasks)] {
        CDeviceAdaptorInterface* const adapter = findAdapter(id);
        // A missing data adapter is normal if there is one for the configuration, so this case is
        // not logged. The warning below is for device types that have neither.
        if (!adapter && findAdapter({id.DevTypeId, ADAPTER_INTER_FACE_TYPE::Config, id.enCollectionType}))
            return; // its devices upload without a request
        if (!adapter) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 " Failed to get the Device, Adapter for Device Type ID - %u, Adapter Type - %d, "
                                 "Collection Type - %d",
                                 id.DevTypeId, static_cast<int>(id.enAdapterType),
                                 static_cast<int>(id.enCollectionType));
            return;
        }
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "PMS calling the interface getPerfData , DevTypeID - %u, Adapter Type - %d Interface Type "
                             "- %d, CollectTask Size : %zu",
                             id.DevTypeId, static_cast<int>(id.enAdapterType), static_cast<int>(id.enCollectionType),
                             tasks.size());
        if (const u32 code = adapter->getPerfData(tasks, *CFWDataReportListener::getInstance()))
            CPMSLogger::writeLog({EnLogLevel::Warn}, " failed to get Perf Data from Device. ErrCode - %d", code);
    });
}

// `what` is kept as a bare pointer and must outlive the call; the callers here pass literals.
void CScheduleTask::runBeside(const char* what, std::function<void()> call) {
    const std::lock_guard lock(m_callsLock);
    if (ZarvoIsExit()) return; // the process would end without waiting for it
    // The future of std::async waits in its destructor, so it has to be stored or this function
    // would block until the call ends. Removing the finished ones keeps the list from growing.
    m_calls.remove_if(
        [](auto& earlier) { return earlier.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
    m_calls.push_back(std::async(std::launch::async, [what, call = std::move(call)] { callLogged(what, call); }));
}

void CScheduleTask::finishCalls() {
    for (;;) { // the calls may start new ones
        std::list<std::future<void>> running;
        {
            const std::lock_guard lock(m_callsLock);
            // The list is emptied under the lock, but the waiting happens without it. A running
            // call may itself use runBeside, which needs this lock, and both would wait forever.
            running.swap(m_calls);
        }
        if (running.empty()) return;
    } // the destructor of `running` waits for them
}

void CScheduleTask::handlePushCollectTask(refl::CDateTime now) {
    std::map<StStatusTime, CollectionList> notifications;
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [key, time] :
             m_statusTimes.due([&](const StStatusTime& entry) { return entry.time <= now; })) {
            // Collections that are already suspended or ended need no further change.
            CollectionList current;
            for (const CollectionPtr& collection : m_statusTimes.collectionsOf(key))
                if (collection->uMonitorStatus != EnCollectionStatus::Suspended &&
                    collection->uMonitorStatus != EnCollectionStatus::Ended)
                    current.push_back(collection);
            // A key without a granularity gets a second entry with the other status. Its time is
            // the end of the schedule, which has already passed, so the next tick handles it.
            if (key.ulGranularity == 0 && time.taskStatus != kMakeInactive)
                m_statusTimes.move(key, {key.varEndTime, kMakeInactive});
            else if (current.empty())
                m_statusTimes.remove(key);
            else // collections that are changed successfully are removed from the schedule then
                m_statusTimes.move(key, {now + kRetryAfter, time.taskStatus});
            // Collections with the same time and status are sent together. The entry is created
            // even if `current` is empty, hence the check before sending.
            CollectionList& collections = notifications[time];
            collections.splice(collections.end(), current);
        }
    }
    for (auto& [time, collections] : notifications)
        if (!collections.empty()) // a command may be using these, which would block this thread
            runBeside("the end of collections", [status = time.taskStatus, collections = std::move(collections)] {
                sendUpdateNotification(status, collections);
            });
}

void CScheduleTask::sendUpdateNotification(u32 taskStatus, const CollectionList& collections) {
    const auto end = [=](const CollectionList& ofDevice, CollectionErrorSet& refused) {
        // Time has passed since the list was made, so the collections are looked up again and
        // their ends compared with the present time. Without this, a collection that was prolonged
        // meanwhile would be stopped.
        CollectionList ended = CCommonUtility::knownOf(ofDevice); // a command may have prolonged some in the meantime
        ended.remove_if([](const CollectionPtr& one) { return one->varEndTime > CollectClock::instance().now(); });
        return CUpdateInstanceStatStrategy().updateInstanceStatus(ended, refused, taskStatus);
    };
    CollectionErrorSet errors; // they are logged
    // A failure needs no new plan here, as handlePushCollectTask has already planned the next
    // attempt.
    if (const u32 code = forEachDevice(collections, end, errors))
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             " CScheduleTask::sendUpdateNotification:: "
                             "CUpdateInstanceStatStrategy::updateInstanceStatus Method Call Failed ErrorCode - %d",
                             code);
}
