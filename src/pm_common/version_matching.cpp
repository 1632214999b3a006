#include "pm_common/version_matching.h"

#include "pm_common/texts.h"
#include "pm_common/whole_number.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::string_view kSection = "Section=";
constexpr std::string_view kUnknownVersion = ".*";

// Converts "V2.1.10" to 2, 1, 10. Trailing groups that are 0 are removed.
std::vector<uint64_t> numberGroups(std::string_view version) {
    constexpr std::string_view digits = "0123456789";
    std::vector<uint64_t> groups;
    for (std::size_t at = 0; (at = version.find_first_of(digits, at)) != std::string_view::npos;) {
        const std::size_t end = std::min(version.find_first_not_of(digits, at), version.size());
        groups.push_back(wholeNumber<uint64_t>(version.substr(at, end - at)).value_or(UINT64_MAX));
        at = end;
    }
    while (!groups.empty() && groups.back() == 0) groups.pop_back();
    return groups;
}

bool hasDigit(std::string_view text) { return text.find_first_of("0123456789") != std::string_view::npos; }

bool idsFit(int versionId, const std::string& versionIds) {
    if (versionId <= 0 || versionIds.empty() || versionIds == "-1") return true;
    bool listed = false, allNumbers = true;
    forEachPiece(versionIds, ",", [&](std::string_view piece) {
        const auto id = wholeNumber<int>(piece);
        allNumbers &= id.has_value();
        listed |= id == versionId;
    });
    return listed || !allNumbers;
}

bool patternFits(const std::string& detailVersion, const std::string& pattern) {
    if (pattern.empty() || pattern == "-1" || pattern == ".*") return true;
    if (detailVersion == kUnknownVersion) return false;
    if (pattern.find(kSection) != std::string::npos)
        return CVersionMatching::isSectionStyleMatching(pattern, detailVersion);
    return CPMSCommonFunctions::isRegexMatch(detailVersion, pattern);
}

} // namespace

bool CVersionMatching::isIndiVersionMatching(const std::string& detailVersion, int versionId,
                                             const std::string& versionIds, const std::string& versionPattern) {
    return idsFit(versionId, versionIds) && patternFits(detailVersion, versionPattern);
}

bool CVersionMatching::isSectionStyleMatching(const std::string& pattern, const std::string& detailVersion) {
    const std::size_t at = pattern.find(kSection);
    if (at == std::string::npos || !hasDigit(detailVersion)) return false;
    const std::string_view section = std::string_view(pattern).substr(at + kSection.size());
    const std::size_t comma = std::min(section.find(','), section.size());
    const std::string_view from = section.substr(0, comma), to = section.substr(std::min(comma + 1, section.size()));
    const auto version = numberGroups(detailVersion);
    return (!hasDigit(from) || numberGroups(from) <= version) && (!hasDigit(to) || version <= numberGroups(to));
}
