#pragma once

#include <charconv>
#include <string>
#include <string_view>
#include <type_traits>

// A value as text, the same in every locale; floating point as "%g", 0.5 or 1e+07. Flags and bytes have toString().
inline std::string convertToString(std::string_view text) { return std::string(text); }
template <class T>
requires std::is_arithmetic_v<T> std::string convertToString(T value) {
    char text[32];
    const auto end = [&] {
        if constexpr (std::is_floating_point_v<T>)
            return std::to_chars(text, text + sizeof text, value, std::chars_format::general, 6).ptr;
        else
            return std::to_chars(text, text + sizeof text, value).ptr;
    }();
    return {text, end};
}
