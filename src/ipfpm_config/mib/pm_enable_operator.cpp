#include "ipfpm_config/mib/pm_enable_operator.h"

#include "common/result_codes.h"
#include "ipfpm_config/devices/probes.h"
#include "ipfpm_config/mib/db_interface.h"
#include "ipfpm_config/mib/snmp_util.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"

#include <algorithm>

using std::to_string;

namespace {

// Values of "LossEnable" and "DelayEnable".
enum EnSwitch { kOff = 0, kAlone = 2 /* on, but the objects after it are not written */ };

using KeyValues = std::map<std::string, int>;

KeyValues ConstructPMKeyValueList(const stPMEnableItem& item) {
    if (item.iInstanceID < 1) return {};
    KeyValues values = {{"zxIpfpmDcpInstId", item.iInstanceID},
                        {"TlpType", item.iTlpType},
                        {"LossEnable", item.iLossMeasEnable},
                        {"DelayEnable", item.iDelayMeasEnable},
                        {"MeasType", item.iMeasType}};
    if (item.iForwardTlpID) values["ForwardTlpId"] = *item.iForwardTlpID;
    if (item.ibackwardTlpID) values["BackwardTlpId"] = *item.ibackwardTlpID;
    if (item.iTestTime) values["TimeRange"] = *item.iTestTime;
    return values;
}

// Returns 0, or 1 if a row has no index. If a measurement is off, all objects of its group are removed.
u32 ReplaceMibParamValue(const KeyValues& values, std::vector<stMibParam>& params) {
    std::ranges::stable_sort(params, {}, &stMibParam::VbOrderNum);
    std::vector<stMibParam> kept;
    bool dropsTheRest = false;
    for (stMibParam& param : params) {
        if (param.AttrRole != kRowStatus) {
            const int* const value = dropsTheRest ? nullptr : entryOf(values, param.AttrKey);
            if (!value && param.AttrRole == kIndex)
                return failure(1, "CBaseConfMibOperator::ReplaceBaseMibParam, can not find the index key value:" +
                                      param.AttrKey + ", OID: " + param.OID);
            if (!value) continue;
            const bool isSwitch = param.AttrKey == "LossEnable" || param.AttrKey == "DelayEnable";
            if (isSwitch && *value == kOff) {
                params.clear();
                return rc::Ok;
            }
            dropsTheRest = isSwitch && *value == kAlone;
            param.DefaultValue = to_string(*value);
        }
        kept.push_back(std::move(param));
    }
    params = std::move(kept);
    return rc::Ok;
}

u32 ReplacePMMibParam(const stPMEnableItem& item, MibGroups& groups) {
    const KeyValues values = ConstructPMKeyValueList(item);
    for (stMibParamGroup& group : groups)
        if (const u32 code = ReplaceMibParamValue(values, group.Params)) return code;
    return rc::Ok;
}

} // namespace

CPMEnableMibOperator& CPMEnableMibOperator::getInstance() {
    static auto& instance = *new OnePerInstallation<CPMEnableMibOperator>;
    return instance.get();
}

CPMEnableMibOperator::CPMEnableMibOperator() : m_params(CIPFPMDBInterface::GetPMParamByMonitorType) {}

u32 CPMEnableMibOperator::SetPMConfMib(const stIPFPMDevInfo& device, const stPMEnableItem& item, int scene) {
    if (!item.bRoleType) return SetUpMibToDevice(device, item, scene);
    return SetUpMibToSFP(item.neID, item.strFDN,
                         {.noMac = "ESN is empty or snmp info is null.",
                          .failed = "set PM enable mib to SNC fail and SNC ID is ",
                          .done = "set PM enable mib to SNC success and SNC ID is ",
                          .write = [&](const stIPFPMDevInfo& snc) { return SetUpMibToDevice(snc, item, scene); }});
}

u32 CPMEnableMibOperator::SetUpMibToDevice(const stIPFPMDevInfo& device, const stPMEnableItem& item, int scene) {
    MibGroups groups;
    m_params.copy({device.usDevTypeID, device.strDevDetailVersion, scene, item.iMonitorType}, groups);
    if (groups.empty()) {
        LogProcess::Warn("CPathMibOperator::SetUpMibToDevice Device ID " + to_string(device.ulDevId) +
                         " can not support the MIB");
        return rc::MibNotSupported;
    }
    if (const u32 code = ReplacePMMibParam(item, groups)) return code;
    return CIPFPMSnmpUtil(device).SetMibPdus(std::move(groups));
}
