#include "rest_client/certificate_settings.h"

#include "rest_client/parse_cert_xml.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <string_view>

namespace {

struct Item {
    std::string_view name;
    std::string CertificateSettings::*member;
};
constexpr Item trustItems[] = {{"type", &CertificateSettings::trustType}, {"file", &CertificateSettings::trustFile}};
constexpr Item keyStoreItems[] = {{"type", &CertificateSettings::keyStoreType},
                                  {"file", &CertificateSettings::keyStoreFile},
                                  {"storePassword", &CertificateSettings::storePassword},
                                  {"keyPassword", &CertificateSettings::keyPassword}};
constexpr Item optionItems[] = {{"version", &CertificateSettings::version},
                                {"enableAuthPeer", &CertificateSettings::enableAuthPeer},
                                {"enableSessionReuse", &CertificateSettings::enableSessionReuse}};

} // namespace

void CertificateSettings::read(const std::string& certificateFile, const std::string& optionFile) {
    const CParseCertXml files(certificateFile, optionFile);
    std::list<StNameValue> found;
    const auto take = [&](const auto& items) {
        for (const StNameValue& entry : found)
            for (const Item& item : items)
                if (item.name == entry.name) this->*item.member = entry.value;
    };
    files.getCertAttrListNameValue("trust", found);
    take(trustItems);
    files.getCertAttrListNameValue("keyStore", found);
    take(keyStoreItems);
    files.getOptAttrListNameValue("options", found);
    take(optionItems);
}

std::string CertificateSettings::caPath(const std::string& directory) const {
    return directory + "/trust/" + trustType + "/" + trustFile;
}

std::string CertificateSettings::clientPath(const std::string& directory) const {
    return directory + "/keyStore/" + keyStoreType + "/" + keyStoreFile;
}

std::string solutionDirectory() {
    constexpr std::string_view own = "PMSService";
    std::string directory = ns_zarvosdk_wrap::GetEnvValue("_APP_SHARE_DIR");
    if (const size_t position = directory.find(own); position != std::string::npos)
        directory.replace(position, own.size(), "RUDIvezidUzadare");
    else
        LogProcess::Info("Cannot find the PMSService service name in share dir.");
    return directory + "solution";
}
