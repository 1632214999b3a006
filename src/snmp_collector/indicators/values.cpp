#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"

#include <algorithm>
#include <limits>
#include <map>

namespace CDataCollectionCommonFunctions {
namespace {

constexpr std::size_t kLongestText = 3072;

std::string hex(std::string_view bytes, std::string_view separator) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string text;
    text.reserve(bytes.size() * (2 + separator.size()));
    for (const unsigned char byte : bytes) {
        if (!text.empty()) text += separator;
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

} // namespace

std::string convertAsciiToHexString(std::string_view bytes) { return hex(bytes, "."); }
std::string convertAsciiToHexStringWithoutDot(std::string_view bytes) { return hex(bytes, ""); }

// The marker is after the last "@" of an indicator's first operand. The operand that comes first decides for all.
int checkIfHexString(const IndicatorList& indicators) {
    std::map<std::string_view, int> types;
    for (const IndicatorPtr& indicator : indicators) {
        const int type = indicator->nValueType;
        if ((type == 7 || type == 11 || type == 13) && indicator->perfVarList && !indicator->perfVarList->empty())
            types[indicator->perfVarList->front()] = type;
    }
    for (const auto& [operand, type] : types) {
        const auto at = operand.rfind('@');
        if (at == operand.npos || at + 1 == operand.size()) continue;
        const char marker = operand[at + 1];
        if (marker == 'h' || marker == 't' || marker == 'T') return type;
    }
    return 0;
}

bool vbValueToString(const Vb& binding, StSnmpValue& value, int hexType) {
    std::uint64_t number = 0;
    switch (binding.get_syntax()) {
    case SnmpSyntax::Integer32: {
        std::int64_t signedNumber = 0;
        if (binding.get_value(signedNumber) != 0) return false;
        value = signedNumber;
        return true;
    }
    case SnmpSyntax::Counter32:
    case SnmpSyntax::Gauge32:
    case SnmpSyntax::TimeTicks:
        if (binding.get_value(number) != 0) return false;
        value = Unsigned{number};
        return true;
    case SnmpSyntax::Counter64:
        if (binding.get_value(number) != 0) return false;
        value = number;
        return true;
    case SnmpSyntax::Octets: {
        OctetStr octets;
        binding.get_value(octets);
        octets.resize(std::min(octets.size(), kLongestText));
        if (hexType == 0)
            value = std::move(octets); // code that needs a text only reads it up to the first zero byte
        else
            value = hexType == 11 ? convertAsciiToHexStringWithoutDot(octets) : convertAsciiToHexString(octets);
        return true;
    }
    default: value = std::monostate(); return false;
    }
}

bool GetValueFromVbForBITS(int bitsType, const Vb& binding, StSnmpValue& value) {
    OctetStr octets;
    if (binding.get_syntax() != SnmpSyntax::Octets || binding.get_value(octets) != 0) return false;
    octets.resize(std::min<std::size_t>(octets.size(), bitsType == 2 ? 58000 : 1020));
    value = convertAsciiToHexStringWithoutDot(octets);
    return true;
}

std::uint64_t hexStringToNumber(std::string_view text, bool& valid) {
    std::uint64_t number = 0;
    for (const char c : text) {
        const int digit = c >= '0' && c <= '9'                 ? c - '0'
                          : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10
                                                               : -1;
        if (digit < 0) {
            valid = false;
            break;
        }
        number = number * 16 + digit;
    }
    return number;
}

bool isValidMibValue(const CSnmpMibObj& object, std::string_view name, int valueType) {
    constexpr std::uint64_t all32 = std::numeric_limits<std::uint32_t>::max();
    const StSnmpValue& current = object.stCurValue;
    if (const auto* v = std::get_if<Unsigned>(&current)) return v->value != all32 || name == IF_SPEED_OID;
    if (const auto* v = std::get_if<std::uint64_t>(&current)) return *v != std::numeric_limits<std::uint64_t>::max();
    if (std::holds_alternative<std::string>(current)) return true;
    const auto* v = std::get_if<std::int64_t>(&current);
    if (!v) return false;
    if (valueType == 4 || valueType == 5) return *v != std::numeric_limits<std::int32_t>::max();
    const auto* previous = std::get_if<std::int64_t>(&object.stPrevValue);
    return !previous || *previous != static_cast<std::int64_t>(all32);
}

std::string printObjValue(const Vb& binding, std::string_view name) {
    const char* type = "Null";
    bool hasValue = false;
    switch (binding.get_syntax()) {
    case SnmpSyntax::Counter32: type = "Counter32", hasValue = true; break;
    case SnmpSyntax::Gauge32: type = "Gauge32", hasValue = true; break;
    case SnmpSyntax::TimeTicks: type = "TimeTicks", hasValue = true; break;
    case SnmpSyntax::Integer32: type = "Integer32", hasValue = true; break;
    case SnmpSyntax::Counter64: type = "Counter64", hasValue = true; break;
    case SnmpSyntax::Octets: type = "OCTETS", hasValue = true; break;
    case SnmpSyntax::NoSuchObject: type = "noSuchObject"; break;
    case SnmpSyntax::NoSuchInstance: type = "noSuchInstance"; break;
    case SnmpSyntax::Bits:
    case SnmpSyntax::ObjectId:
    case SnmpSyntax::IpAddress:
    case SnmpSyntax::Opaque:
    case SnmpSyntax::EndOfMibView: type = "InvalidType"; break;
    default: break;
    }
    std::string text = "Object Name:" + std::string(name) + "     Value(" + type + ")";
    if (hasValue) text += ": " + binding.get_printable_value();
    text.resize(std::min<std::size_t>(text.size(), 254));
    return text;
}

// The copy has no "no value" mark and no times of extremes.
StructResourceData CopyResourceData(const StructResourceData& source) {
    StructResourceData copy = source;
    copy.bFinalValue = true;
    for (StIndicatorValue& value : copy.lstIndiValue) {
        value.varTime = MIN_VARDBDATE;
        if (value.strValue == INVALID_VALUE_TEXT) value.strValue.reset();
    }
    return copy;
}

} // namespace CDataCollectionCommonFunctions
