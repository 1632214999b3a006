/*
 * Applies a changed template to one task: it looks up the device, gets a new plan for the
 * collection, puts the plan into the task and then has the device configured. Each step needs the
 * result of the one before, so a failure ends the work before the flags are set and the device is
 * written.
 */
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"

void CSnmpCollectionSchedule::handleUpdateCollectionTemplate(const ScheduledTask& task) {
    const CollectionPtr collection = task->pStPMCollection->get();
    const u32 devId = collection->oPMRes.uNeID;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info, Failed. dev Id: %u", devId);
        return;
    }
    PlanPtr plan;
    bool partial = false;
    u32 code = planOfCollection(*collection, *device, plan, partial);
    if (code == rc::Ok) code = modifyCollectResourceObject(task, plan);
    if (code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get Indi Lst, Failed. tmpl Id: %u", collection->templateId());
        // Only an unsupported indicator empties the plan. After other errors this branch leaves
        // the resource of the task alone.
        if (code == rc::IndicatorNotSupported && task->pCollectRes) { // the task stays, but asks for nothing
            task->pCollectRes = withMibIndex(*task->pCollectRes);
            task->pCollectRes->pPlan.reset();
        }
        return;
    }
    task->bActive = task->bCollectable = true;
    CSNMPCollectionProcessor::getInstance().writeDeviceConfiguration({task}); // waits for the device
}
