#include "ipfpm_config/mib/base_config_values.h"

#include "common/result_codes.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"

#include <algorithm>

using std::to_string;

namespace {

constexpr u32 kNoIndex = 1;

bool isOneOf(std::string_view key, std::initializer_list<std::string_view> keys) {
    return std::ranges::find(keys, key) != keys.end();
}

// Converts text to an index: its length plus one, then its characters.
std::string indexOfEsn(const std::string& esn) {
    std::string index = "." + to_string(esn.size() + 1);
    for (const unsigned char character : esn) index += "." + to_string(character);
    return index;
}

std::string described(const stMibParam& param) {
    return "key: " + param.AttrKey + " value: " + param.DefaultValue + ", OID: " + param.OID;
}

std::vector<std::string> valuesOf(const stIPFPMOperatorItem& item, const std::string& key) {
    std::vector<std::string> values;
    for (const stIPFPMParamItem& given : item.paramList)
        if (given.strAttrKey == key) values.push_back(given.srtValue);
    return values;
}

u32 ReplacePduParamValue(u16 devTypeId, const stIPFPMOperatorItem& item, std::vector<stMibParam>& params) {
    u32 result = rc::Ok;
    bool isCancelled = false;
    std::vector<stMibParam> kept;
    for (stMibParam& param : params) {
        const std::string& key = param.AttrKey;
        const auto values = valuesOf(item, key);
        if (param.AttrRole == kRowStatus) {
            kept.push_back(param);
        } else if (values.empty()) {
            if (param.AttrRole != kIndex) continue;
            if (isOneOf(key, {"zxIpfpmDcpAuthKeyId", "zxIpfpmMcpAuthKeyId", "zxIpfpmDcpNexthopIp"})) {
                LogProcess::Warn("DcpAuthKeyId or McpAuthKeyId or zxIpfpmDcpNexthopIp cannot find in client. That mean "
                                 "does not need to deploy to device.");
                isCancelled = true;
            } else
                result = failure(kNoIndex, "CBaseConfMibOperator::ReplacePduParamValue, can not find the index " +
                                               described(param));
        } else if (isOneOf(key, {"zxIpfpmDcpTlpIfIndex", "zxIpfpmDcpTlpExtIfIndex"}) &&
                   std::ranges::count(values, "NA") != 0) {
            return failure(rc::NoInterfaceIndex,
                           "CBaseConfMibOperator::ReplacePduParamValue, the index of interface for TLP is NA, " +
                               described(param));
        } else if (param.AttrRole == kIndex && !std::ranges::all_of(values, isIndex)) {
            LogProcess::Warn("CBaseConfMibOperator::ReplacePduParamValue, unusable index " + described(param));
            return kNoIndex;
        } else if (key == "zxIpfpmDcpInstMcpVpnType" &&
                   CSnmpTypeMap::getInstance()->getCollectionMethod(devTypeId) == 2) {
            LogProcess::Warn("CBaseConfMibOperator::ReplacePduParamValue, KWB does not support manage VPN!");
        } else {
            if (key == "zxQuibEngineCfgSaveAction") param.OID += indexOfEsn(item.probe.strESN);
            param.DefaultValue = values.front();
            kept.push_back(param);
        }
    }
    params = isCancelled ? std::vector<stMibParam>() : std::move(kept);
    return isCancelled ? u32{rc::Ok} : result;
}

// Returns the additional rows of a table: one for each additional value of the first multi-set object in the request.
// The other multi-set objects get their additional values in order, and after the last one their first value again.
std::vector<stMibParamGroup> ConstructMultiMibParam(const stIPFPMOperatorItem& item, const stMibParamGroup& first) {
    const auto& params = first.Params;
    const auto leading = std::ranges::find(params, 1u, &stMibParam::IsMultiSetOID);
    const std::size_t rows = leading == params.end() ? 0 : valuesOf(item, leading->AttrKey).size();
    std::vector<stMibParamGroup> further(rows > 1 ? rows - 1 : 0, first);
    for (std::size_t place = 0; place < params.size(); ++place) {
        if (params[place].IsMultiSetOID != 1) continue;
        const auto values = valuesOf(item, params[place].AttrKey);
        for (std::size_t row = 1; row < std::min(rows, values.size()); ++row)
            further[row - 1].Params[place].DefaultValue = values[row];
    }
    return further;
}

} // namespace

const std::string* valueOf(const stIPFPMOperatorItem& item, std::string_view key) {
    const auto param = std::ranges::find(item.paramList, key, &stIPFPMParamItem::strAttrKey);
    return param == item.paramList.end() ? nullptr : &param->srtValue;
}

bool isIndex(std::string_view text) {
    return !text.empty() && text.find_first_not_of("0123456789.") == std::string_view::npos;
}

u32 ReplaceBaseMibParam(u16 devTypeId, const stIPFPMOperatorItem& item, MibGroups& groups) {
    MibGroups filled;
    for (stMibParamGroup& group : groups) {
        if (const u32 code = ReplacePduParamValue(devTypeId, item, group.Params)) {
            LogProcess::Warn("CBaseConfMibOperator::ReplaceBaseMibParam, replace pdu param value failed");
            return code;
        }
        filled.push_back(std::move(group));
        if (filled.back().IsMultiMibTable)
            std::ranges::move(ConstructMultiMibParam(item, filled.back()), std::back_inserter(filled));
    }
    for (int place = 0; stMibParamGroup & group : filled) group.PduSortNum = ++place;
    groups = std::move(filled);
    return rc::Ok;
}
