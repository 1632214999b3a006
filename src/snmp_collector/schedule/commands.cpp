// Handles the internal commands that add, change and delete the schedule's collections.
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "collect_core/library.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "dbgate/outage_watch.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/clock.h"
#include "pm_common/messages.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

using enum EnCollectTaskOper;

namespace {

const char* failureOf(EnCollectTaskOper operation) {
    switch (operation) {
    case Delete: return "delete collect task failed";
    case Template: return "Update tempalte failed";
    case MibIndex: return "Update Collection MIB Index failed";
    case PlanModified:
    case PlanDeleted:
    case PlanChanged: return "Update Monitor plan failed";
    default: return "Update Collection status failed";
    }
}

// Whether the device now delivers other indicators than when the task was prepared.
bool isOutdated(const StCollectTask& task) {
    const StCollectRes& resource = *task.pCollectRes;
    if (!resource.pPlan) return false; // it can't be polled, and planning it again needs the database
    PlanPtr plan;
    bool partial = false;
    planOfCollection(*task.pStPMCollection->get(), *resource.pDeviceInfo->get(), plan, partial);
    return plan != resource.pPlan;
}

} // namespace

void CSnmpCollectionSchedule::ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG* message) {
    if (ZarvoIsExit() || !CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) return;
    const Turn turn(*this);
    const u32 command = message->header.cmdCode;
    if (command != cmd::ChangeTasks && command != cmd::RemoveTasks) return LogProcess::Warn("Unkown command code");
    const auto operations = takeObject<CollectTaskList>(*message);
    if (!operations || operations->empty())
        return LogProcess::Warn("CSnmpCollectionSchedule::ZarvoTaskCmdResp,invalid modify task list found");

    const EnCollectTaskOper first = operations->front().enOperateType;
    if (command == cmd::ChangeTasks && (first == Create || first == Test)) {
        for (const StCollectTaskOper& operation : *operations) {
            if (ZarvoIsExit()) return;
            createCollectTask(operation);
        }
        configureDevices();
        CPMSLogger::writeLog({EnLogLevel::Info}, "insertCollection success, collection size:%zu", size());
        return;
    }
    if ((command == cmd::RemoveTasks) != (first == Delete) || first > PlanChanged || static_cast<u32>(first) == 7)
        return LogProcess::Warn("Unkown Task Type");
    const u32 result = updateCollectingTask(*operations);
    configureDevices();
    if (result != rc::Ok)
        LogProcess::Warn(failureOf(first));
    else if (first == Delete)
        CPMSLogger::writeLog({EnLogLevel::Info}, "delete collection success, collection size:%zu", size());
}

void CSnmpCollectionSchedule::createCollectTask(const StCollectTaskOper& operation) {
    const ScheduledTask& task = operation.pCollectTask;
    if (!task || !task->pStPMCollection) return;
    const CollectionPtr collection = task->pStPMCollection->get();
    const structCollectionIndex& key = collection->oCollectionIndex;
    if (operation.enOperateType == EnCollectTaskOper::Test) {
        CSnmpDeviceInfo::getInstance().refreshDevConnStatusByID(collection->oPMRes.uNeID);
        return startTest(task);
    }
    // The device was deleted or moved in the meantime. If it is still here, the next pass loads its collections.
    if (const DeviceRef& device = task->pCollectRes->pDeviceInfo; device && device->get()->bDeleted)
        return CSnmpCollectionLoader::leaveOut({{collection->oPMRes.uNeID, {}}});

    const EnCollectionStatus status = statusOf(*collection, key.enColType);
    if (status == EnCollectionStatus::NoTask || status == EnCollectionStatus::Inactive)
        return LogProcess::Info("CSnmpCollectionSchedule::createCollectTask No need to create task");
    const auto nextTime = [&](const StCollectTask& known) { // new collections start with a complete period
        const refl::CDateTime now = withoutSeconds(CollectClock::instance().now());
        return caculateNextCollectTime(
            known, task->isStored ? beginOfPeriod(now, known.uCollectPeriod) : refl::CDateTime(MAX_VARDBDATE), true);
    };
    std::list<CollectionRef> known;
    const u32 result = CMonitoringCollTaskMgr::getInstance().insertCollection({task->pStPMCollection}, known);
    if (result == rc::Ok) {
        // Notifications about the device only reach registered collections. During the start, they are postponed.
        if (CMonitoringCollTaskMgr::getInstance().isInitialized() && isOutdated(*task))
            handleUpdateCollectionTemplate(task);
        setNextTime(task, isPolled(status) ? nextTime(*task) : MAX_VARDBDATE);
        insertResTypeIDForIGID({task->pStPMCollection->get()});
    } else if (result == rc::CollectionsMerged) {
        // The other half already exists. From now on, its task collects both.
        const ScheduledTask merged = find(task->pStPMCollection->get()->oCollectionIndex);
        if (!merged) return;
        handleUpdateCollectionTemplate(merged);
        if (merged->varNextCollectTime == MAX_VARDBDATE && isPolled(status)) setNextTime(merged, nextTime(*merged));
    } else {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "insertCollection failed, collection has existed.ResID: %s, Granularity: %u, IndiGroupID: %u, "
            "ColType: %d",
            key.strResID.c_str(), key.ulGranularity, key.ulIndiGroupID, static_cast<int>(key.enColType));
    }
}

Result CSnmpCollectionSchedule::updateCollectingTask(const CollectTaskList& operations) {
    u32 result = rc::Ok;
    for (const StCollectTaskOper& operation : operations) {
        if (!operation.pCollectTask || !operation.pCollectTask->pStPMCollection) {
            LogProcess::Warn("Invaild task info found in updateCollectingTask");
            result = rc::NotAllScheduled;
            continue;
        }
        const CollectionPtr received = operation.pCollectTask->pStPMCollection->get();
        if (const ScheduledTask task = find(received->oCollectionIndex)) {
            updateCollectionConf(operation.enOperateType, *operation.pCollectTask, task);
            continue;
        }
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Collection not found,ResID : %s",
                             received->oCollectionIndex.strResID.c_str());
        if (operation.enOperateType == Delete) {
            deleteLogicIDByColl({received});
            CMonitoringCollTaskMgr::getInstance().deleteCollection(received->oCollectionIndex);
        }
        result = rc::NotAllScheduled;
    }
    return result;
}

void CSnmpCollectionSchedule::updateCollectionConf(EnCollectTaskOper operation, const StCollectTask& carrier,
                                                   const ScheduledTask& task) {
    const CollectionPtr received = carrier.pStPMCollection->get();
    switch (operation) {
    case Delete: return deleteCollection(*received, task);
    case NotStarted:
    case Suspend:
    case Start:
    case Stop: return updateCollectionStatus(operation, *received, task);
    case Template: return handleUpdateCollectionTemplate(task);
    case MibIndex:
        if (task->pCollectRes) {
            task->pCollectRes = withoutSamples(*task->pCollectRes);
            task->pCollectRes->formerIndexes.insert(received->oPMRes.strMibIndex);
        }
        // The thresholds on the device still have the old index.
        m_toConfigure[received->oPMRes.uNeID].push_back(task);
        return;
    case PlanModified:
    case PlanDeleted:
    case PlanChanged: return handleMonitorPlan(*received, task);
    default: CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type: %u", static_cast<u32>(operation));
    }
}

// The device is usually stored in the task. A query to the inventory would delay all other tasks.
DeviceRef CSnmpCollectionSchedule::deviceOf(const StCollectTask& task) {
    if (task.pCollectRes && task.pCollectRes->pDeviceInfo) return task.pCollectRes->pDeviceInfo;
    const u32 devId = task.pStPMCollection->get()->oPMRes.uNeID;
    DeviceRef device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info, Failed. dev Id: %u", devId);
        device.reset();
    }
    return device;
}

void CSnmpCollectionSchedule::handleUpdateCollectionTemplate(const ScheduledTask& task) {
    const CollectionPtr collection = task->pStPMCollection->get();
    const DeviceRef device = deviceOf(*task);
    if (!device) return;
    PlanPtr plan;
    bool partial = false;
    const dao::OutageWatch watch;
    u32 code = planOfCollection(*collection, *device->get(), plan, partial);
    if (code == rc::Ok) code = modifyCollectResourceObject(task, plan);
    if (code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get Indi Lst, Failed. tmpl Id: %u", collection->templateId());
        const bool lacksGroup = code == rc::IndicatorListFailed && !watch.sawOutage();
        const bool lacksIndicators = code == rc::IndicatorNotSupported || code == rc::NoIndicators;
        if ((lacksIndicators || lacksGroup) && task->pCollectRes) { // is kept, but requests nothing
            task->pCollectRes = withoutSamples(*task->pCollectRes);
            task->pCollectRes->pPlan.reset();
        }
        return;
    }
    task->bActive = task->bCollectable = true;
    m_toConfigure[collection->oPMRes.uNeID].push_back(task);
}

// On other threads, because they wait for the devices.
void CSnmpCollectionSchedule::configureDevices() {
    for (const auto& [devId, tasks] : std::exchange(m_toConfigure, {}))
        CSNMPCollectionProcessor::getInstance().writeDeviceConfiguration(tasks);
}

void CSnmpCollectionSchedule::deleteCollection(const _stPMCollectionInfo& received, const ScheduledTask& task) {
    const EnCollectionType type = received.oCollectionIndex.enColType;
    const EnCollectionType taskType = task->pStPMCollection->get()->oCollectionIndex.enColType;
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    if (taskType == EnCollectionType::DataAndTca && type != taskType) {
        registry.deleteCollection(received.oCollectionIndex);
        return handleUpdateCollectionTemplate(task); // the other half continues
    }
    if (taskType != type) return;
    if (task->pCollectRes) task->pCollectRes->bSkipCollect = true; // a waiting round is discarded
    erase(task);
    // If its other half was deleted just before, the device was going to be configured for this one.
    std::erase(m_toConfigure[task->pStPMCollection->get()->oPMRes.uNeID], task);
    deleteLogicIDByColl({task->pStPMCollection->get()});
    registry.deleteCollection(received.oCollectionIndex);
}

void CSnmpCollectionSchedule::updateCollectionStatus(EnCollectTaskOper operation, const _stPMCollectionInfo& received,
                                                     const ScheduledTask& task) {
    using Status = EnCollectionStatus;
    const EnCollectionType half = received.oCollectionIndex.enColType;
    const Status status = operation == NotStarted ? Status::NotStarted
                          : operation == Suspend  ? Status::Suspended
                          : operation == Start    ? Status::Monitoring
                                                  : Status::Ended;
    task->pStPMCollection->change([=](_stPMCollectionInfo& record) { setStatus(record, half, status); });
    const CollectionPtr collection = task->pStPMCollection->get();

    // A collection that was stopped has no earlier samples when it continues.
    if (operation != Start && task->pCollectRes) task->pCollectRes = withoutSamples(*task->pCollectRes);
    refl::CDateTime next = MAX_VARDBDATE;
    if (operation == NotStarted || operation == Start) {
        next = caculateNextCollectTime(*task, MAX_VARDBDATE, operation == Start);
        // If it is already running, perhaps only for the other half, no period is skipped.
        if (task->varNextCollectTime >= withoutSeconds(CollectClock::instance().now()))
            next = std::min(next, task->varNextCollectTime);
    } else if (collection->oCollectionIndex.enColType != half) { // the other half may continue
        using enum EnCollectionType;
        if (isPolled(statusOf(*collection, half == Tca ? Data : Tca))) next = task->varNextCollectTime;
    }
    setNextTime(task, next);
}
