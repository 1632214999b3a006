#pragma once

#include "rest_client/access_parameters.h"
#include "rest_client/certificate_settings.h"

#include <json/value.h>

#include <functional>
#include <mutex>
#include <string>

// HTTPS straight to the remote PM system, with a client certificate and a login session of the element-management
// platform ZOVK. A refused session is renewed and the request repeated once. One request runs at a time. Idle: all
// requests go through the gateway.
class CPMHttpZOVKClient {
public:
    static CPMHttpZOVKClient& getInstance();

    CPMHttpZOVKClient();

    void setServerUrl(const std::string& url); // "https://host:port"
    int resetUserName();                       // reads user and password anew

    // 0: the answer stands in `response`. 1: no answer, a refused login, an unknown status, or no JSON.
    // 0x39000af5: the remote side has no public key service.
    int performHTTPSRequest(int operType, const Json::Value& request, Json::Value& response, int timeout);

    // Downloads a zip file of up to 1 GiB. The HTTP status, 200 or 202; after a failure 1 and no file.
    int performHTTPSRequestForNBIFile(int operType, const Json::Value& request, double* size, int timeout,
                                      const std::string& zipFile);

private:
    // Makes one transfer to a URL and gives its HTTP status: `noTransfer` when there was none.
    using Send = std::function<long(const std::string& url)>;
    using Take = size_t (*)(char* data, size_t size, size_t count, void* sink);
    static constexpr long noTransfer = 1;

    void parseQorvaneCertConfig();
    std::string buildRequestUrl(int operType) const;
    int sendWithSession(int operType, int timeout, const Send& send);
    int performZOVKLogin(int timeout, StLoginSessionInfo& session);
    void saveSessionInfo(const StLoginSessionInfo& session);
    long sendHTTPSRequest(int operType, const std::string& url, const std::string& body, int timeout, Take take,
                          void* sink, double* size = nullptr) const;

    std::mutex m_requestLock; // held for a whole request with its login, so that no other renews the session meanwhile
    StLoginSessionInfo m_session;
    std::string m_serverUrl, m_userName, m_password;
    CertificateSettings m_certificates;
    std::string m_caCertificate, m_clientCertificate;
};
