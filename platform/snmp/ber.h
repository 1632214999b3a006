#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstddef>
#include <optional>
#include <string_view>

// The elements of SNMP messages.
namespace snmp::ber {

enum Tag : unsigned char { Integer = 0x02, OctetString = 0x04, Null = 0x05, ObjectId = 0x06, Sequence = 0x30 };

// ---- reading

struct Element {
    unsigned char tag = 0;
    std::string_view content;
};

// Removes the first element from `bytes`; nullopt if it is incomplete.
inline std::optional<Element> take(std::string_view& bytes) {
    if (bytes.size() < 2) return {};
    const unsigned char tag = bytes[0];
    if ((tag & 0x1f) == 0x1f) return {}; // SNMP tags have only one byte
    std::size_t length = static_cast<unsigned char>(bytes[1]), header = 2;
    if (length > 0x80) {
        header += length & 0x7f;
        if (header > 6 || header > bytes.size()) return {};
        length = 0;
        for (std::size_t i = 2; i < header; ++i) length = length << 8 | static_cast<unsigned char>(bytes[i]);
    } else if (length == 0x80) {
        return {}; // indefinite length
    }
    if (length > bytes.size() - header) return {};
    const Element element{tag, bytes.substr(header, length)};
    bytes.remove_prefix(header + length);
    return element;
}

// Returns the content of the first element, which must have this tag.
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

// Checks that every element ends inside its parent.
inline bool wellNested(std::string_view elements, int depth = 0) {
    constexpr unsigned char bitString = 0x03, constructed = 0x20;
    while (!elements.empty()) {
        const auto element = take(elements);
        if (!element || (element->tag == bitString && element->content.empty())) return false;
        if ((element->tag & constructed) && (depth == 8 || !wellNested(element->content, depth + 1))) return false;
    }
    return true;
}

// ---- writing

// Writes a message backwards, so that lengths are known when they are written.
class Writer {
public:
    const char* begin() const { return m_begin; }
    std::string_view message() const { return {m_begin, m_buffer.data() + m_buffer.size()}; }
    bool overflown() const { return m_overflown; } // the message is too long

    void put(std::string_view bytes) {
        m_overflown |= bytes.size() > static_cast<std::size_t>(m_begin - m_buffer.data());
        if (!m_overflown) bytes.copy(m_begin -= bytes.size(), bytes.size());
    }
    void put(unsigned char byte) { put(std::string_view(reinterpret_cast<const char*>(&byte), 1)); }

    void close(int tag, const char* end) { // encloses what was written since `end` was begin()
        const std::size_t length = end - m_begin;
        unsigned char bytes = 0x80;
        for (std::size_t rest = length; length > 127 && rest; rest >>= 8, ++bytes)
            put(static_cast<unsigned char>(rest));
        put(length > 127 ? bytes : static_cast<unsigned char>(length));
        put(static_cast<unsigned char>(tag));
    }
    void element(int tag, std::string_view content) {
        const char* const end = m_begin;
        put(content);
        close(tag, end);
    }
    template <std::integral Number> void number(int tag, Number value) {
        const char* const end = m_begin;
        unsigned char byte = 0;
        do {
            put(byte = static_cast<unsigned char>(value));
            value >>= 8;
        } while (value != 0 && value != static_cast<Number>(-1));
        if ((byte ^ value) & 0x80) put(static_cast<unsigned char>(value)); // otherwise the sign would change
        close(tag, end);
    }

private:
    std::array<char, 65507> m_buffer; // the maximum for UDP
    char* m_begin = m_buffer.data() + m_buffer.size();
    bool m_overflown = false;
};

} // namespace snmp::ber
