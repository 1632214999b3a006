#include "adapters/pw/history_lines.h"

#include <algorithm>
#include <charconv>

namespace pw {

namespace {

constexpr std::size_t kLongestText = 65534, kLongestField = 8191, kLongestCount = 14;

bool isDelimiter(char c) { return c == ',' || c == ';' || c == '\r' || c == '\n'; }

} // namespace

void EOAM_Y1731_CO_FUNC_DecodeRLE(std::string_view encoded, std::string& decoded) {
    decoded.clear();
    std::string_view field; // the latest
    std::size_t fieldEnd = 0;
    const auto endOf = [&](std::size_t at, char mark) {
        while (at < encoded.size() && !isDelimiter(encoded[at]) && encoded[at] != mark) ++at;
        return at;
    };
    const auto hasRoom = [&](std::size_t more) { return decoded.size() + more <= kLongestText; };
    for (std::size_t at = 0; at < encoded.size() && hasRoom(1);) {
        if (encoded[at] == '@') {
            if (at > fieldEnd + 1) field = {}; // a delimiter may stand between
            const std::size_t end = endOf(at + 1, ',');
            long count = 0;
            std::from_chars(&encoded[at] + 1, encoded.data() + std::min(end, at + 1 + kLongestCount), count);
            const char delimiter = end < encoded.size() && encoded[end] == ';' ? ';' : ',';
            for (; count > 1 && hasRoom(field.size() + 2); --count) (decoded += delimiter) += field;
            at = end;
            fieldEnd = end;
            field = {};
        } else if (isDelimiter(encoded[at])) {
            decoded += encoded[at++];
        } else {
            fieldEnd = endOf(at, '@');
            field = encoded.substr(at, fieldEnd - at);
            if (field.size() > kLongestField || !hasRoom(field.size())) return;
            decoded += field;
            at = fieldEnd;
        }
    }
}

} // namespace pw
