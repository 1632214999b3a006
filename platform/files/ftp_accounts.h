#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <string>

// The account with which devices upload their files to this installation. Its login directory is its root directory.
struct FTPAccountInfo {
    std::string defaultServerAddress, rootDirectory, subDirectory;
    std::string ftpUserName, ftpPassword, sftpUserName, sftpPassword;
    uint32_t ftpPort = 21, sftpPort = 22;
    bool operator==(const FTPAccountInfo&) const = default;
};

struct FTPAppInfo {
    std::string appName;
};

struct ZARVO_API FTPAccountIF {
    // Passwords in plain text. An unknown application: 0 and no account.
    static int GetFTPAccountInfoByAppName(const std::string& appName, std::list<FTPAccountInfo>& accounts);

    // Makes `account`, with its passwords in plain text, the application's only one. 0, or 0x39000003.
    static int SetFTPAccountInfo(const std::string& appName, const FTPAccountInfo& account);

    // Enciphers all passwords with the installation's newest key.
    static int ConvertPasswords();
};
