#include "resource_proxy/igp_links.h"

#include "pm_common/failure.h"
#include "pm_common/texts.h"

using namespace CPMSCommonFunctions;

namespace resource_proxy {
namespace {

constexpr ExtAttribute kAttributes[] = {
    {"SRC_ASNUMBER", &LinkEnds::srcNe, "IP.asNumber", number},
    {"DST_ASNUMBER", &LinkEnds::dstNe, "IP.asNumber", number},
    {"SRC_IP", &LinkEnds::link, "aEndIPv4"},
    {"SRC_IP_V4", &LinkEnds::link, "aEndIPv4"},
    {"SRC_IP_V6", &LinkEnds::srcPort, "IP.addrv6", withoutTrailingBlanks},
    {"DESTINATION_NE_ID", &LinkEnds::link, "zEndME", convertMEToNEID},
    {"DST_IP_V4", &LinkEnds::link, "zEndIPv4"},
    {"DST_IP_V6", &LinkEnds::dstPort, "IP.addrv6", withoutTrailingBlanks},
    {"IF_INDEX", &LinkEnds::dstPort, "portIndex", number, isLinkLocal},
    {"SRC_DEV_NAME", &LinkEnds::srcNe, "name"},
    {"SRC_INTERFACE_NAME", &LinkEnds::srcPort, "name"},
    {"DEST_DEV_NAME", &LinkEnds::dstNe, "name"},
    {"DEST_INTERFACE_NAME", &LinkEnds::dstPort, "name"},
    {"SRC_PORT_IP", &LinkEnds::link, "aEndIPv4"},
    {"SRC_PORT_ALIAS", &LinkEnds::srcPort, "description"},
    {"DST_PORT_IP", &LinkEnds::link, "zEndIPv4"},
    {"DST_PORT_ALIAS", &LinkEnds::dstPort, "description"},
};

struct IGPLinkFilter { // an empty text filters nothing
    std::string linkName, srcDevName, dstDevName, srcPortAlias, dstPortAlias, srcAsNumber, dstAsNumber;
};

IGPLinkFilter GetIGPLinkFilter(const Conditions& conditions) {
    static const std::map<std::string, std::string IGPLinkFilter::*> fields{
        {"RES_NAME", &IGPLinkFilter::linkName},           {"SRC_DEV_NAME", &IGPLinkFilter::srcDevName},
        {"DEST_DEV_NAME", &IGPLinkFilter::dstDevName},    {"SRC_PORT_ALIAS", &IGPLinkFilter::srcPortAlias},
        {"DST_PORT_ALIAS", &IGPLinkFilter::dstPortAlias}, {"SRC_ASNUMBER", &IGPLinkFilter::srcAsNumber},
        {"DST_ASNUMBER", &IGPLinkFilter::dstAsNumber},
    };
    IGPLinkFilter filter;
    for (const auto& [key, value] : conditions)
        if (const auto field = fields.find(key); field != fields.end() && !value.empty()) filter.*field->second = value;
    return filter;
}

const UrlInfo kLinks{
    "IGPLink",
    R"(["resId","nativeId","name","aEndNeId","zEndNeId","aEndLtpId","zEndLtpId","aEndIPv4","zEndIPv4","aEndME","zEndME"])",
    {}};

UrlInfo containing(UrlInfo info, const char* attribute, const std::string& value) {
    if (!value.empty()) info.insert("contain", attribute, value, "and");
    return info;
}

u64 GetAllIGPLinkFromInv(const std::string& name, const std::string& reqMarker, std::string& rspMarker,
                         StAnswerMap& links) {
    const u32 code = GetAttribFromRSS(containing(kLinks, "name", name), links, reqMarker, rspMarker);
    return code ? failure(code, "Failed to get all IGP Link resource info from inventory.") : 0;
}

// An end is kept if it matches the filters of either side.
u64 GetIGPLinkInterfaceInfoFromInv(const IGPLinkFilter& filter, const StAnswerMap& links, StAnswerMap& ports) {
    using CResProxyQueryResByResType::QueryInterfaceInfoByLtpID;
    const u64 code = QueryInterfaceInfoByLtpID(namedBy(links, {"aEndLtpId"}), filter.srcPortAlias, ports);
    return code ? code : QueryInterfaceInfoByLtpID(namedBy(links, {"zEndLtpId"}), filter.dstPortAlias, ports);
}

u64 GetIGPLinkNeInfoFromInv(const IGPLinkFilter& filter, const StAnswerMap& links, StAnswerMap& nes) {
    using CResProxyQueryResByResType::QueryNEInfoByMEID;
    const u64 code = QueryNEInfoByMEID(namedBy(links, {"aEndME"}), filter.srcDevName, filter.srcAsNumber, nes);
    return code ? code : QueryNEInfoByMEID(namedBy(links, {"zEndME"}), filter.dstDevName, filter.dstAsNumber, nes);
}

} // namespace

u64 CResProxyQueryResByResType::GetIGPLinkResInfoFromInventory(const Filters& filters, StAnswerMap& links) {
    const u32 code = SplitPackGetAttribFromRss("nativeId", resIdsOf(filters), kLinks, links, "in");
    return code ? failure(code, "Get IGPLink ressource info from inventory faild.") : 0;
}

u64 CResProxyQueryResByResType::QueryInterfaceInfoByLtpID(const std::list<std::string>& ltpIds,
                                                          const std::string& alias, StAnswerMap& ports) {
    const UrlInfo info{"FixedNetworkLTP",
                       R"(["nativeId","name","description","portIndex","IP__addrv6","neNativeId","IP__addrv4"])",
                       {}};
    const u32 code = SplitPackGetAttribFromRss("id", ltpIds, containing(info, "description", alias), ports, "in");
    return code ? failure(code, "Failed to get IGP Link Interface info from inventory.") : 0;
}

u64 CResProxyQueryResByResType::QueryNEInfoByMEID(const std::list<std::string>& meIds, const std::string& name,
                                                  const std::string& asNumber, StAnswerMap& nes) {
    UrlInfo info = containing(
        {"FixedNetworkElement", R"(["nativeId","name","ipAddress","version","IP__asnumber"])", {}}, "name", name);
    if (!asNumber.empty()) info.insert("equal", "IP__asnumber", asNumber, "and");
    const u32 code = SplitPackGetAttribFromRss("nativeId", meIds, info, nes, "in");
    return code ? failure(code, "Failed to get IGP Link ne info from inventory.") : 0;
}

u64 CResProxyQueryResByResType::QueryIGPLink(int userId, const Conditions& conditions, Resources& result,
                                             const std::string& reqMarker, std::string& rspMarker) {
    const IGPLinkFilter filter = GetIGPLinkFilter(conditions);
    StAnswerMap links, ports, nes;
    u64 code = GetAllIGPLinkFromInv(filter.linkName, reqMarker, rspMarker, links);
    if (!code) code = GetIGPLinkInterfaceInfoFromInv(filter, links, ports);
    if (!code) code = GetIGPLinkNeInfoFromInv(filter, links, nes);
    if (code) return code;
    Resources found;
    ConstructIGPLinkResourceList(links, ports, nes, found);
    return CResProxyUtility::getAccessableObjList(userId, std::move(found), result);
}

void CResProxyQueryResByResType::ConstructIGPLinkResourceList(const StAnswerMap& links, const StAnswerMap& ports,
                                                              const StAnswerMap& nes, Resources& result) {
    const IGPLinkEnds known(ports, nes);
    std::set<stResourceKeyInfo> records; // by resource id, the first of each
    for (const auto& [resId, link] : links) {
        const std::string &aEndME = text(link, "aEndME"), &zEndME = text(link, "zEndME");
        const LinkEnds ends{&link, known.ne(aEndME), known.ne(zEndME),
                            known.port(text(link, "aEndLtpId"), aEndME, text(link, "aEndIPv4")),
                            known.port(text(link, "zEndLtpId"), zEndME, text(link, "zEndIPv4"))};
        stResourceKeyInfo record = linkRecord(kIGPLink, kIGPLinkSubType, link);
        if (!ends.srcNe || !ends.dstNe || !ends.srcPort || !ends.dstPort || record.resId.empty()) continue;
        if (text(link, "aEndIPv4").empty())
            LogProcess::Error(0, "Source Port IPv4 is NULL, Port Name: " + text(*ends.srcPort, "name"));
        if (text(link, "zEndIPv4").empty())
            LogProcess::Error(0, "Destination Port IPv4 is empty, Port Name: " + text(*ends.dstPort, "name"));
        addAttributes(kAttributes, ends, record);
        records.insert(std::move(record));
    }
    result.insert(result.end(), records.begin(), records.end());
}

static PortIPAndNENativeId placeOf(const Attributes& port) {
    return {text(port, "neNativeId"), text(port, "IP.addrv4")};
}

IGPLinkEnds::IGPLinkEnds(const StAnswerMap& ports, const StAnswerMap& nes) : m_byId(ports) {
    for (const auto& [resId, port] : ports) m_ports.try_emplace(placeOf(port), &port);
    for (const auto& [resId, ne] : nes) m_nes.try_emplace(text(ne, "nativeId"), &ne);
}

const Attributes* IGPLinkEnds::port(const std::string& ltpId, const std::string& meId, const std::string& ipv4) const {
    const PortIPAndNENativeId place{meId, ipv4};
    if (const auto named = m_byId.find(ltpId); named != m_byId.end() && placeOf(named->second) == place)
        return &named->second;
    const auto it = m_ports.find(place);
    return it == m_ports.end() ? nullptr : it->second;
}

const Attributes* IGPLinkEnds::ne(const std::string& meId) const {
    const auto it = m_nes.find(meId);
    return it == m_nes.end() ? nullptr : it->second;
}

} // namespace resource_proxy
