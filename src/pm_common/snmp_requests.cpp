#include "pm_common/snmp_requests.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "pm_common/texts.h"
#include "snmp/pp_snmp.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <cctype>

namespace {

constexpr int32_t kFirstSystemCode = 0x01000000;
constexpr uint32_t kNoSuchName = 2;

// Engine ids stand in the inventory as hexadecimal text; one that arrives as bytes stays as it is.
OctetStr engineIdOf(const std::string& text) {
    std::string_view digits = text;
    if (digits.starts_with("0x")) digits.remove_prefix(2);
    if (digits.size() < 10 || digits.size() % 2 ||
        !std::ranges::all_of(digits, [](unsigned char c) { return std::isxdigit(c); }))
        return text;
    OctetStr bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2)
        bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

} // namespace

namespace CPMSCommonFunctions {

uint32_t getSNMPErrorCode(int64_t result) {
    const auto code = static_cast<int32_t>(result);
    if (code == 0) return rc::Ok;
    if (code == snmp::Timeout) return rc::DeviceTimeout;
    return code < kFirstSystemCode ? uint32_t(rc::SnmpFailed) : static_cast<uint32_t>(code);
}

uint32_t getSNMPCLASSErrorCode(int64_t result) { return getSNMPErrorCode(result); }

bool isSNMPErrorCode(uint32_t& code) {
    const auto result = static_cast<int32_t>(code);
    if (result != snmp::Timeout && result < kFirstSystemCode) return false;
    code = getSNMPErrorCode(result);
    return true;
}

uint32_t getNmsErrorMsgForSnmpResult(int64_t result, uint16_t devType, std::string& text) {
    constexpr int noCreation = 11, inconsistentName = 18; // "no such row" of some devices
    const auto status = static_cast<int32_t>(result);
    uint32_t code = getSNMPErrorCode(result);
    if (status > 0 && status < kFirstSystemCode)
        code = status == noCreation || status == inconsistentName ? kNoSuchName : static_cast<uint32_t>(status);
    text = getErrorMsg(code);
    if (code != 0 && LogProcess::isDebugEnabled())
        LogProcess::Debug("SNMP result " + std::to_string(status) + " of device type " + std::to_string(devType) +
                          ": " + text);
    return code;
}

void SetSecParamToPdu(const StDeviceInfo* device, Pdu& pdu, const char* context) {
    if (!device || device->stSnmpPara.iVersion != version3) return;
    const stDevSNMPPara& para = device->stSnmpPara;
    const bool authenticated = para.usAuthProtocal > 1, secret = authenticated && para.usPrivProto > 1;
    pdu.set_security_level(secret ? 3 : authenticated ? 2 : 1);
    pdu.set_context_name(context && *context ? context : para.strContextName);
    pdu.set_context_engine_id(engineIdOf(para.strContextID));
}

void formVbAndToPdu(Pdu& pdu, const std::string& oid, int value) { pdu += Vb(Oid(oid), int32_t(value)); }

} // namespace CPMSCommonFunctions
