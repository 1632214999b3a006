#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <string>

class Pdu;
class SnmpTarget;
struct StDeviceInfo;

namespace ZARVO_API CPMSCommonFunctions {
uint32_t getSNMPErrorCode(int64_t result); // rc::SnmpFailed: there is no specific code, use getNmsErrorMsgForSnmpResult
uint32_t getSNMPCLASSErrorCode(int64_t result); // the same, for outside callers
bool isSNMPErrorCode(uint32_t& code);
uint32_t getNmsErrorMsgForSnmpResult(int64_t result, uint16_t devType /* for the log */, std::string& text);

// Sets security level, context name and context engine id for an SNMPv3 device; null context: that of the device
// record.
void SetSecParamToPdu(const StDeviceInfo*, Pdu&, const char* context);

// Time-out and retries for requests over the NE channel. The NE manager knows the address and credentials.
SnmpTarget getSnmpOverQxTarget();
bool isBehindNeChannel(const StDeviceInfo&);                       // whether all its requests go over the NE channel
bool isBehindNeChannel(const StDeviceInfo&, uint32_t indiGroupId); // the same for requests that read this group

// For outside callers: send a request to the device, directly or over the NE channel. Call SetSecParamToPdu first. They
// return the codes of getNmsErrorMsgForSnmpResult; 2 if an object has no value.
uint32_t getValueFromDev(const StDeviceInfo*, Pdu&, int32_t& value);
uint32_t getValueFromDev(const StDeviceInfo*, Pdu&, uint64_t& value);
uint32_t getValueFromDev(const StDeviceInfo*, Pdu&, std::string& text); // at most 255 characters
Result setValueToDev(const StDeviceInfo*, Pdu&);
void formVbAndToPdu(Pdu&, const std::string& oid, int value); // appends an INTEGER binding
} // namespace CPMSCommonFunctions
