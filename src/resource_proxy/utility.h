#pragma once

// Shared by the lists of resources.
#include "common/resource_list_plugin.h"
#include "tracelog/tracelog.h"

#include <optional>
#include <set>

namespace resource_proxy {

using Resources = std::list<stResourceKeyInfo>;
using Types = std::list<StResType>;
using Filters = std::list<StructResFilter>;
using Conditions = std::list<_stFilterCondition>;

std::list<std::string> resIdsOf(const Filters&);
long leadingNumber(const std::string&); // "12abc": 12; 0 if there is no digit

// Logs the failure and returns its code.
u64 notSupported(int mainType, int subType, const LocationInfo& place = std::source_location::current());

namespace CResProxyUtility {

std::string toUpperCase(std::string);
bool containsText(const std::string& text, const std::string& part); // case-insensitive
std::string getFilterConditionType(int operatorCode); // the inventory's name for it; "" if the code is unknown
std::string getFilterLogicType(int connectorCode);    // "and", "or"; otherwise ""

struct IPLinkId { // "12:192.0.2.1:192.0.2.2:Router B"
    u32 leftDevId = 0;
    std::string leftIp, rightIp, rightDevName;
};
std::optional<IPLinkId> getLeftDevIDAndRightDevInfo(const std::string& resId);

// Keeps only devices that the user may manage; RES_PROXY_ERR_NO_ACCESS if these are unknown.
u64 managedDevices(int userId, const std::set<u32>& devIds, std::set<u32>& managed);
// Adds the resources found on these devices to the result.
u64 getAccessableObjList(int userId, Resources found, Resources& result);

void fillAttribute(std::string key, std::string value, std::list<_stExtAttr>&);

} // namespace CResProxyUtility
} // namespace resource_proxy
