// Changes the schedule, the period of validity or the status of collections. If both halves of a collection have the
// same plan, they share a task.
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"

using enum EnCollectionType;

namespace {

bool rests(EnCollectionStatus status) {
    using enum EnCollectionStatus;
    return status == NotStarted || status == Suspended || status == Ended;
}

void beginAnewWhenAtRest(StCollectTask& task) {
    const CollectionPtr collection = task.pStPMCollection->get();
    if (task.pCollectRes && rests(collection->uMonitorStatus) && rests(collection->uTCAMonitorStatus))
        task.pCollectRes = withoutSamples(*task.pCollectRes);
}

} // namespace

void CSnmpCollectionSchedule::handleMonitorPlan(const _stPMCollectionInfo& received, const ScheduledTask& task) {
    const EnCollectionType type = task->pStPMCollection->get()->oCollectionIndex.enColType;
    if (type == received.oCollectionIndex.enColType)
        handleDataOrTCAMonitorPlan(received, task);
    else if (type == DataAndTca)
        handleDataTCAMonitorPlan(received, task);
}

void CSnmpCollectionSchedule::handleDataOrTCAMonitorPlan(const _stPMCollectionInfo& received,
                                                         const ScheduledTask& task) {
    const EnCollectionType half = received.oCollectionIndex.enColType;
    task->pStPMCollection->change([&](_stPMCollectionInfo& record) {
        record.uScheduleID = received.uScheduleID;
        record.varStartTime = received.varStartTime;
        record.varEndTime = received.varEndTime;
        setStatus(record, half, statusOf(received, half));
    });
    beginAnewWhenAtRest(*task);

    if (half == DataAndTca) return caculateTimeAndUpdateTask(task);
    structCollectionIndex otherKey = task->pStPMCollection->get()->oCollectionIndex;
    otherKey.enColType = half == Tca ? Data : Tca;
    const ScheduledTask other = find(otherKey);
    if (other && other != task &&
        CMonitoringCollTaskMgr::getInstance().mergeCollection(task->pStPMCollection->get()->oCollectionIndex)) {
        erase(other);
        handleUpdateCollectionTemplate(task);
    }
    caculateTimeAndUpdateTask(task);
}

void CSnmpCollectionSchedule::handleDataTCAMonitorPlan(const _stPMCollectionInfo& received, const ScheduledTask& task) {
    const CollectionPtr collection = task->pStPMCollection->get();
    if (collection->uScheduleID == received.uScheduleID && collection->varStartTime == received.varStartTime &&
        collection->varEndTime == received.varEndTime) {
        const EnCollectionType half = received.oCollectionIndex.enColType;
        task->pStPMCollection->change(
            [&](_stPMCollectionInfo& record) { setStatus(record, half, statusOf(received, half)); });
        beginAnewWhenAtRest(*task);
        return caculateTimeAndUpdateTask(task);
    }

    auto& registry = CMonitoringCollTaskMgr::getInstance();
    CollectionRef separated;
    if (!registry.splitCollection(received, separated)) return;
    const CollectionPtr half = separated->get();
    const DeviceRef device = deviceOf(*task);
    if (!device) {
        registry.deleteCollection(half->oCollectionIndex);
    } else {
        auto leaving = std::make_shared<StCollectTask>();
        leaving->pStPMCollection = separated;
        leaving->uCollectPeriod = half->oCollectionIndex.ulGranularity;
        leaving->pCollectRes = std::make_shared<StCollectRes>();
        leaving->pCollectRes->pDeviceInfo = device;
        leaving->pCollectRes->pIndiGroupInfo = task->pCollectRes ? task->pCollectRes->pIndiGroupInfo : nullptr;
        leaving->pCollectRes->pCollectTask = leaving;
        handleUpdateCollectionTemplate(leaving);
        caculateTimeAndUpdateTask(leaving);
    }
    handleUpdateCollectionTemplate(task);
    caculateTimeAndUpdateTask(task);
}
