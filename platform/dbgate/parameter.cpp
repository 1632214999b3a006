/*
 * Turns parameter values into columns of a single type, which a driver can bind. Values that don't
 * match the column's vector directly pass through addValue, which records nulls, settles the type
 * of a column that has none yet, and turns the column into text when types mix. Values and null
 * flags share row numbers, so a null also occupies a slot in the vector. On this path, times
 * become UTC text and other texts go through toUtf8 before they are stored.
 */
#include "dbgate/parameter.h"

#include <algorithm>
#include <chrono>

namespace dao {
namespace {

using Cell = refl::CValue::Content;

// Indexed by the position of the alternative in CValue's variant, so the table must keep the same
// order.
ColumnType typeOf(const Cell& value) {
    constexpr ColumnType types[] = {ColumnType::Unknown, ColumnType::Integer, ColumnType::Real, ColumnType::Text,
                                    ColumnType::Time};
    return types[value.index()];
}

// Unknown gets the integer vector, which holds the placeholders of nulls until addValue settles
// the type.
ValueColumn::Values valuesOf(ColumnType type) {
    if (type == ColumnType::Real) return std::vector<double>();
    if (type == ColumnType::Text || type == ColumnType::Time) return std::vector<std::string>();
    return std::vector<long long>();
}

// Writes "2026-01-31 10:15:00" in UTC. strftime takes ten times as long, and every row of collected data has such a
// time.
std::string timeText(refl::CDateTime time) {
    using namespace std::chrono;
    const sys_seconds instant{seconds(time.secs())};
    // Rounds down, not towards zero, so a time before 1970 belongs to the earlier day and the
    // clock part stays non-negative.
    const auto day = floor<days>(instant);
    const year_month_day date(day);
    const hh_mm_ss clock(instant - day);
    std::string text = "0000-00-00 00:00:00";
    // Writes digits from right to left, ending before position `end`. Leading zeros come from the
    // template: put(7, 1) only sets index 6, which gives "01" for January. A zero writes nothing.
    const auto put = [&text](std::size_t end, unsigned number) {
        for (; number; number /= 10) text[--end] = static_cast<char>('0' + number % 10);
    };
    put(4, static_cast<unsigned>(static_cast<int>(date.year())));
    put(7, static_cast<unsigned>(date.month()));
    put(10, static_cast<unsigned>(date.day()));
    put(13, static_cast<unsigned>(clock.hours().count()));
    put(16, static_cast<unsigned>(clock.minutes().count()));
    put(19, static_cast<unsigned>(clock.seconds().count()));
    return text;
}

bool isUtf8(std::string_view text) {
    // Almost all texts are plain ASCII, which this loop finds out quickly because it has no branches.
    unsigned char all = 0;
    for (const char c : text) all |= static_cast<unsigned char>(c);
    if (all < 0x80) return true;
    for (std::size_t size = 1; !text.empty(); text.remove_prefix(size)) {
        const unsigned lead = text.front();
        // Leads from 0x80 to 0xc1 and from 0xf5 up get size 0. They must be rejected below,
        // because removing 0 bytes would repeat the loop forever.
        size = lead < 0x80 ? 1 : lead < 0xc2 ? 0 : lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : lead < 0xf5 ? 4 : 0;
        if (size == 1) continue;
        if (size == 0 || text.size() < size) return false;
        unsigned code = lead & (0x7f >> size);
        for (const char c : text.substr(1, size - 1)) {
            if ((c & 0xc0) != 0x80) return false;
            code = code << 6 | (c & 0x3f);
        }
        // Longer forms of a character are invalid.
        const unsigned least = size == 4 ? 0x10000 : size == 3 ? 0x800 : 0x80;
        if (code < least || (code >= 0xd800 && code < 0xe000) || code > 0x10ffff) return false;
    }
    return true;
}

// Without an incomplete last character, which is left if a text was cut after any byte.
std::string_view withoutRest(std::string_view text) {
    while (!text.empty() && (text.back() & 0xc0) == 0x80) text.remove_suffix(1);
    if (!text.empty() && text.back() >= 0xc0) text.remove_suffix(1);
    return text;
}

std::string textOf(const refl::CValue& value) {
    const auto* time = std::get_if<refl::CDateTime>(&value.content());
    return time ? timeText(*time) : toUtf8(value.AsString());
}

} // namespace

std::string toUtf8(std::string text) {
    if (isUtf8(text)) return text;
    const std::string_view whole = withoutRest(text);
    if (isUtf8(whole) && std::ranges::any_of(whole, [](char c) { return c >= 0x80; })) return std::string(whole);
    std::string converted;
    for (const char c : text) { // converts from Latin-1
        if (c >= 0x80) converted += static_cast<char>(0xc0 | c >> 6);
        converted += static_cast<char>(c < 0x80 ? c : 0x80 | (c & 0x3f));
    }
    return converted;
}

ValueColumn::ValueColumn(ColumnType type, std::size_t expected) : m_type(type), m_values(valuesOf(type)) {
    std::visit([expected](auto& values) { values.reserve(expected); }, m_values);
}

std::size_t ValueColumn::size() const {
    return std::visit([](const auto& values) { return values.size(); }, m_values);
}

void ValueColumn::addValue(const refl::CValue& value) {
    const auto* time = std::get_if<refl::CDateTime>(&value.content());
    // An invalid time is stored as a null. The default value added here keeps later rows aligned,
    // and m_nulls only grows to this row: with 5 rows and a null in row 2, it has 3 entries, and
    // isNull treats the rest as false.
    if (value.isNull() || (time && !time->isValid())) {
        std::visit([](auto& values) { values.emplace_back(); }, m_values);
        m_nulls.resize(size());
        m_nulls.back() = true;
        return;
    }
    const ColumnType type = typeOf(value.content());
    if (m_type == ColumnType::Unknown) { // there have only been nulls so far
        m_type = type;
        // Recreates the placeholders in the new type, so the flags in m_nulls still fit: two nulls
        // followed by 1.5 give {0.0, 0.0, 1.5}.
        const std::size_t before = size();
        m_values = valuesOf(type);
        std::visit([before](auto& values) { values.resize(before); }, m_values);
    } else if (type != m_type && m_type != ColumnType::Text) {
        becomeText();
    }
    if (auto* texts = std::get_if<2>(&m_values))
        texts->push_back(textOf(value));
    else if (auto* reals = std::get_if<1>(&m_values))
        reals->push_back(value.as<double>());
    else
        std::get<0>(m_values).push_back(value.as<long long>());
}

// Placeholders of nulls are converted like values, but m_nulls is untouched and still marks them.
void ValueColumn::becomeText() {
    m_type = ColumnType::Text;
    std::vector<std::string> texts;
    std::visit(
        [&texts](const auto& values) {
            for (const auto& value : values) texts.push_back(refl::CValue(value).AsString());
        },
        m_values);
    m_values = std::move(texts);
}

// For a null this returns the placeholder's text, so callers must check isNull first.
std::string ValueColumn::text(std::size_t row) const {
    return std::visit([row](const auto& values) { return refl::CValue(values[row]).AsString(); }, m_values);
}

ValueColumn ValueColumn::row(std::size_t row) const {
    ValueColumn one(m_type);
    std::visit([&](const auto& values) { one.m_values = std::vector{values[row]}; }, m_values);
    // The bool serves as the count: one flag for a null, otherwise none, so that hasNulls() stays
    // false.
    one.m_nulls.assign(isNull(row), true);
    return one;
}

// The column must contain at least one value, because front() is undefined for an empty vector.
ValueColumn ValueColumn::repeated(std::size_t times) const {
    ValueColumn all(m_type);
    std::visit([&](const auto& values) { all.m_values = std::decay_t<decltype(values)>(times, values.front()); },
               m_values);
    all.m_nulls.assign(isNull(0) ? times : 0, true);
    return all;
}

} // namespace dao
