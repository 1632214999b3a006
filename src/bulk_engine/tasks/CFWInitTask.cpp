/*
 * Sets up the engine's collections at start, and takes in or gives up the collections of NEs that
 * change collector. Commands reach their handlers through the table in commands(). Start-up loads
 * the stored collections first, because the search for former tasks copies tasks held in memory;
 * then it opens the way for waiting commands and sets up arrived devices. The two migration
 * handlers receive a shared list of NEs, which may be postponed and sent again as the same
 * command, and otherwise work through it device by device.
 */
#include "bulk_engine/tasks/CFWInitTask.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/scheduling/next_period.h"
#include "bulk_engine/tasks/CNEUpgradeProcessor.h"
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/first_load.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/library.h"
#include "device_info/polling/poll_schedule.h"
#include "messages/commands.h"
#include "pm_common/clock.h"
#include "pm_common/threads.h"

#include <mutex>

using namespace CCommonUtility;

std::span<const CommandHandler<CFWInitTask>> CFWInitTask::commands() {
    // The table is static because the returned span only points to it and is used after this
    // function has ended.
    static constexpr CommandHandler<CFWInitTask> handlers[] = {
        {cmd::StartFramework, &CFWInitTask::init},
        {cmd::StartDevicePolls, &CFWInitTask::initBulkDevicePollingStatus},
        {cmd::NEsMigratedIn, &CFWInitTask::NEMigragtionInInternal},
        {cmd::NEsMigratedOut, &CFWInitTask::NEMigragtionOutInternal},
    };
    return handlers;
}

void CFWInitTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "Unknown command code found in CBulkInitTask::ZarvoTaskCmdRecv");
}

void CFWInitTask::init(const ZarvoCmdMSG&) {
    CAdapterFactory::getInstance()->setCollectorType(g_enCollectorType);
    callLogged("the load of stored collections", loadAllBulkTaskInfo);
    callLogged("the search for former tasks", findFormerTasks);
    COperationHandlerTask::setInitStatus(true); // even if loading failed, because commands are waiting for this
    callLogged("the set-up of devices without tasks", setUpArrivals);
}

// The periods of these tasks changed while their devices were silent, and then the process ended.
void CFWInitTask::findFormerTasks() {
    // A multimap, because one NE can have several former periods.
    const std::multimap<u32, u32> periods = CDBCollectionMgmtInterface::getFormerPeriods();
    std::list<u32> neIds;
    for (const auto& [neId, period] : periods) neIds.push_back(neId);
    // This removes only neighbouring duplicates, which is enough because a multimap is walked in
    // key order: the entries 7:300, 7:900 and 9:300 give 7, 7, 9 and then 7, 9.
    neIds.unique();
    forEachDevice(neIds, [&](u32 neId) { // several at a time, because commands are waiting
        CollectionList exported;
        getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, exported, neId);
        // The object is not used by name; what counts is its lifetime, which covers both the task
        // lookup and the replacement below.
        const ExportedCollections inStore(exported);
        CollectTaskSet present, former;
        CCollectTaskInfo::getInstance()->getCollectTasksByDevId(neId, present);
        for (auto [period, end] = periods.equal_range(neId); period != end; ++period)
            for (const CollectTaskPtr& task : present) {
                // The tasks are shared with the store, so the period is changed in a copy and the
                // present task keeps its own. Each former period is combined with each present
                // task: 2 periods and 3 tasks give 6 copies.
                auto copy = std::make_shared<stCollectionTask>(*task);
                copy->ulGranularity = copy->ulDevGranularity = period->second;
                former.insert(std::move(copy));
            }
        replaceFormerTasksWhenDue(makeAdapterTaskMap(former, ADAPTER_INTER_FACE_TYPE::Config));
    });
}

// These NEs were moving here when the process ended: the rows have arrived, but the devices were not set up.
void CFWInitTask::setUpArrivals() {
    CollectionList collections;
    // The lists are joined so that the devices are restored with one call; splice moves the
    // entries without copying them.
    for (const u32 neId : CDBCollectionMgmtInterface::getNEsWithoutTasks())
        collections.splice(collections.end(), CCollectTaskInfo::getInstance()->getCollectionsOfDevice(neId));
    if (!collections.empty()) restoreOnDevices(collections);
}

void CFWInitTask::loadAllBulkTaskInfo() {
    const u16 process = ZarvoGetProcId();
    CollectionList collections;
    // The query may run several times, so the list is emptied before each attempt. Otherwise rows
    // read before a failure could appear twice.
    u32 code = retryWhileDatabaseIsAway([&] {
        collections.clear();
        return getCollectionList(process, g_usProcHandle, collections);
    });
    if (code != rc::Ok && code != rc::NoRows)
        LogProcess::Error(code, "Load collection for DB failed for Bulk Collector");

    const bool isPersistent = !CCollectTaskInfo::getInstance()->isMimicPersistent();
    // After each attempt the list shrinks to the collections that failed, so those already created
    // are not created again. If 2 of 10 fail, the next attempt handles just these 2. Mere warnings
    // don't count as failures, and an empty list ends the repetition.
    retryWhileDatabaseIsAway([&] { // repeats those that failed
        if (collections.empty()) return true;
        CollectionErrorSet errors;
        code = COperationHandlerTask::createCollection(collections, errors, isPersistent);
        collections = takeFailed(collections, withoutWarnings(errors));
        return code == rc::Ok;
    });
    if (code != rc::Ok && code != rc::NoRows) LogProcess::Warn("Failed to create collection during initialization");
    if (process == kBulkCollectorProcess) CNEUpgradeProcessor::getInstance()->addDevice(0, false);
}

void CFWInitTask::initBulkDevicePollingStatus(const ZarvoCmdMSG&) {
    std::list<u32> devIds;
    retryWhileDatabaseIsAway([&] {
        return getDevIdListByProcessId({{ZarvoGetProcId(), ZarvoGetProcHandle()}}, devIds);
    });
    // The time is read once, so that all devices enter the schedule with the same start time.
    const refl::CDateTime now = CollectClock::instance().now();
    for (const u32 devId : devIds) CSnmpDevPollSchedule::getInstance()->pushDevPollTask({devId, now});
}

// If this returns true, the command will be sent again later and the caller must not handle it
// now. The lambda captures by value because it outlives this call; its copy of the pointer keeps
// the list of NEs alive until then.
static bool postpone(const std::shared_ptr<MigratedNEs>& neIds, u32 command) {
    return FirstLoad::getInstance().postpone([=] { sendInternalObject(neIds, 0, command); });
}

// Takes over one NE. What is remembered about the device is dropped before its tasks are created,
// so that they are not based on old data.
static void takeIn(u32 neId) {
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(neId); // this collector was not notified of changes
    collectorLib().forgetInternalDevice(neId);
    CollectionList collections;
    u32 code = getCollectionsOf({neId}, kBulkCollectorProcess, collections);
    if (code != rc::Ok && code != rc::NoRows) return LogProcess::Error(code, "Call getCollectionbyNElst failed");
    // NoRows also ends here: an NE without collections needs no tasks.
    if (collections.empty()) return;
    CDBCollectionMgmtInterface::followStore(collections);
    NextPeriods::readZones({neId});
    CCreateBulkTaskStrategy strategy;
    CollectionErrorSet errors;
    // An error does not end the function, because some collections may have succeeded and the
    // failed ones still have to be put in memory below.
    code = strategy.createInstance(collections, errors, false);
    if (code != rc::Ok) LogProcess::Error(code, "Failed to generate Bulk tasks");
    // Collections that a device rejected stay here too, because their rows belong to this collector.
    const CollectionList failed = takeFailed(collections, withoutWarnings(errors));
    if (!failed.empty())
        retryWhileDatabaseIsAway(
            [&] { return CCollectTaskInfo::getInstance()->insertCollectTaskInfoinMem(failed, errors, true); });
    strategy.handleUpdateXFtpParam({neId});
}

void CFWInitTask::NEMigragtionInInternal(const ZarvoCmdMSG& message) {
    const auto neIds = takeObject<MigratedNEs>(message);
    if (!neIds) return LogProcess::Warn("CFWInitTask::NEMigragtionInInternal, no NEs have been handed over");
    if (!postpone(neIds, cmd::NEsMigratedIn)) forEachDevice(*neIds, takeIn);
}

// Their rows may already belong to the collector that they migrate to.
static void letGoOfMoved(u32 neId) {
    // Compares what is in memory with the rows that still belong to this process. Collections with
    // a row here are taken out of the list, so the deletion for moved devices concerns the others:
    // with A, B and C in memory and a row for B, it gets A and C.
    CollectionList moved = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(neId), own;
    retryWhileDatabaseIsAway([&] {
        own.clear();
        return getCollectionList(ZarvoGetProcId(), g_usProcHandle, own, neId);
    });
    deleteErrCollection(moved, own);
    CollectionErrorSet ignored; // they are logged
    if (!moved.empty()) COperationHandlerTask::deleteMonitoringCollection(moved, ignored, EnDeletion::DeviceMoved);
}

void CFWInitTask::NEMigragtionOutInternal(const ZarvoCmdMSG& message) {
    const auto neIds = takeObject<MigratedNEs>(message);
    if (!neIds) return LogProcess::Warn("CFWInitTask::NEMigragtionOutInternal, no NEs have been handed over");
    if (postpone(neIds, cmd::NEsMigratedOut)) return;
    forEachDevice(*neIds, letGoOfMoved);
    // This comes after the devices, for whole NEs, and so covers the collections that letGoOfMoved
    // left because their rows were still here.
    COperationHandlerTask::deleteCollectionsOf(*neIds);
}
