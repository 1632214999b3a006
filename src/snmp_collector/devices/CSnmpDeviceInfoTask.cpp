/*
 * Turns notifications from inventory and topology into updates of the device records. The handlers
 * run as commands arrive but leave the work to jobs in the shared follow-up queue, so a burst of
 * changes doesn't block the task. A job updates the records through CSnmpDeviceInfo, which adds to
 * `changed` the devices whose collections need other indicators, and these then go to the upgrade
 * handler together. A message that can't be decoded queues no job.
 */
#include "snmp_collector/devices/CSnmpDeviceInfoTask.h"

#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "device_info/polling/poll_schedule.h"
#include "device_info/proxy_devices.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qinventorydctools.h"
#include "messages/topology.h"
#include "pm_common/command_handlers.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpNEUpgradeHandler.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

namespace {

void upgrade(const std::list<u32>& changed) {
    if (!changed.empty()) CSnmpNEUpgradeHandler::handleNEUpgrade(changed);
}

// `loadAgain` updates the records of devices, and adds those whose collections need other indicators.
void followUp(std::function<void(std::list<u32>& changed)> loadAgain) {
    // The job runs after the handler may have returned, so `loadAgain` is moved into it, and the
    // callers capture their data by value. A reference to the message or to a decoded request
    // would dangle.
    const auto work = [loadAgain = std::move(loadAgain)] {
        // Local to the job, so devices from different notifications are never mixed. The upgrade
        // comes last because it relies on records that are already updated.
        std::list<u32> changed;
        loadAgain(changed);
        upgrade(changed);
    };
    FollowUps::fromInventory().add(work, std::chrono::seconds(0)); // thousands of devices may change at once
}

} // namespace

std::span<const CommandHandler<CSnmpDeviceInfoTask>> CSnmpDeviceInfoTask::commands() {
    // Static, because the returned span only refers to the table and must stay valid after the
    // call.
    static constexpr CommandHandler<CSnmpDeviceInfoTask> handlers[] = {
        {cmd::SnmpParametersChanged, &CSnmpDeviceInfoTask::handleTopCmdDeviceSNMPChange},
        {cmd::DeviceAttributesChanged, &CSnmpDeviceInfoTask::handleTopoCmdUpdateAttrRes},
        {cmd::ResourceUpdated, &CSnmpDeviceInfoTask::handleResourceRequest},
        {cmd::DeviceResourceChanged, &CSnmpDeviceInfoTask::handleresCmdNotifyModAttribute},
        {cmd::DeviceVersionChanged, &CSnmpDeviceInfoTask::handleTopCmdUpdateDeviceVerTypeID},
        {cmd::GatewayChanged, &CSnmpDeviceInfoTask::handleGatewayUpdateNotification},
        {cmd::DeviceTypeChanged, &CSnmpDeviceInfoTask::handleDeviceTypeUpdateNotification},
    };
    return handlers;
}

void CSnmpDeviceInfoTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "SNMP Collector: Work Command Code Recieved");
}

// The parameters are read from the inventory; those in the notification are not used.
void CSnmpDeviceInfoTask::handleTopCmdDeviceSNMPChange(const ZarvoCmdMSG& message) {
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt report;
    LogProcess::Info("SNMP Collector: Update Device SNMP Para Request Received");
    if (!decode(message, report, "Decode Failed, ASN Define: AsnNESnmpParamUpdateRpt")) return;
    const u32 neId = report.neID.asUnsigned();
    followUp([neId](std::list<u32>& changed) { // the notification about a new type may come later
        // The polling status is dropped only after the new parameters were read. If that fails,
        // the schedule is left alone.
        if (const u32 code = CSnmpDeviceInfo::getInstance().updateSNMPParaChange(neId, changed))
            LogProcess::Error(code, "The changed SNMP parameters of a device could not be read");
        else
            // The device is polled again, with the new parameters.
            CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
    });
}

void CSnmpDeviceInfoTask::handleTopCmdUpdateDeviceVerTypeID(const ZarvoCmdMSG& message) {
    Pms_Server_Collector::AsnDevAttrUpdateRpt report;
    if (!decode(message, report, "Decode Failed, ASN Define: AsnDevAttrUpdateRpt")) return;
    // Only a carrier for the three values that updateDevVersionbyID() reads: id, type and detailed
    // version. The other fields keep their defaults and must not be taken for the device's real
    // data.
    StDeviceInfo device;
    device.ulDevId = report.neID.asUnsigned();
    device.usDevTypeID = static_cast<u16>(report.neCommInfo.neTypeId.asUnsigned());
    device.strDevDetailVersion = report.neCommInfo.neVersion;
    followUp([device](std::list<u32>& changed) {
        if (const u32 code = CSnmpDeviceInfo::getInstance().updateDevVersionbyID(device, changed))
            LogProcess::Error(code, "The version of a device could not be changed");
    });
}

void CSnmpDeviceInfoTask::handleresCmdNotifyModAttribute(const ZarvoCmdMSG& message) {
    AsnResIfModifyResAttrReqSeqOf request;
    LogProcess::Warn("Received device attribute update notification");
    if (!decode(message, request, "Asn Decode Failed ")) return;
    followUp(
        [request](std::list<u32>& changed) { CSnmpDeviceInfo::getInstance().updateDevAttrInfo(request, changed); });
}

void CSnmpDeviceInfoTask::handleTopoCmdUpdateAttrRes(const ZarvoCmdMSG& message) {
    AsnResourceNotifyList request;
    if (!decode(message, request, "EXT_API Decode Failed, ASN Define: AsnResourceNotifyList")) return;
    // This overload of updateDevInfo() comes from the base class and returns a code. The one for
    // AsnResourceReq returns nothing, so handleResourceRequest() has no result to log.
    followUp([request](std::list<u32>& changed) {
        if (const u32 code = CSnmpDeviceInfo::getInstance().updateDevInfo(request, changed))
            LogProcess::Error(code, "EXT_API Failure in updating Device Info");
    });
}

void CSnmpDeviceInfoTask::handleResourceRequest(const ZarvoCmdMSG& message) {
    AsnResourceReq request;
    if (!decode(message, request, "Decode Failed, ASN Define: AsnResourceReq")) return;
    followUp([request](std::list<u32>& changed) { CSnmpDeviceInfo::getInstance().updateDevInfo(request, changed); });
}

void CSnmpDeviceInfoTask::handleGatewayUpdateNotification(const ZarvoCmdMSG& message) {
    qinventorydctools::QAsnDevicePropertiesLst request;
    if (!decode(message, request, "Decode Failed, ASN Define: QAsnDevicePropertiesLst")) return;
    followUp([request](std::list<u32>& changed) {
        auto& devices = CSnmpDeviceInfo::getInstance();
        // Only receives the results of the loads and is not read. What matters is that the records
        // exist before updateGateways() runs on the whole request.
        DeviceRef device;
        if (g_isRemoteCollector) // can't ask the NE managers when it loads them later
            for (const auto& properties : request)
                retryWhileInventoryIsAway(
                    [&] { return devices.getDevInfoByDevID(properties.iDevID.asUnsigned(), device, true); });
        devices.updateGateways(request, changed);
    });
}

void CSnmpDeviceInfoTask::handleDeviceTypeUpdateNotification(const ZarvoCmdMSG& message) {
    LogProcess::Info("SNMP Collector: Update device type notification received.");
    // The message is copied undecoded, since updateDeviceType() reads it in the job. The shared
    // pointer keeps the task alive until then; with a plain `this`, the task could be gone when
    // the job starts.
    followUp([task = weak_from_this().lock(), message](std::list<u32>& changed) {
        CSnmpDeviceInfo::getInstance().updateDeviceType(task.get(), message, changed);
    });
}
