/*
 * Lists the resources of one device or of several. For one device, the requested types are tried
 * in order and the first that applies decides the outcome; only Y.1731 resources are read, from
 * the database. The list version calls this for each device, filters each partial list by the
 * conditions and joins what remains. It reports a failure only if no device succeeded.
 */
#include "dbgate/dbgate.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "resource_proxy/queries.h"

#include <algorithm>

namespace resource_proxy {
namespace {

using namespace CResProxyUtility;

constexpr int kNeResource = 6, kY1731 = 1731;

u64 queryY1731Resource(u32 neId, int subType, Resources& result) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status =
        session.Select("CRESProxyQueryResByNeIDDAO::queryY1731Resource__WrapSql",
                       {{"iNeID", neId}, {"in_zstResType_mainType", kY1731}, {"in_zstResType_subType", subType}}, rows);
    if (status.GetErrCode() != 0)
        return failure(RES_PROXY_ERR_QUERY_FAILED, "Get resource list by device id failed: " + status.GetErrText());
    while (rows.FetchNextRow()) {
        const std::string resId = rows["RES_ID"].as<std::string>();
        // A row without a resource id could not be asked for later, so it gives no record.
        if (resId.empty()) continue;
        result.push_back({.devId = neId,
                          .tdtName = rows["TDT_NAME"].as<std::string>(),
                          .resId = resId,
                          .resName = rows["RES_NAME"].as<std::string>(),
                          .mainType = kY1731,
                          .subType = subType});
    }
    return 0;
}

// Keeps a resource if the number of its matching attributes equals the number of conditions. Each attribute is compared
// with the first condition for its key.
void filterResourcesByConditions(Resources& found, const Conditions& conditions) {
    // With the conditions A and B, a resource that has only a matching A counts 1, which is less
    // than 2, and is removed. Without conditions nothing is removed, as 0 is not less than 0.
    const auto matches = [&](const _stExtAttr& attribute) {
        const auto condition = std::ranges::find(conditions, attribute.strKey, &_stFilterCondition::strAttrKey);
        return condition != conditions.end() && containsText(attribute.strValue, condition->strFilterValue);
    };
    std::erase_if(found, [&](const stResourceKeyInfo& resource) {
        return std::ranges::count_if(resource.lstExtAttr, matches) < std::ssize(conditions);
    });
}

} // namespace

// The device type is read first, so an unknown device fails with QUERY_FAILED even if no types are
// given.
u64 CRESProxyQueryResByNeID::getResListByNeID(const Types& types, u32 neId, Resources& result) {
    u16 deviceType = 0;
    if (const int code = CDeviceAdapterInterfaces::GetDevTypeIDByDevID(neId, deviceType)) {
        LogProcess::Error(static_cast<unsigned>(code), "Get DevType ID failed: " + std::to_string(neId));
        return RES_PROXY_ERR_QUERY_FAILED;
    }
    if (types.empty()) return RES_PROXY_ERR_NOT_SUPPORT;
    // Types that fit neither line are passed over; if none fits, the result is empty and the code
    // 0. A type 6 entry counts only if its sub type is the device's own type, and then ends the
    // search with an error even if a 1731 entry follows.
    for (const auto& [mainType, subType] : types) { // until one of these matches
        if (mainType == kNeResource && subType == deviceType) return notSupported(mainType, subType);
        if (mainType == kY1731) return queryY1731Resource(neId, subType, result);
    }
    return 0;
}

u64 CRESProxyQueryResByNeID::getResListByNeIDList(const Types& types, const std::list<int>& neIds,
                                                  const Conditions& conditions, Resources& result) {
    u64 failed = 0;
    // An empty list of devices counts as success, since nothing could fail.
    bool anySucceeded = neIds.empty();
    for (const int neId : neIds) {
        // A new list for each device keeps the filter away from records that were in the result
        // before.
        Resources found;
        if (const u64 code = getResListByNeID(types, static_cast<u32>(neId), found)) {
            LogProcess::Info("Failed to get resources by device ID. Device ID : " + std::to_string(neId));
            failed = code;
            continue;
        }
        anySucceeded = true;
        filterResourcesByConditions(found, conditions);
        result.splice(result.end(), found);
    }
    // If all devices failed, this is the code of the last one. Otherwise failures appear only in
    // the log.
    return anySucceeded ? 0 : failed;
}

} // namespace resource_proxy
