#pragma once

#include <charconv>
#include <concepts>
#include <optional>
#include <string_view>

// Parses a decimal number with an optional sign and surrounding blanks; nullopt if there is anything else, or if it
// doesn't fit.
template <std::integral T> std::optional<T> wholeNumber(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    text = text.substr(0, text.find_last_not_of(blanks) + 1);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

// Calls fn(piece) for each piece between separators, including empty ones.
template <class F> void forEachPiece(std::string_view text, std::string_view separator, F fn) {
    for (std::size_t at; !separator.empty() && (at = text.find(separator)) != std::string_view::npos;) {
        fn(text.substr(0, at));
        text.remove_prefix(at + separator.size());
    }
    fn(text);
}
