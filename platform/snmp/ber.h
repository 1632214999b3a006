#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

// What is read of a message before, or without, decoding it.
namespace snmp::ber {

struct Element {
    unsigned char tag = 0;
    std::string_view content;
};

// Takes the first element off `bytes`; none when it does not end inside them.
inline std::optional<Element> take(std::string_view& bytes) {
    if (bytes.size() < 2) return {};
    const unsigned char tag = bytes[0];
    if ((tag & 0x1f) == 0x1f) return {}; // no SNMP tag takes a second byte
    std::size_t length = static_cast<unsigned char>(bytes[1]), header = 2;
    if (length > 0x80) {
        header += length & 0x7f;
        if (header > 6 || header > bytes.size()) return {};
        length = 0;
        for (std::size_t i = 2; i < header; ++i) length = length << 8 | static_cast<unsigned char>(bytes[i]);
    } else if (length == 0x80) {
        return {}; // indefinite
    }
    if (length > bytes.size() - header) return {};
    const Element element{tag, bytes.substr(header, length)};
    bytes.remove_prefix(header + length);
    return element;
}

// The content of the first element, which must have the tag.
inline std::optional<std::string_view> take(std::string_view& bytes, unsigned char tag) {
    const auto element = take(bytes);
    return element && element->tag == tag ? std::optional(element->content) : std::nullopt;
}

inline std::optional<long> takeInteger(std::string_view& bytes) {
    const auto content = take(bytes, 0x02);
    if (!content || content->empty() || content->size() > sizeof(long)) return {};
    long value = static_cast<signed char>((*content)[0]);
    for (const unsigned char byte : content->substr(1)) value = value * 256 + byte;
    return value;
}

} // namespace snmp::ber
