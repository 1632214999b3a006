#pragma once

// What the lists of resources have in common.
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
long leadingNumber(const std::string&); // "12abc": 12; without a digit 0

// Logs it and gives the code for it.
u64 notSupported(int mainType, int subType, const LocationInfo& place = std::source_location::current());

namespace CResProxyUtility {

std::string toUpperCase(std::string);
bool containsText(const std::string& text, const std::string& part); // in upper or lower case
std::string getFilterConditionType(int operatorCode); // the inventory's word; "" for a code that has none
std::string getFilterLogicType(int connectorCode);    // "and", "or"; otherwise ""

struct IPLinkId { // "12:192.0.2.1:192.0.2.2:Router B"
    u32 leftDevId = 0;
    std::string leftIp, rightIp, rightDevName;
};
std::optional<IPLinkId> getLeftDevIDAndRightDevInfo(const std::string& resId);

// Those of the devices that the user may manage; RES_PROXY_ERR_NO_ACCESS when that is not known.
u64 managedDevices(int userId, const std::set<u32>& devIds, std::set<u32>& managed);
// Adds the resources found on such devices to the result.
u64 getAccessableObjList(int userId, Resources found, Resources& result);

void fillAttribute(std::string key, std::string value, std::list<_stExtAttr>&);

} // namespace CResProxyUtility
} // namespace resource_proxy
