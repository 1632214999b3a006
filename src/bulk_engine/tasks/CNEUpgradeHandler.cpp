/*
 * Brings the tasks on devices into line with a changed device version. Both entry points gather
 * tasks from memory and from the remote PM system, and group them by adapter. Each adapter tells
 * which version its tasks were made for; modifyDeviceTask compares this with the device's present
 * version and adds or removes indicators where they differ. Tasks that already fit are noted, and
 * their new version is written only after the whole group has been tried. IDs of devices with a
 * failed task are returned to the caller.
 */
#include "bulk_engine/tasks/CNEUpgradeHandler.h"

#include "adapter_registry/CAdapterDBInterface.h"
#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/task_preparation.h"
#include "collect_core/collections/loading.h"
#include "collect_core/library.h"
#include "loggers/pms_logger.h"

namespace {

// Collections of the remote PM system are not in the store, but their tasks are on the devices.
void addQDVSTasks(u32 devId, CollectTaskSet& tasks) { // 0: for all devices
    CollectionList collections;
    // NoRows is a normal result: there are no remote collections, and the set stays as it was.
    if (const u32 code = getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, collections, devId);
        code != rc::Ok && code != rc::NoRows)
        return LogProcess::Error(code, "Getting QDVS Collections List Failed");
    CollectionList failed;
    if (!collections.empty()) createCollectTasksFromCollections(collections, tasks, failed);
}

// A task that matches the device's new version, and that version.
struct UpToDate {
    _StCollectTaskDetails task;
    std::string version;
};

// Ok means that the task needs no repetition, not that something was changed; other codes make the
// caller count the device as failed. An empty version means that the adapter reported none for
// this task. The pointer is taken by value because it is replaced below.
u32 modifyDeviceTask(const std::string& versionOnDevice, CollectTaskPtr task, std::vector<UpToDate>& upToDate) {
    if (versionOnDevice.empty() || task->lstCollection.empty()) {
        LogProcess::Warn("Collect task is empty");
        return rc::Ok;
    }
    const u32 devId = task->ulDevID;
    TaskDevice device;
    if (const u32 code = findTaskDevice(*task, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, " Failed to get the Device Info, for Device ID - %u", devId);
        return code;
    }
    const std::string version = device.version.strDevDetailVersion;
    // This is compared before the connection is checked, so an offline device whose version is
    // unchanged doesn't count as failed.
    if (version == versionOnDevice) {
        CPMSLogger::writeLog({EnLogLevel::Info}, "Same version , nothing to do for Device ID - %d", devId);
        return rc::Ok;
    }
    if (!CDeviceInfoMgr::getInstance()->getDevConnStatus(devId, true)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Dev:%u is not online.", devId);
        return rc::DeviceOffline;
    }
    // The device's tasks may still have the indicators of an earlier version. All of them are updated, because adapters
    // write tasks that share a row together.
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    // A device may have only tasks of the remote PM system, and then the store has no collections
    // to update. That is no error here.
    if (const u32 code = store.addNewPerfIndiForExistingCollectTaskMemory(devId);
        code != rc::Ok && code != rc::NoCollectionsOfDevice)
        return code;
    // The update above may have changed the stored task, so it is fetched again before its
    // collection and indicators are read.
    store.getCollectTaskByKey(taskKeyOf(*task->lstCollection.front()), task);
    const _stPMCollectionInfo& collection = *task->lstCollection.front();
    // Both lookups use the same device description and differ only in the version, which is
    // overwritten here. That is why the present version was copied into its own string before. As
    // with the other calls, 0 means success.
    const auto load = [&](const std::string& release, IndicatorList& indicators) {
        device.version.strDevDetailVersion = release;
        bool isPartial = false;
        return getIndiInfoLst(device.version, collection.templateId(), task->ulIndiGroupID, indicators, isPartial,
                              collection.oPMRes.strMibIndex, collection.oPMRes.nMainType, collection.oPMRes.nSubType);
    };
    // If the database doesn't know the new version yet, the task is compared again after the next start.
    IndicatorList current, onDevice;
    // The first list only shows whether the new version is known; the comparison below uses the
    // task's own indicators. Returning Ok without noting the task leaves its recorded version
    // unchanged.
    if (load(version, current) || load(versionOnDevice, onDevice)) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::IndicatorNotSupported},
                             "Failed to get the indicator list for TmplID %d ,Indicator grp ID : %d, device version %s",
                             collection.templateId(), task->ulIndiGroupID, version.c_str());
        return rc::Ok;
    }
    // If the device's version has indicators 1, 2, 3 and the task wants 2, 3, 4, then 4 is added
    // and 1 is removed.
    const StIndicatorChange change = CNEUpgradeHandler::compareIndicatorList(onDevice, task->vecIndicator);
    if (change.vecAddedIndicator.empty() && change.vecRemovedIndicator.empty()) {
        // Only the recorded version is out of date. It isn't written yet, because another task of
        // this device may still fail.
        upToDate.push_back(
            {{devId, task->ulIndiGroupID, static_cast<int>(task->ulGranularity), task->enCollType}, version});
        CPMSLogger::writeLog({EnLogLevel::Info}, "No need to modify on device for NeID : %u ,Indicator grp ID : %u",
                             devId, task->ulIndiGroupID);
        return rc::Ok;
    }
    CollectionErrorSet errors; // they are logged
    if (!CModifyBulkTaskStrategy().addDeleteIndicators(change, task->vecIndicator, task, errors)) return rc::Failed;
    // The device has already been modified at this point, so a failed notification is logged and
    // doesn't cause a repetition.
    if (const u32 code = CDBCollectionMgmtInterface::addNeUpdateToDbToNotifyQorvane(devId))
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "addNeUpdateToDbToNotifyQorvane Failed for NeID = %d", devId);
    return rc::Ok;
}

std::set<u32> handleInitModifyCollections(const CollectTaskSet& all) {
    std::set<u32> failed;
    if (all.empty()) LogProcess::Warn("No collections to be sync");
    // Grouping lets each adapter be asked once for the versions of all its tasks. If a group can't
    // be handled, the loop goes on with the next.
    for (const auto& [id, tasks] : makeAdapterTaskMap(all, ADAPTER_INTER_FACE_TYPE::Config)) {
        CDeviceAdaptorInterface* const adapter = findAdapter(id);
        if (!adapter) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Failed to get the Device Adapter for Device Type ID - %u, Adapter Type - %d Adapter "
                                 "Type - %d",
                                 id.DevTypeId, static_cast<int>(id.enAdapterType), static_cast<int>(id.enAdapterType));
            continue;
        }
        std::map<_StCollectTaskDetails, std::string> versions;
        if (const u32 code = adapter->getDevTaskVersion(tasks, versions)) {
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 " Failed to get the Device Version for Collection tasks of DeviceTypeID - %u",
                                 id.DevTypeId);
            continue;
        }
        // If device 7 has one task that fits and another that fails, the first is listed here, but
        // its version is not written because 7 is in the failed set.
        std::vector<UpToDate> upToDate;
        for (const CollectTaskPtr& task : tasks) {
            const auto version = versions.find(
                {task->ulDevID, task->ulIndiGroupID, static_cast<int>(task->ulGranularity), task->enCollType});
            // A task that the adapter left out of its answer gets an empty version, which
            // modifyDeviceTask treats as nothing to do.
            if (modifyDeviceTask(version != versions.end() ? version->second : std::string(), task, upToDate) != rc::Ok)
                failed.insert(task->ulDevID);
        }
        // Several tasks may share one on the device. If one of them has to be repeated, the old version is kept.
        for (const UpToDate& done : upToDate)
            if (!failed.contains(done.task.ulNeID)) CAdapterDBInterface::updateDevVersion(done.task, done.version);
    }
    return failed;
}

} // namespace

namespace CNEUpgradeHandler {

std::set<u32> handleModifyAllCollections() {
    CollectTaskSet tasks;
    for (const u32 devId : CCollectTaskInfo::getInstance()->getAllDeviceIds())
        CCollectTaskInfo::getInstance()->getCollectTasksByDevId(devId, tasks);
    addQDVSTasks(0, tasks);
    return handleInitModifyCollections(tasks);
}

// Does the same for one device, and reduces the set of failed devices to a code: Ok if it is
// empty.
u32 handleModifyCollectionsForNE(u32 devId) {
    collectorLib().forgetInternalDevice(devId);
    // The version may have changed again.
    CCollectTaskInfo::getInstance()->addNewPerfIndiForExistingCollectTaskMemory(devId);
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTasksByDevId(devId, tasks);
    addQDVSTasks(devId, tasks);
    return handleInitModifyCollections(tasks).empty() ? rc::Ok : rc::Failed;
}

// Compares by indicator ID alone. Each wanted indicator uses up one match, so an ID that is wanted
// twice but present once is added once. With nothing on the device everything wanted is added, and
// with nothing wanted everything is removed.
StIndicatorChange compareIndicatorList(const IndicatorList& onDevice, const IndicatorList& wanted) {
    StIndicatorChange change;
    IndicatorList left = onDevice;
    for (const IndicatorPtr& indicator : wanted) {
        const auto same = std::ranges::find(left, indicator->ulIndicatorID,
                                            [](const IndicatorPtr& known) { return known->ulIndicatorID; });
        if (same != left.end())
            left.erase(same);
        else
            change.vecAddedIndicator.push_back(indicator);
    }
    // What no wanted indicator has matched is surplus. The list is a local copy, so moving it
    // leaves the caller's list intact.
    change.vecRemovedIndicator = std::move(left);
    return change;
}

} // namespace CNEUpgradeHandler
