/*
 * Helpers that the resource queries share: reading numbers and IDs from text, translating filter
 * codes to the words of the inventory, and limiting results to the devices a user may manage. They
 * keep no state of their own. Functions that can fail log the reason and report it by a code, an
 * empty text or an empty optional. Access checks go through managedDevices, which
 * getAccessableObjList applies to whole resources.
 */
#include "resource_proxy/utility.h"

#include "pm_common/devices.h"
#include "pm_common/failure.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>

namespace resource_proxy {

std::list<std::string> resIdsOf(const Filters& filters) {
    std::list<std::string> resIds;
    for (const StructResFilter& filter : filters) resIds.push_back(filter.resId);
    return resIds;
}

// strtol also skips leading spaces, accepts a sign, and returns the nearest limit of long if the
// number is too large.
long leadingNumber(const std::string& text) { return std::strtol(text.c_str(), nullptr, 10); }

// The default for place is evaluated at the call, so the log names the caller and not this
// function.
u64 notSupported(int mainType, int subType, const LocationInfo& place) {
    return failure(
        RES_PROXY_ERR_NOT_SUPPORT,
        "Don't support this main type: " + std::to_string(mainType) + ", subType: " + std::to_string(subType), place);
}

std::string CResProxyUtility::toUpperCase(std::string text) {
    // The parameter is unsigned char because std::toupper is undefined for negative values, which
    // a plain char may have.
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::toupper(c); });
    return text;
}

bool CResProxyUtility::containsText(const std::string& text, const std::string& part) {
    // An empty part is found in any text, so callers that want it to match nothing must check for
    // it first.
    return toUpperCase(text).find(toUpperCase(part)) != std::string::npos;
}

std::string CResProxyUtility::getFilterConditionType(int operatorCode) {
    // The operator code is the index, so the order must not change: 0 is "equal", 6 "contain", 10
    // "not null".
    static constexpr const char* words[] = {
        "equal",   "greater than", "not less than", "less than", "not greater than", "not equal",
        "contain", "in",           "not contain",   "is null",   "not null"};
    if (operatorCode >= 0 && operatorCode < std::ssize(words)) return words[operatorCode];
    LogProcess::Error(RES_PROXY_ERR_FILTER_OPERATOR,
                      "getFilterConditionType:Failed, getFilterConditionType " + std::to_string(operatorCode));
    return {};
}

std::string CResProxyUtility::getFilterLogicType(int connectorCode) {
    return connectorCode == 1 ? "and" : connectorCode == 2 ? "or" : "";
}

// Splits "12:a:b:Router B" into device 12, the addresses a and b, and the name. For "12:a:b:Router
// B:x" the last field is cut off. The device ID must be positive and the right address not empty;
// the left address may be.
std::optional<CResProxyUtility::IPLinkId> CResProxyUtility::getLeftDevIDAndRightDevInfo(const std::string& resId) {
    const bool hasAllFields = std::ranges::count(resId, ':') >= 3;
    std::string_view rest = resId;
    const auto nextField = [&] {
        // Without a further colon, the field is the whole rest. Both minimums keep the positions
        // within the text, as remove_prefix must not go past its end.
        const std::size_t colon = std::min(rest.find(':'), rest.size());
        const std::string field(rest.substr(0, colon));
        rest.remove_prefix(std::min(colon + 1, rest.size()));
        return field;
    };
    const long devId = leadingNumber(nextField());
    // Initialisers in braces are evaluated from left to right, so the left address is read before
    // the right one.
    IPLinkId link{static_cast<u32>(std::max(devId, 0L)), nextField(), nextField()};
    link.rightDevName = rest.substr(0, rest.rfind(':')); // the name may have colons, and one more field may follow it
    if (hasAllFields && link.leftDevId != 0 && !link.rightIp.empty()) return link;
    LogProcess::Warn("Get left and right device ID by resource ID failed, ResID: " + resId);
    return std::nullopt;
}

u64 CResProxyUtility::managedDevices(int userId, const std::set<u32>& devIds, std::set<u32>& managed) {
    std::list<u32> allowed;
    // The call reports success as 1, not 0. On failure managed is left unchanged; on success the
    // devices are added to what it already holds.
    if (ZarvoCommonDBUtility::Instance()->ZarvoGetMngDevice(userId, devIds, allowed) != 1)
        return failure(RES_PROXY_ERR_NO_ACCESS, "Get accessable resource by user id failed: " + std::to_string(userId));
    managed.insert(allowed.begin(), allowed.end());
    return 0;
}

// Takes its own copy of found, from which it can erase. Rights are looked up once per distinct
// device, and result is not touched if that fails.
u64 CResProxyUtility::getAccessableObjList(int userId, Resources found, Resources& result) {
    std::set<u32> devIds, managed;
    for (const stResourceKeyInfo& resource : found) devIds.insert(resource.devId);
    if (const u64 code = managedDevices(userId, devIds, managed)) return code;
    std::erase_if(found, [&](const stResourceKeyInfo& resource) { return !managed.contains(resource.devId); });
    result.splice(result.end(), found);
    return 0;
}

void CResProxyUtility::fillAttribute(std::string key, std::string value, std::list<_stExtAttr>& attributes) {
    // Must come before the moves below, which leave key and value unspecified. The check avoids
    // building the text when it would not be logged.
    if (LogProcess::isDebugEnabled()) LogProcess::Debug("fillAttribute.key:" + key + ";value:" + value);
    attributes.push_back({std::move(key), std::move(value)});
}

} // namespace resource_proxy
