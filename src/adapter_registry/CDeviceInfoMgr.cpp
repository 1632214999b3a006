#include "adapter_registry/CDeviceInfoMgr.h"

#include "adapter_registry/settings.h"
#include "dbgate/dbgate.h"
#include "device_info/lookups.h"
#include "device_info/polling/v3_mp.h"
#include "device_info/proxy_devices.h"
#include "loggers/pms_logger.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "snmp/target.h"

// Depends on the category of the type; if there is none, SNMP is used.
bool CDeviceInfoMgr::checkIfSNMP(u16 devTypeId) {
    dao::CSqlSession session;
    std::string tdtName;
    CPMSCommonDBUtility::getTDTNameByDeviceTypeID(devTypeId, tdtName, session);
    const bool isSnmp = tdtName != "IP-PTN" && tdtName != "TRANSMISSION" && tdtName != "K8TRANS";
    LogProcess::Info(
        (isSnmp ? "The Device Protocol has been set to SNMP." : "The Device Protocol has been set to QX protocol.") +
        tdtName);
    return isSnmp;
}

CDeviceInfoMgr* CDeviceInfoMgr::getInstance() {
    static CDeviceInfoMgr instance;
    return &instance;
}

CDeviceInfoMgr::CDeviceInfoMgr() {
    CV3MP2::getInstance();
    CDeviceMgrUtil::Init();
}

u32 CDeviceInfoMgr::getDeviceInfo(u32 devId, DevicePtr& device) {
    if (!isValidId(devId)) return rc::InvalidDeviceId;
    RecordPtr record = find(devId);
    if (!record) {
        const u32 code = load(devId, {});
        record = find(devId);
        if (!record) return code == rc::Ok ? u32{rc::Failed} : code;
    }
    device = record->get();
    if (device->bIsGetDevAccountSuccess) return rc::Ok;

    CPMSLogger::writeLog({EnLogLevel::Info}, "%u fail to get device account info last time, get it again.", devId);
    StDeviceInfo refreshed = *device;
    updateProxyDeviceInfo(refreshed);
    if (!refreshed.bIsGetDevAccountSuccess) return rc::Ok;
    setManagersAnswer(*record, refreshed.bIsProxyCollector);
    device = record->get();
    return rc::Ok;
}

u32 CDeviceInfoMgr::getSummary(u32 devId, structDeviceInfo& summary) {
    DevicePtr device;
    const u32 code = getDeviceInfo(devId, device);
    if (device) {
        summary.usDevTypeID = device->usDevTypeID;
        summary.nDevVersionID = device->usDevVersionID;
        summary.strDevVersion = device->strDevVersion;
        summary.strDevDetailVersion = device->strDevDetailVersion;
        return rc::Ok;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "CDeviceInfoMgr::getDeviceInfo Call Failed, DevId: %u,  ErrorCode : %u",
                         devId, code);
    if (PMSGetDeviceInfoByDevID(devId, summary) == rc::Ok) return mapDevType(summary.usDevTypeID);
    CPMSLogger::writeLog({EnLogLevel::Warn}, "PMSGetDeviceInfoByDevID Call Failed, DevId: %u", devId);
    return code;
}

u32 CDeviceInfoMgr::load(u32 devId, const News& news) {
    const u32 changesBefore = changes();
    const std::string which = ", Device ID:" + std::to_string(devId);
    std::list<stDevProperty> properties;
    if (const u32 code = getProperties({devId}, news, properties); code != rc::Ok || properties.empty()) {
        failure(code, "Call Func failure, Func: getDevInfoByDevID(), "
                      "CallFunc: CDeviceAdapterInterfaces::GetDevProperty()" +
                          which);
        return rc::Failed;
    }
    StDeviceInfo device;
    device.bIsSnmpDevice = checkIfSNMP(properties.front().iDevTypeID);
    std::list<stDevSNMPPara> paras(1);
    if (device.bIsSnmpDevice) {
        paras.clear();
        if (const u32 code = PMSGetDevSNMPPara({devId}, paras); code != rc::Ok || paras.empty()) {
            failure(code, "Call Func failure, Func: getDevInfoByDevID(), CallFunc: PMSGetDevSNMPPara()" + which);
            return rc::Failed;
        }
        if (const int timeout = setting("SNMP_TIMEOUT_VALUE")) paras.front().usTimeout = static_cast<u16>(timeout);
        if (const int retries = setting("SNMP_RETRIES_COUNT")) paras.front().usRetries = static_cast<u16>(retries);
    }
    if (const u32 code = makeDevInfo(properties.front(), paras.front(), news, device, true))
        return failure(code, "Error in loadDevsInfo() method, makeDevInfo method call failed");
    return enter(std::move(device), changesBefore) ? rc::Ok : load(devId, news);
}

u32 CDeviceInfoMgr::handleSNMPV3DeviceRegistration(const StDeviceInfo& device) {
    if (CPMSnmpDeviceMgmt::getInstance()->handleV3Registration(&device) == rc::Ok) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Fail to register SNMPv3 Parameter for device: %u", device.ulDevId);
    return rc::Failed;
}

void CDeviceInfoMgr::reAddZARVOsnmpv3User(const StDeviceInfo& device) {
    CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(device);
}
