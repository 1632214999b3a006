#include "rest_client/json_http_client.h"

#include "tracelog/tracelog.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <curl/curl.h>

CJsonHttpClient& CJsonHttpClient::Instance(const std::string& url, bool setUrl) {
    const _TraceFunction trace;
    static CJsonHttpClient instance;
    if (setUrl) {
        LogProcess::Warn("URL set");
        instance.url = url;
        instance.parseCertConfig();
        instance.LoadConfRes();
    }
    return instance;
}

CJsonHttpClient::CJsonHttpClient() {
    LogProcess::Warn(curl_global_init(CURL_GLOBAL_ALL) == CURLE_OK ? "Curl init success" : "Curl init failed");
    certificates.version = "TLSv1.1";
}

void CJsonHttpClient::parseCertConfig() {
    std::string directory;
    if (ns_zarvosdk_wrap::IsCloudNode()) {
        directory = ns_zarvosdk_wrap::GetEnvValue("SSL_ROOT");
        LogProcess::Info("[parseCertConfig] ssl path " + directory);
        directory += "server/";
    } else
        directory = getServerPath() + "/etc/ssl/server";
    certificates.read(directory + "/certificateConfig.xml", directory + "/option.xml");
}

void CJsonHttpClient::LoadConfRes() {
    const std::string directory = getServerPath() + "/etc/ssl/server";
    caCertificate = certificates.caPath(directory);
    clientCertificate = certificates.clientPath(directory);
    clientCertificateType = "P12";
}

std::string CJsonHttpClient::getServerPath() {
    std::string path;
    ns_zarvosdk_wrap::GrxGetServerPath(path);
    if (path.ends_with('/')) path.pop_back();
    return path;
}
