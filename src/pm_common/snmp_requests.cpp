#include "pm_common/snmp_requests.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "pm_common/capabilities.h"
#include "pm_common/setting.h"
#include "pm_common/texts.h"
#include "snmp/pp_snmp.h"
#include "snmp_qx_transport/snmp_over_qx.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <cctype>
#include <climits>

namespace {

constexpr int32_t kFirstSystemCode = 0x01000000;
constexpr uint32_t kNoSuchName = 2;

// In the inventory, engine ids are hexadecimal text. If an id contains bytes, it is used unchanged.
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

uint32_t codeOf(int64_t result, const StDeviceInfo& device) {
    std::string text;
    return CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(result, device.usDevTypeID, text);
}

uint32_t request(const StDeviceInfo* device, Pdu& pdu, int (PPSnmp::*direct)(Pdu&, const SnmpTarget&),
                 int (SnmpOverQx::*overChannel)(Pdu&, const SnmpTarget&)) {
    if (!device) return rc::NoSnmpTarget;
    if (CPMSCommonFunctions::isBehindNeChannel(*device)) {
        const SnmpTarget target = CPMSCommonFunctions::getSnmpOverQxTarget();
        return codeOf((SnmpOverQx(device->ulDevId).*overChannel)(pdu, target), *device);
    }
    if (!device->pTarget) return rc::NoSnmpTarget;
    int status = 0;
    PPSnmp session(status);
    if (status != 0) return rc::NoSnmpSession;
    return codeOf((session.*direct)(pdu, *device->pTarget), *device);
}

template <class T> uint32_t valueFrom(const StDeviceInfo* device, Pdu& pdu, T& value) {
    if (const uint32_t code = request(device, pdu, &PPSnmp::get_checked, &SnmpOverQx::get)) return code;
    const Vb& answer = pdu.get_vb(0);
    if (!answer.has_value()) return kNoSuchName; // the code that SNMPv1 uses for this
    return answer.get_value(value) == 0 ? rc::Ok : rc::NoValue;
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

SnmpTarget getSnmpOverQxTarget() {
    constexpr NumberSetting timeout{
        "PM", "SNMPOVERQX_TIME_OUT", 10000, 1, INT_MAX, 60000, "milliseconds for a request over the NE channel"};
    constexpr NumberSetting retries{"PM", "SNMPOVERQX_RETRY_COUNT",         3, 1, INT_MAX,
                                    3,    "repetitions over the NE channel"};
    CTarget target(UdpAddress("127.0.0.1"));
    target.set_timeout(timeout.read() / 10);
    target.set_retry(retries.read());
    // The NE manager adds the device's community. This one only tags the request.
    target.set_readcommunity(std::to_string(refl::CDateTime::Now().msecs() % 1'000'000));
    return target;
}

bool isBehindNeChannel(const StDeviceInfo& device) {
    return device.bIsProxyCollector || CSnmpTypeMap::getInstance()->getCollectionMethod(device.usDevTypeID) == 2;
}
bool isBehindNeChannel(const StDeviceInfo& device, uint32_t indiGroupId) {
    return device.bIsProxyCollector || CSnmpTypeMap::getInstance()->getCollectionMethod(
                                           device.usDevTypeID, device.strDevDetailVersion, indiGroupId) == 2;
}

uint32_t getValueFromDev(const StDeviceInfo* device, Pdu& pdu, int32_t& value) { return valueFrom(device, pdu, value); }
uint32_t getValueFromDev(const StDeviceInfo* device, Pdu& pdu, uint64_t& value) {
    return valueFrom(device, pdu, value);
}

uint32_t getValueFromDev(const StDeviceInfo* device, Pdu& pdu, std::string& text) {
    OctetStr octets;
    const uint32_t code = valueFrom(device, pdu, octets);
    if (code == rc::Ok) text = octets.substr(0, 255);
    return code;
}

Result setValueToDev(const StDeviceInfo* device, Pdu& pdu) {
    return request(device, pdu, &PPSnmp::set, &SnmpOverQx::set);
}

void formVbAndToPdu(Pdu& pdu, const std::string& oid, int value) { pdu += Vb(Oid(oid), int32_t(value)); }

} // namespace CPMSCommonFunctions
