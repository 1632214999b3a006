/*
 * Deletes the tasks of collections from one device. Former tasks that are still to be replaced
 * come first, then the tasks are built from the store and go to removeTasks() through the adapter.
 * Since "not found" and "database away" can look alike, an OutageWatch is started before each
 * look-up whose answer matters.
 */
#include "bulk_engine/operations/CDeleteBulkTaskStrategy.h"

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "dbgate/outage_watch.h"
#include "pm_common/database.h"

namespace {

// If a device is only removed for an upgrade and comes back, its tasks are kept.
u32 removeTasks(CDeviceAdaptorInterface& adapter, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    const dao::OutageWatch watch;
    // rc::Ok without errors makes the caller treat the collections as deleted, although their
    // tasks stay on the device.
    if (CCommonDBInterface::checkDevExist((*tasks.begin())->ulDevID, "PMS_UPGRADE_EXPORT_NE")) return rc::Ok;
    if (watch.sawOutage()) { // it may be upgraded
        // Without an entry for each collection, the caller would take them for deleted.
        for (const CollectTaskPtr& task : tasks) addErrors(task->lstCollection, rc::NoConnection, errors);
        return rc::NoConnection;
    }
    return adapter.DeleteConfigOnDevice(tasks, errors);
}

} // namespace

u32 CDeleteBulkTaskStrategy::deleteBulkTaskFromDevice(const CollectionList& collections, CollectionErrorSet& errors) {
    const dao::OutageWatch watch;
    if (!replaceFormerTasks(collections.front()->oPMRes.uNeID, true)) {
        // Nothing was deleted, so all collections get an error. The watch decides whether the
        // database or the device is named as the cause.
        addErrors(collections, watch.sawOutage() ? rc::NoConnection : rc::DeviceOffline, errors);
        return rc::Ok;
    }
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks, true);
    callAdapters(tasks,
                 {removeTasks,
                  "CDeleteBulkTaskStrategy::deleteBulkTaskFromDevice : Failed to get the Device , Adapter for Device "
                  "Type ID - %u, Adapter Type - %d Adapter Type - %d",
                  "CDeleteBulkTaskStrategy::deleteBulkTaskFromDevice : Failed to set the task on the Device , "
                  "ApplyConfigOnDevice(), Adapter for Device Type ID - %u, Adapter Type - %d Adapter Type - %d, "
                  "ErrorCode - %u"},
                 errors);
    return rc::Ok;
}
