#include "asnkit/asnkit.h"
#include <sstream>

namespace {
[[noreturn]] void malformed(const char* what) { throw CSM_Exception{-1, what}; }
} // namespace

std::string AsnInt::content() const {
    int size = 1; // the fewest bytes that keep value and sign
    while (size < 4 && value_ >> (8 * size - 1) != value_ >> 31) ++size;
    std::string bytes;
    while (size--) bytes += static_cast<char>(value_ >> 8 * size);
    return bytes;
}

void AsnInt::setContent(std::string_view bytes) {
    if (bytes.size() == 5 && bytes[0] == 0) bytes.remove_prefix(1); // an identifier above 2^31, written as unsigned
    if (bytes.empty() || bytes.size() > 4) malformed("INTEGER does not fit 32 bits");
    std::uint32_t value = bytes[0] & 0x80 ? ~0u : 0u;
    for (unsigned char byte : bytes) value = value << 8 | byte;
    value_ = static_cast<std::int32_t>(value);
}

void AsnBool::setContent(std::string_view bytes) {
    if (bytes.size() != 1) malformed("BOOLEAN is not one byte");
    value_ = bytes[0] != 0;
}

namespace asnkit {

std::string element(unsigned char id, std::string_view content) {
    std::string out(1, static_cast<char>(id));
    if (content.size() < 0x80)
        out += static_cast<char>(content.size());
    else {
        std::string length;
        for (auto n = content.size(); n; n >>= 8) length.insert(length.begin(), static_cast<char>(n));
        out += static_cast<char>(0x80 | length.size());
        out += length;
    }
    return out += content;
}

Reader Reader::next() {
    if (depth_ >= maxDepth) malformed("nested too deeply");
    auto byte = [&] {
        if (atEnd()) malformed("cut off");
        const auto b = static_cast<unsigned char>(bytes_[0]);
        bytes_.remove_prefix(1);
        return b;
    };
    if ((byte() & 0x1f) == 0x1f) malformed("tag above 30");
    std::size_t length = byte();
    if (length == 0x80) { // indefinite: up to the end-of-contents octets
        Reader inner(bytes_, depth_ + 1);
        while (!inner.bytes_.starts_with(std::string_view("\0\0", 2))) inner.next();
        const Reader content(bytes_.substr(0, bytes_.size() - inner.bytes_.size()), depth_ + 1);
        bytes_ = inner.bytes_.substr(2);
        return content;
    }
    if (length > 0x80) {
        int digits = static_cast<int>(length & 0x7f);
        for (length = 0; digits--;) {
            if (length >> 24) malformed("length above 4 GiB");
            length = length << 8 | byte();
        }
    }
    if (length > bytes_.size()) malformed("longer than the message");
    const Reader content(bytes_.substr(0, length), depth_ + 1);
    bytes_.remove_prefix(length);
    return content;
}

void line(std::ostream& out, unsigned indent) { out << '\n' << std::string(2 * std::min(indent, 40u), ' '); }

void printOcts(std::ostream& out, std::string_view bytes) {
    auto prints = [](unsigned char c) { return (c >= ' ' && c != 0x7f) || c == '\t' || c == '\n'; };
    if (std::all_of(bytes.begin(), bytes.end(), prints))
        out << bytes;
    else
        for (unsigned char c : bytes) out << "0123456789abcdef"[c >> 4] << "0123456789abcdef"[c & 15];
}

} // namespace asnkit

int AsnEncode(const AsnType& message, std::string& out, std::size_t max) {
    out = message.encoded();
    if (out.size() > max) out.clear();
    return !out.empty();
}

int AsnDecode(AsnTarget message, std::string_view bytes) {
    try {
        if (bytes.empty()) malformed("no message");
        message.decode(bytes);
        return 1;
    } catch (const CSM_Exception&) {
        message.decode({});
        return 0;
    }
}

std::string toString(const AsnType& message) {
    std::ostringstream out;
    message.print(out);
    return std::move(out).str();
}
