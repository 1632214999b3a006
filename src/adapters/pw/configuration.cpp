/*
 * Creates and deletes measurements for collection tasks: CPWDeviceNormalTaskAdapter handles the
 * device's own task, and then the MEG of each resource is switched by SNMP. CPWOAMTaskMgr keeps
 * the record of collection tasks, and this record also tells whether a MEG is still needed by
 * others. So a task has to leave the record before its MEGs are switched off.
 */
#include "adapter_registry/adapter_services.h"
#include "adapters/pw/adapter.h"
#include "adapters/pw/oam_tasks.h"
#include "adapters/pw/task_requests.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"

namespace pw {

namespace {

constexpr u32 kSomeFailed = 2;
constexpr int kY1731 = 1731; // resources that only need the device's task
constexpr const char* kMegSwitch = "1.3.6.1.4.1.32473.5.25.235.1.1.1.1.11";

void log(const char* operation, const CollectTaskSet& tasks, const CollectionErrorSet& errors, u32 code) {
    CPMSLogger::writeLog({EnLogLevel::Debug},
                         "DEVICE_ADAPTOR Name:CPWDataCollectionAdapter::%s, lstColTask.size():%zu, "
                         "lstErrTasks.size():%zu, ErrorCode:%u",
                         operation, tasks.size(), errors.size(), code);
}

// Judges a request by the tasks that remain after it. An empty set is rc::Failed even without
// errors, and tasks that remain beside errors give 2, a partial success.
u32 resultOf(const CollectTaskSet& left, const CollectionErrorSet& errors) {
    return left.empty() ? u32{rc::Failed} : errors.empty() ? u32{rc::Ok} : kSomeFailed;
}

// The record in memory is asked first, and the database only if that has no task for the resource.
// A failed query counts as a use, so in doubt the MEG stays on.
bool isOnForOthers(const _stPMCollectionResource& resource) {
    CollectTaskPtr task;
    CollectionPtr collection;
    return CPWOAMTaskMgr::getCollectTaskByResource(resource.uNeID, resource.strResID, 0, task, collection) == rc::Ok ||
           CPWDBInterface::isMeasuredRemotely(resource.uNeID, resource.strResID);
}

} // namespace

u32 CPWDataCollectionAdapter::ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    // The later steps and the result use this copy as the handler leaves it. The caller's set
    // isn't changed.
    CollectTaskSet left = tasks;
    const u32 code = CPWDeviceNormalTaskAdapter(m_tasks).handleAddMOsRequest(left, errors);
    log("ApplyConfigOnDevice", left, errors, code);
    for (const CollectTaskPtr& task : left)
        if (setTaskStatusOnDevice(*task, true) == rc::Ok) CPWOAMTaskMgr::addCollectionTask(*task);
    return resultOf(left, errors);
}

u32 CPWDataCollectionAdapter::DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    CollectTaskSet left = tasks;
    const u32 code = CPWDeviceNormalTaskAdapter(m_tasks).handleDeleteMOsRequest(left, errors);
    log("DeleteConfigOnDevice", left, errors, code);
    for (const CollectTaskPtr& task : left) {
        // This must come first. Otherwise isOnForOthers could find this very task in the record,
        // and its MEGs would stay on.
        CPWOAMTaskMgr::forgetCollectionTask(*task);
        setTaskStatusOnDevice(*task, false);
    }
    return resultOf(left, errors);
}

u32 CPWDataCollectionAdapter::updateCollectionStatus(bool active, const CollectTaskSet& tasks, CollectionErrorSet&) {
    for (const CollectTaskPtr& task : tasks) {
        // As in DeleteConfigOnDevice, the record changes before the MEGs are switched off.
        active ? CPWOAMTaskMgr::addCollectionTask(*task) : CPWOAMTaskMgr::deleteCollectionTask(*task);
        setTaskStatusOnDevice(*task, active);
    }
    return rc::Ok;
}

u32 CPWDataCollectionAdapter::DeleteForExport(const CollectTaskSet& tasks, CollectionErrorSet&) {
    CPMSLogger::writeLog({EnLogLevel::Debug}, "DEVICE_ADAPTOR Name: Export to Qorvane, lstColTask.size():%zu ",
                         tasks.size());
    // Only the record changes here. The MEGs and the task on the device stay as they are.
    for (const CollectTaskPtr& task : tasks) CPWOAMTaskMgr::deleteCollectionTask(*task);
    return rc::Ok;
}

// Everything else that a device has lost is noticed when its files are requested.
CollectTaskSet CPWDataCollectionAdapter::findLostTasks(const CollectTaskSet& tasks) {
    CollectTaskSet lost = tasks;
    std::erase_if(lost, [](const CollectTaskPtr& task) { return CPWOAMTaskMgr::GetCollectionTask(*task); });
    return lost;
}

// If a MEG can't be switched, this is only logged, because the device's task measures it anyway.
u32 CPWDataCollectionAdapter::setTaskStatusOnDevice(const stCollectionTask& task, bool active) {
    DevicePtr device;
    for (const CollectionPtr& collection : task.lstCollection) {
        const _stPMCollectionResource& resource = collection->oPMRes;
        // The check for other users runs only when switching off, so switching on needs no
        // database query for it.
        if (resource.nMainType == kY1731 || (!active && isOnForOthers(resource))) continue;
        // The device is looked up for the first resource that needs it and then reused. A task
        // with nothing to switch returns rc::Ok even if its device can't be found.
        if (!device)
            if (const u32 code = CDeviceAdapterProvidedUtil::findDevice(task.ulDevID, device, true)) return code;
        // The others would time out too.
        if (enableCollectionOnDevice(resource, device, active) == rc::DeviceTimeout) break;
    }
    return rc::Ok;
}

u32 CPWDataCollectionAdapter::enableCollectionOnDevice(const _stPMCollectionResource& resource, const DevicePtr& device,
                                                       bool active) {
    const std::string meg =
        m_megNames.getMegId(device->ulDevId, resource.nMainType, resource.nSubType, resource.strResID);
    const std::string oid = getCompleteOID(kMegSwitch, meg);
    if (oid.empty()) return failure(rc::Failed, "Get Meg ID from Proxy failed");
    int status = 0;
    // The constructor reports through status whether there is a session, so status is checked
    // before the session is used.
    PPSnmp session(status);
    const u32 code = status != 0 ? u32{rc::NoSnmpSession} : CPWDevTaskMgmt(session, device).switchMeg(oid, active);
    return code == rc::Ok ? code : failure(code, "Set operation failed in enableCollectionOnDevice");
}

// Builds the OID of one row: the column, a dot and the encoded MEG name. In "a/MEGID=ab/INDEX=7"
// the marker is at 1, the name starts at 8 and ends at 10, so "ab" is encoded. The result is empty
// if there is no name.
std::string getCompleteOID(const std::string& column, const std::string& megText) {
    constexpr std::string_view begin = "/MEGID=", end = "/INDEX=";
    const auto marker = megText.find(begin);
    if (marker == std::string::npos) {
        LogProcess::Warn("No MEG info in strMegID");
        return {};
    }
    const auto first = marker + begin.size();
    // Without "/INDEX=" the search gives npos, and substr then takes everything up to the end of
    // the text.
    const std::string name = megText.substr(first, megText.find(end, first) - first);
    if (name.empty()) {
        LogProcess::Warn("strMEG in NULL");
        return {};
    }
    return column + '.' + CPMSCommonFunctions::EncodeAscii(name);
}

} // namespace pw
