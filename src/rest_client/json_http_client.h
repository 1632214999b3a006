#pragma once

#include "rest_client/certificate_settings.h"

// The HTTPS settings of the process; making it initialises libcurl.
class CJsonHttpClient {
public:
    // With `setUrl` it takes the URL over and reads the certificate settings anew. Do so before other threads use it.
    static CJsonHttpClient& Instance(const std::string& url, bool setUrl);

    CJsonHttpClient();

    void parseCertConfig();
    void LoadConfRes();

    std::string url, caCertificate, clientCertificate, clientCertificateType;
    CertificateSettings certificates;

private:
    static std::string getServerPath(); // without a closing separator
};
