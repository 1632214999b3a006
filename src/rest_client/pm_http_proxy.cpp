#include "rest_client/pm_http_proxy.h"

#include "http_forwarder/http_forwarder.h"
#include "json_helpers/json_utils.h"
#include "pm_common/failure.h"
#include "rest_client/wipe_string.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace {

constexpr Json::ArrayIndex idsPerQuery = 200;

// For requests that consist of text.
int askWithText(int operType, const std::string& request, Json::Value& reply, int timeout, const char* failure,
                const LocationInfo& place = std::source_location::current()) {
    Json::Value document;
    JsonTransferImpl::getInstance().transfer(request, document);
    const int code = PMHTTPCmd::Instance().sendJsonMessage(operType, document, reply, timeout);
    if (code != 0) LogProcess::Error(code, failure, place);
    return code;
}

template <class Record>
int askForDevices(const std::string& request, std::vector<Record>& devices, int timeout, const char* failure) {
    Json::Value reply;
    if (const int code = askWithText(accessParameterOperation, request, reply, timeout, failure); code != 0)
        return code;
    devices.clear();
    JsonTransferImpl::getInstance().transfer(reply, devices);
    return 0;
}

template <class Record> bool parseText(const std::string& text, Record& record, const char* failure,
                                       const LocationInfo& place = std::source_location::current()) {
    Json::Value document;
    const int result = PMHTTPCmd::parseJsonResponse(text, document);
    if (result == 0)
        JsonTransferImpl::getInstance().transfer(document, record);
    else
        LogProcess::Error(result, failure, place);
    return result == 0;
}

// Parses the JSON texts in a notification, and wipes those with passwords. False: it is not about SNMP parameters.
bool readChange(StSnmpParaChange& change) {
    if (change.operation != "PUT") return false;
    if (change.key.empty()) {
        LogProcess::Warn("Key field is empty");
        return false;
    }
    if (!parseText(change.key, change.keyInfo, "Failed to parse Key field !!!") || change.keyInfo.protocol != "snmp")
        return false;
    if (change.value.empty()) {
        LogProcess::Warn("Value field is empty");
        return false;
    }
    const bool hasValue = parseText(change.value, change.valueInfo, "Failed to parse Value field !!!");
    wipeString(change.value);
    if (!hasValue) return false;
    StParaChangeParams& params = change.valueInfo.params;
    const bool hasParameters = parseText(params.value, params.snmpParaList, "Failed to parse JSON respinse !!!");
    wipeString(params.value);
    return hasParameters;
}

void readMember(const Json::Value& element, std::string_view name, auto& member) {
    const Json::Value* value = element.find(name.data(), name.data() + name.size());
    if (value == nullptr) return;
    try {
        if constexpr (std::is_same_v<decltype(member), std::string&>)
            member = value->asString();
        else if constexpr (std::is_same_v<decltype(member), bool&>)
            member = value->asBool();
        else
            member = value->asInt();
    } catch (const Json::Exception& error) {
        LogProcess::Error(0, std::string("json exception:") + error.what() + std::string(name));
    }
}

} // namespace

namespace PMHTTPProxy {

int createInstance(const CreateInstancesReq& request, InstancesRsp& response, int timeout) {
    LogProcess::Info("Call PMHTTPProxy::createInstance");
    const int result = ask(request, response, timeout);
    if (result != 0) LogProcess::Info("return PMHTTPERROR");
    return result;
}

int historydata(const stQDVSHistoryDataReq& request, stQDVSHistoryDataRsp& response, int timeout) {
    LogProcess::Info("Enter PMHTTPProxy::historydata ");
    return ask(request, response, timeout);
}

int fetchQdvsRSAKey(const std::string& request, stQdvsRsaKeyFetchRsp& response, int timeout) {
    Json::Value reply;
    const char* failure = "Failed to Fetch Collector Key, Send JSON failed !!!!";
    if (const int code = askWithText(rsaKeyOperation, request, reply, timeout, failure); code != 0) return code;
    JsonTransferImpl::getInstance().transfer(reply, response);
    if (response.errorCode != 0) LogProcess::Error(response.errorCode, "Failed to Fetch Collector Key !!!!");
    return 0;
}

int getSNMPParaTS(const std::string& request, uint32_t& timestamp, int timeout) {
    timestamp = 0;
    Json::Value reply;
    const char* failure = "Failed to getSNMPParaTS, Send JSON failed !!!!";
    if (const int code = askWithText(accessParameterOperation, request, reply, timeout, failure); code != 0)
        return code;
    JsonTransferImpl::getInstance().transfer(reply, timestamp);
    return 0;
}

int getSNMPPara(const std::string& request, std::vector<StDevSnmpParams>& devices, int timeout) {
    return askForDevices(request, devices, timeout, "Failed to getSNMPPara, Send JSON failed !!!!");
}

int getTelnetPara(const std::string& request, std::vector<StDevTelnetParams>& devices, int timeout) {
    return askForDevices(request, devices, timeout, "Failed to getTelnetPara, Send JSON failed !!!!");
}

int getSNMPParaChange(const std::string& request, std::vector<StSnmpParaChange>& changes, int timeout,
                      uint32_t& latest) {
    std::vector<StSnmpParaChange> notifications;
    const char* failure = "Failed to getSNMPParaChange, Send JSON failed !!!!";
    if (const int code = askForDevices(request, notifications, timeout, failure); code != 0) return code;
    std::ranges::stable_sort(notifications, {}, &StSnmpParaChange::timestamp);
    if (!notifications.empty()) latest = notifications.back().timestamp;
    for (StSnmpParaChange& change : notifications)
        if (readChange(change)) changes.push_back(std::move(change));
    return 0;
}

int getBatchDeviceInfoByNEId(const std::list<unsigned int>& neIds, std::list<PMSSysDeviceInfo>& devices) {
    Json::Value batch = Json::arrayValue;
    for (const unsigned int id : neIds) {
        batch.append(id);
        if (batch.size() < idsPerQuery) continue;
        if (const int result = buildLogicIdCondition(batch, devices); result != 0)
            return failure(result, "query oneNE failed!");
        batch.clear();
    }
    return batch.empty() ? 0 : buildLogicIdCondition(batch, devices);
}

int buildLogicIdCondition(const Json::Value& logicIds, std::list<PMSSysDeviceInfo>& devices) {
    Json::Value selection;
    selection["name"] = "logicID";
    selection["operator"] = "in";
    selection["caseSensitive"] = true;
    selection["value"] = logicIds;
    Json::Value document;
    document["condition"]["logOp"] = "or";
    document["condition"]["simple"].append(selection);
    return getDeviceInfoByFilter(
        FrameUtil::GetIRReqHeadByAppVerJson() +
            "/rest/resource/v3/instances/objects/SYS_NetworkDevice?condition=" + JsonUtils::ToText(document),
        devices, 60);
}

int getDeviceInfoByFilter(const std::string& url, std::list<PMSSysDeviceInfo>& devices, int timeout) {
    std::string text;
    if (const int result = PMHTTPCmd::Instance().sendJsonMessage_cloud("GET", url, text, timeout); result != 0)
        return failure(result, "[getDeviceInfoByFilter]sendJsonMessage failed");
    if (text.empty()) {
        LogProcess::Debug("Empty response rcvd for device info");
        return 1;
    }
    Json::Value reply;
    if (PMHTTPCmd::parseJsonResponse(text, reply) != 0) return 1;
    if (!reply.isArray()) {
        LogProcess::Debug("response json fomat error!");
        return 1;
    }
    for (const Json::Value& element : reply) {
        PMSSysDeviceInfo& device = devices.emplace_back();
        if (element.isObject())
            refl::forEachField(device, [&](std::string_view name, auto& member) { readMember(element, name, member); });
    }
    return 0;
}

} // namespace PMHTTPProxy
