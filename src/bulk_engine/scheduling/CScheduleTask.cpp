#include "bulk_engine/scheduling/CScheduleTask.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/scheduling/CCommonFunctions.h"
#include "bulk_engine/scheduling/CxFTPConfigInfo.h"
#include "bulk_engine/scheduling/next_period.h"
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "device_info/lookups.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/threads.h"

namespace {

constexpr u32 kSuspend = 3, kMakeInactive = 2; // task statuses

std::list<u32> devicesOf(const CollectionList& collections) {
    std::list<u32> devIds; // a device's collections mostly stand together
    for (const CollectionPtr& collection : collections)
        if (devIds.empty() || devIds.back() != collection->oPMRes.uNeID) devIds.push_back(collection->oPMRes.uNeID);
    devIds.sort();
    devIds.unique();
    return devIds;
}

// Collections of devices that don't answer leave the list, unless a proxy collector stands in for the device.
void handleOfflineDevieCollections(CollectionList& collections) {
    constexpr int offline[] = {2, 3};
    std::list<std::string> nodeIds;
    for (const u32 devId : devicesOf(collections)) nodeIds.push_back(std::to_string(devId) + ".0");
    std::map<u32, int> statuses;
    PMSGetNodeStatusByNodeIDList(nodeIds, statuses, false);
    std::set<u32> unreachable;
    for (const auto& [devId, status] : statuses) {
        if (status == DEV_POLL_STATUS_ONLINE) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "The device status reported as not on-line. Device ID - %u, Status - %d", devId, status);
        DevicePtr device;
        if (std::ranges::find(offline, status) != std::end(offline) &&
            !(CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device) == rc::Ok && device &&
              device->bIsProxyCollector))
            unreachable.insert(devId);
    }
    if (!unreachable.empty())
        collections.remove_if([&](const CollectionPtr& c) { return unreachable.contains(c->oPMRes.uNeID); });
}

// The tasks whose devices have an upload account, with its present settings.
CollectTaskSet checkIfFTPConfigured(std::vector<std::shared_ptr<stCollectionTask>> tasks) {
    std::map<u32, std::optional<_StxFtpConfigInfo>> settings; // by device
    CollectTaskSet ready;
    for (std::shared_ptr<stCollectionTask>& task : tasks) {
        if (g_enCollectorType != EnCollectorType::Qx) {
            const auto [known, isNew] = settings.try_emplace(task->ulDevID);
            if (isNew) {
                known->second = task->oXFtpConfig;
                if (CxFTPConfigInfo::getXFTPConfg(*known->second, task->ulDevID) != rc::Ok) {
                    LogProcess::Warn("CScheduleTask::checkIfFTPConfigured :: Failed to get the XFTP Confg");
                    known->second.reset();
                }
            }
            if (!known->second) continue;
            task->oXFtpConfig = *known->second;
        }
        ready.insert(std::move(task));
    }
    return ready;
}

AdapterTaskMap readyTasks(CollectionList collections) {
    handleOfflineDevieCollections(collections);
    auto tasks = CCollectTaskInfo::getInstance()->getTasksOfRecords(std::move(collections));
    const std::size_t size = tasks.size();
    const CollectTaskSet ready = checkIfFTPConfigured(std::move(tasks));
    CPMSLogger::writeLog({EnLogLevel::Warn}, "print setCollectTask size is %zu, setFTPCollectTask size is %zu", size,
                         ready.size());
    return makeAdapterTaskMap(ready, ADAPTER_INTER_FACE_TYPE::Data);
}

std::map<StScheduleKey, refl::CDateTime> nextTimes(const std::vector<StScheduleKey>& keys, refl::CDateTime now) {
    std::set<u32> devIds;
    for (const StScheduleKey& key : keys) devIds.insert(key.ulDevID);
    NextPeriods periods(now, {devIds.begin(), devIds.end()});
    std::map<StScheduleKey, refl::CDateTime> times;
    for (const StScheduleKey& key : keys) {
        if (key.ulGranularity == 0) LogProcess::Warn("The Received Granularity is ZERO ");
        times[key] = key.ulGranularity != 0 ? periods.getNextPeriod(key) : key.varEndTime;
    }
    return times;
}

} // namespace

void CScheduleTask::add(const CollectionList& collections) {
    std::map<StScheduleKey, std::vector<CollectionPtr>> added;
    for (const CollectionPtr& collection : collections) added[StScheduleKey(*collection)].push_back(collection);

    std::vector<StScheduleKey> unknown;
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [key, group] : added)
            if (!m_collectTimes.contains(key)) unknown.push_back(key);
    }
    const std::map<StScheduleKey, refl::CDateTime> times = nextTimes(unknown, CollectClock::instance().now());

    const std::lock_guard lock(m_lock);
    for (const auto& [key, group] : added) {
        const auto time = times.find(key); // none: it was known, and so keeps its time
        m_collectTimes.add(key, time != times.end() ? time->second : CollectClock::instance().now(), group);
        if (key.varEndTime < MAX_VARDBDATE) m_statusTimes.add(key, {key.varEndTime, kSuspend}, group);
    }
}

void CScheduleTask::remove(const CollectionList& collections) {
    const std::lock_guard lock(m_lock);
    for (const CollectionPtr& collection : collections) {
        m_collectTimes.remove(collection);
        m_statusTimes.remove(collection);
    }
}

void CScheduleTask::ZarvoTaskTimeInterval(long) { processCurrentTimer(CollectClock::instance().now()); }

void CScheduleTask::processCurrentTimer(refl::CDateTime now) {
    CollectionList due = takeDueCollections(now);
    if (!due.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Sending for Data collection - time : %s  and lstPtrCollection size is %zu",
                             now.AsString("%Y-%m-%d %H:%M:%S").c_str(), due.size());
        sendForDataCollection(std::move(due));
    }
    handlePushCollectTask(now);
}

// Those that are monitored. All that were due get their next period; missed ones are not caught up.
CollectionList CScheduleTask::takeDueCollections(refl::CDateTime now) {
    std::vector<Timeline<refl::CDateTime>::Due> due;
    {
        const std::lock_guard lock(m_lock);
        due = m_collectTimes.due([&](refl::CDateTime time) { return time <= now; });
    }
    std::vector<StScheduleKey> keys;
    for (const auto& entry : due) keys.push_back(entry.key);
    const std::map<StScheduleKey, refl::CDateTime> times = nextTimes(keys, now);
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [key, next] : times) m_collectTimes.move(key, next);
    }
    for (const auto& [key, next] : times)
        if (next != MAX_VARDBDATE) CSnmpDevPollSchedule::getInstance()->pushDevPollTask({key.ulDevID, next});

    CollectionList collections;
    for (const auto& entry : due)
        for (const CollectionPtr& collection : entry.collections)
            if (collection->uMonitorStatus == EnCollectionStatus::Monitoring) collections.push_back(collection);
    return collections;
}

void CScheduleTask::sendForDataCollection(CollectionList collections) {
    CxFTPConfigInfo::fetchXFTPConfig();
    AdapterTaskMap byAdapter = readyTasks(std::move(collections));
    if (!byAdapter.empty()) CCommonFunctions::getInstance()->delOldKSL8Directory(byAdapter.begin()->second);
    for (auto& [adapter, tasks] : byAdapter) callAdapter(adapter, std::move(tasks));
}

// Each adapter on a thread of its own: some wait for a certain second of the hour.
void CScheduleTask::callAdapter(const StAdapterIdentifier& id, CollectTaskSet tasks) {
    const auto call = [id, tasks = std::move(tasks)] {
        CDeviceAdaptorInterface* const adapter = findAdapter(id);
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
    };
    const std::lock_guard lock(m_callsLock);
    m_calls.remove_if(
        [](auto& earlier) { return earlier.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
    m_calls.push_back(std::async(std::launch::async, [call] { callLogged("getPerfData", call); }));
}

void CScheduleTask::finishCalls() {
    std::list<std::future<void>> running;
    {
        const std::lock_guard lock(m_callsLock);
        running.swap(m_calls);
    }
} // their ends are waited for

void CScheduleTask::handlePushCollectTask(refl::CDateTime now) {
    std::map<StStatusTime, CollectionList> notifications;
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [key, time, group] :
             m_statusTimes.due([&](const StStatusTime& entry) { return entry.time <= now; })) {
            CollectionList& collections = notifications[time];
            collections.insert(collections.end(), group.begin(), group.end());
            if (key.ulGranularity == 0 && time.taskStatus != kMakeInactive)
                m_statusTimes.move(key, {key.varEndTime, kMakeInactive});
            else
                m_statusTimes.remove(key);
        }
    }
    for (const auto& [time, collections] : notifications) sendUpdateNotification(time.taskStatus, collections);
}

void CScheduleTask::sendUpdateNotification(u32 taskStatus, const CollectionList& collections) {
    CollectionList current = collections;
    current.remove_if([](const CollectionPtr& c) { // after a restart: long done
        return c->uMonitorStatus == EnCollectionStatus::Suspended || c->uMonitorStatus == EnCollectionStatus::Ended;
    });
    CCommonUtility::FailureMap failed;
    if (current.empty()) return;
    if (const u32 code = CUpdateInstanceStatStrategy().updateInstanceStatus(current, failed, taskStatus))
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             " CScheduleTask::sendUpdateNotification:: "
                             "CUpdateInstanceStatStrategy::updateInstanceStatus Method Call Failed ErrorCode - %d",
                             code);
}
