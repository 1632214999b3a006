#pragma once

// Named parameters of statements. Callers include dbgate.h.
#include "typereflect/Fields.h"
#include "typereflect/Value.h"

#include <concepts>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace dao {

// SQL that the program has generated; it is inserted unchanged. Never use external input for it.
struct SqlText {
    std::string text;
};

// Unchanged if it is valid UTF-8, otherwise converted from Latin-1. This way any text can be stored: PostgreSQL rejects
// records with invalid UTF-8. If only the last character is incomplete, it is removed.
ZARVO_API std::string toUtf8(std::string text);

enum class ColumnType : char { Unknown, Integer, Real, Text, Time };

// The values of a container in the form that drivers need: a vector of a single type. Times are texts in UTC.
class ZARVO_API ValueColumn {
public:
    using Values = std::variant<std::vector<long long>, std::vector<double>, std::vector<std::string>>;

    explicit ValueColumn(ColumnType type, std::size_t expected = 0);

    template <class T> void add(const T& value) {
        if constexpr (std::integral<T> && !(std::unsigned_integral<T> && sizeof(T) == 8)) {
            if (auto* integers = std::get_if<0>(&m_values)) return integers->push_back(value);
        } else if constexpr (std::floating_point<T>) {
            if (auto* reals = std::get_if<1>(&m_values)) return reals->push_back(static_cast<double>(value));
        }
        addValue(value);
    }

    ColumnType type() const { return m_type; }
    const Values& values() const { return m_values; }
    std::size_t size() const;
    bool hasNulls() const { return !m_nulls.empty(); }
    bool isNull(std::size_t row) const { return row < m_nulls.size() && m_nulls[row]; }
    std::string text(std::size_t row) const;
    ValueColumn row(std::size_t row) const;        // only this one
    ValueColumn repeated(std::size_t times) const; // repeats the first value

private:
    void addValue(const refl::CValue& value); // if the type doesn't match, the column is converted to text
    void becomeText();

    ColumnType m_type;
    Values m_values;
    std::vector<bool> m_nulls; // up to the last null value
};

using Argument = std::variant<refl::CValue, ValueColumn, SqlText>;

namespace detail {

template <class T>
concept Single = refl::SingleValue<T> || refl::detail::isOptional<T> || std::same_as<T, refl::CValue>;
template <class T>
concept Container = !Single<T> && std::ranges::input_range<const T>;

template <class T> constexpr ColumnType columnType() {
    if constexpr (refl::detail::isOptional<T>)
        return columnType<typename T::value_type>();
    else if constexpr (std::same_as<T, refl::CValue>)
        return ColumnType::Unknown;
    else if constexpr (std::convertible_to<const T&, std::string_view>)
        return ColumnType::Text;
    else if constexpr (std::same_as<T, refl::CDateTime>)
        return ColumnType::Time;
    else
        return std::floating_point<T> ? ColumnType::Real : ColumnType::Integer;
}

template <class T, std::size_t I> using Field =
    std::remove_cvref_t<std::tuple_element_t<I, decltype(refl::fields(std::declval<T&>()))>>;

} // namespace detail

// A named parameter with its value: a single value, a container of values, a record, or a container of records.
class ZARVO_API CParam {
public:
    template <class T> CParam(std::string_view name, const T& value) : m_name(name) { set(value); }
    // A container that is already in the driver's form.
    CParam(std::string_view name, ValueColumn values) : m_name(name) { m_members.push_back({"", std::move(values)}); }
    template <class T>
    requires(!std::same_as<T, CParam>) explicit CParam(const T& value)
        : CParam("value", value) {} // the only parameter of a statement

    struct Member {
        std::string_view name; // "" except for records
        Argument value;
    };
    const std::string& name() const { return m_name; }
    const std::vector<Member>& members() const { return m_members; }

private:
    template <class T> void set(const T& value) {
        if constexpr (detail::Single<T> || std::same_as<T, SqlText>) {
            m_members.push_back({"", value});
        } else if constexpr (detail::Container<T>) {
            using Element = std::ranges::range_value_t<T>;
            if constexpr (detail::Single<Element>)
                addColumn<Element>(
                    "", value, [](const auto& element) -> const auto& { return element; });
            else
                addFields<Element>([&]<std::size_t I>() {
                    addColumn<detail::Field<Element, I>>(
                        refl::fieldName<Element, I>, value,
                        [](const Element& record) -> const auto& { return std::get<I>(refl::fields(record)); });
                });
        } else {
            addFields<T>([&]<std::size_t I>() {
                m_members.push_back({refl::fieldName<T, I>, refl::CValue(std::get<I>(refl::fields(value)))});
            });
        }
    }

    // Members that can't be converted to a single value are skipped.
    template <class Record, class Add> static void addFields(Add&& add) {
        [&]<std::size_t... I>(std::index_sequence<I...>) {
            (
                [&] {
                    if constexpr (detail::Single<detail::Field<Record, I>>) add.template operator()<I>();
                }(),
                ...);
        }
        (std::make_index_sequence<refl::fieldCount<Record>>{});
    }

    template <class T, class Range, class Get>
    void addColumn(std::string_view name, const Range& range, const Get& get) {
        std::size_t size = 0;
        if constexpr (std::ranges::sized_range<const Range>) size = std::ranges::size(range);
        ValueColumn column(detail::columnType<T>(), size);
        for (const auto& element : range) column.add(get(element));
        m_members.push_back({name, std::move(column)});
    }

    std::string m_name;
    std::vector<Member> m_members;
};

} // namespace dao

namespace refl {
using CGnlClass = std::vector<dao::CParam>;
}
