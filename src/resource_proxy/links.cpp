#include "resource_proxy/links.h"

#include "common/text.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"

#include <charconv>
#include <cmath>

using CPMSCommonFunctions::convertMEToNEID;

namespace resource_proxy {
namespace {

using namespace CResProxyUtility;

constexpr const char* IPV4_REGEX =
    R"(^(([1-9]\d?)|(1\d\d|2[0-4]\d)|(25[0-5]))((\.(([0-9]\d?)|(1\d\d|2[0-4]\d)|(25[0-5]))){3})((\/(\d|[1-2]\d|3[0-2]))?)$)";

constexpr ExtAttribute kLinkAttributes[] = {
    {"DESTINATION_NE_ID", &LinkEnds::link, "zEndME", convertMEToNEID},
    {"SRC_DEV_NAME", &LinkEnds::srcNe, "name"},
    {"SRC_INTERFACE_NAME", &LinkEnds::srcPort, "name"},
    {"DEST_DEV_NAME", &LinkEnds::dstNe, "name"},
    {"DEST_INTERFACE_NAME", &LinkEnds::dstPort, "name"},
    {"ACT_STATE", &LinkEnds::link, "operateState", fillActState},
    {"MAC", &LinkEnds::dstNe, "mac"},
};

constexpr ExtAttribute kIPLinkAttributes[] = {
    // after the addresses
    {"SRC_IP_V6", &LinkEnds::srcPort, "IP.addrv6", withoutTrailingBlanks},
    {"DST_IP_V6", &LinkEnds::dstPort, "IP.addrv6"},
    {"IF_INDEX", &LinkEnds::dstPort, "portIndex", number, isLinkLocal},
    {"DESTINATION_NE_ID", &LinkEnds::link, "zEndME", convertMEToNEID},
    {"SRC_DEV_NAME", &LinkEnds::srcNe, "name"},
    {"SRC_INTERFACE_NAME", &LinkEnds::srcPort, "name"},
    {"DEST_DEV_NAME", &LinkEnds::dstNe, "name"},
    {"DEST_INTERFACE_NAME", &LinkEnds::dstPort, "name"},
    {"SRC_PORT_IP", &LinkEnds::link, "IP.aEndIP"},
    {"SRC_PORT_ALIAS", &LinkEnds::srcPort, "description"},
    {"DST_PORT_IP", &LinkEnds::link, "IP.zEndIP"},
    {"DST_PORT_ALIAS", &LinkEnds::dstPort, "description"},
    {"LINK_SPEED", &LinkEnds::link, "bandwidth", speed},
    {"ACT_STATE", &LinkEnds::link, "operateState", fillActState},
    {"LINK_ID", &LinkEnds::link, "nativeId", getLinkIDFromNativeID},
};

std::string ipv4Of(const Attributes& port, const Attributes& ne) {
    const std::string& address = text(port, "IP.addrv4");
    return !address.empty() && CPMSCommonFunctions::isRegexMatch(address, IPV4_REGEX) ? address : text(ne, "ipAddress");
}

constexpr LinkType kL2Link{7340553, 105, 1031, "105", "L2LINK", "queryL2Link", FillLink};
constexpr LinkType kVirtualLink{7340554, 0, 1050, "0", "", "queryVirtualLink", FillLink};

} // namespace

constexpr LinkType kIPLink{7340552, 204, 1030, "204", "IPLINK", "queryIPLink_ZX", FillIPLink};

u64 queried(const LinkType& type, u64 code) {
    return code ? failure(static_cast<u32>(code), std::string("[") + type.query + ":queryLink] failed") : 0;
}

const LinkType* linkTypeOf(int mainType) {
    for (const LinkType* type : {&kIPLink, &kL2Link, &kVirtualLink})
        if (type->mainType == mainType) return type;
    return nullptr;
}

const LinkType& linkTypeOfMoc(const std::string& moc) {
    for (const LinkType* type : {&kIPLink, &kL2Link})
        if (type->moc == moc) return *type;
    return kVirtualLink;
}

const std::string& text(const Attributes& attributes, const char* name) {
    static const std::string none;
    const auto it = attributes.find(name);
    return it == attributes.end() ? none : it->second;
}

// ---- queries

std::list<std::string> namedBy(const StAnswerMap& links, std::initializer_list<const char*> attributes) {
    std::set<std::string> names;
    for (const auto& [resId, link] : links)
        for (const char* attribute : attributes) names.insert(text(link, attribute));
    names.erase("");
    return {names.begin(), names.end()};
}

u64 queryEnds(const StAnswerMap& links, std::initializer_list<EndQuery> queries) {
    for (const EndQuery& query : queries)
        if (const u32 code = CPMSCommonFunctions::SplitPackGetAttribFromRss("resId", namedBy(links, query.references),
                                                                            query.urlInfo, query.answer, "in"))
            return failure(code, query.failed);
    return 0;
}

LinkUrlInfo CResProxyUtility::initLinkUrlInfo() {
    const UrlInfo ne{"FixedNetworkElement", R"(["resId","name","ipAddress","mac"])", {}};
    const UrlInfo port{
        "FixedNetworkLTP", R"(["resId","name", "IP__addrv4","IP__addrv6","portIndex","description"])", {}};
    return {.link = {"FixedNetworkLink",
                     R"(["resId","nativeId","name","operateState","bandwidth","refAEndNE","refZEndNE",)"
                     R"("aEndME","zEndME","refAEndLTP","refZEndLTP","IP__aEndIP","IP__zEndIP"])",
                     {}},
            .srcne = ne,
            .dstne = ne,
            .srcport = port,
            .dstport = port};
}

// ---- records

void addAttributes(std::span<const ExtAttribute> attributes, const LinkEnds& ends, stResourceKeyInfo& record) {
    for (const ExtAttribute& attribute : attributes) {
        const Attributes& object = *(ends.*attribute.object);
        if (attribute.isShown && !attribute.isShown(object)) continue;
        const std::string& value = text(object, attribute.name);
        fillAttribute(attribute.key, attribute.show ? attribute.show(value) : value, record.lstExtAttr);
    }
}

std::string speed(const std::string& bandwidth) {
    const char* const end = bandwidth.data() + bandwidth.size();
    const char* const begin = bandwidth.data() + std::min(bandwidth.find_first_not_of(" \t"), bandwidth.size());
    double value = 0;
    const bool isNumber = std::from_chars(begin, end, value).ec == std::errc() && std::isfinite(value);
    return isNumber ? convertToString(value * 1000.0) : "";
}

std::string withoutTrailingBlanks(const std::string& value) {
    const std::size_t last = value.find_last_not_of(" \t");
    return last == value.npos ? value : value.substr(0, last + 1);
}

std::string number(const std::string& value) { return std::to_string(leadingNumber(value)); }

bool isLinkLocal(const Attributes& port) { return text(port, "IP.addrv6").starts_with("fe80"); }

std::string CResProxyUtility::fillActState(const std::string& operateState) {
    return operateState == "0" ? "1" : operateState == "1" ? "6" : "0";
}

std::string CResProxyUtility::getLinkIDFromNativeID(const std::string& nativeId) {
    const std::size_t begin = nativeId.find(':') + 1; // 0 without a colon
    return nativeId.substr(begin, begin == 0 ? nativeId.npos : nativeId.find(':', begin) - begin);
}

stResourceKeyInfo linkRecord(int mainType, int subType, const Attributes& link) {
    return {.devId = static_cast<u32>(leadingNumber(convertMEToNEID(text(link, "aEndME")))),
            .tdtName = "JKV",
            .resId = text(link, "nativeId"),
            .resName = text(link, "name"),
            .mainType = mainType,
            .subType = subType};
}

void CResProxyUtility::FillLink(const LinkType& type, const LinkEnds& ends, Resources& result) {
    stResourceKeyInfo record = linkRecord(type.mainType, type.subType, *ends.link);
    if (record.resId.empty()) return;
    addAttributes(kLinkAttributes, ends, record);
    result.push_back(std::move(record));
}

void CResProxyUtility::FillIPLink(const LinkType& type, const LinkEnds& ends, Resources& result) {
    stResourceKeyInfo record = linkRecord(type.mainType, type.subType, *ends.link);
    const std::string srcIp = ipv4Of(*ends.srcPort, *ends.srcNe), dstIp = ipv4Of(*ends.dstPort, *ends.dstNe);
    if (record.resId.empty() || srcIp.empty() || dstIp.empty()) return;
    fillAttribute("SRC_IP", srcIp, record.lstExtAttr);
    fillAttribute("SRC_IP_V4", srcIp, record.lstExtAttr);
    fillAttribute("DST_IP_V4", dstIp, record.lstExtAttr);
    addAttributes(kIPLinkAttributes, ends, record);
    result.push_back(std::move(record));
}

} // namespace resource_proxy
