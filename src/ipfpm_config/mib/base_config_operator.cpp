#include "ipfpm_config/mib/base_config_operator.h"

#include "common/result_codes.h"
#include "ipfpm_config/devices/common_functions.h"
#include "ipfpm_config/devices/probes.h"
#include "ipfpm_config/mib/base_config_values.h"
#include "ipfpm_config/mib/db_interface.h"
#include "ipfpm_config/mib/query_operator.h"
#include "ipfpm_config/mib/snmp_util.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"

#include <algorithm>

using std::to_string;

namespace {

u32& errorCodeOf(stIPFPMConfResult& result) {
    if (!result.errInfo) result.errInfo.emplace();
    return result.errInfo->errorCode;
}

bool isInstance(const stIPFPMOperatorItem& item) { return item.iRole == kMcpInstance || item.iRole == kDcpInstance; }

// After a rejected deletion: checks whether the instance is still in use.
u32 CheckMmsStatusDelete(const stIPFPMOperatorItem& item, const stIPFPMDevInfo& device, u32 code) {
    int users = 0;
    if (CIPFPMCommonMibOperator::QueryMmsMmi(device, item, users) != 0) return 1;
    return users > 0 ? u32{rc::InstanceInUse} : code;
}

// If a creation was refused, but all rows already exist, it counts as a success.
u32 CheckMmsStatusCreate(const MibGroups& groups, const stIPFPMDevInfo& device) {
    CIPFPMSnmpUtil snmp(device);
    return std::ranges::all_of(
               groups,
               [&](const stMibParamGroup& group) { return group.Params.empty() || snmp.IsInstExist(group) == 0; })
               ? 0
               : 1;
}

u32 CheckMmsStatus(const stIPFPMOperatorItem& item, const MibGroups& groups, const stIPFPMDevInfo& device, u32 code) {
    if (!isInstance(item)) return code;
    if (item.iOperationType == kDelete) return CheckMmsStatusDelete(item, device, code);
    return item.iOperationType == kCreate ? CheckMmsStatusCreate(groups, device) : code;
}

const char* instanceKey(int role, u16 devTypeId) {
    switch (role) {
    case kMcp:
    case kMcpInstance: return "zxIpfpmMcpInstId";
    case kDcp:
    case kDcpInstance: return "zxIpfpmDcpInstId";
    case kTlp: break;
    default: return "";
    }
    std::string tdtName;
    dao::CSqlSession session;
    if (const int code = CPMSCommonDBUtility::getTDTNameByDeviceTypeID(devTypeId, tdtName, session))
        LogProcess::Error(static_cast<unsigned>(code),
                          "Failed to get the TDTName for device type ID: " + to_string(devTypeId));
    return tdtName == "ACCESS" ? "zxIpfpmDcpExtTlpId" : "zxIpfpmDcpTlpId";
}

// Fills the answer to the client: the code, and the location, "10.0.0.1/INSTANCE".
void SetErrInfoToBaseConfRspItem(const stIPFPMOperatorItem& item, const stIPFPMDevInfo& device, u32 code,
                                 stIPFPMConfResult& result) {
    const bool isOwn = code == rc::NoInterfaceIndex || code == rc::InstanceInUse;
    errorCodeOf(result) = isOwn ? code : CIPFPMCommonFunctions::getBaseConfErrorCode(item.iRole, code);
    result.errInfo->errorText = device.strDeviceIpAddress;
    if (const std::string* const instance = valueOf(item, instanceKey(item.iRole, device.usDevTypeID)))
        result.errInfo->errorText += "/" + *instance;
}

} // namespace

CBaseConfMibOperator& CBaseConfMibOperator::getInstance() {
    static auto& instance = *new OnePerInstallation<CBaseConfMibOperator>;
    return instance.get();
}

CBaseConfMibOperator::CBaseConfMibOperator()
    : m_globalGroups(LoadGlobalMibPduToMap()),
      m_params(CIPFPMDBInterface::GetBaseConfParamByRoleAndAction) {}

u32 CBaseConfMibOperator::SetBaseConfMib(const stIPFPMDevInfo& device, const stIPFPMBaseConfItem& request,
                                         stIPFPMConfResult& result, int scene) {
    errorCodeOf(result) = rc::Ok;
    if (request.operatorList.empty())
        LogProcess::Warn("CBaseConfMibOperator::SetBaseConfMib, Set Base configure MIB to Device is empty");
    for (const stIPFPMOperatorItem& item : request.operatorList)
        if (const u32 code = item.iRole == kProbeDcp ? SetUpMibToProbe(item, scene, result)
                                                     : SetUpMibToDevice(item, device, scene, result))
            return code;
    return rc::Ok;
}

u32 CBaseConfMibOperator::SetUpMibToDevice(const stIPFPMOperatorItem& item, const stIPFPMDevInfo& device, int scene,
                                           stIPFPMConfResult& result) {
    u32 code = item.iOperationType == kCreate ? ActivateGlobalMibToDevice(m_globalGroups, item, device) : u32{rc::Ok};
    if (code == rc::Ok) code = SetBaseConfMibToDevice(item, device, scene);
    if (code != rc::Ok) {
        SetErrInfoToBaseConfRspItem(item, device, code, result);
        return failure(code, "Set base configure MIB to Device failed. RoleType:" + to_string(item.iRole) +
                                 ", DevID:" + to_string(device.ulDevId));
    }
    for (const stIPFPMOperatorItem& member : item.memOperatorList)
        if (const u32 failed = SetUpMibToDevice(member, device, scene, result)) return failed;
    return rc::Ok;
}

u32 CBaseConfMibOperator::SetUpMibToProbe(const stIPFPMOperatorItem& item, int scene, stIPFPMConfResult& result) {
    if (item.probe.sncList.empty()) {
        errorCodeOf(result) = rc::NoSnc;
        return failure(rc::NoSnc, "The SFP has no SNC. ");
    }
    SfpWrite what{.offlineLast = true,
                  .noMac = "ESN is empty or snmp info is null.",
                  .failed = "set mib to SNC fail and SNC ID is ",
                  .done = "set mib to SNC success and SNC ID is ",
                  .write = [&](const stIPFPMDevInfo& snc) { return SetUpMibToDevice(item, snc, scene, result); }};
    if (item.iOperationType != kOnSncItself) what.mac = item.probe.strMAC;
    const u32 code = SetUpMibToSFP(item.probe.sncList, what);
    if (code == rc::Ok || errorCodeOf(result) == rc::Ok) errorCodeOf(result) = code; // otherwise the write has set it
    return code;
}

u32 CBaseConfMibOperator::SetBaseConfMibToDevice(const stIPFPMOperatorItem& item, const stIPFPMDevInfo& device,
                                                 int scene) {
    MibGroups groups;
    if (m_params.copy({device.usDevTypeID, device.strDevDetailVersion, item.iRole, item.iOperationType, scene},
                      groups) != 0) {
        LogProcess::Warn("CPathMibOperator::SetUpMibToDevice, Get Mib information from database failed");
        return 1;
    }
    if (groups.empty()) {
        LogProcess::Warn("This Device type is not support the MIB, Device ID : " + to_string(device.ulDevId));
        return rc::MibNotSupported;
    }
    if (const u32 code = ReplaceBaseMibParam(device.usDevTypeID, item, groups)) return code;
    const u32 code = CIPFPMSnmpUtil(device).SetMibPdus(groups);
    return code == rc::Ok ? code : CheckMmsStatus(item, groups, device, code);
}
