#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "resource_proxy/igp_links.h"
#include "resource_proxy/queries.h"

namespace resource_proxy {
namespace {

std::string virtualRouter(const std::string& nativeId) { // "NE=12,VR=5,PORT=1": "5"
    const std::size_t key = nativeId.find("VR=");
    if (key == nativeId.npos) return "0";
    return nativeId.substr(key + 3, nativeId.find(',', key) - key - 3);
}
bool isVirtual(const Attributes& port) { return virtualRouter(text(port, "nativeId")) != "0"; }

constexpr ExtAttribute kAttributes[] = {
    {"DEV_NAME", &LinkEnds::srcNe, "name"},
    {"OS_VERSION", &LinkEnds::srcNe, "version"},
    {"DEV_IP", &LinkEnds::srcNe, "ipAddress"},
    {"IF_ALIAS", &LinkEnds::srcPort, "description"},
    {"IF_IP", &LinkEnds::srcPort, "IP.addrv4"},
    // not of IGP links
    {"IF_SPEED", &LinkEnds::srcPort, "bandwidth", speed},
    {"VS_ID", &LinkEnds::srcPort, "nativeId", virtualRouter, isVirtual},
    {"LS_ID", &LinkEnds::srcPort, "nativeId", [](const std::string&) { return std::string("0"); }, isVirtual},
};
constexpr std::span kIGPAttributes = std::span(kAttributes).first<5>();

// The link with its A end's port.
stResourceKeyInfo linkWithMember(const std::string& resId, std::span<const ExtAttribute> attributes,
                                 const Attributes& link, const Attributes& ne, const Attributes& port) {
    stResourceKeyInfo member = linkRecord(6, -1, link);
    member.resId.clear();
    member.resName = text(port, "name");
    addAttributes(attributes, {&link, &ne, &ne, &port, &port}, member);
    return {.resId = resId, .lstResMem = {std::move(member)}};
}

u64 queryLinkMember(const Filters& filters, Resources& result) {
    static const UrlInfo linkInfo{"FixedNetworkLink", R"(["resId","nativeId","refAEndNE","aEndME","refAEndLTP"])", {}},
        neInfo{"FixedNetworkElement", R"(["resId","name","version","ipAddress"])", {}},
        portInfo{"FixedNetworkLTP", R"(["resId","nativeId","name","description","IP__addrv4","bandwidth"])", {}};
    const std::string asked = "[queryLinkMember:SplitPackGetAttribFromRss] ", failed = " failed, get inventory";
    StAnswerMap links, nes, ports;
    if (const u32 code =
            CPMSCommonFunctions::SplitPackGetAttribFromRss("nativeId", resIdsOf(filters), linkInfo, links, "in"))
        return failure(code, asked + "Link" + failed);
    if (const u64 code = queryEnds(links, {{neInfo, {"refAEndNE"}, nes, asked + "ne" + failed},
                                           {portInfo, {"refAEndLTP"}, ports, asked + "port" + failed}}))
        return code;
    for (const auto& [resId, link] : links)
        result.push_back(linkWithMember(text(link, "nativeId"), kAttributes, link, nes[text(link, "refAEndNE")],
                                        ports[text(link, "refAEndLTP")]));
    return 0;
}

u64 queryIGPLinkMember(const Filters& filters, Resources& result) {
    using namespace CResProxyQueryResByResType;
    StAnswerMap links, ports, nes;
    u64 code = GetIGPLinkResInfoFromInventory(filters, links);
    if (!code) code = QueryInterfaceInfoByLtpID(namedBy(links, {"aEndLtpId"}), "", ports);
    if (!code) code = QueryNEInfoByMEID(namedBy(links, {"aEndME"}), "", "", nes);
    if (code) return code;
    const IGPLinkEnds known(ports, nes);
    for (const auto& [resId, link] : links) {
        const Attributes* const port =
            known.port(text(link, "aEndLtpId"), text(link, "aEndME"), text(link, "aEndIPv4"));
        const Attributes* const ne = known.ne(text(link, "aEndME"));
        if (port && ne) result.push_back(linkWithMember("--", kIGPAttributes, link, *ne, *port));
    }
    return 0;
}

} // namespace

u64 ResProxyQueryMembers::getMembersByResId(const Filters& filters, Resources& result) {
    if (filters.empty()) return failure(RES_PROXY_ERR_NOT_SUPPORT, "lstResID is empty");
    const StructResFilter& first = filters.front(); // its type is used for all
    if (linkTypeOf(first.mainType)) return queryLinkMember(filters, result);
    if (first.mainType == kIGPLink) return queryIGPLinkMember(filters, result);
    return notSupported(first.mainType, first.subType);
}

} // namespace resource_proxy
