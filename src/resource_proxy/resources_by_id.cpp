/*
 * Looks up resource records by id. Requests are grouped by main and sub type, and each group goes
 * to one query: the inventory for links, the database for Y.1731 resources, or the id text itself
 * where it already describes the link. The queries append to the caller's list and return a code,
 * with zero for success. Inventory links are first built in a local list and then passed with the
 * user id to getAccessableObjList, which fills the caller's list. A separate entry point finds
 * links by native id and takes their type from a class name.
 */
#include "dbgate/dbgate.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "resource_proxy/igp_links.h"
#include "resource_proxy/queries.h"

using namespace CPMSCommonFunctions;

namespace resource_proxy {
namespace {

using namespace CResProxyUtility;

// Adding 3 skips "NE=", so for this example leadingNumber gets "7,FR=1". The part ",FR=" only has
// to be present; its value is not read.
std::optional<long> convertResIDToNeID(const std::string& resId) { // "NE=7,FR=1": 7
    const std::size_t key = resId.find("NE=");
    if (key == resId.npos || resId.find(",FR=") == resId.npos) return std::nullopt;
    return leadingNumber(resId.substr(key + 3));
}

// Links that are described by their ids.
u64 queryIPLink(const Filters& filters, Resources& result) {
    // An id that cannot be taken apart is skipped without an error, so the other ids of the group
    // still give records.
    for (const StructResFilter& filter : filters) {
        const auto link = getLeftDevIDAndRightDevInfo(filter.resId);
        if (!link) continue;
        std::string leftName;
        CDeviceAdapterInterfaces::GetDevNameByDevID(link->leftDevId, leftName);
        stResourceKeyInfo record{.devId = link->leftDevId,
                                 .tdtName = "JKV",
                                 .resId = filter.resId,
                                 .resName = leftName + "(" + link->leftIp + "):" + link->rightDevName + "(" +
                                            link->rightIp + ")",
                                 .mainType = filter.mainType,
                                 .subType = 1};
        fillAttribute("DST_IP", link->rightIp, record.lstExtAttr);
        fillAttribute("SRC_DEV_NAME", leftName, record.lstExtAttr);
        fillAttribute("DEST_DEV_NAME", link->rightDevName, record.lstExtAttr);
        fillAttribute("SRC_IP", link->leftIp, record.lstExtAttr);
        result.push_back(std::move(record));
    }
    return 0;
}

// Needs at least one filter, and all filters of one type: the first one supplies the types for the
// whole statement and for each record. The grouping in getResListByResID ensures both.
u64 queryY1731(const Filters& filters, Resources& result) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select(
        "CResProxyQueryResByResIDDAO::queryY1731__WrapSql",
        {{"mainType", filters.front().mainType}, {"subType", filters.front().subType}, {"resIds", resIdsOf(filters)}},
        rows);
    if (status.GetErrCode() != 0)
        return failure(RES_PROXY_ERR_QUERY_FAILED, "The Y.1731 resources cannot be read: " + status.GetErrText());
    // Rows are indexed by id so that they can be put into the order of the request. If an id has
    // several rows, try_emplace keeps the first.
    std::map<std::string, stResourceKeyInfo> found;
    while (rows.FetchNextRow()) {
        const std::string resId = rows["RES_ID"].as<std::string>();
        found.try_emplace(resId, stResourceKeyInfo{.devId = rows["NE_ID"].as<u32>(),
                                                   .tdtName = rows["TDT_NAME"].as<std::string>(),
                                                   .resId = resId,
                                                   .resName = rows["RES_NAME"].as<std::string>(),
                                                   .mainType = filters.front().mainType,
                                                   .subType = filters.front().subType});
    }
    // Walks the filters and not the map, so the result follows the request. Ids without a row are
    // left out.
    for (const StructResFilter& filter : filters)
        if (const auto* resource = entryOf(found, filter.resId)) result.push_back(*resource);
    return 0;
}

// Runs in three steps, because the ids of the ports and NEs are known only from the links. The
// first code that is not zero stops the chain, and nothing is added to the result.
u64 queryIGPLink_ZX(int userId, const Filters& filters, Resources& result) {
    using namespace CResProxyQueryResByResType;
    StAnswerMap links, ports, nes;
    u64 code = GetIGPLinkResInfoFromInventory(filters, links);
    if (!code) code = QueryInterfaceInfoByLtpID(namedBy(links, {"aEndLtpId", "zEndLtpId"}), "", ports);
    if (!code) code = QueryNEInfoByMEID(namedBy(links, {"aEndME", "zEndME"}), "", "", nes);
    if (code) return code;
    Resources found;
    ConstructIGPLinkResourceList(links, ports, nes, found);
    return getAccessableObjList(userId, std::move(found), result);
}

// Reads the links by native id, then the NEs and ports at both ends, and lets the type's fill
// function build the records.
u64 queryLink(int userId, const LinkType& type, const Filters& filters, Resources& result) {
    const LinkUrlInfo urlInfo = initLinkUrlInfo();
    StAnswerMap links, nes, ports;
    if (const u32 code = SplitPackGetAttribFromRss("nativeId", resIdsOf(filters), urlInfo.link, links, "in"))
        return failure(code, "[queryLink:SplitPackGetAttribFromRss] Link failed, get from inventory");
    const std::string asked = "[queryLink:SplitPackGetAttribFromRss] ", failed = " failed, get inventory";
    if (const u64 code =
            queryEnds(links, {{urlInfo.srcne, {"refAEndNE", "refZEndNE"}, nes, asked + "ne" + failed},
                              {urlInfo.srcport, {"refAEndLTP", "refZEndLTP"}, ports, asked + "port" + failed}}))
        return code;

    Resources found;
    // These two must outlive the loop below, since the lambda returns the address of its last
    // argument. Both are const objects of one type, so choosing between them with ?: makes no
    // temporary copy whose address would dangle.
    const Attributes unknown, outside{{"name", "QAV"}}; // the far end of a link without a port there
    const auto known = [](const StAnswerMap& objects, const std::string& resId, const Attributes& otherwise) {
        const Attributes* const object = entryOf(objects, resId);
        return object ? object : &otherwise;
    };
    for (const auto& [resId, link] : links) {
        const std::string& dstPort = text(link, "refZEndLTP");
        // The pointers are in a fixed order: link, A end NE, Z end NE, A end port, Z end port. A
        // missing object is replaced by an empty one, so fill never gets a null pointer here. Only
        // the Z end NE of a link without a Z end port gets the name "QAV" instead.
        type.fill(type,
                  {&link, known(nes, text(link, "refAEndNE"), unknown),
                   known(nes, text(link, "refZEndNE"), dstPort.empty() ? outside : unknown),
                   known(ports, text(link, "refAEndLTP"), unknown), known(ports, dstPort, unknown)},
                  found);
    }
    return getAccessableObjList(userId, std::move(found), result);
}

// The filters must not be empty. Types known to linkTypeOf are handled first, so the switch sees
// only the remaining ones.
u64 queryGroup(int userId, const Filters& filters, Resources& result) { // of one type
    const auto& [mainType, subType, resId, neId] = filters.front();
    if (const LinkType* const type = linkTypeOf(mainType))
        return queried(*type, queryLink(userId, *type, filters, result));
    switch (mainType) {
    case 1: return CResProxyQueryResByResType::query3rdDev(userId, {}, {mainType, subType}, result);
    // The id only decides which error is returned: "NE=7,FR=1" gives NOT_SUPPORT, a plain "7"
    // gives INVALID_PARAM.
    case 6: return convertResIDToNeID(resId) ? RES_PROXY_ERR_NOT_SUPPORT : RES_PROXY_ERR_INVALID_PARAM; // no records
    case 1731: return queryY1731(filters, result);
    case 111111: return queryIPLink(filters, result);
    case kIGPLink: return queryIGPLink_ZX(userId, filters, result);
    default: return notSupported(mainType, subType);
    }
}

} // namespace

u64 CResProxyQueryResByResID::getResListByResID(int userId, const Filters& filters, Resources& result) {
    // The map sorts by main type, then sub type, so results come in that order and not in the
    // order of the request. Within a group the order of the request is kept. Without filters there
    // are no groups and the code is 0.
    std::map<std::pair<int, int>, Filters> groups;
    for (const StructResFilter& filter : filters) groups[{filter.mainType, filter.subType}].push_back(filter);
    u64 code = 0; // of the last group; all are queried
    for (const auto& [type, group] : groups)
        if ((code = queryGroup(userId, group, result)) != 0)
            LogProcess::Error(static_cast<unsigned>(code), "Failed for main type: " + std::to_string(type.first) +
                                                               ", subType: " + std::to_string(type.second));
    return code;
}

// The class name alone sets the types of the records; the inventory is not asked for them. Only
// the two id fields are requested, so the records have no name, device or attributes.
u64 CResProxyQueryResByResID::getResListByFdn(const std::string& moc, const std::list<std::string>& fdns,
                                              Resources& result) {
    const LinkType& type = linkTypeOfMoc(moc);
    const UrlInfo urlInfo{"FixedNetworkLink", R"(["resId","nativeId"])", {}};
    StAnswerMap links;
    if (const u32 code = SplitPackGetAttribFromRss("nativeId", fdns, urlInfo, links, "in"))
        return failure(code, "[getResListByFdn:SplitPackGetAttribFromRss] Link failed, get inventory");
    // The map is keyed by the inventory's own id, but the record gets the native id, because that
    // is what queryLink searches by.
    for (const auto& [resId, link] : links)
        result.push_back({.resId = text(link, "nativeId"), .mainType = type.mainType, .subType = type.subType});
    return 0;
}

} // namespace resource_proxy
