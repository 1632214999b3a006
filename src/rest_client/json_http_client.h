#pragma once

#include "rest_client/certificate_settings.h"

// The HTTPS settings of the process. The constructor initialises libcurl.
class CJsonHttpClient {
public:
    // With `setUrl`, it stores the URL and reads the certificate settings again. Only call this before other threads
    // use it.
    static CJsonHttpClient& Instance(const std::string& url, bool setUrl);

    CJsonHttpClient();

    void parseCertConfig();
    void LoadConfRes();

    std::string url, caCertificate, clientCertificate, clientCertificateType;
    CertificateSettings certificates;

private:
    static std::string getServerPath(); // without a separator at the end
};
