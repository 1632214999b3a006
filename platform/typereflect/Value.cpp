/*
 * Converts the content of a CValue to an integer, a floating-point number, a time or a text. Each
 * conversion visits the variant with one lambda per alternative; texts go through the parsers
 * above them. Nothing is reported on failure: a text without a readable number counts as 0, and
 * one without a readable time gives a null time.
 */
#include "typereflect/Value.h"

#include <charconv>
#include <cmath>

namespace refl {
namespace {

// Merges lambdas into one overloaded function object for std::visit. An alternative that no lambda
// accepts is a compile error.
template <class... F> struct Cases : F... { using F::operator()...; };
template <class... F> Cases(F...) -> Cases<F...>;

constexpr double kTwo63 = 9223372036854775808.0;

// A cast of a double outside the target's range is undefined, so the limits are handled first.
// Values from 2^63 to below 2^64 keep their unsigned bit pattern, and larger ones become -1, the
// bits of the largest unsigned number.
std::int64_t truncated(double value) {
    if (std::isnan(value)) return 0;
    if (value >= kTwo63) return value < 2 * kTwo63 ? static_cast<std::int64_t>(static_cast<std::uint64_t>(value)) : -1;
    return value <= -kTwo63 ? std::numeric_limits<std::int64_t>::min() : static_cast<std::int64_t>(value);
}

// Reads the number at the beginning of a text. Unlike from_chars, it accepts blanks and "+" before it. False: there is
// none.
template <class T> bool read(std::string_view text, T& value, char& next) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // Tells the caller what follows the number, '\0' at the end of the text: for "12.7" read as an
    // integer it is '.'.
    next = end < text.data() + text.size() ? *end : '\0';
    return error == std::errc();
}

double numberIn(std::string_view text) {
    double value = 0;
    char next;
    return read(text, value, next) ? value : 0;
}

std::int64_t integerIn(std::string_view text) {
    std::int64_t value;
    std::uint64_t large;
    char next;
    const auto complete = [&] { return next != '.' && next != 'e' && next != 'E'; };
    // Integers are read directly, because a double would lose digits above 2^53. "12.7" and "1e3"
    // stop at '.' and 'e', so they fall through to the last line and give 12 and 1000.
    if (read(text, value, next) && complete()) return value;
    // Reaches up to 2^64 - 1; "18446744073709551615" becomes -1, which a cast to an unsigned
    // 64-bit type turns back.
    if (read(text, large, next) && complete()) return static_cast<std::int64_t>(large);
    return truncated(numberIn(text));
}

// "2026-01-31 10:15:00" in UTC; also with a "T" between, without the time, or with a fraction, which is dropped.
CDateTime timeIn(std::string_view text) {
    int fields[6] = {};
    // Entry i lists the characters allowed after field i.
    constexpr std::string_view separators[] = {"-", "-", " T", ":", ":", "."};
    const char* at = text.data();
    const char* const end = at + text.size();
    for (int i = 0; i < 6; ++i) {
        const auto [next, error] = std::from_chars(at, end, fields[i]);
        if (error != std::errc() || next == at) return CDateTime::Null();
        at = next;
        if (at == end) {
            // The text may end only after the day or the seconds; "2026-01-31 10:15" is null.
            if (i == 2 || i == 5) break;
            return CDateTime::Null();
        }
        if (separators[i].find(*at++) == std::string_view::npos) return CDateTime::Null();
    }
    // The constructor checks the ranges, so February 30 becomes null.
    return {fields[0], fields[1], fields[2], fields[3], fields[4], fields[5], 0, true};
}

std::string textOf(double value) {
    char text[32];
    const double size = std::abs(value);
    // 0.5 is written as "0.5", but 1e16 as "1e+16". Without a precision, to_chars gives the
    // shortest digits that read back as the same double.
    const bool plain = size == 0 || (size >= 1e-4 && size < 1e16);
    const auto end =
        std::to_chars(text, text + sizeof text, value, plain ? std::chars_format::fixed : std::chars_format::scientific)
            .ptr;
    return {text, end};
}

} // namespace

void CValue::setInteger(std::int64_t value, bool isUnsigned) {
    // The text keeps the digits readable, and integerIn restores the same bits from it.
    if (isUnsigned && value < 0) // a 64-bit counter in its upper half has no signed form
        m_content = std::to_string(static_cast<std::uint64_t>(value));
    else
        m_content = value;
}

std::int64_t CValue::toInteger() const {
    return std::visit(Cases{[](std::monostate) { return std::int64_t(0); }, [](std::int64_t n) { return n; },
                            [](double n) { return truncated(n); },
                            [](const std::string& text) { return integerIn(text); },
                            [](CDateTime time) { return time.secs(); }},
                      m_content);
}

double CValue::toNumber() const {
    return std::visit(Cases{[](std::monostate) { return 0.0; }, [](std::int64_t n) { return static_cast<double>(n); },
                            [](double n) { return n; }, [](const std::string& text) { return numberIn(text); },
                            [](CDateTime time) { return static_cast<double>(time.secs()); }},
                      m_content);
}

// Numbers count as seconds since 1970, without their fraction; those outside the calendar become
// null.
CDateTime CValue::toTime() const {
    return std::visit(Cases{[](std::monostate) { return CDateTime::Null(); },
                            [](std::int64_t n) { return CDateTime(n, 0); },
                            [](double n) { return CDateTime(truncated(n), 0); },
                            [](const std::string& text) { return timeIn(text); }, [](CDateTime time) { return time; }},
                      m_content);
}

// A time is written in the form that timeIn reads, also in UTC, but loses its milliseconds.
std::string CValue::AsString() const {
    return std::visit(Cases{[](std::monostate) { return std::string(); },
                            [](std::int64_t n) { return std::to_string(n); }, [](double n) { return textOf(n); },
                            [](const std::string& text) { return text; },
                            [](CDateTime time) { return time.AsString("%Y-%m-%d %H:%M:%S", true); }},
                      m_content);
}

} // namespace refl
