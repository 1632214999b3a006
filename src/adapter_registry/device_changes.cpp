// Handles changes in the inventory, the topology and the SNMP settings for devices that are already loaded.
#include "adapter_registry/CDeviceInfoMgr.h"

#include "adapter_registry/settings.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/devices/changed_resources.h"
#include "device_info/lookups.h"
#include "loggers/pms_logger.h"
#include "messages/qinventoryne.h"
#include "pm_common/confidential.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "typereflect/Fields.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <array>

void overrideTimes(stDevSNMPPara& para) {
    if (const int timeout = setting("SNMP_TIMEOUT_VALUE")) para.usTimeout = static_cast<u16>(timeout);
    if (const int retries = setting("SNMP_RETRIES_COUNT")) para.usRetries = static_cast<u16>(retries);
}

namespace {

// Whether the parameters differ. Encrypted secrets must be decrypted for this, because each encryption has a different
// result.
bool checkUpdate(stDevSNMPPara now, stDevSNMPPara known) {
    const auto secretsOf = [](stDevSNMPPara& para) {
        return std::array{&para.strGetCommunity, &para.strSetCommunity, &para.strAuthPwd, &para.strPrivPwd};
    };
    for (stDevSNMPPara* para : {&now, &known})
        for (std::string* secret : secretsOf(*para))
            if (std::string plain; CPMSCommonFunctions::decryptPassword(*secret, plain) == 0) secret->swap(plain);
    const bool differ = refl::fields(now) != refl::fields(known);
    for (stDevSNMPPara* para : {&now, &known})
        for (std::string* secret : secretsOf(*para)) CPMSCommonFunctions::hideCharacters(*secret);
    return differ;
}

// Notifications are only sent once, so queries are repeated if the database is unavailable.
template <class Work> u32 withDatabase(const Work& work) {
    u32 code = rc::Ok;
    retryWhileDatabaseIsAway([&] { return (code = work()) != rc::StatementFailed; });
    return code;
}

} // namespace

u32 CDeviceInfoMgr::modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId, std::string version) {
    const Alone alone(*this, devId);
    PMSForgetDevInfo(devId);
    const RecordPtr record = find(devId);
    if (!record) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "the device %u is not added in NMS yet!", devId);
        return rc::Ok;
    }
    const std::string which = " failed for device id :" + std::to_string(devId);
    u16 collectedAs = 0;
    std::string typeName, versionName;
    const u32 code = withDatabase([&]() -> u32 {
        collectedAs = devTypeId;
        if (const u32 failed = mapDevType(collectedAs)) return failed;
        using Inventory = CDeviceAdapterInterfaces;
        const int versionCode = version.empty() ? Inventory::GetDevVersionByDevID(devId, version) : 0;
        const int typeNameCode = Inventory::GetDevTypeNameByDevID(devId, typeName);
        const int versionNameCode = Inventory::GetDevVersionNameByDevID(devId, versionName);
        for (const int failed : {versionCode, typeNameCode, versionNameCode})
            if (failed == rc::StatementFailed) return rc::StatementFailed;
        if (versionCode != 0) LogProcess::Warn("GetDevVersionByDevID" + which);
        if (typeNameCode != 0)
            return failure(rc::NoTypeInfo, "CDeviceAdapterInterfaces::GetDevTypeNameByDevID" + which);
        if (versionNameCode != 0)
            return failure(rc::NoVersionName,
                           "Could not get device version name for device id :" + std::to_string(devId));
        return rc::Ok;
    });
    if (code == rc::StatementFailed) return code;
    CPMSLogger::writeLog({EnLogLevel::Info}, "the device %u type is changed from %u to %u, device version is: %s",
                         devId, record->get()->usDevTypeID, collectedAs, version.c_str());
    const bool needsTarget = !record->get()->bIsSnmpDevice && checkIfSNMP(devTypeId);
    record->change([&](StDeviceInfo& device) { // also when the inventory has no names for them yet
        device.usOrigDevTypeID = devTypeId;
        setType(device, collectedAs);
        device.strDevTypeName = typeName;
        if (!versionName.empty()) device.strDevVersion = versionName;
        if (!version.empty()) device.strDevDetailVersion = version;
        device.bDeleted |= needsTarget; // it is loaded again, with its SNMP parameters
    });
    return code;
}

u32 CDeviceInfoMgr::updateDevInfo(const AsnResourceNotifyList& notification, std::list<u32>& upgraded) {
    u32 result = rc::Ok;
    for (const AsnResourceNotify& resource : notification) {
        const u32 devId = deviceOf(resource.resDN);
        if (devId == 0) continue;
        if (!isKnown(devId)) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, ">>> device not present in PMS!:%u", devId);
            continue;
        }
        u16 devTypeId = 0;
        const u32 code = withDatabase(
            [&] { return static_cast<u32>(CDeviceAdapterInterfaces::GetDevTypeIDByDevID(devId, devTypeId)); });
        if (code != rc::Ok) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "CDeviceAdapterInterfaces::GetDevTypeIDByDevID failed for device id :%u", devId);
            result = rc::NoTypeInfo; // the other devices are still processed
            continue;
        }
        const std::optional<std::string> version = versionOf(resource.lstattr);
        if (version) upgraded.push_back(devId);
        modifyDeviceInfoByDevIdAndDevTypeId(devId, devTypeId, version.value_or(""));
    }
    return result;
}

u32 CDeviceInfoMgr::updateDevInfo(const AsnResourceReq& request) {
    constexpr int kDevice = 1;
    const AsnDistinguishedResource& resource = request.res;
    if (!resource.maintype || !resource.subtype)
        return failure(rc::Failed, "oAsnDistinguishedResource.maintype or oAsnDistinguishedResource.subtype "
                                   "received from TDT is null");
    const u32 devId = *resource.maintype == kDevice ? deviceOf(resource.resDN) : 0;
    if (devId == 0) return failure(rc::Failed, "update not for device!");
    modifyDeviceInfoByDevIdAndDevTypeId(devId, static_cast<u16>(*resource.subtype),
                                        versionOf(request.attrList).value_or(""));
    return rc::Ok;
}

void CDeviceInfoMgr::updateDeviceType(ZarvoTask* task, const ZarvoCmdMSG* message) {
    if (!message) return LogProcess::Warn("Command message is null");
    LogProcess::Info("Collector FW: Begin to update device type.");
    qinventoryne::QAsnNotefyUpdateDevTypeReq request;
    qinventoryne::QAsnNotefyUpdateDevTypeRsp response;
    u32 result = rc::Ok;
    if (!AsnDecode(request, message->body)) {
        result = failure(rc::DecodeFailed, "QAsnNotefyUpdateDevTypeReq Decode failed.");
    } else {
        if (request.updateDevTypeInfoLst.empty()) result = rc::Failed;
        for (const qinventoryne::QAsnNotefyUpdateDevTypeInfo& device : request.updateDevTypeInfoLst)
            if (const u32 code = modifyDeviceInfoByDevIdAndDevTypeId(
                    static_cast<u32>(device.neID), static_cast<u16>(device.typeID), device.version.text())) {
                failure(code, "Failed in modifyDeviceInfoByDevIdAndDevTypeId.");
                result = rc::Failed;
            }
    }
    response.result.result = static_cast<int>(result);
    CPMSCommonFunctions::sendResponseMsg(task, response, message);
    if (result == rc::Ok)
        LogProcess::Info("Success to update device type.");
    else
        LogProcess::Warn("Fail to update device type.");
}

void CDeviceInfoMgr::updateDevName(const AsnNodeAttr& node) {
    const std::string name = node.strLabel ? node.strLabel->text() : "";
    if (name.empty()) return LogProcess::Warn("Empty NE Name, ignored");
    const u32 devId = deviceOf(node.strNodeID);
    if (devId == 0) return;
    if (const RecordPtr record = find(devId))
        record->change([&](StDeviceInfo& device) { device.strDeviceName = name; });
    else
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Device not present in PMS!:%u", devId);
}

u32 CDeviceInfoMgr::updateSNMPParaChange(u32 devId) {
    const Alone alone(*this, devId);
    PMSForgetDevInfo(devId);
    const RecordPtr record = find(devId);
    if (!record) return rc::Ok;
    const DevicePtr old = record->get();
    std::list<stDevProperty> properties;
    if (const u32 code = PMSGetDevProperty({devId}, properties)) return failure(code, "get device property failed");
    std::list<stDevSNMPPara> paras;
    if (const u32 code = PMSGetDevSNMPPara({devId}, paras))
        return failure(code, "Can not update device info, PMSGetDevSNMPPara method call failed");
    if (properties.empty() || paras.empty() || !old->bIsSnmpDevice) return rc::Ok;

    overrideTimes(paras.front());
    if (properties.front().strDevIPAddr == old->strDeviceIpAddress && !checkUpdate(paras.front(), old->stSnmpPara)) {
        CPMSLogger::writeLog({EnLogLevel::Debug},
                             "all SNMP parameter of update device is same SNMP Para for Device Id %u", devId);
        return rc::Ok;
    }
    StDeviceInfo device = *old;
    if (const u32 code = withDatabase([&] { return makeDevInfo(properties.front(), paras.front(), device); }))
        return failure(code, "Can not update device info, makeDevInfo method call failed");
    record->change([&](StDeviceInfo& current) { current = std::move(device); });
    CPMSnmpDeviceMgmt::getInstance()->removeSnmpv3RegInfo(old.get(), false); // registers again with the next request
    return rc::Ok;
}
