/*
 * Splits an operand's text at "@" into template and rule, and turns the stored samples of an
 * object into numbers. number() converts a single sample of whatever type, while
 * getValueForCounterType() subtracts two samples as 64-bit integers and converts only the
 * difference. Before it subtracts, isUsable() rejects empty and text samples, which bits() cannot
 * read.
 */
#include "snmp_collector/indicators/CSnmpIndi.h"

#include "common/constants.h"

#include <cstdlib>
#include <limits>

namespace {

template <class... F> struct Overloaded : F... { using F::operator()...; };
template <class... F> Overloaded(F...) -> Overloaded<F...>;

// No sample gives 0. Text gives the number at its start, so "12 ms" becomes 12 and text without a
// leading number becomes 0.
long double number(const StSnmpValue& sample) {
    return std::visit(
        Overloaded{[](std::monostate) { return 0.0L; }, [](Unsigned v) { return static_cast<long double>(v.value); },
                   [](const std::string& text) { return static_cast<long double>(std::strtod(text.c_str(), nullptr)); },
                   [](auto v) { return static_cast<long double>(v); }},
        sample);
}

// The highest value of a type stands for "no value". For a signed integer the 32-bit maximum is
// tested, although the sample has 64 bits. IF_SPEED_OID is exempt because there 4294967295 is an
// accepted reading.
bool isUsable(const StSnmpValue& sample, std::string_view name) {
    if (const auto* v = std::get_if<Unsigned>(&sample))
        return v->value != std::numeric_limits<std::uint32_t>::max() || name == IF_SPEED_OID;
    if (const auto* v = std::get_if<std::uint64_t>(&sample)) return *v != std::numeric_limits<std::uint64_t>::max();
    if (const auto* v = std::get_if<std::int64_t>(&sample)) return *v != std::numeric_limits<std::int32_t>::max();
    return false;
}

// Call this only for samples that isUsable() has accepted, because std::get throws for text and
// for an empty sample.
std::uint64_t bits(const StSnmpValue& sample) {
    if (const auto* v = std::get_if<Unsigned>(&sample)) return v->value;
    if (const auto* v = std::get_if<std::uint64_t>(&sample)) return *v;
    return static_cast<std::uint64_t>(std::get<std::int64_t>(sample));
}

} // namespace

// Without "@", the operand is a template only if it contains a value placeholder. The empty result
// lets the caller check whether the text is a constant.
std::string CSnmpIndi::getPlaceholderPart(std::string_view operand) {
    if (const auto at = operand.find('@'); at != operand.npos) return std::string(operand.substr(0, at));
    return containsAny(operand, VALUE_PLACEHOLDERS) ? std::string(operand) : std::string();
}

std::string_view CSnmpIndi::getRulePart(std::string_view operand) {
    const auto at = operand.find('@');
    return at == operand.npos ? std::string_view() : operand.substr(at + 1);
}

long double CSnmpIndi::toLongDouble(const CSnmpMibObj& object) { return number(object.stCurValue); }
long double CSnmpIndi::counterToLongDouble(const CSnmpMibObj& object) {
    return std::holds_alternative<std::string>(object.stPrevValue) ? 0.0L : number(object.stPrevValue);
}

long double CSnmpIndi::getValueForCounterType(const CSnmpMibObj& object, bool wrapped, std::string_view name) {
    if (!isUsable(object.stCurValue, name) || !isUsable(object.stPrevValue, name)) return 0;
    std::uint64_t delta = bits(object.stCurValue) - bits(object.stPrevValue);
    // The unsigned subtraction is modulo 2^64, so the correction can follow it. From 4294967290 to
    // 5 the difference is -4294967285, and adding 4294967296 gives 11.
    if (wrapped) delta += std::uint64_t{1} << 32;
    return static_cast<long double>(delta);
}
