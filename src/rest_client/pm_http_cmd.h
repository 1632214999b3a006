#pragma once

#include <json/value.h>

#include <string>

// Operations that callers can't choose; the others are listed in rest_client.h.
inline constexpr int rsaKeyOperation = 0, accessParameterOperation = 333;

// Sends all requests that leave the process through the platform's HTTP forwarder, either wrapped in the envelope of
// QDVS or plain. Time-outs are in seconds.
class PMHTTPCmd {
public:
    static const PMHTTPCmd& Instance();

    // 0, or the reason why there was no answer. If the answer isn't JSON, `response` is null.
    int sendJsonMessage(int operType, const Json::Value& request, Json::Value& response, int timeout) const;
    // For complete URLs, without a body. Returns 0 or 1.
    int sendJsonMessage_cloud(const std::string& method, const std::string& url, std::string& response,
                              int timeout) const;

    // 0, the forwarder's error or the HTTP status. The text of the answer is always returned.
    static int sendUrlbyIR(const std::string& method, const std::string& path, std::string& response,
                           const Json::Value& body, int timeout);
    static int parseJsonResponse(const std::string& text, Json::Value& result); // 0 or 1
    static std::string getOperTypeDescription(int operType);
    static bool isSecretReply(int operType); // whether it contains keys or device passwords, which must not be logged

    // The address of QDVS from the setting Main_QDVS_IP: its whole value or, for a list "server:address;…", the entry
    // for this server. Empty if there is none.
    static std::string mainQdvsAddress(const std::string& configured, const std::string& localAddress);

    // Write callbacks for libcurl, which store an answer in a std::string or a std::FILE.
    static size_t parseJson(char* data, size_t size, size_t count, void* text);
    static size_t writeFileCallback(char* data, size_t size, size_t count, void* file);

private:
    PMHTTPCmd();
    int getQdvsIpFromDb(); // 0, or 4 if no address is configured
    void RegisterQdvsIp();

    std::string m_qdvsUrl;
};
