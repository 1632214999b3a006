#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <string>

class Pdu;
class SnmpTarget;
struct StDeviceInfo;

namespace ZARVO_API CPMSCommonFunctions {
uint32_t getSNMPErrorCode(int64_t result);      // 0x39000489: no code of its own, ask getNmsErrorMsgForSnmpResult
uint32_t getSNMPCLASSErrorCode(int64_t result); // the same, for outside callers
bool isSNMPErrorCode(uint32_t& code);
uint32_t getNmsErrorMsgForSnmpResult(int64_t result, uint16_t devType /* for the log */, std::string& text);

// Security level, context name and context engine id for an SNMPv3 record; null context: the record's own.
void SetSecParamToPdu(const StDeviceInfo*, Pdu&, const char* context);

// For requests over the NE channel: time-out and repetitions. The NE manager knows address and credentials.
SnmpTarget getSnmpOverQxTarget();
bool isBehindNeChannel(const StDeviceInfo&); // it gets all its requests that way

// One request to the record's target, or over the NE channel where the device is reached that way. The caller has
// called SetSecParamToPdu. Codes as getNmsErrorMsgForSnmpResult gives them; an object without a value is 2.
uint32_t getValueFromDev(const StDeviceInfo*, Pdu&, int32_t& value);
uint32_t getValueFromDev(const StDeviceInfo*, Pdu&, uint64_t& value);
uint32_t getValueFromDev(const StDeviceInfo*, Pdu&, std::string& text); // at most 255 characters
Result setValueToDev(const StDeviceInfo*, Pdu&);
void formVbAndToPdu(Pdu&, const std::string& oid, int value); // appends an INTEGER binding
} // namespace CPMSCommonFunctions
