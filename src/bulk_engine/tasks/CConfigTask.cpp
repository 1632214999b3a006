/*
 * Keeps device records and collection tasks in step with changes reported by other processes. The
 * command table leads each message to a handler that decodes it or passes it on. Inventory changes
 * then go through followUp, which queues the work: it notes the tasks with their current adapters,
 * updates the device records, and lets followDevices adapt the tasks of the devices that really
 * changed. Deletions, moves and MIB index changes in memory are done directly in the handler. The
 * notification times are used by both handlers and queued work, so they have their own lock.
 */
#include "bulk_engine/tasks/CConfigTask.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/CRemoteCollectorHandler.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/tasks/CNEUpgradeProcessor.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "collect_core/devices/changed_resources.h"
#include "device_info/polling/poll_schedule.h"
#include "device_info/proxy_devices.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/q_nedeployment.h"
#include "messages/qinventorydctools.h"
#include "messages/qinventoryne.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "pm_common/clock.h"

using namespace std::chrono_literals;

namespace {

CNotificationTimes notificationTimes;

void updateDeviceXftp(u32 devId) {
    CollectTaskSet tasks;
    if (!CCollectTaskInfo::getInstance()->getCollectTasksByDevId(devId, tasks)) return; // perhaps of another collector
    _StxFtpConfigInfo settings;
    // If the settings can't be read, the tasks keep the former ones.
    if (const u32 code = CxFTPConfigInfo::getXFTPConfg(settings, devId))
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to get the FTP Param for device id %u", devId);
    else
        CCreateBulkTaskStrategy().updateXFtpParam(devId, settings);
}

// Returns the tasks of these devices, by the adapters of their present types.
AdapterTaskMap tasksOf(const std::list<u32>& devIds) {
    CollectTaskSet tasks;
    for (const u32 devId : devIds) CCollectTaskInfo::getInstance()->getCollectTasksByDevId(devId, tasks);
    return makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config);
}

// Updates the devices' tasks to what their new types and versions support, and to the adapters of these types. The rows
// on the devices are updated later.
void followDevices(const AdapterTaskMap& former, const std::list<u32>& changed) {
    // `former` covers all devices of the notification, including unchanged ones, so nothing is
    // replaced if no device has changed.
    if (!changed.empty()) replaceFormerTasksWhenDue(former);
    for (const u32 devId : changed) {
        // A failure affects this device alone; the loop goes on with the next one.
        const u32 code = retryWhileInventoryIsAway(
            [&] { return CCollectTaskInfo::getInstance()->addNewPerfIndiForExistingCollectTaskMemory(devId); });
        // Devices are handed to the upgrade processor in the bulk collector process alone, and not
        // before their tasks in memory have the new indicators.
        if (code == rc::Ok && ZarvoGetProcId() == kBulkCollectorProcess)
            CNEUpgradeProcessor::getInstance()->addDevice(devId, false);
    }
}

// Handles a notification about these devices. `loadAgain` updates their records.
void followUp(const std::list<u32>& devIds, const std::function<void(std::list<u32>& changed)>& loadAgain) {
    // Runs after the handler has returned, so it copies the ids and loadAgain. For the same
    // reason, callers must capture by value whatever loadAgain uses.
    const auto work = [=] {
        // Has to come before loadAgain. Afterwards the records contain the new types, and the
        // adapters with which the tasks were set up could no longer be found through them.
        const AdapterTaskMap former = tasksOf(devIds);
        std::list<u32> changed;
        loadAgain(changed);
        followDevices(former, changed);
    };
    FollowUps::fromInventory().add(work, 0s); // thousands of devices may change at once, and commands must not wait
}

void removeDevice(u32 devId) {
    LogProcess::Warn("Delete Device Notification is received for Device ID - " + std::to_string(devId));
    // If a device with this id is added again, its first notification must not count as a
    // duplicate.
    notificationTimes.removeDeviceNotificationTime(devId);

    // Done while the device's record still exists, since deleteDeviceInfo comes later.
    COperationHandlerTask::deleteCollectionsOf({devId});

    CDeviceInfoMgr& devices = *CDeviceInfoMgr::getInstance();
    // The device manager knows about the proxy collector, so it is asked before the record is
    // deleted there.
    if (devices.hasProxyCollector(devId)) CDeviceMgrUtil::disconnectProxyCollectorDevice(devId);
    // A failure is just logged, and the polling status is removed all the same.
    if (const u32 code = devices.deleteDeviceInfo(devId))
        LogProcess::Error(code, "Failed to delete device info for Device ID " + std::to_string(devId));
    CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(devId);
}

} // namespace

// Accepts at most one notification per device in ten minutes. Rejected ones don't extend the wait:
// with notifications at minutes 0, 4, 8 and 12, the first and the last are accepted.
bool CNotificationTimes::isDuplicateNotification(u32 devId) {
    // Steady time, so that setting the system clock neither shortens nor prolongs the ten minutes.
    const auto now = CollectClock::instance().steady();
    const std::lock_guard lock(m_lock);
    // A new entry already contains the present time. Without isFirst, a device's first
    // notification would be taken for a duplicate of itself.
    const auto [last, isFirst] = m_accepted.try_emplace(devId, now);
    if (!isFirst && last->second > now - 10min) {
        // Steady time has no calendar date. For the log, the age is subtracted from the system
        // clock instead.
        const auto ago = std::chrono::duration_cast<std::chrono::milliseconds>(now - last->second);
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Last notification was within TEN minutes...Time: %s",
                             (CollectClock::instance().now() - ago).AsString("%Y-%m-%d %H:%M:%S").c_str());
        return true;
    }
    last->second = now;
    return false;
}

void CNotificationTimes::removeDeviceNotificationTime(u32 devId) {
    const std::lock_guard lock(m_lock);
    m_accepted.erase(devId);
}

std::span<const CommandHandler<CConfigTask>> CConfigTask::commands() {
    static constexpr CommandHandler<CConfigTask> handlers[] = {
        {cmd::DeviceDeleted, &CConfigTask::handleDeleteDeviceNotification},
        {cmd::DeleteDevice, &CConfigTask::handleDeleteTransDevice},
        {cmd::SnmpParametersChanged, &CConfigTask::handleDeviceSNMPChanged},
        {cmd::DeviceAttributesChanged, &CConfigTask::handleUpdateAttribute},
        {cmd::ResourceUpdated, &CConfigTask::handleUpdateResource},
        {cmd::GatewayChanged, &CConfigTask::handleGatewayUpdateNotification},
        {cmd::DeviceTypeChanged, &CConfigTask::handleDeviceTypeUpdateNotification},
        {cmd::MibIndexesChanged, &CConfigTask::updateMibIndex},
        {cmd::ResourceAttributesChanged, &CConfigTask::modifyResource},
        {cmd::MoveNEsOut, &CConfigTask::moveNEOut},
        {cmd::MoveNEsIn, &CConfigTask::moveNEIn},
    };
    return handlers;
}

void CConfigTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "Unknown command code found ");
}

// No response is sent here, in contrast to handleDeleteTransDevice, which removes a device in the
// same way.
void CConfigTask::handleDeleteDeviceNotification(const ZarvoCmdMSG& message) {
    AsnEmsIfDelDevReq request;
    if (decode(message, request, "Decode Failed, ASN Define: AsnEmsIfDelDevReq"))
        removeDevice(request.iDevID.asUnsigned());
}

// The id of the device is in the field requestid. The sender gets a response in both cases, with
// result 1 if the request couldn't be decoded.
void CConfigTask::handleDeleteTransDevice(const ZarvoCmdMSG& message) {
    AsnResHandsyncReq request;
    AsnResHandsyncRsp response;
    if (decode(message, request, "Decode Failed, ASN Define: oAsnResHandsyncReq"))
        removeDevice(request.requestid.asUnsigned());
    else
        response.result = 1;
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CConfigTask::handleDeviceSNMPChanged(const ZarvoCmdMSG& message) {
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt report;
    if (!decode(message, report, "EXT_API ASN decode failed : QAsnNESnmpParamUpdateRpt")) return;
    const u32 devId = report.neID.asUnsigned();
    CPMSLogger::writeLog({EnLogLevel::Info}, "EXT_API Interface:updateSNMPParaChange Device Details:: DevID: %u",
                         devId);
    followUp({devId}, [devId](std::list<u32>& changed) {
        if (const u32 code = CDeviceInfoMgr::getInstance()->updateSNMPParaChange(devId, changed))
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "EXT_API Failed to update Bulk Device SNMP PAra for device id %u", devId);
        // Also done if the update failed. The order matters: the status goes after the new
        // parameters have been loaded, because it was determined with the old ones.
        CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(devId);
    });
}

void CConfigTask::handleUpdateResource(const ZarvoCmdMSG& message) {
    AsnResourceReq request;
    if (!decode(message, request, "EXT_API Decode Failed, ASN Define : oAsnResourceReq")) return;
    const u32 devId = deviceOf(request.res.resDN);
    CPMSLogger::writeLog({EnLogLevel::Info}, "EXT_API Interface:handleUpdateResource Device Details:: DevID: %u",
                         devId);
    // The request is copied, since the handler's own one is gone when this runs. Upload settings
    // are renewed after a successful update of the record.
    followUp({devId}, [=](std::list<u32>& changed) {
        if (const u32 code = CDeviceInfoMgr::getInstance()->updateDevInfo(request, changed))
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "EXT_API Failure in updating Device Info for device id %u",
                                 devId);
        else
            updateDeviceXftp(devId);
    });
}

void CConfigTask::handleUpdateAttribute(const ZarvoCmdMSG& message) {
    AsnResourceNotifyList notifications;
    if (!decode(message, notifications, "EXT_API Decode Failed, ASN Define: AsnResourceNotifyList")) return;
    std::list<u32> devIds;
    for (const AsnResourceNotify& resource : notifications) devIds.push_back(deviceOf(resource.resDN));
    followUp(devIds, [notifications](std::list<u32>& changed) {
        if (const u32 code = CDeviceInfoMgr::getInstance()->updateDevInfo(notifications, changed))
            LogProcess::Error(code, "EXT_API Failure in updating Device Info"); // the other devices are updated
        // Other processes update their device records as well, but clearing the list keeps
        // followDevices from touching tasks.
        if (ZarvoGetProcId() != kBulkCollectorProcess) {
            changed.clear();
            return LogProcess::Info("No need to process synchronization, it is not Bulk collector");
        }
        // Duplicates are dropped after the records have been updated, so no data is lost, just the
        // repeated work on the tasks. Devices without a change aren't checked, so such
        // notifications don't start the ten minutes. If a device is listed twice, the second entry
        // is dropped.
        changed.remove_if([](u32 devId) {
            if (!notificationTimes.isDuplicateNotification(devId)) return false;
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Received duplicate notification device ID - %u", devId);
            return true;
        });
        // Runs for the remaining devices, whose records are already up to date.
        for (const u32 devId : changed) updateDeviceXftp(devId);
    });
}

void CConfigTask::handleGatewayUpdateNotification(const ZarvoCmdMSG& message) {
    qinventorydctools::QAsnDevicePropertiesLst request;
    if (!decode(message, request, "Decode Failed, ASN Define: QAsnDevicePropertiesLst")) return;
    std::list<u32> devIds;
    for (const auto& properties : request) devIds.push_back(properties.iDevID.asUnsigned());
    followUp(devIds,
             [request](std::list<u32>& changed) { CDeviceInfoMgr::getInstance()->updateGateways(request, changed); });
}

void CConfigTask::handleDeviceTypeUpdateNotification(const ZarvoCmdMSG& message) {
    LogProcess::Info("Collector FW: Update device type notification received.");
    qinventoryne::QAsnNotefyUpdateDevTypeReq request;
    std::list<u32> devIds;
    if (AsnDecode(request, message.body))
        for (const auto& device : request.updateDevTypeInfoLst) devIds.push_back(device.neID.asUnsigned());
    // The shared pointer keeps this task alive until the queued work has run. The whole message is
    // copied too, because updateDeviceType takes it instead of the decoded request.
    followUp(devIds, [task = weak_from_this().lock(), message, devIds](std::list<u32>& changed) {
        CDeviceInfoMgr::getInstance()->updateDeviceType(task.get(), message, changed);
        // Has to follow the call, as it replaces the list that updateDeviceType has filled.
        changed = devIds; // also if only their tasks are loaded
    });
}

void CConfigTask::updateMibIndex(const ZarvoCmdMSG& message) {
    qPMSResChange::QAsnMibIndexChangedRpt report;
    if (!decode(message, report, "Decode Failed in Mib index change")) return;
    const std::list<StResMibIndex> resources = mibIndexesOf(report);
    if (resources.empty()) return LogProcess::Info("The mib index notification has empty list");
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    for (const StResMibIndex& resource : resources) {
        const CollectionList collections = store.getCollectionsOfResource(resource.strResID);
        if (collections.empty()) LogProcess::Info("No collection Found Res id: " + resource.strResID);
        // The MIB index is held twice, in the resource and in the collection's index, and both
        // must agree. Sets such as those of Timeline are sorted by the collection's index, so the
        // change is made through the store, not directly on the records found.
        store.changeCollections(collections, [&](_stPMCollectionInfo& collection) {
            collection.oPMRes.strMibIndex = collection.oCollectionIndex.strMibIndex = resource.strMibIndex;
        });
    }
    // Memory is already up to date, and the handler doesn't wait for the database. The list is
    // copied for the later run and includes resources without collections. If the update finally
    // fails, memory keeps the new indexes and the error is logged.
    FollowUps::inDatabase().add([resources] {
        if (const u32 code = retryWhileDatabaseIsAway([&] { return updateResMibIndex(resources); }))
            LogProcess::Error(code, "Failed to update the DB for Mib Index");
    });
}

void CConfigTask::modifyResource(const ZarvoCmdMSG& message) { CModifyBulkTaskStrategy().modifyResource(message); }

// The handler's result becomes the error code of the response, so the sender learns about failures
// as well.
void CConfigTask::moveNEOut(const ZarvoCmdMSG& message) {
    q_nedeployment::QAsnMoveNERsp response;
    response.errCode = CRemoteCollectorHandler::getInstance()->handleMoveOutNEForRemote(message);
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}
// In contrast to moveNEOut, no response is sent here.
void CConfigTask::moveNEIn(const ZarvoCmdMSG& message) {
    CRemoteCollectorHandler::getInstance()->handleMoveInNEForRemote(message);
}
