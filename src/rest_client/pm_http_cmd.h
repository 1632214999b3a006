#pragma once

#include <json/value.h>

#include <string>

// Operations that no caller chooses; the others stand in rest_client.h.
inline constexpr int rsaKeyOperation = 0, accessParameterOperation = 333;

// The road of every request that leaves the process: wrapped in the envelope of QDVS, or plain, through the platform's
// HTTP forwarder. Time-outs are seconds.
class PMHTTPCmd {
public:
    static const PMHTTPCmd& Instance();

    // 0, or the reason why no answer came. An answer that is no JSON leaves `response` null.
    int sendJsonMessage(int operType, const Json::Value& request, Json::Value& response, int timeout) const;
    // To a full URL, without a body. 0 or 1.
    int sendJsonMessage_cloud(const std::string& method, const std::string& url, std::string& response,
                              int timeout) const;

    // 0, the forwarder's error or the HTTP status. The answer's text comes back in every case.
    static int sendUrlbyIR(const std::string& method, const std::string& path, std::string& response,
                           const Json::Value& body, int timeout);
    static int parseJsonResponse(const std::string& text, Json::Value& result); // 0 or 1
    static std::string getOperTypeDescription(int operType);
    static bool isSecretReply(int operType); // keys and device passwords: never logged

    // The address of QDVS in the setting Main_QDVS_IP: the whole value, or of a list "server:address;…" the one that
    // belongs to this server. Empty when none does.
    static std::string mainQdvsAddress(const std::string& configured, const std::string& localAddress);

    // Write callbacks for libcurl, which collect an answer in a std::string and in a std::FILE.
    static size_t parseJson(char* data, size_t size, size_t count, void* text);
    static size_t writeFileCallback(char* data, size_t size, size_t count, void* file);

private:
    PMHTTPCmd();
    int getQdvsIpFromDb(); // 0, or 4 when no address is configured
    void RegisterQdvsIp();

    std::string m_qdvsUrl;
};
