#include "ipfpm_config/mib/query_operator.h"

#include "common/result_codes.h"
#include "ipfpm_config/devices/device_info.h"
#include "ipfpm_config/mib/base_config_values.h"
#include "ipfpm_config/mib/snmp_util.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "snmp/values.h"

#include <cstdlib>
#include <functional>

using std::to_string;

namespace {

#define IPFPM_MIB "1.3.6.1.4.1.32473.5.25.316."
constexpr const char *kMcpEnable = IPFPM_MIB "1.1.1.1", *kMaxInstances = IPFPM_MIB "1.2.1.1.0",
                     *kCurrentInstances = IPFPM_MIB "1.2.1.2.0", *kMcpInstanceUsers = IPFPM_MIB "1.1.9.1.1",
                     *kDcpInstanceUsers = IPFPM_MIB "2.1.16.1.1", *kTlpOfInterface = IPFPM_MIB "2.1.15.1.2",
                     *kTlpOfAccessInterface = IPFPM_MIB "2.1.17.1.2", *kTlpUsed = IPFPM_MIB "2.1.14.1.2",
                     *kAccessTlpUsed = IPFPM_MIB "2.1.18.1.2";
#undef IPFPM_MIB

using Values = std::map<std::string, int>;

// Reads the integers in these objects. Objects that are missing or not integers are skipped. 0: the device has
// answered.
int read(const stIPFPMDevInfo& device, std::initializer_list<std::string> oids, Values& values) {
    Pdu pdu;
    for (const std::string& oid : oids) pdu += Vb(Oid(oid));
    if (const int status = CIPFPMSnmpUtil(device).GetDevMib(pdu)) {
        LogProcess::Warn("CIPFPMCommonMibOperator, call function GetDevMib failed; Device ID " +
                         to_string(device.ulDevId));
        return status;
    }
    for (const Vb& binding : pdu) {
        int value = 0;
        if (binding.get_syntax() == SnmpSyntax::Integer32 && binding.get_value(value) == 0)
            values[binding.get_printable_oid()] = value;
        else
            LogProcess::Warn("GetValueFromVb from Vb has returned -1,OIDs are : " + binding.get_printable_oid());
    }
    return 0;
}

u32 take(const Values& values, const std::string& oid, int& value, u32 missing) { // 0, or the code for a missing one
    const int* const found = entryOf(values, oid);
    if (!found) return missing;
    value = *found;
    return rc::Ok;
}

u32 onDevice(CommandDevices& devices, u32 neId, const std::function<u32(const stIPFPMDevInfo&)>& ask) {
    stIPFPMDevInfo device;
    if (devices.get(neId, device) == rc::Ok) return ask(device);
    return failure(rc::InvalidDeviceId,
                   "CIPFPMCommonMibOperator, call function getDeviceInfo failed; Device ID " + to_string(neId));
}

std::optional<std::string> GetTDTNameByNEID(u32 neId) {
    dao::CSqlSession session;
    std::string name;
    const int code = CDBResourcePlugin::getTDTNameByNEID(neId, session, name);
    if (code == 0) return name;
    LogProcess::Error(static_cast<unsigned>(code), "Failed to get the TDTName for device ID: " + to_string(neId));
    return {};
}

// Access devices have separate tables, with the index ".INTERFACE.VLAN.ONU.ONU TYPE.ONU PORT". Nullopt: the query
// doesn't contain all parts.
std::optional<std::string> GetAccessResIndex(const stTlpInfoQuery& query) {
    std::string index = "." + to_string(std::strtoul(query.strIfIndex.c_str(), nullptr, 10)) + "." + query.strVlanId;
    for (const char* const name : {"ONUID", "ONUTYPE", "ONUPORTID"}) {
        const std::string* const value = entryOf(query.extendAttrList, name);
        if (!value) {
            LogProcess::Warn(std::string("Failed to get the ") + name + " for device ID: " + to_string(query.neID));
            return {};
        }
        index += "." + *value;
    }
    return index;
}

u32 GetMCPLoadFromDevice(const stIPFPMDevInfo& device, stMcpLoadResult& result) {
    const stMibParam enable{.OID = kMcpEnable, .DefaultValue = "1", .AttrRole = kRowStatus, .DataType = kInteger};
    if (CIPFPMSnmpUtil(device).SetMibPdus({{.Params = {enable}}}) != 0)
        return failure(rc::McpLoadFailed, "SetMibToDevice fail. Device ID is " + to_string(device.ulDevId));
    Values values;
    read(device, {kMaxInstances, kCurrentInstances}, values);
    const u32 code = take(values, kMaxInstances, result.maxInstNum, rc::McpLoadFailed);
    return std::max(code, take(values, kCurrentInstances, result.currentInstNum, rc::McpLoadFailed));
}

u32 GetTLPInfoFromDevice(const stIPFPMDevInfo& device, const stTlpInfoQuery& query, stTlpInfoResult& result) {
    const bool isAccess = GetTDTNameByNEID(query.neID) == "ACCESS";
    const auto index = isAccess ? GetAccessResIndex(query) : "." + query.strIfIndex + "." + query.strVlanId;
    if (query.strIfIndex == "NA" || !index)
        return failure(rc::NoInterfaceIndex, "CIPFPMCommonMibOperator::ConstructPduForTLPInfo, no index of interface " +
                                                 query.strIfFDN + ", DevID:" + to_string(query.neID));
    const std::string oid = (isAccess ? kTlpOfAccessInterface : kTlpOfInterface) + *index;
    Values values;
    read(device, {oid}, values);
    return take(values, oid, result.iTlpID, rc::TlpInfoFailed);
}

u32 CheckTLPIdUsedFromDevice(const stIPFPMDevInfo& device, const stTlpIdUsedQuery& query, stTlpIdUsedResult& result) {
    const auto tdtName = GetTDTNameByNEID(query.neID);
    if (!tdtName) return rc::TlpIdFailed;
    const std::string oid = (tdtName == "ACCESS" ? kAccessTlpUsed : kTlpUsed) + ("." + to_string(query.iTlpID));
    Values values;
    read(device, {oid}, values);
    return take(values, oid, result.iTlpIdUsed, rc::TlpIdFailed);
}

template <class Result, class Query> std::vector<Result>
askEach(const std::vector<Query>& queries, u32 (*ask)(const stIPFPMDevInfo&, const Query&, Result&)) {
    std::vector<Result> results;
    CommandDevices devices;
    for (const Query& query : queries) {
        Result& result = results.emplace_back(Result{.iSeq = query.iSeq});
        result.errorCode =
            onDevice(devices, query.neID, [&](const auto& device) { return ask(device, query, result); });
    }
    return results;
}

} // namespace

namespace CIPFPMCommonMibOperator {

std::vector<stMcpLoadResult> QueryMCPLoad(const std::vector<u32>& neIds) {
    std::vector<stMcpLoadResult> results;
    CommandDevices devices;
    for (const u32 neId : neIds) {
        auto& result = results.emplace_back(stMcpLoadResult{.neID = neId});
        result.errorCode =
            onDevice(devices, neId, [&](const auto& device) { return GetMCPLoadFromDevice(device, result); });
    }
    return results;
}

std::vector<stTlpInfoResult> QueryTLPInfo(const std::vector<stTlpInfoQuery>& queries) {
    return askEach(queries, GetTLPInfoFromDevice);
}

std::vector<stTlpIdUsedResult> QueryTLPIdUsed(const std::vector<stTlpIdUsedQuery>& queries) {
    return askEach(queries, CheckTLPIdUsedFromDevice);
}

u32 QueryMmsMmi(const stIPFPMDevInfo& device, const stIPFPMOperatorItem& item, int& users) {
    const bool isMcp = item.iRole == kMcpInstance;
    const std::string* const instance = valueOf(item, isMcp ? "zxIpfpmMcpInstId" : "zxIpfpmDcpInstId");
    if (!instance || instance->empty()) {
        LogProcess::Warn("Can not find the mms id in the operator item's param list");
        return 1;
    }
    const std::string oid = (isMcp ? kMcpInstanceUsers : kDcpInstanceUsers) + ("." + *instance);
    Values values;
    const int status = read(device, {oid}, values);
    take(values, oid, users, rc::Failed);
    return static_cast<u32>(status);
}

} // namespace CIPFPMCommonMibOperator
