/*
 * Lists resources by type, either complete or one page at a time. Both entry points share one loop
 * over the types, which sends devices to query3rdDev and everything else to a function given by
 * the caller. That function reads a single page of links, or follows the markers from page to page
 * until the inventory returns an empty one. Records are appended to the caller's list as they
 * arrive, so those read before a failure stay there.
 */
#include "pm_common/failure.h"
#include "resource_proxy/igp_links.h"
#include "resource_proxy/queries.h"

#include "common/result_codes.h"

namespace resource_proxy {
namespace {

using namespace CResProxyQueryResByResType;

constexpr int kDevice = 1;

u64 queryLinkPage(int userId, const StResType& type, const Conditions& conditions, Resources& result,
                  const std::string& reqMarker, std::string& rspMarker) {
    if (type.mainType == kIGPLink) return QueryIGPLink(userId, conditions, result, reqMarker, rspMarker);
    const LinkType* const link = linkTypeOf(type.mainType);
    return link ? queried(*link, queryLink(userId, *link, conditions, result, reqMarker, rspMarker))
                : notSupported(type.mainType, type.subType);
}

u64 GetResListByResTypeForLink(int userId, const StResType& type, const Conditions& conditions, Resources& result) {
    std::set<std::string> known;
    // The marker "0" asks for the first page, and an empty marker ends the loop.
    for (std::string marker = "0"; !marker.empty();) {
        // A marker seen before would lead round in a circle. If the pages return "again" and
        // "again", the second one is refused after two requests.
        if (!known.insert(marker).second)
            return failure(rc::Failed, "The list of links does not end, the inventory repeats the marker: " + marker);
        // Starts empty on each turn, so the loop also ends if the query sets no marker.
        std::string next;
        if (const u64 code = queryLinkPage(userId, type, conditions, result, marker, next)) return code;
        marker = std::move(next);
    }
    return 0;
}

// Queries all types, even after a failure. Returns the code of the last one.
template <class QueryLinks>
u64 queryTypes(int userId, const Types& types, const Conditions& conditions, Resources& result, QueryLinks queryLinks) {
    // Each type overwrites the code, so a success after a failure returns 0. The log still names
    // the type that failed.
    u64 code = 0;
    for (const StResType& type : types) {
        const bool isThirdParty = type.subType == 9999 || type.subType == 256;
        if (type.mainType != kDevice)
            code = queryLinks(type);
        else
            code = isThirdParty ? query3rdDev(userId, conditions, type, result)
                                : notSupported(type.mainType, type.subType);
        if (code)
            LogProcess::Error(static_cast<unsigned>(code),
                              "Get resource info by resource type failed: " + std::to_string(type.mainType) + ", " +
                                  std::to_string(type.subType));
    }
    return code;
}

} // namespace

u64 CResProxyQueryResByResType::getResListByResType(int userId, const Types& types, const Conditions& conditions,
                                                    Resources& result) {
    return queryTypes(userId, types, conditions, result, [&](const StResType& type) {
        return GetResListByResTypeForLink(userId, type, conditions, result);
    });
}

// Does not loop: the caller passes the returned marker back to get the next page. Devices have no
// pages, and for them rspMarker is left as it was.
u64 CResProxyQueryResByResType::getPageResListByResType(int userId, const Types& types, const Conditions& conditions,
                                                        const std::string& reqMarker, Resources& result,
                                                        std::string& rspMarker) {
    return queryTypes(userId, types, conditions, result, [&](const StResType& type) {
        return queryLinkPage(userId, type, conditions, result, reqMarker, rspMarker);
    });
}

} // namespace resource_proxy
