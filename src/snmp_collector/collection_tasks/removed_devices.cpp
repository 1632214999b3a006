// Handles deleted devices and resources, and NEs that move between collectors.
#include "collect_core/collections/collection_claim.h"
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "device_info/lookups.h"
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

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// The default argument is evaluated at the call, so the log shows the place of the caller and not
// this function.
void warn(const char* text, u32 id, const LocationInfo& place = std::source_location::current()) {
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, place}, "%s%u", text, id);
}

// Stops polling them. The future is ready when the schedule has removed them.
std::shared_future<void> removeTasks(const CollectionList& collections) {
    // This future has no state: valid() is false and waiting on it is not allowed. The same goes
    // for a failed handover, so callers must check valid() first.
    if (collections.empty()) return {};
    std::shared_future<void> gone =
        handOverCollectTaskList(makeCollectTaskList(collections, EnCollectTaskOper::Delete));
    if (!gone.valid()) CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to send the collections to be removed");
    return gone;
}

// Deletes the NE's rows, including those of collections that could not be polled. Otherwise the next start would try
// them again.
void deleteRows(u32 neId, const CollectionList& rows) {
    if (neId == 0) return; // for the functions that read the table, 0 means all NEs
    // The list is built anew from rows for each attempt, because deleteAbandonedRows gets it
    // moved. A retry would otherwise start from a list that has been given away.
    const u32 code = retryWhileDatabaseIsAway([&] {
        CollectionList stored = rows;
        getCollectionList(kSnmpCollectorProcess, g_nSnmpColProcHandle, stored, neId);
        return deleteAbandonedRows(std::move(stored), deleteCollectionInfo);
    });
    if (code != rc::Ok) warn("Failed to delete collection from DB for Device ID", neId);
    // This runs later than the removal. If memory holds collections of the NE again by then, its
    // LS/VS parameters are still needed and stay.
    if (!CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(neId).empty()) return;
    if (retryWhileDatabaseIsAway([&] { return CHandleLSVSFeature::Instance()->removeLSVSParamsForDelDev(neId); }) !=
        rc::Ok)
        warn("Fail to remove LS/VS params while delete device : ", neId);
}

// Removes the NE from memory and the schedule, then its device info, and leaves the database to a
// follow-up. A failure in one step is only logged, so that the remaining steps are still carried
// out.
void DelCollectionByNEID(u32 neId) {
    CollectionList collections;
    std::shared_future<void> gone;
    {
        const CollectionClaim claim(
            collections, [&] { collections = CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(neId); });
        // No return here: the table may still have rows of collections that never got into memory,
        // and the device info must go in any case.
        if (collections.empty())
            CPMSLogger::writeLog({EnLogLevel::Warn}, "No Collection to delete for delete device Notification");
        CollectionList failed; // the collections are deleted anyway
        if (deleteSLACollections(collections, failed) != rc::Ok)
            warn("Failed to delete collection from memory for Device ID", neId);
        CSnmpSlaAttributeData::getInstance().forgetNE(neId);
        gone = removeTasks(collections);
    }
    // From now on, no collections are created for it.
    if (CSnmpDeviceInfo::getInstance().deleteDeviceInfo(neId) != rc::Ok)
        warn("Failed to delete device info for Device ID ", neId);
    // Example: two collections of type Data and one of type Tca give five entries, the three
    // originals and two copies with the type DataAndTca. The loop runs over collections, not rows,
    // since rows grows meanwhile.
    CollectionList rows = collections;
    for (const CollectionPtr& collection : collections) // both halves may share a row of type 2
        if (collection->oCollectionIndex.enColType == EnCollectionType::Data)
            rows.push_back(changedCopy(
                *collection, [](auto& both) { both.oCollectionIndex.enColType = EnCollectionType::DataAndTca; }));
    // The lambda runs after this function has returned, so it captures copies of the future, the
    // id and the rows.
    FollowUps::inDatabase().add([=] {
        // The rows are deleted only after the schedule has let go of the tasks. Waiting in steps
        // of 100 ms lets the loop notice that the process is stopping; a future that isn't valid
        // skips the wait.
        while (gone.valid() && gone.wait_for(100ms) != std::future_status::ready && !ZarvoIsExit()) {
        }
        deleteRows(neId, rows);
    });
}

void removeDevice(u32 neId) {
    handleStopRTPSessionForNERemoval({neId}, cmd::RTPDeviceDeleted);
    // Must be asked before DelCollectionByNEID, which deletes the device info that the answer
    // comes from.
    const bool isProxied = CSnmpDeviceInfo::getInstance().hasProxyCollector(neId);
    DelCollectionByNEID(neId);
    // Comes after the removal, so that the collections don't go on being polled during this wait.
    if (isProxied) CDeviceMgrUtil::disconnectProxyCollectorDevice(neId); // may take half a minute
    CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
}

// Another collector is responsible for the NE now.
void letGo(u32 neId) {
    CollectionList collections;
    const CollectionClaim claim(
        collections, [&] { collections = CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(neId); });
    // The future is ignored, because no rows are deleted here that would have to wait for it. The
    // rows stay in the table for the collector that takes over.
    removeTasks(collections);
    CSnmpSlaAttributeData::getInstance().forgetNE(neId);
    CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
    CSnmpDeviceInfo::getInstance().deleteDeviceInfo(neId); // when the NE returns, its data may have changed
}

// Reads the collections of the NEs from the database, refreshes what this collector has cached
// about them, and then creates their tasks. It must run after those caches are emptied, or the
// tasks would be built from data from before the move.
void takeIn(const MigratedNEs& neIds) {
    CollectionList collections;
    u32 code = rc::Ok;
    const CollectionClaim claim(collections, [&] {
        // Makes the callback repeatable: if it runs again, the rows of the earlier run don't
        // appear twice.
        collections.clear();
        code = getCollectionsOf(neIds, kSnmpCollectorProcess, collections);
    });
    // NoRows is a normal outcome, for NEs that have no collections.
    if (code != rc::Ok && code != rc::NoRows)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed in getCollectionbyNElst()");
    if (collections.empty()) return;
    // Until now, another collector has maintained them.
    retryWhileDatabaseIsAway([] { return CHandleLSVSFeature::Instance()->loadLSVSParamsFromDB(); });
    // Only logged; the collections are created nevertheless.
    if (const u32 failure =
            retryWhileDatabaseIsAway([] { return CSnmpSlaAttributeData::getInstance().updateAttrInfoByDB(); }))
        LogProcess::Error(failure, "The attributes of SLA tests could not be read");
    for (const u32 neId : neIds) { // this collector was not notified of changes
        PMSForgetDevInfo(neId);
        CSnmpDeviceInfo::getInstance().deleteDeviceInfo(neId);
        collectorLib().forgetInternalDevice(neId);
    }
    CSnmpDeviceInfo::getInstance().loadNewNEs(collections); // in one query, because other follow-up work is waiting
    CSnmpCollectionLoader::createPersistentCollection(collections);
}

void stopSessionsOn(const std::list<std::string>& resIds, const char* source) {
    for (const std::string& resId : resIds)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "EXT_API Delete Resource Notification is received for Resource ID - %s%s", resId.c_str(),
                             source);
    // The list is also empty if the sender's message had no resources, and then there is no
    // session to stop.
    if (!resIds.empty()) stopRTPsessionforResDeletion(resIds, cmd::RTPResourceDeleted);
}

} // namespace

// A notification: the sender gets no answer, not even if decoding fails. Requests that expect one
// go through handleDelDevRequest.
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

// The response is sent in both cases, with result 1 if the request could not be decoded. It goes
// out after removeDevice has returned, but the rows may still be waiting for their follow-up then.
void CSnmpConfigTask::handleDelDevRequest(const ZarvoCmdMSG& message) {
    AsnResHandsyncReq request;
    AsnResHandsyncRsp response;
    if (AsnDecode(request, message.body)) {
        const u32 neId = request.requestid.asUnsigned();
        warn("EXT_API Delete Device Notification is received for Device ID - ", neId);
        // The NE is a resource too, so sessions on it are stopped by its resource id, for example
        // NE=42 for device 42. removeDevice then stops those that are found by the device id.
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
    // Only the RTP sessions on these resources are stopped; this handler doesn't touch their
    // collections.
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
    // The object is taken out of the message, so it has to be kept here for everything that
    // follows.
    if (!neIds || neIds->empty()) return;
    const u32 command = message.header.cmdCode;
    // During the first load, the same object is to be sent again later with the same command code,
    // so that it passes through this function once more.
    if (FirstLoad::getInstance().postpone([=] { sendInternalObject(neIds, 0, command); })) return;
    // Taking over needs the database and therefore waits its turn among the follow-ups.
    if (command == cmd::NEsMigratedIn) return FollowUps::inDatabase().add([=] { takeIn(*neIds); });
    const auto letAllGo = [=] { std::ranges::for_each(*neIds, letGo); };
    letAllGo();
    // Example: NE 7 moves in and out again at once. The first call finds nothing, the queued
    // takeIn then creates its collections, and this second call, queued behind it, removes them.
    FollowUps::inDatabase().add(letAllGo); // also those that were still waiting to be taken over
}
