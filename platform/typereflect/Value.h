#pragma once

#include "typereflect/DateTime.h"

#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

namespace refl {

// Types that can be converted to a single value: numbers, flags, texts and date-times.
template <class T>
concept SingleValue = std::is_arithmetic_v<T> || std::is_enum_v<T> || std::same_as<T, CDateTime> ||
    std::convertible_to<const T&, std::string_view>;

namespace detail {
template <class T> inline constexpr bool isOptional = false;
template <class T> inline constexpr bool isOptional<std::optional<T>> = true;
} // namespace detail

// Null, a number, a text or a time.
class ZARVO_API CValue {
public:
    using Content = std::variant<std::monostate, std::int64_t, double, std::string, CDateTime>;

    CValue() = default;
    template <SingleValue T> CValue(const T& value) {
        if constexpr (std::convertible_to<const T&, std::string_view>)
            m_content = std::string(std::string_view(value));
        else if constexpr (std::is_enum_v<T>)
            *this = CValue(static_cast<std::underlying_type_t<T>>(value));
        else if constexpr (std::integral<T>)
            setInteger(static_cast<std::int64_t>(value), std::is_unsigned_v<T>);
        else if constexpr (std::floating_point<T>)
            m_content = static_cast<double>(value);
        else
            m_content = value;
    }
    template <SingleValue T> CValue(const std::optional<T>& value) {
        if (value) *this = CValue(*value);
    }

    bool isNull() const { return m_content.index() == 0; }

    // Converts the value. An integer is truncated to a narrower type, texts and numbers are converted to each other,
    // and a time becomes seconds since 1970. Null becomes 0, "", false, a null time, or an empty optional.
    template <class T> T as() const {
        if constexpr (detail::isOptional<T>)
            return isNull() ? T() : T(as<typename T::value_type>());
        else if constexpr (std::same_as<T, bool>)
            return toNumber() != 0;
        else if constexpr (std::integral<T> || std::is_enum_v<T>)
            return static_cast<T>(toInteger());
        else if constexpr (std::floating_point<T>)
            return static_cast<T>(toNumber());
        else if constexpr (std::same_as<T, CDateTime>)
            return toTime();
        else
            return T(AsString());
    }
    std::string AsString() const; // the shortest exact number; a time as text in UTC; null: ""

    const Content& content() const { return m_content; } // the original value, for binding

private:
    void setInteger(std::int64_t value, bool isUnsigned);
    std::int64_t toInteger() const;
    double toNumber() const;
    CDateTime toTime() const;

    Content m_content;
};

} // namespace refl

using CStdString = std::string;
