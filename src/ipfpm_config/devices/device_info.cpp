#include "ipfpm_config/devices/device_info.h"

#include "common/result_codes.h"
#include "device_info/lookups.h"
#include "ipfpm_config/devices/common_functions.h"
#include "ipfpm_config/devices/communicator.h"
#include "ipfpm_config/settings.h"
#include "messages/commands.h"
#include "messages/qtransinventoryne.h"
#include "pm_common/devices.h"
#include "pm_common/loaded.h"

#include <algorithm>

using std::to_string;

CIPFPMDeviceInfoMgr& CIPFPMDeviceInfoMgr::getInstance() {
    static auto& instance = *new OnePerInstallation<CIPFPMDeviceInfoMgr>;
    return instance.get();
}

u32 CIPFPMDeviceInfoMgr::getDeviceInfo(u32 devId, stIPFPMDevInfo& device) {
    if (devId == 0 || devId == ~0u) {
        LogProcess::Warn("Error in CIPFPMDeviceInfoMgr::getDeviceInfo(),devID: " + to_string(devId));
        return rc::InvalidDeviceId;
    }
    std::list<stDevProperty> properties;
    if (CDeviceAdapterInterfaces::GetDevProperty({devId}, properties) != 0 || properties.empty()) {
        failure(rc::NoDeviceProperty, "Could not get device property, Device ID: " + to_string(devId));
        return rc::Failed;
    }
    std::list<stDevSNMPPara> paras;
    if (PMSGetDevSNMPPara({devId}, paras) != 0 || paras.empty())
        return failure(rc::NoSnmpParameters,
                       "Call Func failure, Func: PMSGetDevSNMPPara(), Device ID: " + to_string(devId));
    return makeDevInfo(properties.front(), std::move(paras.front()), device);
}

u32 CIPFPMDeviceInfoMgr::makeDevInfo(const stDevProperty& property, stDevSNMPPara para, stIPFPMDevInfo& device) {
    if (property.strDevDetailVersion.empty())
        return failure(rc::NoDeviceOfType,
                       "Could not get device detail version for device id : " + to_string(property.iDevID));
    if (const int timeout = setting("IPFPM_SNMP_TIMEOUT_VALUE")) para.usTimeout = static_cast<u16>(timeout);
    if (const int retries = setting("IPFPM_SNMP_RETRIES_COUNT")) para.usRetries = static_cast<u16>(retries);
    device = {};
    device.ulDevId = property.iDevID;
    device.usDevTypeID = property.iDevTypeID;
    device.strDevDetailVersion = property.strDevDetailVersion;
    device.strDeviceIpAddress = property.strDevIPAddr;
    device.stSnmpPara = std::move(para);
    if (CIPFPMCommonFunctions::getSnmpTypeByDevInfo(device) == 2)
        return GetKWBIpByDevID(property.iDevID, device.strKWBAddress);
    return rc::Ok;
}

// Queries the manager each time, because nothing may be written through one that is silent: a write waits for up to ten
// minutes.
u32 CIPFPMDeviceInfoMgr::GetKWBIpByDevID(u32 devId, std::string& address) {
    qtransinventoryne::QAsnGetPTNTransNEInfoReq request;
    request.lstNEID.push_back(devId);
    qtransinventoryne::QAsnGetPTNTranNEInfoRsp response;
    if (const u32 code = CIPFPMComnunicatorInterface::sendNECmd(request, cmd::GetTransNEInfo, devId, response))
        return code;
    const std::lock_guard lock(m_lock);
    std::string& known = m_kwbAddresses[devId];
    if (response.errMsg.result != 0) {
        LogProcess::Warn("CBaseConfMibOperator::ReplaceMcpDcpID: Get KWB device IP failed!");
    } else {
        const auto matches = [&](const auto& ne) { return ne.strIP && ne.neID.asUnsigned() == devId; };
        const auto ne = std::ranges::find_if(response.lstNEInfo, matches);
        if (ne != response.lstNEInfo.end() && !ne->strIP->empty())
            known = ne->strIP->text();
        else
            LogProcess::Warn("CIPFPMDeviceInfoMgr::GetKWBIpByDevID, can't find KWB info in response!");
    }
    address = known;
    return rc::Ok;
}

u32 CommandDevices::get(u32 devId, stIPFPMDevInfo& device) {
    {
        const std::lock_guard lock(m_lock);
        if (const stIPFPMDevInfo* const known = entryOf(m_known, devId)) {
            device = *known;
            return rc::Ok;
        }
    }
    if (const u32 code = CIPFPMDeviceInfoMgr::getInstance().getDeviceInfo(devId, device)) return code;
    device.silences = std::make_shared<std::atomic<int>>(0);
    const std::lock_guard lock(m_lock);
    device = m_known.try_emplace(devId, device).first->second;
    return rc::Ok;
}
