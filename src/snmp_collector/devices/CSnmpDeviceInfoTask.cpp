#include "snmp_collector/devices/CSnmpDeviceInfoTask.h"

#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "device_info/lookups.h"
#include "device_info/polling/poll_schedule.h"
#include "device_info/proxy_devices.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qinventorydctools.h"
#include "messages/qinventoryne.h"
#include "messages/topology.h"
#include "pm_common/command_handlers.h"
#include "snmp_collector/collection_tasks/CSnmpNEUpgradeHandler.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

namespace {

void upgrade(const std::list<u32>& changed) {
    if (!changed.empty()) CSnmpNEUpgradeHandler::handleNEUpgrade(changed);
}

// `read` queries the changes from the inventory, and adds the devices whose collections need other indicators.
void followUp(std::function<void(std::list<u32>& changed)> read) {
    FollowUps::fromInventory().add([read = std::move(read)] {
        std::list<u32> changed;
        retryWhileInventoryIsAway([&] { read(changed); });
        upgrade(changed);
    });
}

} // namespace

std::span<const CommandHandler<CSnmpDeviceInfoTask>> CSnmpDeviceInfoTask::commands() {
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
    FollowUps::fromInventory().add([neId] {
        auto& devices = CSnmpDeviceInfo::getInstance();
        std::list<u32> changed; // the notification about a new type may come later, and then changes nothing
        const u32 code = devices.compare(neId, changed, [&] {
            return retryWhileInventoryIsAway([&] { return devices.updateSNMPParaChange(neId); });
        });
        if (code != rc::Ok)
            LogProcess::Error(code, "The changed SNMP parameters of a device could not be read");
        else
            // The device is polled again, with the new parameters.
            CSnmpDevPollSchedule::getInstance()->removeDevPollingStatus(neId);
        upgrade(changed);
    });
}

void CSnmpDeviceInfoTask::handleTopCmdUpdateDeviceVerTypeID(const ZarvoCmdMSG& message) {
    Pms_Server_Collector::AsnDevAttrUpdateRpt report;
    if (!decode(message, report, "Decode Failed, ASN Define: AsnDevAttrUpdateRpt")) return;
    StDeviceInfo device;
    device.ulDevId = report.neID.asUnsigned();
    device.usDevTypeID = static_cast<u16>(report.neCommInfo.neTypeId.asUnsigned());
    device.strDevTypeName = report.neCommInfo.neTypeName;
    device.strDevDetailVersion = report.neCommInfo.neVersion;
    followUp([device](std::list<u32>& changed) {
        auto& devices = CSnmpDeviceInfo::getInstance();
        if (const u32 code =
                devices.compare(device.ulDevId, changed, [&] { return devices.updateDevVersionbyID(device); }))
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
    auto& devices = CSnmpDeviceInfo::getInstance();
    for (const qinventorydctools::QAsnDeviceProperties& properties : request) {
        stDeviceAccountInfo account;
        account.bIsGateway = properties.bIsGateway;
        account.bUseSSH = properties.bUseSSH;
        account.iDevProtocol = properties.iDevProtocol;
        DevicePtr device;
        const u32 devId = properties.iDevID.asUnsigned();
        constexpr bool isRegisteredLater = true; // other work must not wait for a device that doesn't respond
        if (devices.getDevInfoByDevID(devId, device, isRegisteredLater) == rc::Ok)
            devices.setProxyCollector(devId, CDeviceMgrUtil::isProxyCollectDevice(account));
    }
}

void CSnmpDeviceInfoTask::handleDeviceTypeUpdateNotification(const ZarvoCmdMSG& message) {
    qinventoryne::QAsnNotefyUpdateDevTypeReq request;
    qinventoryne::QAsnNotefyUpdateDevTypeRsp response;
    LogProcess::Info("SNMP Collector: Update device type notification received.");
    if (!decode(message, request, "QAsnNotefyUpdateDevTypeReq Decode failed.")) {
        response.result.result = u32{rc::DecodeFailed};
        return CPMSCommonFunctions::sendResponseMsg(this, response, &message);
    }
    std::list<u32> updated;
    for (const auto& change : request.updateDevTypeInfoLst) {
        StDeviceInfo device;
        device.ulDevId = change.neID.asUnsigned();
        device.usDevTypeID = static_cast<u16>(change.typeID.asUnsigned());
        device.strDevDetailVersion = change.version;
        PMSForgetDevInfo(device.ulDevId);
        structDeviceInfo known;
        PMSGetDeviceInfoByDevID(device.ulDevId, known);
        std::list<DevTypeInfo> types;
        if (PMSGetDevTypeInfoByTypeIDAndVerID(device.usDevTypeID, static_cast<int>(known.nDevVersionID), types)) {
            CPMSLogger::writeLog(
                {EnLogLevel::Warn},
                "CDeviceAdapterInterfaces::GetDevTypeInfoByDevTypeIDAndDevVersionID failed for device id :%u",
                device.ulDevId);
            continue;
        }
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "Update device for device id :%u, new device type ID is : %u, new device version is %s",
                             device.ulDevId, device.usDevTypeID, device.strDevDetailVersion.c_str());
        // Does nothing for devices that are not polled here.
        CSnmpDeviceInfo::getInstance().updateDevVersionbyID(device);
        updated.push_back(device.ulDevId);
    }
    const bool isDone = !updated.empty() && updated.size() == request.updateDevTypeInfoLst.size();
    if (isDone)
        LogProcess::Info("Success to update device type.");
    else
        LogProcess::Warn("Fail to update device type.");
    response.result.result = u32{isDone ? rc::Ok : rc::Failed};
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
    upgrade(updated);
}
