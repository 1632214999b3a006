// Notifications about devices that are already loaded.
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/devices/changed_resources.h"
#include "collect_core/devices/device_records.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/proxy_devices.h"
#include "loggers/pms_logger.h"
#include "messages/qinventoryne.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"

#include <tuple>

// Shared by all notifications that reload a device. It compares the record before and after load()
// and adds the device to `changed` only if the type or a version differs. When load() fails, the
// function returns early, so `changed` stays as it was.
u32 CDeviceRecords::loadAgain(u32 devId, const News& news, std::list<u32>& changed) {
    // Counted before loading, because enter() refuses a record whose reading began before the
    // latest count. It stands outside the repeated part so that one notification counts once,
    // however often the load is tried.
    noteChange(devId);
    return retryWhileInventoryIsAway([&]() -> u32 {
        // Looked up in each attempt, as the device may be deleted while waiting. A device that
        // isn't loaded is no failure: its next load reads the new values anyway.
        const RecordPtr record = find(devId);
        if (!record) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "the device %u is not added in NMS yet!", devId);
            return rc::Ok;
        }
        const DevicePtr before = record->get();
        if (const u32 code = load(devId, news)) return code;
        // enter() changes the contents of the existing record, so the same pointer now yields the
        // new values while `before` still holds the old ones.
        const DevicePtr now = record->get();
        // Only these four fields decide whether the device needs other indicators; a new name,
        // address or SNMP parameter does not count. The type compared is the mapped one.
        const auto versions = [](const StDeviceInfo& device) {
            return std::tie(device.usDevTypeID, device.usDevVersionID, device.strDevVersion,
                            device.strDevDetailVersion);
        };
        const bool isChanged = versions(*now) != versions(*before);
        if (isChanged) changed.push_back(devId);
        if (now->usDevTypeID != before->usDevTypeID)
            CPMSLogger::writeLog({EnLogLevel::Info}, "the device %u type is changed from %u to %u", devId,
                                 before->usDevTypeID, now->usDevTypeID);
        // News without type and version, as from SNMP or gateway notifications, is logged as an
        // update even if the versions are equal. News of type 12 for a device that already has
        // type 12 and the same versions is logged as ignored, although the record was reloaded.
        if (isChanged || (news.devTypeId == 0 && news.version.empty()))
            CPMSLogger::writeLog({EnLogLevel::Info}, "Device updated - device %u, device type %u, version %s", devId,
                                 now->usDevTypeID, now->strDevDetailVersion.c_str());
        else // the type and version in the notification are not new
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Device update ignored - device %u, device type %u, version %s",
                                 devId, now->usDevTypeID, now->strDevDetailVersion.c_str());
        return rc::Ok;
    });
}

u32 CDeviceRecords::modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId, const std::string& version,
                                                        std::list<u32>& changed) {
    return loadAgain(devId, {devTypeId, version}, changed);
}

u32 CDeviceRecords::updateSNMPParaChange(u32 devId, std::list<u32>& changed) {
    if (const u32 code = loadAgain(devId, {.isAboutSnmp = true}, changed))
        return failure(code, "Can not update device info, makeDevInfo method call failed");
    // Done only after a successful reload. The device is looked up again because loadAgain() also
    // succeeds for one that isn't loaded. The temporary pointer from get() lives until the call
    // ends, which keeps the raw pointer valid.
    if (const RecordPtr record = find(devId)) // registers again with the next request
        CPMSnmpDeviceMgmt::getInstance()->removeSnmpv3RegInfo(record->get().get(), false);
    return rc::Ok;
}

Result CDeviceRecords::updateDevInfo(const AsnResourceNotifyList& notification, std::list<u32>& changed) {
    u32 result = rc::Ok;
    for (const AsnResourceNotify& resource : notification) {
        const u32 devId = deviceOf(resource.resDN);
        // A name without a device number is skipped and does not affect the result; deviceOf() has
        // already logged it.
        if (devId == 0) continue;
        const std::string version = versionOf(resource.lstattr).value_or("");
        if (!version.empty()) LogProcess::Warn("got device version update notification!");
        if (modifyDeviceInfoByDevIdAndDevTypeId(devId, 0, version, changed) != rc::Ok)
            result = rc::NoTypeInfo; // the other devices are still processed
    }
    return result;
}

void CDeviceRecords::updateGateways(const qinventorydctools::QAsnDevicePropertiesLst& gateways,
                                    std::list<u32>& changed) {
    for (const qinventorydctools::QAsnDeviceProperties& properties : gateways) {
        stDeviceAccountInfo account;
        account.bIsGateway = properties.bIsGateway;
        account.bUseSSH = properties.bUseSSH;
        account.iDevProtocol = properties.iDevProtocol;
        const u32 devId = properties.iDevID.asUnsigned();
        // Must come before the reload: makeDevInfo() takes the proxy flag over from the known
        // record if the type is the same, so the value set here survives.
        setProxyCollector(devId, CDeviceMgrUtil::isProxyCollectDevice(account));
        modifyDeviceInfoByDevIdAndDevTypeId(devId, 0, "", changed);
    }
}

// Handles a command that may name several devices and sends one answer for all of them, also when
// the message can't be decoded.
void CDeviceRecords::updateDeviceType(ZarvoTask* task, const ZarvoCmdMSG& message, std::list<u32>& changed) {
    LogProcess::Info("Collector FW: Begin to update device type.");
    qinventoryne::QAsnNotefyUpdateDevTypeReq request;
    qinventoryne::QAsnNotefyUpdateDevTypeRsp response;
    u32 result = rc::Ok;
    if (!AsnDecode(request, message.body)) {
        // Drops what was decoded before the error, so the loop below does not process half-read
        // devices.
        request = {};
        result = failure(rc::DecodeFailed, "QAsnNotefyUpdateDevTypeReq Decode failed.");
    } else if (request.updateDevTypeInfoLst.empty()) {
        result = rc::Failed;
    }
    for (const qinventoryne::QAsnNotefyUpdateDevTypeInfo& device : request.updateDevTypeInfoLst) {
        const u32 devId = device.neID.asUnsigned();
        const auto devTypeId = static_cast<u16>(device.typeID);
        const std::string version = device.version.text();
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "Update device for device id :%u, new device type ID is : %u, new device version is %s",
                             devId, devTypeId, version.c_str());
        // Devices that aren't loaded count as success here, since loadAgain() returns rc::Ok for
        // them.
        if (const u32 code = modifyDeviceInfoByDevIdAndDevTypeId(devId, devTypeId, version, changed)) {
            failure(code, "Failed in modifyDeviceInfoByDevIdAndDevTypeId.");
            result = rc::Failed; // the other devices are still processed
        }
    }
    // Set after the loop, so that a single failed device turns the whole answer into a failure.
    response.result.result = result;
    CPMSCommonFunctions::sendResponseMsg(task, response, &message);
    if (result == rc::Ok)
        LogProcess::Info("Success to update device type.");
    else
        LogProcess::Warn("Fail to update device type.");
}
