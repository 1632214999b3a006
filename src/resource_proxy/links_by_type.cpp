#include "dbgate/dbgate.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "resource_proxy/queries.h"

#include <algorithm>

using namespace CPMSCommonFunctions;

namespace resource_proxy {
namespace {

// Converts the conditions to queries for the links and their ends.
LinkUrlInfo GetConditionUrlInfo(const Conditions& conditions) {
    static constexpr struct {
        std::string_view key;
        UrlInfo LinkUrlInfo::*object;
        const char *op, *attribute;
    } kinds[] = {
        {"RES_NAME", &LinkUrlInfo::link, "contain", "name"},
        {"ACT_STATE", &LinkUrlInfo::link, "equal", "operateState"},
        {"LINK_SPEED", &LinkUrlInfo::link, "equal", "bandwidth"},
        {"SRC_DEV_NAME", &LinkUrlInfo::srcne, "contain", "name"},
        {"DEST_DEV_NAME", &LinkUrlInfo::dstne, "contain", "name"},
        {"SRC_INTERFACE_NAME", &LinkUrlInfo::srcport, "contain", "name"},
        {"SRC_PORT_ALIAS", &LinkUrlInfo::srcport, "contain", "description"},
        {"DEST_INTERFACE_NAME", &LinkUrlInfo::dstport, "contain", "name"},
        {"DST_PORT_ALIAS", &LinkUrlInfo::dstport, "contain", "description"},
    };
    LinkUrlInfo urlInfo = CResProxyUtility::initLinkUrlInfo();
    for (const auto& [key, asked] : conditions) {
        const auto kind = std::ranges::find(kinds, key, [](const auto& one) { return one.key; });
        std::string value = asked;
        if (key == "ACT_STATE") value = asked == "1" ? "0" : asked == "6" ? "RSSSTATUS_DOWN" : "";
        if (kind != std::end(kinds) && !value.empty())
            (urlInfo.*kind->object).insert(kind->op, kind->attribute, value, "and");
    }
    return urlInfo;
}

u64 querySupportNeTypeID(u32 pmsResType, std::list<std::string>& types) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select("CResProxyQueryResByResTypeDAO::querySupportNeTypeID__ExecSql",
                                       {{"resTypeID", pmsResType}}, rows);
    if (status.GetErrCode() != 0)
        return failure(RES_PROXY_ERR_QUERY_FAILED, "[querySupportNeTypeID] failed to get db. " + status.GetErrText());
    while (rows.FetchNextRow()) types.push_back(rows[0].as<std::string>());
    return 0;
}

} // namespace

u64 CResProxyQueryResByResType::GetSupportNEListFromRssByNeType(u32 pmsResType, const std::list<std::string>& neResIds,
                                                                UrlInfo urlInfo, StAnswerMap& nes) {
    std::list<std::string> types;
    if (const u64 code = querySupportNeTypeID(pmsResType, types)) return code;
    if (types.empty()) return 0;
    urlInfo.insert("detailDevType", types, "in");
    const u32 code = SplitPackGetAttribFromRss("resId", neResIds, urlInfo, nes, "in");
    return code ? failure(code, "[GetSupportNEListFromRssByNeType:SplitPackGetAttribFromRss] failed") : 0;
}

u64 CResProxyQueryResByResType::queryLink(int userId, const LinkType& type, const Conditions& conditions,
                                          Resources& result, const std::string& reqMarker, std::string& rspMarker) {
    LinkUrlInfo urlInfo = GetConditionUrlInfo(conditions);
    urlInfo.link.insert("equal", "typeId", type.typeId, "and");
    StAnswerMap links, srcNes, dstNes, srcPorts, dstPorts;
    if (const u32 code = GetAttribFromRSS(urlInfo.link, links, reqMarker, rspMarker))
        return failure(code, "[queryLink:GetAttribFromRSS] failed, urlInfoMap:link");
    if (const u64 code =
            GetSupportNEListFromRssByNeType(type.pmsResType, namedBy(links, {"refAEndNE"}), urlInfo.srcne, srcNes))
        return code;
    const std::size_t dropped =
        std::erase_if(links, [&](const auto& link) { return !srcNes.contains(text(link.second, "refAEndNE")); });
    if (dropped > 0) // their NE's type has no indicators for them, or a condition excludes it
        LogProcess::Warn("srcNeAttribMap [refAEndNE] is empty, links: " + std::to_string(dropped));

    const std::string failed = "[queryLink:SplitPackGetAttribFromRss] failed, urlInfoMap:";
    if (const u64 code = queryEnds(links, {{urlInfo.dstne, {"refZEndNE"}, dstNes, failed + "dstne"},
                                           {urlInfo.srcport, {"refAEndLTP"}, srcPorts, failed + "srcport"},
                                           {urlInfo.dstport, {"refZEndLTP"}, dstPorts, failed + "dstport"}}))
        return code;

    Resources found;
    const Attributes noPort;
    for (const auto& [resId, link] : links) {
        const std::string& dstPort = text(link, "refZEndLTP");
        const LinkEnds ends{&link, entryOf(srcNes, text(link, "refAEndNE")), entryOf(dstNes, text(link, "refZEndNE")),
                            entryOf(srcPorts, text(link, "refAEndLTP")),
                            dstPort.empty() ? &noPort : entryOf(dstPorts, dstPort)};
        if (ends.dstNe && ends.srcPort && ends.dstPort) type.fill(type, ends, found);
    }
    const u64 code = CResProxyUtility::getAccessableObjList(userId, std::move(found), result);
    if (code == 0 && result.empty())
        LogProcess::Warn("The totalSize gets from queryLink is: 0, please check if there is any device support or get "
                         "resources from rss failed !");
    return code;
}

} // namespace resource_proxy
