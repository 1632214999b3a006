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

CDeviceInfoMgr::Alone::Alone(CDeviceInfoMgr& devices, u32 devId) : m_devices(devices), m_devId(devId) {
    std::unique_lock lock(m_devices.m_busyLock);
    m_devices.m_free.wait(lock, [&] { return m_devices.m_busy.insert(m_devId).second; });
}

CDeviceInfoMgr::Alone::~Alone() {
    {
        const std::lock_guard lock(m_devices.m_busyLock);
        m_devices.m_busy.erase(m_devId);
    }
    m_devices.m_free.notify_all();
}

CDeviceInfoMgr* CDeviceInfoMgr::getInstance() {
    static CDeviceInfoMgr instance;
    return &instance;
}

CDeviceInfoMgr::CDeviceInfoMgr() {
    CV3MP2::getInstance();
    CDeviceMgrUtil::Init();
}

DevicePtr CDeviceInfoMgr::findLive(u32 devId) {
    const RecordPtr record = find(devId);
    DevicePtr device = record ? record->get() : nullptr;
    if (!device || device->bDeleted) return nullptr;
    if (device->bIsGetDevAccountSuccess || !CDeviceMgrUtil::isProxyCollectorDevType(device->usDevTypeID)) return device;

    CPMSLogger::writeLog({EnLogLevel::Info}, "%u fail to get device account info last time, get it again.", devId);
    StDeviceInfo refreshed = *device;
    updateProxyDeviceInfo(refreshed);
    if (!refreshed.bIsGetDevAccountSuccess) return device;
    record->change([&](StDeviceInfo& current) {
        current.bIsProxyCollector = refreshed.bIsProxyCollector;
        current.bIsGetDevAccountSuccess = true;
    });
    return record->get();
}

u32 CDeviceInfoMgr::getDeviceInfo(u32 devId, DevicePtr& device) {
    if (!isValidId(devId)) return rc::InvalidDeviceId;
    DevicePtr found = findLive(devId);
    if (!found) {
        const Alone alone(*this, devId);
        found = findLive(devId);
        if (!found) {
            StDeviceInfo loaded;
            if (const u32 code = load(devId, loaded)) return code;
            // A device that comes back may have another SNMPv3 engine or user than the one before.
            if (find(devId) && loaded.pTarget && loaded.pTarget->get_version() == version3) {
                CPMSnmpDeviceMgmt::getInstance()->removeSnmpv3RegInfo(&loaded);
                if (const u32 code = CPMSnmpDeviceMgmt::getInstance()->handleV3Registration(&loaded))
                    return failure(code, "makeDevInfo handleV3Registration failed!");
            }
            enter(std::move(loaded));
            found = find(devId)->get();
        }
    }
    device = std::move(found);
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

u32 CDeviceInfoMgr::load(u32 devId, StDeviceInfo& device) const {
    const std::string which = ", Device ID:" + std::to_string(devId);
    std::list<stDevProperty> properties;
    if (const u32 code = PMSGetDevProperty({devId}, properties); code != rc::Ok || properties.empty()) {
        failure(code, "Call Func failure, Func: getDevInfoByDevID(), "
                      "CallFunc: CDeviceAdapterInterfaces::GetDevProperty()" +
                          which);
        return rc::Failed;
    }
    device.bIsSnmpDevice = checkIfSNMP(properties.front().iDevTypeID);
    std::list<stDevSNMPPara> paras;
    if (device.bIsSnmpDevice) {
        if (const u32 code = PMSGetDevSNMPPara({devId}, paras); code != rc::Ok || paras.empty()) {
            failure(code, "Call Func failure, Func: getDevInfoByDevID(), CallFunc: PMSGetDevSNMPPara()" + which);
            return rc::Failed;
        }
        overrideTimes(paras.front());
    }
    const u32 code = makeDevInfo(properties.front(), device.bIsSnmpDevice ? paras.front() : stDevSNMPPara(), device);
    return code == rc::Ok ? code : failure(code, "Error in loadDevsInfo() method, makeDevInfo method call failed");
}

u32 CDeviceInfoMgr::deleteDeviceInfo(u32 devId) {
    const Alone alone(*this, devId);
    const RecordPtr record = isValidId(devId) ? find(devId) : nullptr;
    if (!record) return rc::InvalidDeviceId;
    record->change([](StDeviceInfo& device) { device.bDeleted = true; });
    PMSForgetDevInfo(devId);
    return rc::Ok;
}

u32 CDeviceInfoMgr::handleSNMPV3DeviceRegistration(const StDeviceInfo& device) {
    if (CPMSnmpDeviceMgmt::getInstance()->handleV3Registration(&device) == rc::Ok) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Fail to register SNMPv3 Parameter for device: %u", device.ulDevId);
    return rc::Failed;
}

void CDeviceInfoMgr::reAddZARVOsnmpv3User(const StDeviceInfo& device) {
    CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(device);
}
