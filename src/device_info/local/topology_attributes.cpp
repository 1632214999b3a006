#include "device_info/local/topology_attributes.h"

#include "device_info/local/rest.h"
#include "pm_common/failure.h"

#include <json/value.h>

using CPMSCommonFunctions::enodeURIParams;

namespace {

std::string GetUrlName(const UrlInfo& info) {
    std::string condition;
    CPMSCommonFunctions::FillConditionValueForZarvo(info, condition);
    const std::string url = kTopologyPath + info.className + "?limit=" + kPageLimit +
                            "&content-selector=" + enodeURIParams(info.attributes) +
                            "&condition=" + enodeURIParams(condition);
    LogProcess::Info("GetUrlName is: " + url);
    return url;
}

} // namespace

u32 topology::GetAttribFromRSS(const UrlInfo& info, StAnswerMap& objects) {
    const std::string url = GetUrlName(info);
    std::string body;
    if (const int code = CPMSCommonFunctions::sendUrlbyIR("GET", url, body, Json::Value(), kRestSeconds))
        return failure(u32(code), "[GetAttribFromRSS] failed to sendJsonMessage.");
    if (const int code = CPMSCommonFunctions::parseRespFromRest(body, url, objects))
        return failure(u32(code), "[GetAttribFromRSS] failed to parse info which gets from Inventory.");
    return 0;
}

u32 topology::SplitPackGetAttribFromRss(const std::string& attribute, const std::list<std::string>& values,
                                        const UrlInfo& info, StAnswerMap& objects, const std::string& op) {
    std::map<int, std::list<std::string>> packs;
    CPMSCommonFunctions::SplitPack(kRestPack, values, packs);
    for (const auto& [number, pack] : packs) {
        UrlInfo one = info;
        one.insert(attribute, pack, op);
        if (const u32 code = GetAttribFromRSS(one, objects))
            return failure(code, std::to_string(number) + " pack,[SplitPackGetAttribFromRss:GetAttribFromRSS] failed "
                                                          "to parse info which gets from Inventory.");
    }
    return 0;
}
