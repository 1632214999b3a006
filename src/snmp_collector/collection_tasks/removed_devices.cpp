// Devices and resources that are gone, and NEs that move between collectors.
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/updates.h"
#include "collect_core/collections/while_database_is_away.h"
#include "device_info/polling/poll_schedule.h"
#include "device_info/proxy_devices.h"
#include "messages/commands.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "pm_common/lsvs.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collection_tasks/CSnmpConfigTask.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collection_tasks/sla_tests.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/realtime/removed_resources.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

namespace {

void warn(const char* text, u32 id, const LocationInfo& place = std::source_location::current()) {
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, place}, "%s%u", text, id);
}

void removeTasks(const CollectionList& collections) {
    if (!collections.empty() && !sendCollectTaskList(makeCollectTaskList(collections, EnCollectTaskOper::Delete)))
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to send the collections to be removed");
}

void DelCollectionByNEID(u32 neId) {
    const CollectionList collections = CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(neId);
    if (collections.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "No Collection to delete for delete device Notification");
        return;
    }
    CollectionList rows = collections, failed;          // they go all the same
    for (const CollectionPtr& collection : collections) // the two halves may have one row, of type 2
        if (collection->oCollectionIndex.enColType == EnCollectionType::Data) {
            auto both = std::make_shared<_stPMCollectionInfo>(*collection);
            both->oCollectionIndex.enColType = EnCollectionType::DataAndTca;
            rows.push_back(std::move(both));
        }
    if (deleteSLACollections(collections, failed) != rc::Ok)
        warn("Failed to delete collection from memory for Device ID", neId);
    CSnmpSlaAttributeData::getInstance().forgetNE(neId);
    removeTasks(collections);
    bool areRowsGone = false; // else the next start would poll the device again
    whileDatabaseIsAway([&] {
        failed.clear();
        return areRowsGone = deleteCollectionInfo(rows, failed) == rc::Ok;
    });
    if (!areRowsGone) warn("Failed to delete collection from DB for Device ID", neId);
    if (CHandleLSVSFeature::Instance()->removeLSVSParamsForDelDev(neId) != rc::Ok)
        warn("Fail to remove LS/VS params while delete device : ", neId);
}

void removeDevice(u32 neId) {
    auto& devices = CSnmpDeviceInfo::getInstance();
    DevicePtr device;
    const bool isProxied = devices.getDevInfoByDevID(neId, device) == rc::Ok && device->bIsProxyCollector;
    DelCollectionByNEID(neId);
    if (isProxied) CDeviceMgrUtil::disconnectProxyCollectorDevice(neId);
    handleStopRTPSessionForNERemoval({neId}, cmd::RTPDeviceDeleted);
    CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
    if (devices.deleteDeviceInfo(neId) != rc::Ok) warn("Failed to delete device info for Device ID ", neId);
}

void stopSessionsOn(const std::list<std::string>& resIds, const char* source) {
    for (const std::string& resId : resIds)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "EXT_API Delete Resource Notification is received for Resource ID - %s%s", resId.c_str(),
                             source);
    if (!resIds.empty()) stopRTPsessionforResDeletion(resIds, cmd::RTPResourceDeleted);
}

} // namespace

void CSnmpConfigTask::handleDeleteDeviceNotification(const ZarvoCmdMSG& message) {
    AsnEmsIfDelDevReq request;
    if (!AsnDecode(request, message.body)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "EXT_API_ERROR Decode Failed,CSnmpConfigTask: CSnmpConfigTask, "
                                                 "Function: handleDeleteDeviceNotification(), ASN Define: "
                                                 "AsnEmsIfDelDevReq");
        return;
    }
    warn("EXT_API Delete Device Notification is received for Device ID - ", request.iDevID.asUnsigned());
    removeDevice(request.iDevID.asUnsigned());
}

void CSnmpConfigTask::handleDelDevRequest(const ZarvoCmdMSG& message) {
    AsnResHandsyncReq request;
    AsnResHandsyncRsp response;
    if (AsnDecode(request, message.body)) {
        const u32 neId = request.requestid.asUnsigned();
        warn("EXT_API Delete Device Notification is received for Device ID - ", neId);
        stopSessionsOn({"NE=" + std::to_string(neId)}, " from topo");
        removeDevice(neId);
    } else {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "EXT_API_ERROR Decode Failed in handleDelDevRequest()");
        response.result = 1;
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CSnmpConfigTask::handledelResNotfnFrmTopo(const ZarvoCmdMSG& message) {
    AsnResourceNotifyList request;
    std::list<std::string> resIds;
    if (!AsnDecode(request, message.body))
        CPMSLogger::writeLog({EnLogLevel::Warn}, "EXT_API_ERROR ASN Decode Failed, Task : CSnmpConfigTask, Function: "
                                                 "handledelResNotfnFrmTopo(), ASN Define: AsnResourceNotifyList");
    for (const AsnResourceNotify& resource : request) resIds.push_back(resource.resDN);
    stopSessionsOn(resIds, " from topo");
}

void CSnmpConfigTask::handledeleteResourceNotfn(const ZarvoCmdMSG& message) {
    qPMSResChange::QAsnResDeleteRpt request;
    std::list<std::string> resIds;
    if (!AsnDecode(request, message.body))
        CPMSLogger::writeLog({EnLogLevel::Warn}, "EXT_API_ERROR ASN Decode Failed in handledeleteResourceNotfn()");
    for (const qcommon::QAsnUniResID& resource : request.deletedResIDList) resIds.push_back(resource.strFDN);
    stopSessionsOn(resIds, "");
}

void CSnmpConfigTask::migrateNEs(const ZarvoCmdMSG& message) {
    const auto neIds = takeObject<MigratedNEs>(message);
    if (!neIds || neIds->empty()) return;
    const u32 command = message.header.cmdCode;
    if (CMonitoringCollTaskMgr::getInstance().firstLoad().isPostponed(
            [=] { sendInternalObject(neIds, 0, command, kCommandTaskMgr); }))
        return;
    if (message.header.cmdCode == cmd::NEsMigratedOut) {
        for (const u32 neId : *neIds) {
            removeTasks(CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(neId));
            CSnmpSlaAttributeData::getInstance().forgetNE(neId);
            CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
        }
        return;
    }
    CollectionList collections;
    if (const u32 code = getCollectionsOf(*neIds, kSnmpCollectorProcess, collections);
        code != rc::Ok && code != rc::NoRows)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed in getCollectionbyNElst()");
    else if (!collections.empty()) {
        // Another collector has kept them until now.
        CHandleLSVSFeature::Instance()->loadLSVSParamsFromDB();
        if (const u32 failure = CSnmpSlaAttributeData::getInstance().updateAttrInfoByDB())
            LogProcess::Error(failure, "The attributes of SLA tests could not be read");
        CSnmpCollectionLoader::createPersistentCollection(collections);
    }
}
