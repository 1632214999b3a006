/*
 * Expands the shortened repetitions in a history line in one pass, copying the text between the
 * marks and repeating the field before each mark.
 */
#include "adapters/pw/history_lines.h"

#include <algorithm>
#include <charconv>

namespace pw {

namespace {

constexpr std::size_t kLongestText = 65534;
constexpr std::string_view kDelimiters = ",;\r\n";

// Returns the last field of a text, which may end with one delimiter.
std::string_view lastField(std::string_view text) {
    if (!text.empty() && kDelimiters.find(text.back()) != kDelimiters.npos) text.remove_suffix(1);
    return text.substr(text.find_last_of(kDelimiters) + 1);
}

} // namespace

void EOAM_Y1731_CO_FUNC_DecodeRLE(std::string_view encoded, std::string& decoded) {
    decoded.clear();
    const auto room = [&] { return kLongestText - decoded.size(); };
    for (std::size_t mark; (mark = encoded.find('@')) != encoded.npos;) {
        const std::string_view before = encoded.substr(0, mark), field = lastField(before);
        decoded += before.substr(0, room());
        encoded.remove_prefix(mark + 1);
        const std::size_t end = std::min(encoded.find_first_of(kDelimiters), encoded.size());
        // Repeated values are separated by a comma, unless the count is followed by a semicolon.
        const char delimiter = end < encoded.size() && encoded[end] == ';' ? ';' : ',';
        int count = 0;
        // If no number can be read, count stays 0 and the value remains once.
        std::from_chars(encoded.data(), encoded.data() + end, count);
        // The value has already been copied once, so "5@3," adds ",5" twice. The loop stops when a
        // delimiter and the whole field no longer fit, so no repeated value is cut.
        for (; count > 1 && room() > field.size(); --count) (decoded += delimiter) += field;
        encoded.remove_prefix(end);
    }
    decoded += encoded.substr(0, room());
}

} // namespace pw
