/*
 * Splits a CSV text into fields and turns the lines of a PM data file into records. ParseCSV()
 * calls Do() for a complete line, and Do() selects a parser by the first field. NEINFO and TIME
 * lines only set the state that the following DATA lines use, so the order of lines matters. For a
 * DATA line, readValues() collects the values sorted by group, and each group becomes a record.
 * The fields point into the text and are valid only during Do(), so a record copies what it needs.
 */
#include "file_import/csv_file.h"

#include "tracelog/tracelog.h"

#include <algorithm>
#include <charconv>

namespace {

// Parses as many digits as possible: "12x" is 12, and a text without digits is 0.
template <class T> T number(std::string_view text) {
    // A text of only white space has no such position; the minimum then removes all of it.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\v\f\r\n"), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    std::int64_t value = 0;
    // If the number doesn't fit into 64 bits, the value stays 0. One that fits here but not into T
    // is cut: 4294967297 is 1 as u32.
    std::from_chars(text.data(), text.data() + text.size(), value);
    return static_cast<T>(value);
}

refl::CDateTime Str2tm(std::string_view text) { // null: no such time
    // Only the length is checked here. Parts without digits become 0, and do_parse_DATA() tests
    // whether the time is valid.
    if (text.size() != 12) return refl::CDateTime::Null();
    const auto part = [text](std::size_t from, std::size_t size = 2) { return number<int>(text.substr(from, size)); };
    return {part(0, 4), part(4), part(6), part(8), part(10), 0, 0, true};
}

} // namespace

// The text is changed in place: quotes are removed, and the fields point to the rest.
bool ParseCSV(std::string text, ParseCommandInterface& handler) {
    constexpr std::size_t mostFields = 1 << 20; // in a line; a field needs much more memory than its comma
    ParseCommandInterface::Fields fields;
    // Characters are moved to `end`, which never passes the reading position, so no unread text is
    // overwritten. The line "a,b",c with its quotes becomes a,bc in memory, with the fields a,b
    // and c.
    char *field = text.data(), *end = field;
    bool isQuoted = false, isLineDone = false;
    const auto endField = [&] {
        fields.emplace_back(field, end);
        field = end;
    };
    for (const char c : text) {
        const bool isLineEnd = c == '\r' || c == '\n';
        if (c == '"') {
            // A quote only switches the state and is never copied, so a doubled quote disappears
            // too.
            isQuoted = !isQuoted;
        } else if (isQuoted || (c != ',' && !isLineEnd)) {
            *end++ = c;
            if (isLineEnd) continue;
        } else if (c == ',') {
            endField();
            if (fields.size() > mostFields) return false;
        } else {
            // A line has just ended, so this is the second half of a CR LF pair or an empty line
            // after it.
            if (isLineDone) continue;
            endField();
            if (!handler.Do(fields)) return false;
            fields.clear();
            isLineDone = true;
            continue;
        }
        isLineDone = false;
    }
    // The line starts at its first field, or at the current one if no comma was found yet. Removed
    // quotes and commas don't count: for a,b the size is 2.
    const char* const line = fields.empty() ? field : fields.front().data();
    if (end != line) // this can be most of the text, if a closing quote is missing
        LogProcess::Warn("The last line is incomplete and was skipped, size: " + std::to_string(end - line));
    return true;
}

bool TransPMCSVFile_V2_0LineCommand::Do(const Fields& fields) {
    // ParseCSV() ends a field before each call, so there is a first one. An unknown type rejects
    // the whole file, while NMSINFO is accepted and ignored.
    const std::string_view kind = fields.front();
    if (kind == "DATA") return do_parse_DATA(fields);
    if (kind == "TIME") return do_parse_TIME(fields);
    if (kind == "NEINFO") return do_parse_NEINFO(fields);
    if (kind == "VERSION") return do_parse_VERSION(fields);
    return kind == "NMSINFO";
}

bool TransPMCSVFile_V2_0LineCommand::do_parse_VERSION(const Fields& fields) {
    return fields.size() >= 2 && fields[1] == "2.0";
}

bool TransPMCSVFile_V2_0LineCommand::do_parse_NEINFO(const Fields& fields) {
    if (fields.size() < 2) return false;
    m_neId = number<u32>(fields[1]);
    return true;
}

bool TransPMCSVFile_V2_0LineCommand::do_parse_TIME(const Fields& fields) {
    if (fields.size() < 3) return false;
    m_granularity = number<u32>(fields[2]);
    // An unknown period is not an error of the file: the null time makes do_parse_DATA() skip the
    // records up to the next TIME line, with one warning.
    m_time = m_indicators.periods.contains(m_granularity) ? Str2tm(fields[1]) : refl::CDateTime::Null();
    m_isTimeMissed = false;
    return true;
}

bool TransPMCSVFile_V2_0LineCommand::do_parse_DATA(const Fields& fields) {
    if (fields.size() < 5) return true;
    if (!m_time.isValid()) {
        if (!std::exchange(m_isTimeMissed, true))
            LogProcess::Warn("Records without a valid time and period were skipped, NE " + std::to_string(m_neId) +
                             ", period " + std::to_string(m_granularity));
        return true;
    }
    readValues(fields);
    // The values are sorted by group, so each group is one run. For the groups 1, 1, 2 the first
    // record gets two values and the second gets one. A line without usable values produces no
    // record.
    for (std::span<const Value> rest = m_values; !rest.empty();) {
        const auto next = std::ranges::find_if(
            rest, [&](const Value& value) { return value.details->groupId != rest.front().details->groupId; });
        const auto size = static_cast<std::size_t>(next - rest.begin());
        if (!m_take(NewAndInitResourceData(fields, rest.first(size)))) return false;
        rest = rest.subspan(size);
    }
    return true;
}

void TransPMCSVFile_V2_0LineCommand::readValues(const Fields& fields) {
    constexpr std::size_t mostSaid = 1000; // a damaged file could fill the log
    m_values.clear();
    ++m_line;
    for (std::size_t i = 4; i < fields.size(); ++i) {
        const std::string_view field = fields[i];
        const auto colon = field.find(':');
        // Both the id and the value are required, so ":5" and "12:" are skipped. Only the first
        // colon separates: the value of "12:a:b" is "a:b".
        if (colon == std::string_view::npos || colon == 0 || colon + 1 == field.size()) continue;
        const int id = number<int>(field.substr(0, colon));
        if (const auto* details = TransPMFileCollectionDBInterface::getDetailByInidcator(m_indicators, id)) {
            // The exchange notes the current line and returns the previous one; if they are equal,
            // this is a repetition. New entries start at 0, so the line number must be at least 1
            // here. The map needn't be cleared for each line.
            if (std::exchange(m_lastLine[details], m_line) != m_line)
                m_values.push_back({id, details, field.substr(colon + 1)});
        } else if (m_unsupported.size() < mostSaid && m_unsupported.insert(id).second)
            LogProcess::Warn("Indicator " + std::to_string(id) + " not supported!");
    }
    const auto group = [](const Value& value) { return value.details->groupId; };
    // Stable, so the values of a group keep their order in the line.
    if (!std::ranges::is_sorted(m_values, {}, group)) std::ranges::stable_sort(m_values, {}, group);
}

ReportPtr TransPMCSVFile_V2_0LineCommand::NewAndInitResourceData(const Fields& fields,
                                                                 std::span<const Value> values) const {
    constexpr std::size_t longestName = 19;
    auto record = std::make_unique<StructResourceData>();
    record->uDevID = m_neId;
    // Without a resource id, they are the NE's own values. With an empty id, those of all NEs would be the same row.
    record->strResID = fields[2].empty() ? "NE=" + std::to_string(m_neId) : std::string(fields[2]);
    record->strResName = fields[3];
    record->varMonitorTime = record->varNEMonitorTime = m_time;
    // There is a first value, because do_parse_DATA() never passes an empty run.
    record->uIndiGroupID = static_cast<u32>(values.front().details->groupId);
    record->uGranularity = m_granularity;
    record->lstIndiValue.reserve(values.size());
    for (const auto& [id, details, text] : values) {
        StIndicatorValue& value = record->lstIndiValue.emplace_back();
        value.uIndiID = static_cast<u32>(id);
        value.uValueType = details->valueType;
        value.usPrecision = details->decimals;
        value.strValue.emplace(text);
        value.strIndiName.assign(details->name, 0, longestName);
    }
    return record;
}
