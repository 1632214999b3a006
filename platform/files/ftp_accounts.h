#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <string>

// The account with which devices upload files to this installation. Its login directory is its root directory.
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
    // Passwords are in plain text. For an unknown application: 0 and no account.
    static int GetFTPAccountInfoByAppName(const std::string& appName, std::list<FTPAccountInfo>& accounts);

    // Replaces the application's accounts by `account`, whose passwords are in plain text. Returns 0 or 0x39000003.
    static int SetFTPAccountInfo(const std::string& appName, const FTPAccountInfo& account);

    // Encrypts all passwords with the installation's latest key.
    static int ConvertPasswords();
};
