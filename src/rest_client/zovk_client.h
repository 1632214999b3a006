#pragma once

#include "rest_client/access_parameters.h"
#include "rest_client/certificate_settings.h"

#include <json/value.h>

#include <functional>
#include <mutex>
#include <string>

// HTTPS directly to the remote PM system, with a client certificate and a login session of the element-management
// platform ZOVK. If the session is rejected, it is renewed and the request is repeated once. Only one request runs at a
// time. Not used yet: all requests go through the gateway.
class CPMHttpZOVKClient {
public:
    static CPMHttpZOVKClient& getInstance();

    CPMHttpZOVKClient();

    void setServerUrl(const std::string& url); // "https://host:port"
    int resetUserName();                       // reads user and password again

    // 0: the answer is in `response`. 1: there was no answer, the login was rejected, the status is unknown, or the
    // answer isn't JSON.
    // rc::NoKeyService: the remote system has no service for public keys.
    int performHTTPSRequest(int operType, const Json::Value& request, Json::Value& response, int timeout);

    // Downloads a zip file of up to 1 GiB. Returns the HTTP status, 200 or 202; after a failure 1, and there is no
    // file.
    int performHTTPSRequestForNBIFile(int operType, const Json::Value& request, double* size, int timeout,
                                      const std::string& zipFile);

private:
    // Makes a transfer and returns its HTTP status, or `noTransfer` if there was none.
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

    // Held for a whole request including the login, so that no other request renews the session in the meantime.
    std::mutex m_requestLock;
    StLoginSessionInfo m_session;
    std::string m_serverUrl, m_userName, m_password;
    CertificateSettings m_certificates;
    std::string m_caCertificate, m_clientCertificate;
};
