#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/device_access.h"
#include "adapters/ksl8/mib_tables.h"
#include "adapters/ksl8/settings.h"
#include "adapters/ksl8/task_adapter.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "collect_core/collections/abnormal_collections.h"
#include "pm_common/failure.h"
#include "pm_common/snmp_requests.h"
#include "snmp/session.h"

#include <algorithm>

namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

namespace {

// TWAMP sessions only have thresholds, or are not measured by devices at all.
bool hasNoTask(const stCollectionTask& task, const stK8DevInfoKey& key) {
    return key.ulCollectionType == kTwamp &&
           (task.enCollType != EnCollectionType::Data || setting("PMS_TWAMP_SET_SOURCE_OR_DEST") == 2);
}

// Reports them to the caller and the operator. `whyNoDevice`: why the device could not be used at all.
void ConvertErrorCollecionToIndex(const FailedCollections& failed, CollectionErrorSet& errors, u32 whyNoDevice) {
    FillErrorCollecionToIndex(failed, errors);
    AbnormalCollections abnormal;
    for (const auto& [collection, result] : failed)
        if (whyNoDevice)
            abnormal.add(*collection, EnAbnormal::DeviceFailed, whyNoDevice);
        else
            abnormal.add(*collection, EnAbnormal::TaskNotSetUp, result ? rc::DeviceRefusedResource : rc::DeviceRefused);
}

} // namespace

void FillErrorCollecionToIndex(const FailedCollections& failed, CollectionErrorSet& errors) {
    for (const auto& [collection, result] : failed) {
        const u32 code = result.value_or(kRefused) == kRefused ? rc::DeviceRefused : rc::DeviceRefusedResource;
        LogProcess::Error(code, "Failed to set on device :: RES_ID: " + collection->oPMRes.strResID);
        errors.insert({collection->oCollectionIndex, code});
    }
}

// The progress of a request for one collect task.
struct CKSL8RouterDeviceNormalTaskAdapter::StSetup {
    const stCollectionTask& task;
    stK8DevInfoKey key{};
    std::string taskIndex{};
    bool isNew = false;           // whether the task on the device was created by this request
    bool wasLost = false;         // the device had lost the task, and it was created again
    CollectionList written{};     // resources that were added to the task
    CollectionList collections{}; // collections whose resource is measured now
};

u32 CKSL8RouterDeviceNormalTaskAdapter::handleAddMOsRequest(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    if (tasks.empty())
        return failure(rc::Failed, "CKSL8RouterDeviceNormalTaskAdapter::handleAddMOsRequest,             CollectTask "
                                   "list received for creating task on device is empty");
    if (setting("IS_MIMIC_PERSISTENT") != 1) m_hasAllNames = handleFillHostObjMap(tasks);

    FailedCollections failed;
    const u32 devId = (*tasks.begin())->ulDevID;
    const u32 code = withDevice(devId, [&](const K8Device& device) {
        if (const u32 code = handlePreCreateBulkTask(device))
            return failure(code, "Failed to enable bulk functionality on device");
        for (const CollectTaskPtr& task : tasks) add(device, *task, failed);
        return u32{rc::Ok};
    });
    if (code != rc::Ok)
        for (const CollectTaskPtr& task : tasks) addFailed(failed, task->lstCollection);
    ConvertErrorCollecionToIndex(failed, errors, code);
    return rc::Ok;
}

u32 CKSL8RouterDeviceNormalTaskAdapter::handlePreCreateBulkTask(const K8Device& device) {
    using bulk_statistics::zxBulkStatEnable;
    CKSL8TaskMibTable table(device.session, device.record);
    int enabled = 2;
    if (const int code = table.read(zxBulkStatEnable, enabled))
        return failure(static_cast<u32>(code), "Get zxBulkStatEnable from Dev failed");
    if (enabled == 1) return rc::Ok;
    const std::string_view scalar = zxBulkStatEnable;
    const u32 code = table.updateStatus(scalar.substr(0, scalar.rfind('.')), 0, 1);
    return code == rc::Ok ? code : failure(code, "Set zxBulkStatEnable to Dev failed");
}

// Changes the device first, then the tables, then the memory.
void CKSL8RouterDeviceNormalTaskAdapter::add(const K8Device& device, const stCollectionTask& task,
                                             FailedCollections& failed) {
    StSetup setup{task};
    if (task.lstCollection.empty()) return;
    if (m_tasks.keyOf(task, setup.key) != rc::Ok) return addFailed(failed, task.lstCollection);
    if (hasNoTask(task, setup.key)) return;

    setup.taskIndex = m_tasks.getTaskIndex(setup.key);
    if (setup.taskIndex.empty()) {
        if (!m_isSilent) createTask(device, setup); // otherwise it would time out too
        if (setup.taskIndex.empty()) return addFailed(failed, task.lstCollection);
        setup.isNew = true;
    }
    writeResources(device, setup, failed);
    if (setup.collections.empty()) return RemoveErrorTaskInfo(device, setup);
    const bool needsThresholds =
        setup.wasLost || !m_tasks.users().groups(task.ulDevID, setup.taskIndex).contains(task.ulIndiGroupID);
    const u32 code = needsThresholds ? setThresholdForTCAInstance(device, setup.taskIndex, task, EnThresholdChange::Add)
                                     : u32{rc::Ok};
    if (code != rc::Ok || handleUpdtTaskInfo(setup) != rc::Ok) {
        RemoveErrorTaskInfo(device, setup);
        if (setup.wasLost && code == rc::DeviceTimeout) // the next period tries again
            m_tasks.users().forget(task.ulDevID, setup.taskIndex);
        return addFailed(failed, setup.collections);
    }
    CKSL8DevInfoMgmt::Tasks others; // they may measure the same resources since the device had another type
    m_tasks.tasksOf(task, others);
    others.erase(setup.key);
    CollectionErrorSet ignored; // already logged
    for (const auto& [key, name] : others)
        if (m_tasks.users().groups(task.ulDevID, name).contains(task.ulIndiGroupID)) {
            stCollectionTask moved = task;
            moved.lstCollection = setup.collections; // what the device has refused is still measured there
            if (const u32 code = remove(device, moved, key, name, true, ignored))
                failure(code, "The device may measure resources twice: " + name);
            m_tasks.forgetUploadServer(task.ulDevID); // it may be another device, which has none
        }
    setUpload(device, task);
}

bool CKSL8RouterDeviceNormalTaskAdapter::createTask(const K8Device& device, StSetup& setup) {
    const _stPMCollectionInfo& first = *setup.task.lstCollection.front();
    if (getObjectTypeID(*device.record, setup.task.ulIndiGroupID) == 0) return false;
    int result = kRefused;
    const u32 templateId = setup.task.enCollType == EnCollectionType::Data ? first.uTmplID : first.uTCATmplID;
    const std::string name = m_tasks.CreateTaskOnDevice(device, setup.key, templateId, result);
    m_isSilent = result == snmp::Timeout;
    if (name.empty())
        failure(rc::Failed,
                "CKSL8RouterDeviceNormalTaskAdapter::handleAddMOsRequest, Failed to create task info on device: " +
                    std::to_string(setup.key.ulDevID));
    else
        setup.taskIndex = name;
    return !name.empty();
}

CollectionList CKSL8RouterDeviceNormalTaskAdapter::changeResources(const K8Device& device, const StSetup& setup,
                                                                   const CollectionList& collections, int rowStatus,
                                                                   FailedCollections& failed) {
    return measuresAll(setup.task.ulIndiGroupID)
               ? setAllResourceOnDevice(device, setup.taskIndex, collections, rowStatus, failed)
               : SetResourceInfoOnDevice(device, setup.taskIndex, collections, rowStatus, failed);
}

void CKSL8RouterDeviceNormalTaskAdapter::writeResources(const K8Device& device, StSetup& setup,
                                                        FailedCollections& failed) {
    const ResourceUsers& users = m_tasks.users();
    const u32 devId = setup.key.ulDevID;
    const CollectionList& all = setup.task.lstCollection;
    const bool isAll = measuresAll(setup.task.ulIndiGroupID);
    FailedCollections refused;
    const auto isLost = [&] {
        bool exists = true;
        const int result = CKSL8TaskMibTable(device.session, device.record).doesTaskExist(setup.taskIndex, exists);
        m_isSilent = result == snmp::Timeout;
        return result == 0 && !exists;
    };
    // This comes first, because some devices accept resources for a lost task as if it existed.
    if (!setup.isNew && !m_isSilent && isLost()) {
        m_tasks.forgetUploadServer(devId);
        if (createTask(device, setup)) {
            LogProcess::Info("RECREATE TASK ON DEVICE."); // including everything that belongs to it
            setup.wasLost = true;
            restoreResources(device, setup);
            restoreThresholds(device, setup);
        } else if (m_isSilent) { // the device may have created it, so the next period restores its resources
            m_tasks.users().forget(devId, setup.taskIndex);
        }
    }
    CollectionList missing;
    std::ranges::copy_if(all, std::back_inserter(missing), [&](const CollectionPtr& collection) {
        return !users.missing(devId, setup.taskIndex, {resourceOf(*collection)}).empty();
    });
    const std::set<u32> groups = users.groups(devId, setup.taskIndex);
    if (isAll && std::ranges::any_of(groups, [&](u32 group) { return measuresAll(group); })) missing.clear();
    if (m_isSilent)
        addFailed(refused, missing, snmp::Timeout);
    else
        setup.written = changeResources(device, setup, missing, kCreateAndGo, refused);
    std::ranges::copy_if(all, std::back_inserter(setup.collections),
                         [&](const CollectionPtr& collection) { return !refused.contains(collection); });
    failed.merge(refused);
}

CollectTaskSet CKSL8RouterDeviceNormalTaskAdapter::findLostTasks(const CollectTaskSet& tasks) {
    CollectTaskSet lost;
    if (tasks.empty()) return lost;
    const u32 code = withDevice((*tasks.begin())->ulDevID, [&](const K8Device& device) {
        std::map<std::string, bool> onDevice;
        for (const CollectTaskPtr& task : tasks) {
            stK8DevInfoKey key;
            CKSL8DevInfoMgmt::Tasks possible;
            if (m_tasks.keyOf(*task, key) != rc::Ok || hasNoTask(*task, key)) continue;
            if (const u32 code = m_tasks.tasksOf(*task, possible)) return code;
            for (const auto& [other, name] : possible)
                if (const auto [known, isNew] = onDevice.try_emplace(name, false); isNew)
                    if (const int result =
                            CKSL8TaskMibTable(device.session, device.record).doesTaskExist(name, known->second))
                        return static_cast<u32>(result);
            auto part = std::make_shared<stCollectionTask>(*task);
            part->lstCollection.remove_if([&](const CollectionPtr& collection) {
                return std::ranges::any_of(possible, [&](const auto& one) {
                    return onDevice.at(one.second) &&
                           m_tasks.users().missing(task->ulDevID, one.second, {resourceOf(*collection)}).empty();
                });
            });
            if (!part->lstCollection.empty()) lost.insert(std::move(part));
        }
        return u32{rc::Ok};
    });
    return code == rc::Ok ? lost : CollectTaskSet();
}

void CKSL8RouterDeviceNormalTaskAdapter::restoreResources(const K8Device& device, const StSetup& setup) {
    CollectionList known;
    for (const auto& [mainType, resId] : m_tasks.users().resources(setup.key.ulDevID, setup.taskIndex)) {
        _stPMCollectionInfo collection;
        collection.oPMRes.nMainType = mainType;
        collection.oPMRes.strResID = resId;
        collection.oCollectionIndex.ulIndiGroupID = setup.task.ulIndiGroupID;
        known.push_back(std::make_shared<const _stPMCollectionInfo>(std::move(collection)));
    }
    FailedCollections lost; // interface cards may start later than the device; the next period tries again
    changeResources(device, setup, known, kCreateAndGo, lost);
    std::vector<std::string> resIds;
    for (const auto& [collection, result] : lost) {
        const K8Resource resource = resourceOf(*collection);
        m_tasks.users().doubt(setup.key.ulDevID, setup.taskIndex, resource);
        if (result == snmp::Timeout)
            m_isSilent = true;
        else // the device doesn't have it, and may also refuse its deletion
            m_tasks.users().remove({}, setup.key.ulDevID, setup.taskIndex, {resource});
        resIds.push_back(collection->oPMRes.strResID);
    }
    if (const u32 code = CKSL8DBInterface::deleteFromResourceTable(setup.key.ulDevID, setup.taskIndex, resIds))
        failure(code, "After a restart, lost resources will count as measured");
}

void CKSL8RouterDeviceNormalTaskAdapter::restoreThresholds(const K8Device& device, const StSetup& setup) {
    const std::set<u32> groups = m_tasks.users().groups(setup.key.ulDevID, setup.taskIndex);
    CollectTaskSet known;
    CCollectTaskInfo::getInstance()->getCollectTasksByDevId(setup.key.ulDevID, known);
    for (const CollectTaskPtr& task : known) {
        stK8DevInfoKey key;
        if (task->enCollType == EnCollectionType::Tca && task->ulIndiGroupID != setup.task.ulIndiGroupID &&
            groups.contains(task->ulIndiGroupID) && m_tasks.keyOf(*task, key) == rc::Ok && key == setup.key &&
            setThresholdForTCAInstance(device, setup.taskIndex, *task, EnThresholdChange::Add) == rc::DeviceTimeout)
            return m_tasks.users().forget(setup.key.ulDevID, setup.taskIndex); // the next period tries again
    }
}

Result CKSL8RouterDeviceNormalTaskAdapter::handleUpdtTaskInfo(const StSetup& setup) {
    const stCollectionTask& task = setup.task;
    if (setting("IS_MIMIC_PERSISTENT") != 1) {
        std::vector<StTaskResource> resources; // includes those that are measured by a single row for all resources
        for (const CollectionPtr& collection : setup.collections)
            resources.push_back({collection->oPMRes.strResID, collection->oPMRes.strMibIndex});
        if (const u32 code = m_tasks.database().insertTaskInfo(setup.key, setup.taskIndex, task.enCollType, resources))
            return failure(code, "Failed to insert Task and resource Info into DataBase");
    }
    m_tasks.UpdtTaskInfo(setup.key, setup.taskIndex);
    for (const CollectionPtr& collection : setup.collections)
        m_tasks.users().add(userOf(*collection), task.ulDevID, setup.taskIndex, {resourceOf(*collection)});
    return rc::Ok;
}

void CKSL8RouterDeviceNormalTaskAdapter::RemoveErrorTaskInfo(const K8Device& device, const StSetup& setup) {
    FailedCollections left; // resources that remain on the device are found by the next attempt
    if (setup.isNew) {
        LogProcess::Warn("Need to remove error task in device.");
        if (m_tasks.deleteTaskInfoOnDevice(device, setup.taskIndex) == rc::Ok) return;
    }
    changeResources(device, setup, setup.written, kDestroy, left);
}

// If this fails, the device measures, but its files don't arrive. The next collection on the device tries again.
void CKSL8RouterDeviceNormalTaskAdapter::setUpload(const K8Device& device, const stCollectionTask& task) {
    _StxFtpConfigInfo server = task.oXFtpConfig;
    CxFTPConfigInfo::getXFTPConfg(server, task.ulDevID); // the account may have changed since the task was created
    if (server.strServerIP.empty())
        return LogProcess::Warn("CKSL8RouterDeviceNormalTaskAdapter :: setFtpParameters No ftp parameters found");
    const u32 code = m_tasks.handleXftpParaOnDevice(device, server, EnXftpOperation::Add);
    if (code == rc::Ok) return;
    failure(code, "CKSL8RouterDeviceNormalTaskAdapter :: setFtpParameters handleXftpParaOnDevice failed");
    AbnormalCollections abnormal;
    for (const CollectionPtr& collection : task.lstCollection)
        abnormal.add(*collection, EnAbnormal::DeviceFailed, code);
}

} // namespace ksl8
