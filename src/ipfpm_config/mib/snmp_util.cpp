/*
 * Turns groups of MIB parameters into SNMP requests for one device and takes the values out of the
 * answers. SetMibPdus and GetMibPdus sort the groups and handle them one by one: a PDU is built,
 * goes through exchange, and comes back holding the answer. exchange picks the transport and keeps
 * the count of silences, which other holders of the device record may share. When a device refuses
 * a write, isDone reads the row back before the failure is reported.
 */
#include "ipfpm_config/mib/snmp_util.h"

#include "common/result_codes.h"
#include "ipfpm_config/devices/common_functions.h"
#include "ipfpm_config/mib/snmp_sessions.h"
#include "pm_common/confidential.h"
#include "pm_common/failure.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "snmp/pp_snmp.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>

using std::to_string;

namespace {

// The order decides more than the place of a binding: instanceOf joins the index values in it, so
// indexes 5 and 2 give ".5.2" or ".2.5". Parameters with equal numbers keep the order they had in
// the group.
std::vector<stMibParam> inPduOrder(std::vector<stMibParam> params) {
    std::ranges::stable_sort(params, {}, &stMibParam::VbOrderNum);
    return params;
}

void setSecret(const stMibParam& param, Vb& binding) {
    // Only these two keys are decrypted; a secret with another AttrKey is sent as it stands.
    if (param.AttrKey != "zxIpfpmMcpAuthKey" && param.AttrKey != "zxIpfpmDcpAuthKey")
        return binding.set_value(param.DefaultValue);
    std::string plain;
    // After a failed decryption the binding stays without a value, but it still goes into the PDU.
    if (CPMSCommonFunctions::decryptPasswordRsa(param.DefaultValue, plain) != 0)
        LogProcess::Error(1, "AuthKey encrypt fail");
    else
        binding.set_value(plain);
    CPMSCommonFunctions::hideCharacters(plain);
}

// An invalid value is skipped; the device then refuses the binding.
void SetVbFromNode(const stMibParam& param, Vb& binding) {
    const std::string& text = param.DefaultValue;
    switch (param.DataType) {
    case kText: return binding.set_value(text);
    case kInteger:
    // The base is fixed at 10, so "010" is ten and not octal eight.
    case kEnumeration: return binding.set_value(static_cast<std::int32_t>(std::strtol(text.c_str(), nullptr, 10)));
    case kIpAddress: return binding.set_value(IpAddress(text));
    case kObjectId: return binding.set_value(Oid(text));
    case kMacAddress: return binding.set_value(macAddress(text));
    // Read as unsigned, because a gauge can reach 4294967295, which strtol can't return where long
    // has 32 bits.
    case kGauge: return binding.set_value(Gauge32{static_cast<u32>(std::strtoul(text.c_str(), nullptr, 10))});
    case kSecret: return setSecret(param, binding);
    default: LogProcess::Warn("CSnmpUtil::SetDevMib,Mib Parameter has unknown data Type");
    }
}

void logParam(const stMibParam& param, const Oid& oid) {
    if (param.DataType == kSecret || !LogProcess::isInfoEnabled()) return;
    std::string key = param.AttrKey;
    std::ranges::transform(key, key.begin(), [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
    // A name containing "auth" in any case hides the value even if the type isn't kSecret:
    // zxIpfpmMcpAuthText contains AUTH in capitals, so its entry shows the OID and an empty value.
    const bool isHidden = key.find("AUTH") != std::string::npos;
    LogProcess::Info("OID : " + oid.get_printable() + "\nValue :" + (isHidden ? "" : param.DefaultValue) +
                     "\nAttrKey : " + param.AttrKey + "\nData Type : " + to_string(param.DataType) +
                     "\nAttribute Role : " + to_string(param.AttrRole));
}

// Returns the end of the OIDs of a group's objects: the row, or ".0" for a single object.
std::string instanceOf(const std::vector<stMibParam>& params) {
    // An index that stands alone doesn't count as a single object: with the value 5 it gives ".5".
    if (params.size() == 1 && params.front().AttrRole != kIndex) return ".0";
    std::string instance;
    for (const stMibParam& param : params)
        if (param.AttrRole == kIndex) instance += "." + param.DefaultValue;
    return instance;
}

// A column OID ending in 316.1.1.8.1.2 and an index of 5 give a binding for 316.1.1.8.1.2.5. A
// table group with nothing but indexes gives an empty PDU, which the callers count as success
// without sending it.
Pdu ConstructPduByParamList(const stMibParamGroup& group, bool withValues) {
    const std::vector<stMibParam> params = inPduOrder(group.Params);
    const std::string instance = group.isSingleObject ? ".0" : instanceOf(params);
    Pdu pdu;
    for (const stMibParam& param : params) {
        // In a group of single objects, even a parameter marked as an index is an object of its
        // own and has to be sent.
        if (param.AttrRole == kIndex && !group.isSingleObject) continue;
        Vb binding(Oid(param.OID + instance));
        logParam(param, binding.get_oid());
        if (withValues) SetVbFromNode(param, binding);
        pdu += std::move(binding);
    }
    return pdu;
}

// Logs why a request has failed, and returns its result.
int getPduStatus(int result, const Pdu& answer) {
    constexpr int tooBig = 1;
    if (result == snmp::Ok) return result;
    std::string text = getErrorMsg(result);
    // A tooBig response may come without bindings, so none is looked up for the log.
    if (result == tooBig)
        text = "SNMP Response PDU Too Big to get Error Message";
    else if (result > 0) {
        // SNMP counts bindings from 1 but get_vb counts from 0: error index 2 means get_vb(1).
        const int index = answer.get_error_index();
        const Vb& refused = answer.get_vb(index - 1);
        text = " \n ErrMsg:" + text + " \n VBListCount:" + to_string(answer.get_vb_count()) +
               " \n ErrVBIndex:" + to_string(index) + " \n ErrVBOid:" + refused.get_printable_oid() +
               " \n ErrVBValue:" + valueForLog(refused);
    }
    LogProcess::Error(static_cast<unsigned>(result), text);
    return result;
}

// Text and the exceptions for missing objects give no value, so their parameters keep the
// DefaultValue they had.
std::optional<std::string> GetValueFromVb(const Vb& binding) {
    switch (binding.get_syntax()) {
    case SnmpSyntax::Integer32:
    case SnmpSyntax::Gauge32:
    case SnmpSyntax::IpAddress: return binding.get_printable_value();
    default: return {};
    }
}

void ParsePduForQuery(const Pdu& answer, std::vector<stMibParam>& params) {
    for (const Vb& binding : answer) {
        const std::string oid = binding.get_printable_oid();
        auto value = GetValueFromVb(binding);
        if (!value) {
            LogProcess::Warn("GetValueFromVb from Vb has returned -1,OIDs are : " + oid);
            continue;
        }
        // The added dot keeps an OID ending in 1.2 from claiming the answer for 1.20.5.
        const auto param = std::ranges::find_if(params, [&](const auto& p) { return oid.starts_with(p.OID + "."); });
        if (param != params.end())
            param->DefaultValue = std::move(*value);
        else
            LogProcess::Warn("This OID can not find in lstMibParam:" + oid);
    }
}

} // namespace

CIPFPMSnmpUtil::CIPFPMSnmpUtil(const stIPFPMDevInfo& device)
    : m_device(device),
      m_overNeChannel(CIPFPMCommonFunctions::getSnmpTypeByDevInfo(device) == 2) {}

// The groups are a copy, so the caller's order stays. Groups written before a failure remain on
// the device; nothing is rolled back.
u32 CIPFPMSnmpUtil::SetMibPdus(MibGroups groups) {
    std::ranges::stable_sort(groups, {}, &stMibParamGroup::PduSortNum);
    for (const stMibParamGroup& group : groups) {
        const int status = SetDevMib(group);
        if (status == 0) continue;
        LogProcess::Error(static_cast<unsigned>(status), "CSnmpUtil::SetMibPdus, Failed to Set the Device Mib");
        return CPMSCommonFunctions::getSNMPErrorCode(status);
    }
    return rc::Ok;
}

// This sorts the caller's own list. After a failure, the groups already read hold the device's
// values and the others their old ones.
u32 CIPFPMSnmpUtil::GetMibPdus(MibGroups& groups) {
    std::ranges::stable_sort(groups, {}, &stMibParamGroup::PduSortNum);
    for (stMibParamGroup& group : groups) {
        const int status = GetDevMib(group);
        if (status == 0) continue;
        LogProcess::Error(static_cast<unsigned>(status), "CSnmpUtil::GetMibPdus, Failed to Get the Device Mib");
        return CPMSCommonFunctions::getSNMPErrorCode(status);
    }
    return rc::Ok;
}

int CIPFPMSnmpUtil::exchange(Pdu& pdu, bool isSet) {
    constexpr int enough = 2;
    std::atomic<int>* const silences = m_device.silences.get();
    // After two time-outs in a row, further requests fail at once instead of waiting. An answer in
    // between, even a refusal, sets the count back to 0.
    if (silences && *silences >= enough) return getPduStatus(snmp::Timeout, pdu);
    const auto send = [&](auto session) { return isSet ? session.SetNodes(pdu) : session.GetNodes(pdu); };
    const int result = m_overNeChannel ? send(SnmpSessionOverQx(m_device)) : send(SnmpSession(m_device));
    if (silences) *silences = result == snmp::Timeout ? *silences + 1 : 0;
    return getPduStatus(result, pdu);
}

int CIPFPMSnmpUtil::SetDevMib(const stMibParamGroup& group) {
    Pdu pdu = ConstructPduByParamList(group, true);
    if (pdu.get_vb_count() == 0) return 0;
    const auto begun = std::chrono::steady_clock::now();
    const int status = exchange(pdu, true);
    // At least one second, because with a time-out of 0 every refusal would look like the answer
    // to a repeated request.
    const std::chrono::seconds timeout(std::max<int>(m_device.stSnmpPara.usTimeout, 1));
    // An answer that took a whole time-out or longer suggests that the first attempt went
    // unanswered. Over the NE channel the time says nothing, because the manager itself may be
    // slow.
    const bool isRepeated = !m_overNeChannel && std::chrono::steady_clock::now() - begun >= timeout;
    if (status > 0 && isDone(group, isRepeated)) return 0;
    const auto isOptional = [](const stMibParam& param) { return param.MibObjectName == "zxSnmpExtErrorCodeEnable"; };
    if (status == 0 || std::ranges::none_of(group.Params, isOptional)) return status;
    LogProcess::Warn("Even set zxSnmpExtErrorCodeEnable fail on device, but we can ignore it.");
    return 0;
}

// If only the answer was lost, the device refuses the repeated request, because the row already exists or is gone.
bool CIPFPMSnmpUtil::isDone(const stMibParamGroup& group, bool isRepeated) {
    const auto rowStatus = std::ranges::find(group.Params, kRowStatus, &stMibParam::AttrRole);
    if (rowStatus == group.Params.end()) return false;
    // These are the RowStatus values createAndGo and destroy. With another status, a refusal stays
    // a failure.
    const std::string &status = rowStatus->DefaultValue, create = "4", destroy = "6";
    // A missing row is what a deletion wants, whether or not the request was repeated.
    if (status == destroy) return IsInstExist(group) == 1;
    // Otherwise the row existed before, and may belong to another measurement.
    return status == create && isRepeated && IsInstExist(group) == 0 && hasValues(group);
}

// Whether the objects on the device have the group's values.
bool CIPFPMSnmpUtil::hasValues(stMibParamGroup group) {
    // A row created with status 4 doesn't read back as 4 but, for example, as 1 (active), so
    // comparing the status would always fail.
    std::erase_if(group.Params,
                  [](const stMibParam& param) { return param.AttrRole == kRowStatus || param.DataType == kSecret; });
    // Both PDUs come from the same group, so their bindings correspond by position. If only
    // indexes are left, both are empty and count as equal.
    const Pdu wanted = ConstructPduByParamList(group, true);
    Pdu found = ConstructPduByParamList(group, false);
    return GetDevMib(found) == 0 &&
           std::ranges::equal(wanted, found, {}, &Vb::get_printable_value, &Vb::get_printable_value);
}

int CIPFPMSnmpUtil::GetDevMib(stMibParamGroup& group) {
    Pdu pdu = ConstructPduByParamList(group, false);
    if (const int status = GetDevMib(pdu)) return status;
    ParsePduForQuery(pdu, group.Params);
    return 0;
}

int CIPFPMSnmpUtil::GetDevMib(Pdu& pdu) {
    if (pdu.get_vb_count() == 0) return 0;
    return exchange(pdu, false);
}

int CIPFPMSnmpUtil::IsInstExist(const stMibParamGroup& group) {
    constexpr int missing = 1, noSuchName = 2; // the code of SNMPv1
    const auto rowStatus = std::ranges::find(group.Params, kRowStatus, &stMibParam::AttrRole);
    if (rowStatus == group.Params.end()) return missing;
    Pdu pdu;
    pdu += Vb(Oid(rowStatus->OID + instanceOf(inPduOrder(group.Params))));
    // SNMPv1 reports a missing object as an error. Later versions answer with status 0 and an
    // exception in the binding, which the syntax check below catches. Other failures are passed
    // on, so they mean neither "exists" nor "missing".
    if (const int status = GetDevMib(pdu)) return status == noSuchName ? missing : status;
    return pdu.get_vb(0).get_syntax() == SnmpSyntax::Integer32 ? 0 : missing;
}
