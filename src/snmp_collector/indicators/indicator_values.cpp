/*
 * Computes the value of an indicator from the samples of its resource, and formats numbers and
 * device times as text. evaluate goes through the operands in order, and valueOf turns each into a
 * number, a text or a failure according to its rule. Numbers are passed to the formula in that
 * order, a text makes the whole result a text, and a failure ends the evaluation at once. The
 * resource is only read.
 */
#include "snmp_collector/indicators/indicator_values.h"

#include "collect_core/formula/formula.h"
#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "pm_common/texts.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/indicators/CSnmpIndi.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

using CDataCollectionCommonFunctions::convertAsciiToHexStringWithoutDot;
using CDataCollectionCommonFunctions::isValidMibValue;

namespace {

constexpr std::size_t kLongestText = 3072;

// Stricter than strtod, which would also take "1e3" or " 5" and would stop silently within
// "12abc". "-5", "5." and "5.25" are accepted, but "", ".5" and "+5" are not.
bool isNumberText(std::string_view text) { // -?[0-9]+\.?[0-9]*
    const auto digits = [&] {
        const auto end = std::ranges::find_if(text, [](char c) { return c < '0' || c > '9'; });
        const auto count = end - text.begin();
        text.remove_prefix(count);
        return count > 0;
    };
    if (text.starts_with('-')) text.remove_prefix(1);
    if (!digits()) return false;
    if (text.starts_with('.')) text.remove_prefix(1);
    digits();
    return text.empty();
}

// The value of an operand of an indicator.
struct OperandValue {
    // A Number can have a text too, its original spelling. Backwards is separate from Invalid so
    // that the caller of evaluate can tell a counter that went back from a missing value.
    enum Kind { Number, Text, Invalid, Backwards } kind = Number;
    long double value = 0;
    std::string text = {};
};

// An invalid sample is returned as a Number with FORMULA_INVALID_VALUE, not as Invalid, so it does
// not end the evaluation by its kind.
OperandValue currentValue(const CSnmpMibObj& object, std::string_view name, int valueType) {
    if (!isValidMibValue(object, name, valueType)) return {.value = FORMULA_INVALID_VALUE};
    const auto* octets = std::get_if<std::string>(&object.stCurValue);
    if (!octets) return {.value = CSnmpIndi::toLongDouble(object)};
    const std::string text = octets->c_str(); // up to the first zero byte
    if (isNumberText(text)) return {.value = std::strtod(text.c_str(), nullptr), .text = text};
    return {OperandValue::Text, 0, text.substr(0, kLongestText)};
}

// Fields count from 0: for "12;34;56", the separator ";" and field 1, the value is 34. A sample
// that is no text, a field that does not exist and a field that is no number all make the whole
// indicator invalid.
OperandValue fieldOfText(const CSnmpMibObj& object, const std::string& name, const CollectPlan::Operand& operand) {
    const auto* text = std::get_if<std::string>(&object.stCurValue);
    if (text && operand.field >= 0) {
        const auto fields = CPMSCommonFunctions::SplitStr(text->c_str(), operand.separator);
        const auto field = static_cast<std::size_t>(operand.field);
        if (field < fields.size() && isNumberText(fields[field]))
            return {.value = std::strtod(fields[field].c_str(), nullptr)};
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "String spliting failed! The oid str is:%s, field %d", name.c_str(),
                         operand.field);
    return {OperandValue::Invalid};
}

OperandValue growth(const CSnmpMibObj& object, std::string_view name) {
    bool wrapped = false;
    // This call comes first because it also fills the flag that getValueForCounterType needs
    // below.
    if (object.isValueOverturned(wrapped)) {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn}, "Mibobj value overturn, the mib oid is %s, the before value is %Lf, now value is %Lf",
            std::string(name).c_str(), CSnmpIndi::counterToLongDouble(object), CSnmpIndi::toLongDouble(object));
        return {OperandValue::Backwards};
    }
    return {.value = CSnmpIndi::getValueForCounterType(object, wrapped, name)};
}

OperandValue valueOf(const CollectPlan::Operand& operand, const StBaseRes& resource, int valueType,
                     std::chrono::milliseconds interval) {
    using enum CollectPlan::Rule;
    const auto& objects = resource.pMibObjList->objects;
    std::size_t place = operand.object;
    // An object without a sample may have a substitute in the plan. With "none" there is none and
    // the object itself is used further; with "missing" one would be needed, but the list does not
    // contain it.
    if (std::holds_alternative<std::monostate>(objects[place].stCurValue) && operand.withoutHqos != operand.none) {
        if (operand.withoutHqos == operand.missing) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Mib Object  Not found in Mib Object List");
            return {OperandValue::Invalid};
        }
        place = operand.withoutHqos;
    }
    const CSnmpMibObj& object = objects[place];
    // Constants have no valid OID either, but they have a value and therefore pass.
    if (!object.strOid.valid() && std::holds_alternative<std::monostate>(object.stCurValue))
        return {OperandValue::Invalid}; // its template has no OID for this resource
    const std::string& name = resource.pPlan->templates[place];
    switch (operand.rule) {
    case Current: return currentValue(object, name, valueType);
    case Field: return fieldOfText(object, name, operand);
    case DateTime: {
        const auto* text = std::get_if<std::string>(&object.stCurValue);
        if (!text) return {OperandValue::Text, 0, std::string(EMPTY_VALUE_TEXT)};
        // The octets are already hexadecimal digits, perhaps with dots between them, if an indicator of the resource
        // has a hexadecimal text.
        const bool isRaw = text->size() == 11 && (*text)[8] != '.';
        // Eleven octets are a raw date and time, whose ninth octet is the sign of the time zone.
        // Eleven characters of dotted digits, such as "07.EA.01.1F", have a dot there instead.
        std::string digits = isRaw ? convertAsciiToHexStringWithoutDot(*text) : *text;
        std::erase(digits, '.');
        return {OperandValue::Text, 0, ConverHexStringToDataTimeString(digits)};
    }
    case Delta:
    case Rate: break;
    }
    // This has to precede the check for the first collection, which would reject a lone sample. It
    // also keeps the division below away from an interval of 0.
    if (interval.count() == 0)
        return {.value =
                    isValidMibValue(object, name, valueType) ? CSnmpIndi::toLongDouble(object) : FORMULA_INVALID_VALUE};
    // A difference needs an earlier sample, which the first collection does not have.
    if (resource.bFirstCollection) return {OperandValue::Invalid};
    OperandValue result = growth(object, name);
    // The interval is in milliseconds, the rate per second: a growth of 3000 in 60000 ms is 3000 *
    // 1000 / 60000 = 50.
    if (operand.rule == Rate && result.kind == OperandValue::Number)
        result.value = result.value * 1000 / interval.count();
    return result;
}

} // namespace

// Only the values that were filled in are passed on, not the unused zeros at the end of the array.
long double anotherCompute(std::span<const CItem> items, const StFormulaValues& values, bool conditional) {
    if (items.empty() || values.ulCount == 0) return 0;
    const std::span present(values.ldValues.data(), values.ulCount);
    return conditional ? CFormulaExcept::compute(items, present) : CFormulaExcept::anotherCompute(items, present);
}

IndicatorResult evaluate(const CollectPlan::Indicator& indicator, const StBaseRes& resource,
                         std::chrono::milliseconds interval) {
    const StructIndicatorInfo& info = *indicator.pInfo;
    // For other value types, one negative operand makes the whole indicator invalid.
    const bool mayBeNegative = info.nValueType == 4 || info.nValueType == 5 || info.isConditionFormula;
    StFormulaValues values;
    bool isText = false;
    std::string text;
    for (const CollectPlan::Operand& operand : indicator.operands) {
        OperandValue value = valueOf(operand, resource, info.nValueType, interval);
        switch (value.kind) {
        case OperandValue::Invalid: return {};
        case OperandValue::Backwards: return {.kind = IndicatorResult::Backwards};
        case OperandValue::Text:
            isText = true;
            text = std::move(value.text);
            // The remaining operands are still evaluated, so an invalid one after a text still
            // makes the indicator invalid. If several operands have a text, the last one is kept.
            continue;
        case OperandValue::Number:
            if (!value.text.empty()) text = std::move(value.text);
        }
        if (value.value < 0 && !mayBeNegative) return {};
        if (values.ulCount < values.ldValues.size()) values.ldValues[values.ulCount++] = value.value;
    }
    if (isText) return {IndicatorResult::Text, FORMULA_INVALID_VALUE, std::move(text)};
    return {IndicatorResult::Number, anotherCompute(info.formulaItems, values, info.isConditionFormula),
            std::move(text)};
}

// Other indicators change nothing. A text that does not start with a number counts as 0. With
// "35.5" for 24 and "60" for 25, the maximum is 60.
void StBandwidthUse::add(u32 indicatorId, const std::string& value) {
    if (indicatorId == 24) in = std::strtold(value.c_str(), nullptr);
    if (indicatorId == 25) out = std::strtold(value.c_str(), nullptr);
}

// The digits are read at fixed places, so the length is checked first. "07EA011F0A0F00002B0100" is
// split into 07EA = 2026, 01, 1F = 31, 0A = 10, 0F = 15, 00, the skipped tenths 00, 2B = "+", 01
// and 00, which gives "2026-01-31 10:15:00+01:00".
std::string ConverHexStringToDataTimeString(std::string_view hex) {
    if (hex.size() != EMPTY_HEX_VALUE.size()) return std::string(EMPTY_VALUE_TEXT);
    if (hex == EMPTY_HEX_VALUE) return std::string(EMPTY_TIME_VALUE);
    const auto number = [&](std::size_t at, std::size_t digits) {
        int value = 0;
        std::from_chars(hex.data() + at, hex.data() + at + digits, value, 16);
        return value;
    };
    char text[64];
    const int direction = number(16, 2); // the character "+" or "-"; octet 14 contains tenths of a second
    std::snprintf(text, sizeof text, "%d-%02d-%02d %02d:%02d:%02d%s%02d:%02d", number(0, 4), number(4, 2), number(6, 2),
                  number(8, 2), number(10, 2), number(12, 2),
                  direction == '+'   ? "+"
                  : direction == '-' ? "-"
                                     : "",
                  number(18, 2), number(20, 2));
    return text;
}

std::string valueText(long double value, bool isWhole) {
    if (isInvalidValue(value)) return std::string(INVALID_VALUE_TEXT);
    // Converting a number outside the range of uint64_t is undefined, so negative and larger ones
    // get six decimals even if they are whole: -3 gives "-3.000000". Within the range the fraction
    // is cut off, not rounded.
    if (isWhole && value >= 0 && value < 18446744073709551615.0L)
        return std::to_string(static_cast<std::uint64_t>(value + 1e-6L)); // 1000 * 0.001 is slightly less than 1
    return fixedText(value, 6);
}

std::string fixedText(long double value, int decimals) {
    constexpr std::array<long double, 10> powers{1, 1e1L, 1e2L, 1e3L, 1e4L, 1e5L, 1e6L, 1e7L, 1e8L, 1e9L};
    // Below 1e15 the integer part fits into int64_t. NaN and infinity fail this comparison and are
    // left to printf. For 12.3456789 and 3 decimals, the integer is 12 and scaled is 345.6789; the
    // rest of 0.6789 rounds 345 up, which gives "12.346".
    if (decimals >= 0 && decimals <= 9 && std::fabs(value) < 1e15L) {
        const long double magnitude = std::fabs(value);
        auto integer = static_cast<std::int64_t>(magnitude);
        const long double scaled = (magnitude - integer) * powers[decimals];
        auto fraction = static_cast<std::int64_t>(scaled);
        const long double rest = scaled - fraction;
        if (std::fabs(rest - 0.5L) > 1e-6L) { // otherwise the next digits decide, which printf calculates exactly
            fraction += rest > 0.5L;
            // Rounding up can fill the whole fraction: 1.9999999 with 6 decimals gets the fraction
            // 1000000, which becomes 2 and 0. Without decimals the power is 1, so 2.7 becomes 3 in
            // the same way.
            if (fraction == static_cast<std::int64_t>(powers[decimals])) ++integer, fraction = 0;
            char buffer[40];
            char* end = buffer;
            // signbit and not a comparison with 0, because printf also writes the sign of -0.0.
            if (std::signbit(value)) *end++ = '-';
            end = std::to_chars(end, buffer + sizeof buffer, integer).ptr;
            if (decimals > 0) {
                *end++ = '.';
                // Writes from the last digit to the first, which keeps leading zeros: the fraction
                // 5 with 3 decimals is "005".
                for (int i = decimals; i-- > 0; fraction /= 10) end[i] = static_cast<char>('0' + fraction % 10);
                end += decimals;
            }
            return {buffer, end};
        }
    }
    std::array<char, 64> buffer;
    const int length = std::snprintf(buffer.data(), buffer.size(), "%.*Lf", decimals, value);
    // snprintf returns the length that the whole text needs. If it does not fit, it is printed
    // again into a string of exactly that length.
    if (length < static_cast<int>(buffer.size())) return buffer.data();
    std::string text(length, '\0');
    std::snprintf(text.data(), text.size() + 1, "%.*Lf", decimals, value);
    return text;
}
