#include "ipfpm_config/mib/detect_operator.h"

#include "common/result_codes.h"
#include "ipfpm_config/devices/probes.h"
#include "ipfpm_config/mib/base_config_values.h"
#include "ipfpm_config/mib/db_interface.h"
#include "ipfpm_config/mib/snmp_util.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"

#include <algorithm>
#include <cstdlib>

using std::to_string;

namespace {

using KeyValues = std::map<std::string, std::string>;

KeyValues keyValuesOf(const stDetectFlowItem& item) {
    const stDetectFlowInfo& flow = item.oFlowInfo;
    const std::string &ifIndex = item.lstIFInfo.front().strIfIndex, id = to_string(flow.iFlowInstID),
                      direction = to_string(flow.iDirection);
    if (item.iOperation == kQuery)
        return {{"zxGtpFlowIdentifyResultId", id},
                {"zxGtpFlowIdentifyResultIfIndex", ifIndex},
                {"zxGtpFlowIdentifyResultDirection", direction},
                {"zxGtpFlowIdentifyResultStat", ""},
                {"zxGtpFlowIdentifyResultOuterDestIpAddress", ""},
                {"zxGtpFlowIdentifyResultOuterSourceIpAddress", ""},
                {"zxGtpFlowIdentifyResultOuterSourceIpPort", ""},
                {"zxGtpFlowIdentifyResultOuterDestIpPort", ""},
                {"zxGtpFlowIdentifyResultOuterIpProtocol", ""},
                {"zxGtpFlowIdentifyResultOuterIpDscp", ""},
                {"zxGtpFlowIdentifyResultGtpTeId", ""}};
    KeyValues values = {{"zxGtpFlowIdentifyInstId", id},
                        {"zxGtpFlowIdentifyInstIfIndex", ifIndex},
                        {"zxGtpFlowIdentifyInstDirection", direction}};
    if (item.iOperation == kCreate)
        values.insert({{"zxGtpFlowIdentifyInstTimeRange", to_string(item.iTimeRange)},
                       {"zxGtpFlowIdentifyInstInnerSourceIpAddress", flow.strInnerSrcAddr},
                       {"zxGtpFlowIdentifyInstInnerDestIpAddress", flow.strInnerDstAddr},
                       {"zxGtpFlowIdentifyInstOuterSourceIpAddress", flow.strOuterSrcAddr},
                       {"zxGtpFlowIdentifyInstOuterDestIpAddress", flow.strOuterDstAddr}});
    return values;
}

// Keeps the objects that have a value or are queried. Returns 0, or 1 for a row without an index.
u32 FillMibParam(const KeyValues& values, std::vector<stMibParam>& params, bool isQuery) {
    std::vector<stMibParam> kept;
    for (stMibParam& param : params) {
        const std::string* const value = entryOf(values, param.AttrKey);
        if (param.AttrRole == kIndex && !(value && isIndex(*value)))
            return failure(1, "no index " + param.AttrKey + ", OID:" + param.OID);
        if (param.AttrRole != kRowStatus) {
            if (!value || (value->empty() && !isQuery)) continue;
            if (!value->empty()) param.DefaultValue = *value;
        }
        kept.push_back(std::move(param));
    }
    params = std::move(kept);
    return rc::Ok;
}

u32 ConstructMibParam(const stDetectFlowItem& item, MibGroups& groups) {
    const KeyValues values = keyValuesOf(item);
    for (stMibParamGroup& group : groups)
        if (const u32 code = FillMibParam(values, group.Params, item.iOperation == kQuery)) return code;
    return rc::Ok;
}

void FillQueryDetectResult(const MibGroups& groups, stDetectFlowItem& item) {
    KeyValues found;
    for (const stMibParamGroup& group : groups)
        for (const stMibParam& param : group.Params) found.try_emplace(param.AttrKey, param.DefaultValue);
    const std::string direction = getDirectionText(item);
    if (found["zxGtpFlowIdentifyResultStat"] != "1") {
        item.iErrorCode = failure(rc::FlowNotReady, direction + "IPFPM identify result is not ready.");
        return;
    }
    const auto text = [&](const char* key, std::string& value) {
        if (const std::string* const read = entryOf(found, key)) value = *read;
    };
    const auto number = [&](const char* key, int& value) {
        if (const std::string* const read = entryOf(found, key)) value = std::atoi(read->c_str());
    };
    stDetectFlowInfo& flow = item.oFlowInfo;
    text("zxGtpFlowIdentifyResultOuterSourceIpAddress", flow.strOuterSrcAddr);
    text("zxGtpFlowIdentifyResultOuterDestIpAddress", flow.strOuterDstAddr);
    number("zxGtpFlowIdentifyResultOuterSourceIpPort", flow.iOuterSrcPort);
    number("zxGtpFlowIdentifyResultOuterDestIpPort", flow.iOuterDstPort);
    number("zxGtpFlowIdentifyResultOuterIpProtocol", flow.iProtocol);
    number("zxGtpFlowIdentifyResultOuterIpDscp", flow.iDscp);
    text("zxGtpFlowIdentifyResultGtpTeId", item.strGtpTeId);
}

} // namespace

CIPFPMDetectMibOperator& CIPFPMDetectMibOperator::getInstance() {
    static auto& instance = *new OnePerInstallation<CIPFPMDetectMibOperator>;
    return instance.get();
}

CIPFPMDetectMibOperator::CIPFPMDetectMibOperator() : m_params(CIPFPMDBInterface::GetBaseConfParamByRoleAndAction) {}

u32 CIPFPMDetectMibOperator::SetDetectConfMib(const stIPFPMDevInfo& device, stDetectFlowItem& item) {
    stDetectIFInfo& interface = item.lstIFInfo.front();
    if (!interface.iIsQuibMeter) return SetUpMibToDevice(device, item);
    if (interface.snc && SetUpMibToDevice(*interface.snc, item) == rc::Ok) return rc::Ok;
    return SetUpMibToSFP(interface.neID, interface.strIfFDN,
                         {.noMac = "MAC address is empty or SNMP info is null.",
                          .failed = "Set Detect MIB to SNC fail and SNC ID is ",
                          .done = "Set Detect MIB to SNC success and SNC ID is ",
                          .write = [&](const stIPFPMDevInfo& snc) {
                              const u32 code = SetUpMibToDevice(snc, item);
                              if (code == rc::Ok) interface.snc = std::make_shared<const stIPFPMDevInfo>(snc);
                              return code;
                          }});
}

u32 CIPFPMDetectMibOperator::SetUpMibToDevice(const stIPFPMDevInfo& device, stDetectFlowItem& item) {
    const auto paramsFor = [&](int operation) {
        constexpr int detection = 0, itsScene = 4; // in place of role and scene
        MibGroups groups;
        m_params.copy({device.usDevTypeID, device.strDevDetailVersion, detection, operation, itsScene}, groups);
        return groups;
    };
    // Caches them, so that they are available during an outage of the database.
    if (item.iOperation == kCreate) paramsFor(kDelete);
    MibGroups groups = paramsFor(item.iOperation);
    const std::string id = to_string(device.ulDevId);
    if (groups.empty())
        return failure(rc::MibNotSupported,
                       "DevID " + id + ", DevType " + to_string(device.usDevTypeID) + " can not support Detect MIB.");
    if (const u32 code = ConstructMibParam(item, groups)) return code;

    const bool isQuery = item.iOperation == kQuery;
    CIPFPMSnmpUtil snmp(device);
    const u32 code = isQuery ? snmp.GetMibPdus(groups) : snmp.SetMibPdus(groups);
    const std::string what =
        getDirectionText(item) + (isQuery ? "Query Detect MIB values from Device " : "Set Detect MIB to Device ");
    if (code != rc::Ok) return failure(code, what + "fail.DevID:" + id);
    LogProcess::Info(what + "successfully.DevID:" + id);
    if (isQuery) FillQueryDetectResult(groups, item);
    return rc::Ok;
}
