#include "device_info/local/json_fields.h"
#include "device_info/local/local_lookups.h"
#include "device_info/local/rest.h"
#include "device_info/local/topology_attributes.h"
#include "json_helpers/json_utils.h"
#include "pm_common/failure.h"

using CPMSCommonFunctions::enodeURIParams;

namespace {

const JsonField<SubmapStruct> kFields[] = {
    {"nativeId", &SubmapStruct::strProductFDN, "subMap.strProductFDN:"},
    {"label", &SubmapStruct::label, "subMap.label:"},
    {"iconFile", &SubmapStruct::iconFile, "subMap.iconFile:"},
    {"backgroundFile", &SubmapStruct::strBackground, "subMap.strBackground:"},
    {"remark", &SubmapStruct::strComment, "subMap.strComment:"},
    {"posX", &SubmapStruct::nPosX, "subMap.nPosX:"},
    {"posY", &SubmapStruct::nPosY, "subMap.nPosY:"},
    {"topoId", &SubmapStruct::iViewID, "subMap.iViewID:"},
    {"topoClassId", &SubmapStruct::usFixFlag, "subMap.usFixFlag:"},
};

SubmapStruct nodeOf(const Json::Value& object) {
    SubmapStruct node;
    if (!object.isObject()) return node;
    if (const auto devId = deviceIdIn(loggedField<std::string>(object, "objId", "ParseSubMapInfoRespFromRest.objId:")))
        node.strDevId = std::to_string(*devId);
    node.strSubmapId = "S" + loggedField<std::string>(object, "parentId", "ParseSubMapInfoRespFromRest.parentId::");
    node.usTypeId = static_cast<u16>(leadingNumber(loggedField<std::string>(object, "typeId", "typeId:").c_str()));
    readFields(object, kFields, node, LogProcess::Info);
    return node;
}

std::string PerformGetSubMapInfoUrl() {
    const std::string filter = JsonUtils::ToText(Json::Value()); // all nodes
    LogProcess::Info("NE writerReq.write(jFilter): " + filter);
    const std::string url = std::string(kTopologyPath) + "tsnodes?limit=" + kPageLimit +
                            "&content-selector=&condition=" + enodeURIParams(filter);
    LogProcess::Info("restUrlOfNE: " + url);
    return url;
}

// Adds the nodes of a page. `marker` identifies the next page; it is "" after the last one.
u32 ParseSubMapInfoRespFromRest(const std::string& body, std::map<std::string, SubmapStruct>& byDevice,
                                std::string& marker) {
    LogProcess::Info("******recieved the jRsp from Zarvo. ");
    marker.clear();
    Json::Value answer;
    JsonUtils::ParseToJson(answer, body);
    if (answer.isNull()) {
        LogProcess::Warn("Parse the strRspBody to jRspValue is nullValue.");
        return rc::Failed;
    }
    LogProcess::Info("Parse the strRspBody to jRspValue success.");
    if (loggedField<bool>(answer, "hasNext", "ParseSubMapInfoRespFromRest isTruncated:"))
        marker = loggedField<std::string>(answer, "marker", "ParseSubMapInfoRespFromRest marker:");
    if (answer.isObject() && answer["dataList"].isArray())
        for (const Json::Value& object : answer["dataList"]) {
            SubmapStruct node = nodeOf(object);
            byDevice.try_emplace(node.strDevId, std::move(node));
        }
    return rc::Ok;
}

} // namespace

u32 CGrxCommonInterfaces::GetSubmapIdByDevFromZarvo(u32 devId, std::list<std::string>& submapIds) {
    const std::string nativeId = ConvertNeIdToNativeId(devId);
    LogProcess::Warn("After convert native id is:" + nativeId);
    const UrlInfo nodes{.className = "nodes", .attributes = R"(["nativeId"])"};
    StAnswerMap answer;
    if (const u32 code = topology::SplitPackGetAttribFromRss("objId", {nativeId}, nodes, answer, "equal"))
        return failure(code,
                       "[GetSubmapIdByDevFromZarvo:SplitPackGetAttribFromRss] subMapId failed, get from inventory");
    for (auto& [id, attributes] : answer) submapIds.push_back(attributes["objId"]);
    return rc::Ok;
}

u32 CGrxCommonInterfaces::GetBulkSubmapInfoFromZarvo(const std::list<std::string>&,
                                                     std::map<std::string, SubmapStruct>& byDevice) {
    const std::string url = PerformGetSubMapInfoUrl();
    std::string marker;
    for (int page = 1; page <= kMostPages; ++page) {
        const std::string from = marker.empty() ? "" : "&marker=" + enodeURIParams(marker);
        std::string body, next;
        if (const int code = CPMSCommonFunctions::sendUrlbyIR("POST", url + from, body, Json::Value(), kRestSeconds))
            return failure(u32(code), page == 1 ? "[getPortInfo]failed to send JsonMessage."
                                                : "[ParseSubMapInfoRespFromRest] failed to sendJsonMessage.");
        if (const u32 code = ParseSubMapInfoRespFromRest(body, byDevice, next))
            return failure(code, "[ParseSubMapInfoRespFromRest] failed to parse Port info which gets from Zarvo.");
        if (next.empty()) {
            LogProcess::Info("The totalSize gets from Zarvo is " + std::to_string(byDevice.size()));
            return rc::Ok;
        }
        if (next == marker) break;
        marker = std::move(next);
    }
    return failure(rc::Failed, "The list of topology nodes does not end, the last marker is " + marker);
}
