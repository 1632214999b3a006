/*
 * Lists the IP links that have no monitoring instance yet, one page at a time. The caller's
 * conditions are first sorted by the object they apply to: the link itself, or the NE or port at
 * either end. Candidate links are then fetched and reduced by monitoring, requested NEs, user
 * rights and device support, in that order. After that the objects at their ends are queried, and
 * a link counts only if both NEs and both ports were found. Paging comes last, so the total and
 * the marker refer to the fully filtered list.
 */
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "pm_common/texts.h"
#include "pm_common/whole_number.h"
#include "resource_proxy/queries.h"

#include <algorithm>

namespace resource_proxy {
namespace {

using namespace CResProxyUtility;

// Translates each condition to an inventory attribute and adds it to the group of its object. A
// condition with an unknown operator, the value "*" or an unknown key is skipped, which widens the
// result instead of failing the query.
LinkUrlInfo GetUnmonitorConditionUrlInfo(const std::list<StFilterCondition>& conditions) {
    // The member pointer chooses the group that receives the condition. SRC_PORT_ALIAS, for
    // example, becomes a condition on "description" in srcport.
    static constexpr struct {
        std::string_view key;
        UrlInfo LinkUrlInfo::*object;
        const char* attribute;
    } kinds[] = {
        {"RES_NAME", &LinkUrlInfo::link, "name"},
        {"SRC_PORT_IP", &LinkUrlInfo::link, "IP__aEndIP"},
        {"DST_PORT_IP", &LinkUrlInfo::link, "IP__zEndIP"},
        {"DESTINATION_NE_ID", &LinkUrlInfo::link, "zEndME"},
        {"SRC_DEV_NAME", &LinkUrlInfo::srcne, "name"},
        {"DEST_DEV_NAME", &LinkUrlInfo::dstne, "name"},
        {"SRC_INTERFACE_NAME", &LinkUrlInfo::srcport, "name"},
        {"SRC_PORT_ALIAS", &LinkUrlInfo::srcport, "description"},
        {"DEST_INTERFACE_NAME", &LinkUrlInfo::dstport, "name"},
        {"DST_PORT_ALIAS", &LinkUrlInfo::dstport, "description"},
    };
    LinkUrlInfo urlInfo = initLinkUrlInfo();
    for (const StFilterCondition& condition : conditions) {
        std::string op = getFilterConditionType(condition.eFilterConditionType);
        const auto kind = std::ranges::find(kinds, condition.strKey, [](const auto& one) { return one.key; });
        if (op.empty() || condition.strValue == "*" || kind == std::end(kinds)) continue;
        if (condition.strKey == "DESTINATION_NE_ID") { // the inventory has "NE=13" for "13"
            // The stored value has a prefix, so comparing it with the bare number for equality
            // would never match.
            if (op == "equal" || op == "in") op = "contain";
            if (op == "not equal") op = "not contain";
        }
        // The first condition has nothing before it to be joined to, so its own connector is
        // ignored. This goes by the position in the whole list, not within the group.
        const bool isFirst = &condition == &conditions.front();
        (urlInfo.*kind->object)
            .insert(op, kind->attribute, condition.strValue,
                    isFirst ? "and" : getFilterLogicType(condition.iLogicOperType));
    }
    return urlInfo;
}

// Collects the RES_ID of the monitored IP links. These are native IDs, to be compared with
// "nativeId" of a link and not with its key in the answer map.
u64 GetMonitorIplink(std::set<std::string>& nativeIds) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select("CResProxyQueryResByResTypeDAO::GetMonitorIplink", dao::no_param, rows);
    if (status.GetErrCode() != 0)
        return failure(RES_PROXY_ERR_QUERY_FAILED, "[queryMonitorIplink] failed to get db. " + status.GetErrText());
    while (rows.FetchNextRow()) nativeIds.insert(rows["RES_ID"].as<std::string>());
    return 0;
}

// The device at which the link starts: 12 for "NE=12". It decides both whether the NE was
// requested and whether the user has access.
u32 deviceOf(const Attributes& link) { // the same as in its record
    return static_cast<u32>(leadingNumber(CPMSCommonFunctions::convertMEToNEID(text(link, "aEndME"))));
}

u64 RemoveInaccessibleResource(int userId, StAnswerMap& links) {
    std::set<u32> devIds, managed;
    for (const auto& [resId, link] : links) devIds.insert(deviceOf(link));
    const u64 code = managedDevices(userId, devIds, managed);
    // If the rights could not be read, managed is empty and no link survives, so a failure cannot
    // expose links.
    std::erase_if(links, [&](const auto& link) { return !managed.contains(deviceOf(link.second)); });
    return code;
}

// The IP links on these NEs that fulfil their conditions, have no monitoring instance and may be monitored by the user.
u64 queryCandidates(int userId, const std::list<int>& neIds, const UrlInfo& urlInfo, StAnswerMap& links) {
    std::set<std::string> monitored;
    // Read before the links, so that a database error ends the query early.
    if (const u64 code = GetMonitorIplink(monitored)) return code;
    // No IDs are excluded here. Monitored links are still in the answer and are removed next, by
    // native ID.
    if (const u32 code = CPMSCommonFunctions::SplitPackGetAttribFromRss("resId", {}, urlInfo, links, "not in"))
        return failure(code, "[getUnMonitorResListByResType:SplitPackGetAttribFromRss] failed, urlInfoMap:link");
    // An empty list of NEs selects nothing; it does not mean all of them.
    const std::set<u32> wanted(neIds.begin(), neIds.end());
    std::erase_if(links, [&](const auto& link) {
        return monitored.contains(text(link.second, "nativeId")) || !wanted.contains(deviceOf(link.second));
    });
    if (const u64 code = RemoveInaccessibleResource(userId, links)) return code;

    StAnswerMap supported;
    if (const u64 code = CResProxyQueryResByResType::GetSupportNEListFromRssByNeType(
            kIPLink.pmsResType, namedBy(links, {"refAEndNE"}), {"FixedNetworkElement", R"(["resId"])", {}}, supported))
        return code;
    // The answer has an entry for each NE whose type supports the measurement, keyed by resource
    // ID. Links that start at another NE are dropped.
    std::erase_if(links, [&](const auto& link) { return !supported.contains(text(link.second, "refAEndNE")); });
    return 0;
}

} // namespace

u64 CResProxyQueryResByResType::getUnMonitorResListByResType(int userId, const Types& types,
                                                             const std::list<int>& neIds,
                                                             const std::list<StFilterCondition>& conditions,
                                                             const std::string& reqMarker, int limit, Resources& result,
                                                             std::string& rspMarker, int& totalSize) {
    // Other resource types are no error: the call returns 0 and leaves result, marker and total as
    // they were.
    if (std::ranges::none_of(types, [](const StResType& type) { return type.mainType == kIPLink.mainType; })) return 0;
    // The marker is the index of the first link to return, counted from 0 in the filtered list. It
    // is checked before any query is made.
    const auto start = wholeNumber<int>(reqMarker);
    if (!start) return failure(RES_PROXY_ERR_INVALID_PARAM, "The marker is not a number: " + reqMarker);

    LinkUrlInfo urlInfo = GetUnmonitorConditionUrlInfo(conditions);
    // Added whatever the caller asks for, to restrict the answer to IP links.
    urlInfo.link.insert("equal", "typeId", kIPLink.typeId, "and");
    StAnswerMap links, nes, srcPorts, dstPorts;
    if (const u64 code = queryCandidates(userId, neIds, urlInfo.link, links)) return code;
    const std::string failed = "[queryIPLink_ZX:SplitPackGetAttribFromRss] failed, urlInfoMap:";
    // Both ends share the map nes, so an NE found for one end also serves for the other. With only
    // SRC_DEV_NAME "NE-12", the unrestricted far end still brings in NE-13, and links in both
    // directions are listed. The ports have separate maps.
    if (const u64 code = queryEnds(links, {{urlInfo.srcne, {"refAEndNE"}, nes, failed + "srcne"},
                                           {urlInfo.dstne, {"refZEndNE"}, nes, failed + "dstne"},
                                           {urlInfo.srcport, {"refAEndLTP"}, srcPorts, failed + "srcport"},
                                           {urlInfo.dstport, {"refZEndLTP"}, dstPorts, failed + "dstport"}}))
        return code;

    long index = 0, lastFilled = 0;
    for (const auto& [resId, link] : links) {
        const LinkEnds ends{&link, entryOf(nes, text(link, "refAEndNE")), entryOf(nes, text(link, "refZEndNE")),
                            entryOf(srcPorts, text(link, "refAEndLTP")), entryOf(dstPorts, text(link, "refZEndLTP"))};
        // An end is missing if it did not meet its conditions or is not in the inventory. Such
        // links are not counted, so they leave no gaps in the paging.
        if (!ends.srcNe || !ends.dstNe || !ends.srcPort || !ends.dstPort) continue;
        // With five links, marker 4 and limit 2, only index 4 is filled. Subtracting avoids the
        // int sum of marker and limit, which could overflow.
        if (*start <= index && index - *start < limit) {
            FillIPLink(kIPLink, ends, result);
            lastFilled = index;
        }
        // Counting goes on after the page is full, because the total covers all pages.
        ++index;
    }
    totalSize = static_cast<int>(index);
    // Indexes 0 and 1 on a page give "2", the start of the next one. An empty page gives "1", so
    // the end of the list has to be recognised by the total.
    rspMarker = std::to_string(lastFilled + 1);
    return 0;
}

} // namespace resource_proxy
