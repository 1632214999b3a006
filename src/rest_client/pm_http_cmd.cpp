#include "rest_client/pm_http_cmd.h"

#include "http_forwarder/http_forwarder.h"
#include "json_helpers/json_utils.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"
#include "pm_common/settings.h"
#include "pm_common/texts.h"
#include "rest_client/json_http_client.h"
#include "rest_client/zovk_client.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <cstdio>
#include <map>
#include <vector>

namespace {

std::vector<std::string> splitStringBySeparator(const std::string& text, const std::string& separator) {
    std::vector<std::string> parts = CPMSCommonFunctions::SplitStr(text, separator);
    std::erase(parts, "");
    return parts;
}

} // namespace

const PMHTTPCmd& PMHTTPCmd::Instance() {
    static const PMHTTPCmd instance;
    return instance;
}

PMHTTPCmd::PMHTTPCmd() {
    CJsonHttpClient::Instance("", false);
    LogProcess::Warn("Authentication mode set to:0");
    LogProcess::Warn("QDVS deployment mode set to:1");
    RegisterQdvsIp();
    CPMHttpZOVKClient::getInstance().setServerUrl(m_qdvsUrl);
}

void PMHTTPCmd::RegisterQdvsIp() {
    LogProcess::Info(getQdvsIpFromDb() == 0 ? "getQdvsIpFromDb successful. QDVS_IP = " + m_qdvsUrl
                                            : "getQdvsIpFromDb failed.");
}

int PMHTTPCmd::getQdvsIpFromDb() {
    std::string configured;
    if (FrameUtil::GetUserCfgInfo("PM", "Main_QDVS_IP", configured) != 0 || configured.empty()) {
        LogProcess::Warn("No value found for qdvs ip in DB.");
        return 4;
    }
    LogProcess::Debug("Qdvs IP is : " + configured);
    m_qdvsUrl = "https://" + mainQdvsAddress(configured, ns_zarvosdk_wrap::GetEnvValue("NMS_SERVER_IP")) + ":9090";
    return 0;
}

std::string PMHTTPCmd::mainQdvsAddress(const std::string& configured, const std::string& localAddress) {
    if (configured.find(';') == std::string::npos) {
        LogProcess::Debug("Only One IP Configured.");
        return configured;
    }
    LogProcess::Info("Get local IP : " + localAddress);
    std::string address;
    if (localAddress.empty())
        LogProcess::Warn("Fail to get the local IP");
    else
        for (const std::string& entry : splitStringBySeparator(configured, ";")) {
            const std::vector<std::string> parts = splitStringBySeparator(entry, ":");
            if (parts.size() != 2)
                LogProcess::Warn("The HAIP lst is invalid, please check the config.");
            else if (parts[0] != localAddress)
                LogProcess::Warn("The first IP in HAIP lst is invalid, please check the config.");
            else {
                address = parts[1];
                break;
            }
        }
    LogProcess::Warn("Qdvs Main IP is : " + address);
    return address;
}

std::string PMHTTPCmd::getOperTypeDescription(int operType) {
    static const std::map<int, const char*> descriptions = {{0, "Get RSA Public Key"},
                                                            {1, "Create Instance"},
                                                            {2, "Delete Instance"},
                                                            {3, "Update Instance Status"},
                                                            {5, "Update Instance"},
                                                            {6, "Delete Device"},
                                                            {7, "Update Resource Information"},
                                                            {8, "Update Device Information"},
                                                            {9, "Sync All"},
                                                            {10, "Sync EMS Version"},
                                                            {11, "Sync Static Data"},
                                                            {12, "Send Collected Data"},
                                                            {13, "Sync OSS Resource Information"},
                                                            {14, "Get Sync NE List"},
                                                            {15, "EMS Rollback Instance"},
                                                            {16, "Query History Data"},
                                                            {17, "Get Equivalent Record Count"},
                                                            {101, "Get NBI File"}};
    const auto found = descriptions.find(operType);
    return found == descriptions.end() ? "Other Operations" : found->second;
}

bool PMHTTPCmd::isSecretReply(int operType) {
    return operType == rsaKeyOperation || operType == accessParameterOperation;
}

int PMHTTPCmd::sendJsonMessage(int operType, const Json::Value& request, Json::Value& response, int timeout) const {
    LogProcess::Info("PMS  OperType of Req is : " + getOperTypeDescription(operType));
    Json::Value envelope;
    envelope["operationType"] = operType;
    envelope["urlPath"] = operType == rsaKeyOperation ? "/Qorvane/pms/getrsapublickey" : "/pm/instance";
    envelope["senderIp"] = ns_zarvosdk_wrap::GetEnvValue("NMS_SERVER_IP");
    envelope["requestData"] = JsonUtils::ToText(request);

    std::string reply;
    if (const int result = sendUrlbyIR("POST", "/rest/legacyprovision/pm/instance", reply, envelope, timeout);
        result != 0)
        return failure(result, "PMS IR req is Failed.");
    parseJsonResponse(reply, response);
    if (operType == 14 || operType == 16) // long lists
        LogProcess::Debug(reply);
    else if (!isSecretReply(operType))
        LogProcess::Warn(reply);
    return 0;
}

int PMHTTPCmd::sendUrlbyIR(const std::string& method, const std::string& path, std::string& response,
                           const Json::Value& body, int timeout) {
    const int result = CPMSCommonFunctions::sendUrlbyIR(method, path, response, body, timeout);
    if (result != 0) LogProcess::Error(result, "PMHTTPCmd [sendUrlbyIR] operator failed ");
    return result;
}

int PMHTTPCmd::sendJsonMessage_cloud(const std::string& method, const std::string& url, std::string& response,
                                     int timeout) const {
    NETP::SendHttpMsgRspStruct reply;
    NETP::DirectSendTheHttpMsg({.method = method, .url = url, .timeout = std::chrono::seconds(timeout)}, reply);
    response = std::move(reply.body);
    if (reply.errorCode == 0 && reply.IsSucceedStatusCode()) return 0;
    LogProcess::Error(reply.errorCode, "[sendJsonMessage_cloud] operator failed ");
    return 1;
}

size_t PMHTTPCmd::parseJson(char* data, size_t size, size_t count, void* text) {
    static_cast<std::string*>(text)->append(data, size * count);
    return size * count;
}

size_t PMHTTPCmd::writeFileCallback(char* data, size_t size, size_t count, void* file) {
    return std::fwrite(data, size, count, static_cast<std::FILE*>(file)) * size;
}

int PMHTTPCmd::parseJsonResponse(const std::string& text, Json::Value& result) {
    if (JsonUtils::ParseToJson(result, text) == 0) return 0;
    LogProcess::Warn("Parsing JSON Buffer Failed !!!");
    return 1;
}
