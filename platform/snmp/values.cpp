/*
 * Implements the values in SNMP messages: OIDs, IP addresses, variable bindings and the Pdu that
 * collects them. An Oid stores its numbers in the encoding used in messages; printing, comparing
 * and listing decode them one at a time with takeNumber. Input that isn't valid leaves an Oid or
 * IpAddress empty instead of throwing. A Vb pairs a syntax with a variant, and the type in the
 * variant decides how it is printed and measured. The Pdu adds up these measures to predict its
 * encoded size.
 */
#include "snmp/values.h"
#include <algorithm>
#include <arpa/inet.h>
#include <bit>
#include <charconv>

namespace {

constexpr std::size_t maxOidNumbers = 128;

std::string hex(std::string_view bytes) {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    text.reserve(bytes.size() * 3);
    for (const unsigned char byte : bytes) {
        if (!text.empty()) text += ' ';
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

// Returns the encoded size of an element with this content length.
std::size_t element(std::size_t content) {
    // Up to 127, the length fits in one byte. Above that, one byte tells how many length bytes
    // follow: 300 needs two more, so the result is 1 + 3 + 300 = 304.
    std::size_t lengthBytes = 1;
    if (content > 127)
        for (std::size_t rest = content; rest > 0; rest >>= 8) ++lengthBytes;
    return 1 + lengthBytes + content;
}
std::size_t contentLength(std::monostate) { return 0; }
// Integers are signed in messages, so a set top bit needs a zero byte before it: 127 takes one
// byte, 128 takes two.
std::size_t contentLength(std::uint64_t value) { return std::bit_width(value) / 8 + 1; }
// A negative number needs as many bytes as its complement: -128 becomes 127 and takes one byte,
// -129 becomes 128 and takes two.
std::size_t contentLength(std::int64_t value) {
    return contentLength(static_cast<std::uint64_t>(value < 0 ? ~value : value));
}
std::size_t contentLength(const OctetStr& value) { return value.size(); }
std::size_t contentLength(const Oid& value) { return value.content().size(); }

// Reads the next number in an OID's content, which has seven bits in each byte.
std::uint32_t takeNumber(std::string_view& content) {
    // The high bit of a byte says that more follow: 86 8D 1F is 6 * 16384 + 13 * 128 + 31 = 99999.
    // The content must not be empty or end within a number; the Oid constructors and fromMessage
    // ensure that.
    std::uint32_t number = 0;
    for (bool more = true; more; content.remove_prefix(1)) {
        more = content.front() & 0x80;
        number = number << 7 | (content.front() & 0x7f);
    }
    return number;
}

} // namespace

// A single other byte, even a line break, turns the whole text into hexadecimal. An empty string
// stays empty.
std::string printable(const OctetStr& bytes) {
    const bool prints = std::ranges::all_of(bytes, [](unsigned char byte) { return byte >= 0x20 && byte < 0x7f; });
    return prints ? bytes : hex(bytes);
}

OctetStr macAddress(std::string_view text) {
    OctetStr octets;
    // Six pairs of digits and five separators.
    if (text.size() != 17) return octets;
    for (std::size_t at = 0; at < text.size(); at += 3) {
        std::uint8_t octet = 0;
        const char* end = text.data() + at + 2;
        if (std::from_chars(text.data() + at, end, octet, 16).ptr != end) return {};
        // All separators must equal the first one, so "00:11-22" at the start is refused. The last
        // pair has none, and *end must not be read there.
        if (at + 2 < text.size() && (*end != text[2] || (*end != '-' && *end != ':'))) return {};
        octets += static_cast<char>(octet);
    }
    return octets;
}

// ---- Oid

Oid::Oid(std::string_view dotted) {
    // Returning early leaves the Oid empty. This happens for an empty part, as in "1..3" or
    // "1.3.", for a number above 32 bits, and when more than maxOidNumbers numbers are given.
    std::array<std::uint32_t, maxOidNumbers> numbers;
    std::size_t count = 0;
    const char* at = dotted.data();
    const char* const end = at + dotted.size();
    while (count < numbers.size()) {
        const auto [next, error] = std::from_chars(at, end, numbers[count]);
        if (error != std::errc{}) return;
        ++count;
        if (next == end) {
            *this = Oid(std::span(numbers).first(count));
            return;
        }
        if (*next != '.') return;
        at = next + 1;
    }
}

Oid::Oid(std::span<const std::uint32_t> numbers) {
    // In a message, the first two numbers are combined: first * 40 + second.
    if (numbers.size() < 2 || numbers.size() > maxOidNumbers || numbers[0] > 2) return;
    // Below 2, the second number can't exceed 39, or 0.40 would look like 1.0. Below 2.x there is
    // no such limit, but 80 + x must fit in 32 bits.
    if (numbers[1] > (numbers[0] < 2 ? 39 : UINT32_MAX - 80)) return;
    const auto add = [this](std::uint32_t number) {
        // Writes seven bits at a time, highest first, without leading zeros: 300 becomes 82 2C.
        for (int shift = 28; shift > 0; shift -= 7)
            if (number >> shift) m_content += static_cast<char>(0x80 | (number >> shift & 0x7f));
        m_content += static_cast<char>(number & 0x7f);
    };
    add(numbers[0] * 40 + numbers[1]);
    for (const std::uint32_t number : numbers.subspan(2)) add(number);
}

Oid Oid::fromMessage(std::string_view content) {
    Oid oid;
    // Starts at 1 because the first encoded number stands for two.
    std::size_t count = 1;
    std::uint64_t number = 0;
    for (const unsigned char byte : content) {
        // Left out, so that equal OIDs have equal contents.
        if (number == 0 && byte == 0x80) continue; // some agents add leading zeros
        number = number << 7 | (byte & 0x7f);
        // Checked after each byte, so the 64 bits can't overflow either.
        if (number > UINT32_MAX) return {};
        oid.m_content += static_cast<char>(byte);
        if (byte & 0x80) continue;
        number = 0;
        ++count;
    }
    if (content.empty()) return Oid("0.0");
    // If the last byte announces another one, the number is cut off and the OID is invalid.
    return count <= maxOidNumbers && !(content.back() & 0x80) ? oid : Oid();
}

std::vector<std::uint32_t> Oid::numbers() const {
    std::vector<std::uint32_t> numbers;
    for (std::string_view rest = m_content; !rest.empty();) {
        const std::uint32_t number = takeNumber(rest);
        // Splits the combined number: 43 is 1.3. From 80 on the first number is 2, however large
        // the rest: 180 is 2.100.
        if (numbers.empty()) numbers.push_back(std::min(number / 40, 2u));
        numbers.push_back(numbers.size() == 1 ? number - numbers[0] * 40 : number);
    }
    return numbers;
}

// Compares number by number, because the bytes sort differently: 16383 is FF 7F, but 16384 is 81
// 80 00. If one OID is the start of the other, the shorter one comes first.
std::strong_ordering Oid::operator<=>(const Oid& other) const {
    std::string_view left = m_content, right = other.m_content;
    while (!left.empty() && !right.empty())
        if (const auto order = takeNumber(left) <=> takeNumber(right); order != 0) return order;
    return left.size() <=> right.size();
}

std::string Oid::get_printable() const {
    std::string text;
    for (const std::uint32_t number : numbers()) {
        // Enough for the largest 32-bit number, 4294967295; to_chars adds no terminator.
        char digits[10];
        if (!text.empty()) text += '.';
        text.append(digits, std::to_chars(std::begin(digits), std::end(digits), number).ptr);
    }
    return text;
}

IpAddress::IpAddress(std::string_view dotted) {
    std::array<std::uint8_t, 4> octets;
    const std::string text(dotted);
    // inet_pton stops at a NUL and would ignore whatever follows it.
    if (text.find('\0') == text.npos && inet_pton(AF_INET, text.c_str(), octets.data()) == 1) m_octets = octets;
}

// ---- Vb

void Vb::set_value(SnmpSyntax syntax, Content value) {
    m_syntax = syntax;
    m_value = std::move(value);
}
// Only this one stores a signed number. The other numeric types are unsigned, which matters for
// printing and for contentLength.
void Vb::set_value(std::int32_t value) { set_value(SnmpSyntax::Integer32, std::int64_t{value}); }
void Vb::set_value(Gauge32 gauge) { set_value(SnmpSyntax::Gauge32, std::uint64_t{gauge.value}); }
void Vb::set_value(Counter32 counter) { set_value(SnmpSyntax::Counter32, std::uint64_t{counter.value}); }
void Vb::set_value(Counter64 counter) { set_value(SnmpSyntax::Counter64, counter.value); }
void Vb::set_value(TimeTicks ticks) { set_value(SnmpSyntax::TimeTicks, std::uint64_t{ticks.value}); }
void Vb::set_value(OctetStr octets) { set_value(SnmpSyntax::Octets, std::move(octets)); }
void Vb::set_value(Oid oid) { set_value(SnmpSyntax::ObjectId, std::move(oid)); }
// An invalid address is stored as empty octets and printed as an empty string.
void Vb::set_value(IpAddress address) {
    OctetStr octets;
    if (address.valid()) octets.assign(address.m_octets->begin(), address.m_octets->end());
    set_value(SnmpSyntax::IpAddress, std::move(octets));
}

// An IpAddress is stored as octets too, but isn't handed out as a string. On -1, out is unchanged.
int Vb::get_value(OctetStr& out) const {
    const auto* octets = std::get_if<OctetStr>(&m_value);
    if (!octets || m_syntax == SnmpSyntax::IpAddress) return -1;
    out = *octets;
    return 0;
}

std::string Vb::get_printable_value() const {
    struct Printer {
        SnmpSyntax syntax;
        std::string operator()(std::monostate) const { return {}; }
        std::string operator()(std::int64_t number) const { return std::to_string(number); }
        std::string operator()(std::uint64_t number) const { return std::to_string(number); }
        std::string operator()(const Oid& oid) const { return oid.get_printable(); }
        std::string operator()(const OctetStr& octets) const {
            char text[INET_ADDRSTRLEN] = "";
            if (syntax != SnmpSyntax::IpAddress) return printable(octets);
            // inet_ntop reads four bytes, so other lengths must not reach it.
            return octets.size() == 4 ? inet_ntop(AF_INET, octets.data(), text, sizeof text) : "";
        }
    };
    return std::visit(Printer{m_syntax}, m_value);
}

// ---- Pdu

Pdu& Pdu::operator+=(Vb binding) {
    m_bindings.push_back(std::move(binding));
    return *this;
}

// A wrong index gives an empty binding instead of an error. A reference to a real one is valid
// only until the bindings change.
const Vb& Pdu::get_vb(int index) const {
    static const Vb none;
    return index >= 0 && index < get_vb_count() ? m_bindings[index] : none;
}

void Pdu::delete_vb(int index) {
    if (index >= 0 && index < get_vb_count()) m_bindings.erase(m_bindings.begin() + index);
}

// A Pdu without bindings isn't valid either.
bool Pdu::valid() const {
    return !m_bindings.empty() && std::ranges::all_of(m_bindings, [](const Vb& vb) { return vb.get_oid().valid(); });
}

std::size_t Pdu::get_asn1_length() const {
    constexpr std::size_t requestId = 6; // 31 random bits: nearly always four bytes
    std::size_t bindings = 0;
    for (const Vb& vb : m_bindings) {
        const std::size_t value = std::visit([](const auto& content) { return contentLength(content); }, vb.content());
        bindings += element(element(contentLength(vb.get_oid())) + element(value));
    }
    return element(requestId + element(contentLength(std::int64_t{m_status})) +
                   element(contentLength(std::int64_t{m_index})) + element(bindings));
}
