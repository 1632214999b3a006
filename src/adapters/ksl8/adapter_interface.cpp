/*
 * Turns the engine's calls about collection tasks into requests to K8 devices. To apply, delete,
 * suspend or resume a set, the first task selects an adapter that then handles the whole set, so
 * the tasks of one call have to suit the same adapter. The periodic call reports no data to its
 * listener; it cleans up old upload directories and brings upload servers and names up to date. It
 * shares m_named with ApplyConfigOnDevice under m_namesLock: compareNames adds the tasks whose
 * names are settled, and applying a task with names still lacking takes it out again.
 */
#include "adapters/ksl8/adapter_interface.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapter_registry/adapter_services.h"
#include "adapters/ksl8/packet_transport.h"
#include "adapters/ksl8/real_time.h"
#include "adapters/ksl8/settings.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "loggers/pms_logger.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"

namespace ksl8 {

std::unique_ptr<CKSL8RouterDeviceNormalTaskAdapter>
CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(CKSL8DevInfoMgmt& tasks, const stCollectionTask& task) {
    // Real-time tasks are recognized first, so they get this adapter whatever the device type is,
    // and without looking up the device.
    if (task.nOperType == stCollectionTask::RealTime) return std::make_unique<CKSL8RTPTaskAdapter>(tasks);
    DevicePtr device;
    CDeviceInfoMgr::getInstance()->getDeviceInfo(task.ulDevID, device);
    // A device without a record is treated like a router: the lookup's result is not checked, and
    // `device` simply stays null.
    if (device && CCommonDBInterface::isQLT5400DevType(device->usDevTypeID))
        return std::make_unique<CKSL8PTNDeviceTaskAdapter>(tasks);
    return std::make_unique<CKSL8RouterDeviceNormalTaskAdapter>(tasks);
}

CKSL8AdapterInterface::CKSL8AdapterInterface(CKSL8DevInfoMgmt& tasks)
    : m_tasks(tasks),
      m_historyFiles(tasks, setting("GET_HISTORY_FILE_THREAD_MAXCOUNT")),
      m_northboundFiles(setting("GET_HISTORY_FILE_THREAD_MAXCOUNT")) {}

u32 CKSL8AdapterInterface::getPerfData(const CollectTaskSet& tasks, CDataReportListener&) {
    m_oldUploads.delOldKSL8Directory(tasks);
    CollectTaskSet outdated;
    // Only tasks whose device has an outdated upload server go on, so in most periods no device
    // needs a request for this.
    for (const CollectTaskPtr& task : tasks)
        if (m_tasks.hasOldUploadServer(task->ulDevID, task->oXFtpConfig)) outdated.insert(task);
    const auto update = [&](const CollectTaskSet& ofDevice, CollectionErrorSet&) {
        // The upload server is kept per device and not per task, so the first task can stand for
        // all the tasks of its device.
        const stCollectionTask& task = **ofDevice.begin();
        const u32 code = CKSL8RouterDeviceNormalTaskAdapter(m_tasks).setFtpParameters(task, task.oXFtpConfig);
        if (code != rc::Ok) failure(code, "The device has an old upload server: " + std::to_string(task.ulDevID));
        return code;
    };
    // What is gathered here is dropped and the call still returns rc::Ok. A device that failed
    // keeps its outdated record, so a later period finds it again.
    CollectionErrorSet unfinished;
    forEachDevice(outdated, update, unfinished);
    if (setting("IS_MIMIC_PERSISTENT") != 1) compareNames(tasks);
    return rc::Ok;
}

static _StCollectTaskDetails detailsOf(const CollectTaskPtr& task) {
    return {task->ulDevID, task->ulIndiGroupID, static_cast<int>(task->ulGranularity), task->enCollType};
}

void CKSL8AdapterInterface::compareNames(const CollectTaskSet& tasks) {
    CollectTaskSet unnamed = tasks;
    {
        // The lock covers just this filtering. It must not be held during the requests below,
        // because `compare` takes the same lock, which is not recursive.
        const std::lock_guard lock(m_namesLock);
        std::erase_if(unnamed, [&](const CollectTaskPtr& task) { return m_named.contains(detailsOf(task)); });
    }
    const auto compare = [&](const CollectTaskSet& ofDevice, CollectionErrorSet&) {
        // Tasks are added to m_named only after success. If this fails, none of the device's tasks
        // is added, and the next period compares them all again.
        if (!CKSL8RouterDeviceNormalTaskAdapter(m_tasks).handleFillHostObjMap(ofDevice)) return u32{rc::Failed};
        const std::lock_guard lock(m_namesLock);
        for (const CollectTaskPtr& task : ofDevice) m_named.insert(detailsOf(task));
        return u32{rc::Ok};
    };
    CollectionErrorSet unfinished;
    forEachDevice(unnamed, compare, unfinished);
}

// Adds the resources of the tasks to the device and reports the refused ones in `errors`. One
// refused resource is enough for rc::Failed, although the others may have been set.
u32 CKSL8AdapterInterface::ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    // The first task is dereferenced below to choose the adapter, so an empty set has to be turned
    // away here.
    if (tasks.empty()) return failure(rc::Failed, "Input parameter setColTask is Empty");
    // Kept apart from `errors`, which may already contain entries of the caller. Those must not
    // make this call look failed.
    CollectionErrorSet refused;
    const auto adapter = CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(m_tasks, **tasks.begin());
    adapter->handleAddMOsRequest(tasks, refused);
    CPMSLogger::writeLog({EnLogLevel::Info}, "ApplyConfigOnDevice, setColTask.size():%zu, setErrTasks.size():%zu",
                         tasks.size(), refused.size());
    if (!adapter->hasAllNames()) { // the next period tries again
        const std::lock_guard lock(m_namesLock);
        for (const CollectTaskPtr& task : tasks) m_named.erase(detailsOf(task));
    }
    // This has to be read before the merge, which moves entries out of `refused`. Afterwards the
    // set could be empty even though resources were refused.
    const bool isDone = refused.empty();
    errors.merge(refused);
    return isDone ? rc::Ok : rc::Failed;
}

CollectTaskSet CKSL8AdapterInterface::findLostTasks(const CollectTaskSet& tasks) {
    return CKSL8RouterDeviceNormalTaskAdapter(m_tasks).findLostTasks(tasks);
}

u32 CKSL8AdapterInterface::DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    CollectTaskSet online;
    CDeviceAdapterProvidedUtil::checkDeviceStatusOfCollection(tasks, errors, online);
    // If no device is left to ask, this is a success. The caller has to look into `errors` for
    // what the status check reported.
    if (online.empty()) return rc::Ok;
    const stCollectionTask& first = **online.begin();
    u32 code = rc::Ok;
    // Deleting real-time tasks yields no code, so `code` stays rc::Ok and failures show up in
    // `errors` alone. For other tasks the adapter's own result is returned.
    if (first.nOperType == stCollectionTask::RealTime)
        CKSL8RTPTaskAdapter(m_tasks).handleDeleteTask(online, errors);
    else
        code = CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(m_tasks, first)
                   ->handleDelMOsRequest(online, false, errors);
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "DeleteConfigOnDevice, setColTask.size():%zu, setErrTasks.size():%zu, "
                         "ErrorCode:%u",
                         tasks.size(), errors.size(), code);
    return code;
}

// Passes one change of a task to the device. The PTN adapter is used for every device here,
// without asking the factory.
u32 CKSL8AdapterInterface::ModifyConfigOnDevice(const CollectTaskPtr& task, EnTaskChange change,
                                                const TaskChangeArgument& argument) {
    if (!task) return failure(rc::MissingRecord, "StCollectTask pointer is NULL");
    CKSL8PTNDeviceTaskAdapter adapter(m_tasks);
    // This remains the answer if no request is made: for a changed plan, or if `argument` holds
    // another type than the change needs, such as a number for EnTaskChange::Ftp.
    u32 code = rc::Failed;
    switch (change) {
    case EnTaskChange::Ftp:
        if (const auto* settings = std::get_if<const _StxFtpConfigInfo*>(&argument))
            code = adapter.setFtpParameters(*task, **settings);
        break;
    case EnTaskChange::AddIndicators: code = adapter.handleChangeOIDRequest(*task, EnThresholdChange::Add); break;
    case EnTaskChange::RemoveIndicators: code = adapter.handleChangeOIDRequest(*task, EnThresholdChange::Delete); break;
    case EnTaskChange::Thresholds: code = adapter.handleChangeTCARequest(*task); break;
    case EnTaskChange::CustomPeriod:
        if (const u32* period = std::get_if<u32>(&argument))
            code = adapter.handleModifyCustPeriodOnDefTask(*task, *period);
        break;
    case EnTaskChange::Plan: break;
    }
    CPMSLogger::writeLog({EnLogLevel::Info}, "ModifyConfigOnDevice, OperType:%u, DevID:%u, IndiGrpID:%u, ErrorCode:%u",
                         static_cast<u32>(change), task->ulDevID, task->ulIndiGroupID, code);
    return code;
}

// Suspending deletes the resources from the device and resuming adds them again. The flag `true`
// tells the deletion that it is a suspension, whereas DeleteConfigOnDevice passes `false`.
u32 CKSL8AdapterInterface::updateCollectionStatus(bool active, const CollectTaskSet& tasks,
                                                  CollectionErrorSet& errors) {
    if (tasks.empty()) return failure(rc::Failed, "Input parameter setColTask is Empty");
    const auto adapter = CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(m_tasks, **tasks.begin());
    return active ? adapter->handleAddMOsRequest(tasks, errors)
                  : u32{adapter->handleDelMOsRequest(tasks, true, errors)};
}

} // namespace ksl8
