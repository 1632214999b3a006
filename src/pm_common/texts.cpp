#include "pm_common/texts.h"

#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <memory>
#include <mutex>
#include <regex>
#include <shared_mutex>
#include <unordered_map>

namespace {

constexpr std::string_view kDigits = "0123456789";

// Null: the pattern is not a regular expression.
std::shared_ptr<const std::regex> compiled(const std::string& pattern) {
    static std::shared_mutex lock;
    static std::unordered_map<std::string, std::shared_ptr<const std::regex>> kept;
    {
        std::shared_lock reading(lock);
        if (const auto it = kept.find(pattern); it != kept.end()) return it->second;
    }
    std::shared_ptr<const std::regex> regex;
    try {
        // This matcher of the standard library neither recurses over the text nor backtracks, so a text from a device
        // can't use up the stack or the processor.
        constexpr auto steady = std::regex_constants::__polynomial;
        regex = std::make_shared<const std::regex>(pattern, std::regex::ECMAScript | std::regex::nosubs | steady);
    } catch (const std::regex_error& e) {
        LogProcess::Error(0, "\"" + pattern + "\" is not a regular expression and matches nothing: " + e.what());
    }
    std::lock_guard writing(lock);
    return kept.emplace(pattern, std::move(regex)).first->second;
}

template <class T> std::list<T> numbersIn(const std::string& text, char separator) {
    std::list<T> numbers;
    forEachPiece(text, {&separator, 1}, [&](std::string_view piece) {
        if (const auto number = wholeNumber<T>(piece)) numbers.push_back(*number);
    });
    return numbers;
}

} // namespace

namespace CPMSCommonFunctions {

bool isNumeric(std::string_view text) {
    if (text.starts_with('-')) text.remove_prefix(1);
    const std::size_t point = std::min(text.find('.'), text.size());
    const auto digits = [](std::string_view part) {
        return !part.empty() && part.find_first_not_of(kDigits) == std::string_view::npos;
    };
    return digits(text.substr(0, point)) && (point == text.size() || digits(text.substr(point + 1)));
}

bool isRegexMatch(const std::string& text, const std::string& pattern) {
    constexpr std::size_t longest = 4096;
    const auto regex = text.size() <= longest ? compiled(pattern) : nullptr;
    return regex && std::regex_match(text, *regex);
}

std::vector<std::string> SplitStr(const std::string& text, const std::string& separator) {
    std::vector<std::string> pieces;
    forEachPiece(text, separator, [&](std::string_view piece) { pieces.emplace_back(piece); });
    return pieces;
}

void convertStringToList(const std::string& text, char separator, std::list<uint32_t>& out) {
    out = numbersIn<uint32_t>(text, separator);
}

std::list<int> convertStrToIntListBySep(const std::string& text, char separator) {
    return numbersIn<int>(text, separator);
}

void createIntFromString(const std::string& commaList, std::list<int>& out) { out = numbersIn<int>(commaList, ','); }

std::string EncodeAscii(const std::string& text) {
    std::string index = std::to_string(text.size());
    for (const unsigned char c : text) index += '.' + std::to_string(c);
    return index;
}

void convDatatoScientific(double& value) {
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific, 5).ptr;
    if (std::isfinite(value)) std::from_chars(text, end, value);
}

std::string convertMEToNEID(const std::string& element) {
    constexpr std::string_view key = "NE=";
    std::size_t at = element.starts_with(key) ? 0 : element.find(",NE=");
    if (at == std::string::npos)
        at = 0;
    else
        at = element.find('=', at) + 1;
    return element.substr(at, std::min(element.find_first_not_of(kDigits, at), element.size()) - at);
}

void ParseAndGetMainTypeAndSubType(const std::string& moc, int& mainType, int& subType) {
    std::size_t at = 0;
    for (int* type : {&mainType, &subType}) {
        *type = -1;
        at = std::min(moc.find_first_of(kDigits, at), moc.size());
        const std::size_t end = std::min(moc.find_first_not_of(kDigits, at), moc.size());
        // In "6,-1" the "-" is a sign, in "6-3" a separator.
        const bool negative = at > 0 && moc[at - 1] == '-' && (at == 1 || kDigits.find(moc[at - 2]) == kDigits.npos);
        if (const auto number = wholeNumber<int>({moc.data() + at, end - at})) *type = negative ? -*number : *number;
        at = end;
    }
}

} // namespace CPMSCommonFunctions

std::string trim(std::string text) {
    constexpr std::string_view blanks = " \t\r\n\v\f";
    text.erase(text.find_last_not_of(blanks) + 1);
    text.erase(0, text.find_first_not_of(blanks));
    return text;
}

std::string CResourceCommonFunc::getMOCFromResID(const std::string& resId) {
    const std::size_t start = resId.rfind(',') + 1; // 0 if there is no comma
    const std::size_t end = resId.find('=', start);
    return end == std::string::npos ? std::string() : resId.substr(start, end - start);
}
