#include "device_info/local/json_fields.h"
#include "device_info/local/local_lookups.h"
#include "device_info/local/rest.h"
#include "json_helpers/json_utils.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"

using CPMSCommonFunctions::enodeURIParams;

namespace {

std::string PerformGetDevIDByDevIPUrl(const std::string& ip) {
    Json::Value condition;
    condition["name"] = "ipAddress";
    condition["operator"] = "equal";
    condition["caseSensitive"] = true;
    condition["value"] = ip;
    Json::Value filter;
    filter["logOp"] = "and";
    filter["complex"] = Json::nullValue;
    filter["simple"] = condition;
    Json::Value conditions;
    conditions.append(filter);
    const std::string text = JsonUtils::ToText(conditions);
    LogProcess::Info("NE writerReq.write(conditionJson): " + text);

    const std::string url = "/rest/resource/v1/networkelements/instances?conditions=" + enodeURIParams(text) +
                            "&limit=" + kPageLimit + "&content-selector=" + enodeURIParams(R"(["nativeId"])");
    LogProcess::Info("restUrlOfNE: " + url);
    return url;
}

// Returns the device id of the last object that has one.
u32 ParseRespFromRest(const std::string& body, u32& devId) {
    LogProcess::Info("******recieved the jRsp from Zarvo. ");
    Json::Value answer;
    JsonUtils::ParseToJson(answer, body);
    if (!answer.isObject()) {
        LogProcess::Warn("Parse the strRspBody to jRspValue is nullValue or is not object.");
        return rc::Failed;
    }
    LogProcess::Info("Parse the strRspBody to jRspValue success.");
    loggedField<bool>(answer, "isTruncated", "ParseRespFromRest isTruncated:"); // one page is enough
    loggedField<std::string>(answer, "marker", "ParseRespFromRest marker:");
    const Json::Value& objects = answer["objList"];
    if (!objects.isArray()) {
        LogProcess::Warn("strRspBody is not have objList or objList is not a Array.");
        return rc::Failed;
    }
    u32 found = 0;
    for (const Json::Value& object : objects)
        if (const auto id = deviceIdIn(loggedField<std::string>(object, "nativeId", "ParseRespFromRest.nativeId:"))) {
            LogProcess::Warn("After convert devid is: " + std::to_string(*id));
            found = *id;
        }
    if (found == 0) {
        LogProcess::Warn("Get device Id from rest is ZERO.");
        return rc::Failed;
    }
    devId = found;
    return rc::Ok;
}

u32 GetDevIDByDevIPFromRss(const std::string& ip, u32& devId) {
    std::string body;
    if (const int code =
            CPMSCommonFunctions::sendUrlbyIR("GET", PerformGetDevIDByDevIPUrl(ip), body, Json::Value(), kRestSeconds))
        return failure(u32(code), "[getPortInfo]failed to send JsonMessage.");
    if (const u32 code = ParseRespFromRest(body, devId))
        return failure(code, "[parsePortRespFromRest] failed to parse Port info which gets from Inventory.");
    return rc::Ok;
}

} // namespace

u32 CGrxCommonInterfaces::getDevIDByDevIP(u32& devId, const std::string& ip) {
    if (GetDevIDByDevIPFromRss(ip, devId) == rc::Ok) return rc::Ok;
    return failure(rc::NoDeviceId, "Could not get deviceId for device IP :" + ip);
}
