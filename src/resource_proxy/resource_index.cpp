#include "frame_support/Names.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"
#include "resource_proxy/queries.h"

namespace resource_proxy {
namespace {

bool isThirdParty(int subType) { return subType == 256 || subType == 9999; }

// Queries the ports of all NEs with one of these names, because the ids only have the names in common with the
// inventory.
u64 newQueryInterface(const Filters& filters, std::list<StResAttrPair>& result) {
    using Port = std::pair<std::string, std::string>; // NE id, name
    std::list<std::pair<Port, const std::string*>> asked;
    std::set<std::string> names;
    for (const StructResFilter& filter : filters) {
        FrameUtil::StrUIDParser id;
        if (!id.Parse(filter.resId)) continue;
        asked.push_back({{id.GetValue("neid"), id.GetValue("ifname")}, &filter.resId});
        names.insert(id.GetValue("ifname"));
    }
    const UrlInfo ports{"FixedNetworkLTP", R"(["neNativeId","name","portIndex"])", {}};
    StAnswerMap answer;
    if (const u32 code =
            CPMSCommonFunctions::SplitPackGetAttribFromRss("name", {names.begin(), names.end()}, ports, answer, "in"))
        return failure(code, "[newQueryInterface:SplitPackGetAttribFromRss] failed, get port index");
    std::map<Port, const std::string*> indexes;
    for (const auto& [resId, port] : answer)
        indexes.try_emplace({CPMSCommonFunctions::convertMEToNEID(text(port, "neNativeId")), text(port, "name")},
                            &text(port, "portIndex"));
    for (const auto& [port, resId] : asked)
        if (const auto index = indexes.find(port); index != indexes.end())
            result.push_back({*resId, "." + *index->second});
    return 0;
}

u64 queryInterface(const Filters& filters, std::list<StResAttrPair>& result) {
    Filters interfaces;
    for (const StructResFilter& filter : filters) {
        if (!isThirdParty(filter.subType) && filter.subType != -1)
            interfaces.push_back(filter);
        else if (filter.resId.find(',') == std::string::npos || filter.resId.find("NE=") == std::string::npos)
            LogProcess::Warn("Res Id Format is incorrect ResID : " + filter.resId);
    }
    u64 code = newQueryInterface(interfaces, result);
    if (code == 0 || interfaces.size() == 1) return code;
    // Queries each one separately, so that only those with a failure are missing.
    for (const StructResFilter& one : interfaces) code = newQueryInterface({one}, result);
    return code;
}

// Third-party devices and Y.1731 points have no index.
u64 queryDevice(const Filters& filters, std::list<StResAttrPair>& result) {
    for (const StructResFilter& filter : filters)
        if (isThirdParty(filter.subType)) result.push_back({filter.resId, ""});
    return 0;
}

u64 queryY1731(const Filters& filters, std::list<StResAttrPair>& result) {
    for (const StructResFilter& filter : filters)
        if (filter.mainType == 1731) result.push_back({filter.resId, ""});
    return 0;
}

} // namespace

u64 CResProxyQueryResIndex::getResIndex(const Filters& filters, std::list<StResAttrPair>& result) {
    if (filters.empty()) return RES_PROXY_ERR_NOT_SUPPORT;
    const auto& [mainType, subType, resId, neId] = filters.front(); // its type is used for all
    const auto query = mainType == 6                                       ? queryInterface
                       : mainType == 1731                                  ? queryY1731
                       : mainType == 1 && subType != 123 && subType != 124 ? queryDevice
                                                                           : nullptr;
    if (!query) return notSupported(mainType, subType);
    result.clear();
    return query(filters, result);
}

} // namespace resource_proxy
