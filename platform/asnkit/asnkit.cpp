/*
 * Converts ASN.1 messages to and from BER bytes, and prints them. When writing, the head of an
 * element is appended after its content and in reverse, since the length is known only then. When
 * reading, Reader::next() cuts off one element at a time as a view of the input, without copying.
 * Malformed input throws CSM_Exception, which AsnDecode() turns into 0 and an empty message.
 */
#include "asnkit/asnkit.h"
#include <sstream>

namespace {
[[noreturn]] void malformed(const char* what) { throw CSM_Exception{-1, what}; }
} // namespace

std::string AsnInt::content() const {
    // 127 fits one byte, but 128 needs two, 00 80, because 80 alone would be read as -128.
    int size = 1; // the fewest bytes that keep value and sign
    while (size < 4 && value_ >> (8 * size - 1) != value_ >> 31) ++size;
    const char bytes[] = {static_cast<char>(value_ >> 24), static_cast<char>(value_ >> 16),
                          static_cast<char>(value_ >> 8), static_cast<char>(value_)};
    return {std::end(bytes) - size, std::end(bytes)};
}

void AsnInt::setContent(std::string_view bytes) {
    // 3,000,000,000 arrives as 00 B2 D0 5E 00. It is stored as the negative number with the same
    // 32 bits.
    if (bytes.size() == 5 && bytes[0] == 0) bytes.remove_prefix(1); // an identifier above 2^31, written as unsigned
    if (bytes.empty() || bytes.size() > 4) malformed("INTEGER does not fit 32 bits");
    // Starting with all ones extends the sign: the single byte FE becomes -2.
    std::uint32_t value = bytes[0] & 0x80 ? ~0u : 0u;
    for (unsigned char byte : bytes) value = value << 8 | byte;
    value_ = static_cast<std::int32_t>(value);
}

void AsnBool::setContent(std::string_view bytes) {
    if (bytes.size() != 1) malformed("BOOLEAN is not one byte");
    value_ = bytes[0] != 0;
}

namespace asnkit {

// `end` is the size of `out` before the content was appended; all bytes since then are counted as
// the length.
void putHead(std::string& out, std::size_t end, unsigned char id) {
    const std::size_t length = out.size() - end;
    if (length < 0x80) {
        out.append({static_cast<char>(length), static_cast<char>(id)});
        return;
    }
    // Length 300 is appended as 2C 01 82, which is 82 01 2C when read from the end.
    const std::size_t digits = out.size();
    for (auto rest = length; rest; rest >>= 8) out += static_cast<char>(rest);
    out.append({static_cast<char>(0x80 | (out.size() - digits)), static_cast<char>(id)});
}

Reader Reader::next() {
    // Indefinite lengths make this function call itself, so without a limit a deeply nested
    // message could exhaust the stack.
    if (depth_ >= maxDepth) malformed("nested too deeply");
    std::string_view in = bytes_;
    auto byte = [&in] {
        if (in.empty()) malformed("cut off");
        const auto b = static_cast<unsigned char>(in[0]);
        in.remove_prefix(1);
        return b;
    };
    if ((byte() & 0x1f) == 0x1f) malformed("tag above 30");
    std::size_t length = byte();
    std::size_t end = 0;  // the position after the content
    if (length == 0x80) { // indefinite: up to the end-of-contents octets
        // Reads whole elements until two zero bytes follow; what was consumed is the length. If
        // they are missing, next() throws at the end of the input.
        Reader inner(in, depth_ + 1);
        while (!inner.bytes_.starts_with(std::string_view("\0\0", 2))) inner.next();
        length = in.size() - inner.bytes_.size();
        end = 2;
    } else if (length > 0x80) {
        int digits = static_cast<int>(length & 0x7f);
        for (length = 0; digits--;) {
            // Checked before shifting, as another byte would push the highest one out of 32 bits.
            // Leading zeros are accepted.
            if (length >> 24) malformed("length above 4 GiB");
            length = length << 8 | byte();
        }
    }
    if (length > in.size()) malformed("longer than the message");
    bytes_ = in.substr(length + end);
    return Reader(in.substr(0, length), depth_ + 1);
}

void line(std::ostream& out, unsigned indent) { out << '\n' << std::string(2 * std::min(indent, 40u), ' '); }

void printOcts(std::ostream& out, std::string_view bytes) {
    // Bytes from 0x80 on count as printable, so UTF-8 text stays readable. One other control
    // character turns the whole string into hexadecimal digits: "a" and 01 give 6101.
    auto prints = [](unsigned char c) { return (c >= ' ' && c != 0x7f) || c == '\t' || c == '\n'; };
    if (std::all_of(bytes.begin(), bytes.end(), prints))
        out << bytes;
    else
        for (unsigned char c : bytes) out << "0123456789abcdef"[c >> 4] << "0123456789abcdef"[c & 15];
}

} // namespace asnkit

int AsnEncode(const AsnType& message, std::string& out, std::size_t max) {
    out = message.encoded();
    // A message that is too long is dropped, not cut, and the result is 0.
    if (out.size() > max) out.clear();
    return !out.empty();
}

int AsnDecode(AsnTarget message, std::string_view bytes) {
    try {
        if (bytes.empty()) malformed("no message");
        message.decode(bytes);
        return 1;
    } catch (const CSM_Exception&) {
        // Decoding may have filled some fields before it failed; this clears them.
        message.decode({});
        return 0;
    }
}

std::string toString(const AsnType& message) {
    std::ostringstream out;
    message.print(out);
    return std::move(out).str();
}
