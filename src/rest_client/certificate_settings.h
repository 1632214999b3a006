#pragma once

#include <string>

// The certificates and TLS options of an HTTPS connection, from certificateConfig.xml and option.xml.
struct CertificateSettings {
    std::string trustType = "PEM", trustFile = "trust.cer";
    std::string keyStoreType = "PFX", keyStoreFile = "client.p12", storePassword, keyPassword;
    std::string version, enableAuthPeer = "true", enableSessionReuse = "true";

    // Settings that are missing in the files are not changed.
    void read(const std::string& certificateFile, const std::string& optionFile);

    std::string caPath(const std::string& directory) const;
    std::string clientPath(const std::string& directory) const;
};

// Where the installation keeps the certificates of the element-management platform.
std::string solutionDirectory();
